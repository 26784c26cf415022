#pragma once

#include <QVariantMap>

// Folio lines of all accounts of the hotel, also of those that are history, by what is asked for: "rmno", "taCode",
// "dateBegin", "isOpen" (1 or 0) ... What is left out asks nothing.
namespace FolioQuery {

// SQL text over the columns of a table with this name, or without one.
QString condition(const QVariantMap &asked, const QString &table = {});
// Counts the lines and adds them up: "num", "charge", "pay".
QString sums(const QVariantMap &asked);

// The same for the bills of the outlets, whose table is `pm`.
QString outletBillCondition(const QVariantMap &asked);

} // namespace FolioQuery
