#pragma once

#include "hotel/sales/budget.h"

#include <QDate>

// Figures stand in sheets: the months of all items in "2026", the days of one item in "202603 1000".
QString budgetSheet(const QDate &month, const QString &item);
// What a figure of a sheet is for: "value3" of "2026" is "202603".
QString budgetPeriod(const QString &sheet, const QByteArray &field);

// Items that others can be part of, in their order.
QList<BudgetEnterItemDto> budgetParents(const QList<BudgetEnterDto> &tree);
