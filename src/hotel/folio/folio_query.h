#pragma once

#include <QVariantMap>

// Folio lines of all accounts, also of those that are history, by what is asked for under the names of their columns:
// "rmno", "taCode", "dateBegin", "closed" ... What is left out asks nothing.
namespace FolioQuery {

// SQL text over the columns of a table with this name, or without one.
QString condition(const QVariantMap &asked, const QString &table = {});
// Counts the lines and adds them up: "num", "charge", "pay".
QString sums(const QVariantMap &asked);

// The same for the bills of the outlets, whose table is `pm`.
QString billCondition(const QVariantMap &asked);

} // namespace FolioQuery
