#pragma once

#include "hotel/sales/budget.h"

#include <QDate>

// The user edits budget values in two kinds of tables. The table "2026" contains all items, with a column for each
// month. The table "202603 1000" contains only the item 1000, with a column for each day of March 2026.
// dailyBudgetSheetName() returns the name of a table of the second kind.
QString dailyBudgetSheetName(const QDate &month, const QString &item);
// Returns the period that a column stands for. For example, the field "value3" in the table "2026" is March 2026, so
// the result is "202603".
QString periodOfBudgetColumn(const QString &sheet, const QByteArray &field);

// Returns the items that can contain other items, in the order of the tree.
QList<BudgetEnterItemDto> allPossibleBudgetParents(const QList<BudgetEnterDto> &tree);
