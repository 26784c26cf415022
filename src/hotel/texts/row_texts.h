#pragma once

#include <QVariant>

// Functions that convert values to texts for the columns of tables, and texts to numbers.
namespace MivoUtil {

// These functions can be used as the `text` of a column:
//     {.field = "balance", .title = "balance", .text = balanceLableFunction}
QString balanceLableFunction(const QVariant &row);      // difference between charges and payments
QString TorFLabelFunction(const QVariant &row);         // "yes" or "no", depending on `isMember`
QString labelFunctionSex(const QVariant &sex);          // for the code "1" or "2"
QString guestProfileCategoryText(const QVariant &kind); // regular, prospective or blacklisted guest, from `sysCat`
QString NumberlabelToFix0(const QVariant &value);       // without decimals
QString NumberlabelToFix2(const QVariant &value);       // with two decimals; empty if it isn't a number

// Returns the month, the day and the weekday of a date, such as "3.5(Tu)" for Tuesday, 5 March.
QString formatDateToWeekDate(const QDateTime &date);

// Convert a text to a number. Return 0 if it isn't a number. The second function also finds a number within a longer
// text.
double valueParseFunctionNotNaN(const QString &text);
double valueParseFunctionNotNaNRestrict(const QString &text);

// Returns the error text for a request that a marketplace has refused.
QString marketplaceErrorText(const QString &message, const QString &detail);

// In the `extraFlag` of a stay or profile, each character has its own meaning. The first one is the number of attached
// files: "0" to "9", or "*" if there are more. Returns `marks` with this character set.
QString marksWithAttachmentCount(QString marks, int files);

// Returns the rows of a tree that the user has checked. Rows that have children are ignored.
QVariantList getChbTreeSelectedItems(const QVariantList &tree);

} // namespace MivoUtil
