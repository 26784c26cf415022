#pragma once

#include <QVariant>

// What several grids show of a row, and read from it.
namespace MivoUtil {

// Texts for columns: {"balance", "balance", 80, .text = balanceLableFunction}
QString balanceLableFunction(const QVariant &row); // charge less pay
QString TorFLabelFunction(const QVariant &row);    // yes or no, by `isMember`
QString labelFunctionSex(const QVariant &sex);     // of the code "1" or "2"
QString guestKindText(const QVariant &kind);       // usual, expected or not wanted: `sysCat`
QString NumberlabelToFix0(const QVariant &value);  // without its decimals
QString NumberlabelToFix2(const QVariant &value);  // with two; what is no number stays empty

// The header of a day: "3.5(Tu)".
QString formatDateToWeekDate(const QDateTime &date);

// The number that a typed text is, or the first one in it; 0 when there is none.
double valueParseFunctionNotNaN(const QString &text);
double valueParseFunctionNotNaNRestrict(const QString &text);

// Why a marketplace refused something.
QString marketplaceFailure(const QString &message, const QString &detail);

// The first of the marks of a stay or profile counts the files that are attached to it: "0" to "9", or "*" for more.
QString withAttachmentCount(QString marks, int files);

// The ticked rows of a tree: the children, and rows that have none.
QVariantList getChbTreeSelectedItems(const QVariantList &tree);

} // namespace MivoUtil
