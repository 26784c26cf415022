#include "hotel/sales/budget_tables.h"

QString dailyBudgetSheetName(const QDate &month, const QString &item) { return month.toString("yyyyMM") + ' ' + item; }

QString periodOfBudgetColumn(const QString &sheet, const QByteArray &field)
{
    const auto periodOfSheet = sheet.section(u' ', 0, 0);
    const auto numberOfColumn = QString::fromLatin1(field.mid(int(qstrlen("value")))); // "3" for "value3"
    return periodOfSheet + numberOfColumn.rightJustified(2, u'0');
}

QList<BudgetEnterItemDto> allPossibleBudgetParents(const QList<BudgetEnterDto> &tree)
{
    QList<BudgetEnterItemDto> items;
    for (const auto &branch : tree)
        items << toRecord<BudgetEnterItemDto>(QVariant::fromValue(branch.parentBudgetEnter)) << branch.childrenList;
    return items;
}
