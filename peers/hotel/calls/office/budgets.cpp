#include "practice_hotel.h"

#include "hotel/sales/budget.h"

// The practice hotel simulates the hotel's server for tests.

namespace {

// Returns the items of the daily report (rep_jour) and those that the hotel has added (custom). An empty `inputType`
// matches both kinds: items with a value for each month (M) or for each day (D).
QVariantList listBudgetItems(Call &call, const QString &searchText, const QString &year, const QString &inputType)
{
    QVariantList rows;
    const auto items = call.database.queryRows(
        "select 'rep_jour' as category, code, descript, descript_en, target_code as input_type from budget_item "
        "union all select 'custom', code, descript, descript_en, input_type "
        "from budget_enter "
        "where budget_date = ? and is_halt = 'F'",
        {year});
    for (const auto &line : items) {
        const auto name = value(line, call.locale.startsWith("zh") ? "descript" : "descript_en").toString();
        const auto inputTypeOfItem = value(line, "input_type").toString();
        const bool isTypeSelected = inputType.isEmpty() || inputTypeOfItem == inputType;
        if (!isTypeSelected || !name.contains(searchText, Qt::CaseInsensitive))
            continue;
        BudgetDto row;
        row.category = value(line, "category").toString();
        row.group = QString::number(rows.size() + 1);
        row.itemCode = value(line, "code").toString();
        row.item = name;
        row.targetCode = inputTypeOfItem;
        rows << QVariant::fromValue(row);
    }
    return rows;
}

// Adds the budget values of the months or days in a period such as "2026" or "202603".
void addSavedBudgetValues(Call &call, QVariantList &rows, const QString &period, int count)
{
    for (auto &row : rows)
        for (int i = 1; i <= count; ++i) {
            const auto date = period + QString::number(i).rightJustified(2, u'0');
            const auto savedValue =
                value(row, "category") == QVariant("custom")
                    ? call.database.queryValue("select value from budget_enter where budget_date = ? and code = ?",
                                               {date, value(row, "itemCode")})
                    : call.database.queryValue("select value from budget where budget_date = ? and item = ?",
                                               {date, value(row, "itemCode")});
            setValue(row, "value" + QByteArray::number(i), QString::number(savedValue.toDouble(), 'f', 2));
        }
}

QVariantList listYearBudget(Call &call, Ignored, const QString &item, const QString &year, const QString &inputType)
{
    auto rows = listBudgetItems(call, item, year, inputType);
    addSavedBudgetValues(call, rows, year, 12);
    return rows;
}

// Months count from "0" for January.
QVariantList listMonthBudget(Call &call, Ignored, const QString &code, const QString &year, const QString &month)
{
    const QString anyName, anyInputType;
    auto rows = listBudgetItems(call, anyName, year, anyInputType);
    rows.removeIf([&](const QVariant &row) { return value(row, "itemCode") != QVariant(code); });
    const QDate first(year.toInt(), month.toInt() + 1, 1);
    addSavedBudgetValues(call, rows, first.toString("yyyyMM"), first.daysInMonth());
    return rows;
}

QList<BudgetEnter> findBudgetEntries(Call &call, const BudgetEnter &searchCriteria)
{
    return call.database.find<BudgetEnter>("budget_date = ?1 and (code = ?2 or descript = ?3 or descript_en = ?3)",
                                           {searchCriteria.budgetDate, searchCriteria.code, searchCriteria.descript});
}

QList<BudgetEnterDto> listBudgetEnterTree(Call &call)
{
    QList<BudgetEnterDto> tree;
    // An item is stored with a year, such as "2026". Its values are stored with a month or a day.
    for (const auto &item : call.database.find<BudgetEnter>("length(budget_date) = 4 and parent_id = 0 order by id")) {
        BudgetEnterDto branch;
        branch.parentBudgetEnter = item;
        for (const auto &child : call.database.find<BudgetEnter>("parent_id = ?", {item.id.toDouble()}))
            branch.childrenList << toRecord<BudgetEnterItemDto>(QVariant::fromValue(child));
        tree << branch;
    }
    return tree;
}

} // namespace

CallHandlers budgetCallHandlers()
{
    return {
        {"budgetFacadeService.listBudgetValues", listYearBudget},
        {"budgetFacadeService.findBudgetValuesByParam", listYearBudget},
        {"budgetFacadeService.listBudgetValuesByMonth", listMonthBudget},
        {"budgetFacadeService.findBudgetEnter", findBudgetEntries},
        {"budgetFacadeService.saveBudgetMessage",
         [](Call &call, BudgetEnter item) {
             if (!findBudgetEntries(call, item).isEmpty())
                 throw CallRejected{call.localized("此编码/描述已存在", "This code or name already exists")};
             item.level = item.parentId > 0 ? 2 : 1; // 1 is the highest level
             call.database.save(item);
         }},
        {"budgetFacadeService.deleteBudgetEnter",
         [](Call &call, const BudgetEnter &item) {
             // The dates of the item's values begin with the year of the item.
             call.database.run("delete from budget_enter where code = ? and budget_date like ? || '%'",
                               {item.code, item.budgetDate});
         }},
        {"budgetFacadeService.listBudgetEnterTree", listBudgetEnterTree},
        {"budgetFacadeService.saveOrUpdateBudgetEnter",
         [](Call &call, BudgetEnter budgetValue) {
             call.database.run("delete from budget_enter where budget_date = ? and code = ?",
                               {budgetValue.budgetDate, budgetValue.code});
             call.database.save(budgetValue);
         }},
        {"budgetFacadeService.saveOrUpdateBudget",
         [](Call &call, Budget budgetValue) {
             call.database.run("delete from budget where budget_date = ? and item = ?",
                               {budgetValue.budgetDate, budgetValue.item});
             call.database.save(budgetValue);
         }},
    };
}
