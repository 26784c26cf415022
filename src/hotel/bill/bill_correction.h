#pragma once

#include "base/value.h"

#include <QVariant>

// Lets the user correct the lines of a bill before it is printed. Each line is a map with the keys "date", "code",
// "text", "time", "charge" and "pay".
namespace BillCorrection {

struct ChargeAndPaymentSums
{
    Money charge = 0, pay = 0;
    Money balance() const { return charge - pay; }
    bool operator==(const ChargeAndPaymentSums &) const = default;
};

// Returns an SQL statement for the lines of one bill. `listSql` is the statement of the server's list for this kind of
// bill; only its first SELECT is used. `condition` selects the bill. Returns an empty string if one of them is empty.
QString linesSql(QString listSql, const QString &condition);
// Converts the server's rows, which are arrays, to maps. `list` is the code of the server's list: it determines which
// columns the rows have.
QVariantList billLinesFromServerRows(const QString &list, const QVariantList &rows);
QVariantMap createEmptyBillLine(const QString &list);
ChargeAndPaymentSums sumLines(const QVariantList &lines);

} // namespace BillCorrection
