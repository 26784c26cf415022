#pragma once

#include <QVariantMap>

// Builds SQL for searching charges and payments in the accounts of all guests, including those who have left.
// `criteria` contains the values to search for, such as "rmno", "taCode", "dateBegin" and "isOpen" (1 or 0). A missing
// criterion matches all lines.
namespace FolioQuery {

// Returns an SQL condition. If `table` is set, the names of the columns are prefixed with it.
QString folioLinesSqlCondition(const QVariantMap &criteria, const QString &table = {});
// Returns an SQL statement whose result has one row: the number of lines ("num") and the sums of their charges
// ("charge") and payments ("pay").
QString folioLineTotalsSql(const QVariantMap &criteria);

// Returns an SQL condition for the bills of the hotel's restaurants and shops. The name of their table must be `pm`.
QString outletBillsSqlCondition(const QVariantMap &criteria);

} // namespace FolioQuery
