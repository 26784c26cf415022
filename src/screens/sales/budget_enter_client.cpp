#include "screens/sales/budget_enter_client.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "hotel/price/price_setting.h"
#include "hotel/sales/budget_service.h"
#include "hotel/sales/budget_tables.h"
#include "hotel/staff/session.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/form_dialog.h"
#include "ui/grids/auto_save_sheet.h"
#include "ui/panels/dialog.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QComboBox>
#include <QLabel>

using namespace BudgetFacadeService; // the server's requests for the budget

namespace {

// Some requests have these additional arguments, which are always the same. Only the server knows their meaning.
constexpr auto alwaysEmpty = "";
constexpr bool alwaysTrue = true;

const ChoiceBox::Choices monthlyOrDailyEntryChoices{{BudgetEnter::Monthly, "budget_by_month"},
                                                    {BudgetEnter::Daily, "budget_by_day"}};

// Fills the box with the current year, and five years before and after it.
void resetYearChoices(QComboBox *box)
{
    const int currentYear = DateUtils::bizDate.value().date().year();
    box->clear();
    for (int year = currentYear - 5; year <= currentYear + 5; ++year)
        box->addItem(QString::number(year));
    box->setCurrentText(QString::number(currentYear));
}

QComboBox *createYearComboBox()
{
    auto *box = new QComboBox;
    resetYearChoices(box);
    return box;
}

// An item of the daily report and one of the hotel's own items can have the same code.
QString budgetItemKey(const QVariant &row)
{
    return value(row, "category").toString() + value(row, "itemCode").toString();
}

// The budget contains the items of the daily report ("rep_jour"), and those that the hotel has defined ("custom").
const QList<GridColumn> budgetItemColumns{
    {"group" /* the row's number */, "serial_number", 45},
    createChoiceTextColumn("category", "budget_kind", 95,
                           {{"rep_jour", "budget_of_report"}, {"custom", "budget_of_hotel"}}),
    {"item", "budget_item", 180},
    {.field = "total", .title = "total", .width = 120, .text = [](const QVariant &row) {
         return QVariant::fromValue(toRecord<BudgetDto>(row).total());
     }}};

// The fields with the budget of a month or day, such as "value3" for March or the third day.
const QByteArray valueFieldPrefix = "value";
QByteArray budgetValueField(int monthOrDay) { return valueFieldPrefix + QByteArray::number(monthOrDay); }
int monthOrDayOfValueField(const QByteArray &field) { return field.mid(valueFieldPrefix.size()).toInt(); }

QList<GridColumn> createBudgetValueColumns(int count, const std::function<QString(int)> &titleFor)
{
    QList<GridColumn> columns;
    for (int i = 1; i <= count; ++i)
        columns << GridColumn{budgetValueField(i), titleFor(i), 72};
    return columns;
}

void saveBudgetValue(const CellValue &cell, const Callback<> &stored)
{
    const auto row = toRecord<BudgetDto>(cell.row);
    const auto period = periodOfBudgetColumn(cell.sheetName, cell.field);
    if (row.isCustomItem())
        saveOrUpdateBudgetEnter(row.createValueRecordForCustomItem(period, cell.field), stored);
    else
        saveOrUpdateBudget(row.createValueRecordForDailyReportItem(period, cell.field), stored);
}

void fetchBudgetOfYear(const QString &year, const Callback<QList<BudgetDto>> &show)
{
    constexpr auto allItems = "", allInputTypes = "";
    listBudgetValues(alwaysEmpty, allItems, year, allInputTypes, alwaysTrue, show);
}

void fetchBudgetOfDays(const QString &itemCode, const QDate &month, const Callback<QList<BudgetDto>> &show)
{
    const int monthFromZero = month.month() - 1; // 0 is January
    listBudgetValuesByMonth(alwaysEmpty, itemCode, QString::number(month.year()), QString::number(monthFromZero),
                            alwaysTrue, show);
}

void fetchMonthlyBudgetValue(const CellValue &cell, const Callback<QVariant> &found)
{
    const auto returnCurrentValue = [=](const QList<BudgetDto> &items) {
        for (const auto &item : items) {
            const auto row = QVariant::fromValue(item);
            if (budgetItemKey(row) == budgetItemKey(cell.row)) {
                found(value(row, cell.field));
                return;
            }
        }
        found({}); // a colleague has deleted the item
    };
    fetchBudgetOfYear(cell.sheetName, {UserManager::sessionContext(), returnCurrentValue});
}

// Splits the budget of a month into rows of seven days, so that it fits on the screen. The first row begins with the
// first of the month, whatever weekday that is. In each row, "value1" to "value7" are the budgets of its days, and
// "budgetOfMonth" is the server's record for the whole month.
QVariantList splitBudgetIntoWeeks(const BudgetDto &budgetOfMonth, int daysInMonth)
{
    const auto monthRow = QVariant::fromValue(budgetOfMonth);
    QVariantList weeks;
    for (int firstDay = 1; firstDay <= daysInMonth; firstDay += 7) {
        const int lastDay = std::min(firstDay + 6, daysInMonth);
        QVariantMap week{{"budgetOfMonth", monthRow},
                         {"firstDay", firstDay},
                         {"days", QString("%1 – %2").arg(firstDay).arg(lastDay)}};
        for (int day = firstDay; day <= lastDay; ++day)
            week[budgetValueField(day - firstDay + 1)] = value(monthRow, budgetValueField(day));
        weeks << week;
    }
    return weeks;
}

// Returns the day of the month for a field of a week. For example, "value2" is the 9th if the week begins with the 8th.
int dayOfBudgetCell(const QVariant &week, const QByteArray &field)
{
    const int column = monthOrDayOfValueField(field); // 1 to 7
    return value(week, "firstDay").toInt() + column - 1;
}

Money totalBudgetOfWeek(const QVariant &week)
{
    Money total = 0;
    for (int column = 1; column <= 7; ++column)
        total += Money(value(week, budgetValueField(column)).toDouble());
    return total;
}

Money totalBudgetOfWeeks(const QVariantList &weeks)
{
    Money total = 0;
    for (const auto &week : weeks)
        total += totalBudgetOfWeek(week);
    return total;
}

void saveDailyBudgetValue(const CellValue &cell, const Callback<> &stored)
{
    // The week shows parts of the month's record, so the value is saved there.
    const auto fieldInMonth = budgetValueField(dayOfBudgetCell(cell.row, cell.field));
    auto budgetOfMonth = value(cell.row, "budgetOfMonth");
    setValue(budgetOfMonth, fieldInMonth, value(cell.row, cell.field));
    auto cellOfMonth = cell;
    cellOfMonth.row = budgetOfMonth;
    cellOfMonth.field = fieldInMonth;
    saveBudgetValue(cellOfMonth, stored);
}

void fetchDailyBudgetValue(const CellValue &cell, const Callback<QVariant> &found)
{
    const auto fieldInMonth = budgetValueField(dayOfBudgetCell(cell.row, cell.field));
    const auto returnCurrentValue = [=](const QList<BudgetDto> &items) {
        found(items.isEmpty() ? QVariant() : value(QVariant::fromValue(items.first()), fieldInMonth));
    };
    const auto itemCode = value(value(cell.row, "budgetOfMonth"), "itemCode").toString();
    // The sheet's name consists of the month and budgetItemKey(), for example "202603 custom1000".
    const auto yearAndMonth = cell.sheetName.left(6);
    fetchBudgetOfDays(itemCode, QDate::fromString(yearAndMonth, "yyyyMM"),
                      {UserManager::sessionContext(), returnCurrentValue});
}

// Edits the budget of an item for each day of a month. When the window closes, passes the sum of the days to
// `updateMonthTotal`.
class BudgetListClient : public AbstractWnd
{
public:
    BudgetListClient(const QVariant &item, const QDate &month, const std::function<void(Money)> &updateMonthTotal)
        : itemCode(value(item, "itemCode").toString())
        , month(month)
        , updateMonthTotal(updateMonthTotal)
        , dailyBudgetSheet(createSheet())
    {
        dailyBudgetSheet->setMinimumSize(Theme::size(860), Theme::size(190));
        auto *totalLabel = new QLabel;
        setStyleClass(totalLabel, "title");
        connect(dailyBudgetSheet, &AutoSaveSheet::changed, totalLabel,
                [=, this] { totalLabel->setText(totalBudgetOfWeeks(dailyBudgetSheet->rows()).toString()); });
        showTitleBar(true);
        const auto monthAndYearFormat = Language::text("calendar_title"); // such as "MMMM yyyy"
        setTitleText(Language::text("budget_days", value(item, "item"), QLocale().toString(month, monthAndYearFormat)));
        Column{{dailyBudgetSheet, 1},
               Row{"total", totalLabel, stretch, createPushButton("close_label", this, [this] { dismiss(); })}}
            .attachTo(content());
        dailyBudgetSheet->load(dailyBudgetSheetName(month, budgetItemKey(item)));
    }

protected:
    void setInitialFocus() override { dailyBudgetSheet->setFocus(Qt::PopupFocusReason); }
    void closed() override
    {
        // The last values may be saved after this window was deleted, so the callback can't use `this`.
        const auto totalWhenOpened = originalMonthTotal.value_or(0); // 0 if the days weren't loaded
        const auto passTotalOfSavedWeeks = [totalWhenOpened, update = updateMonthTotal](const QVariantList &weeks) {
            if (!weeks.isEmpty())
                passMonthTotal(totalBudgetOfWeeks(weeks), totalWhenOpened, update);
        };
        dailyBudgetSheet->runWhenAllSaved({UserManager::sessionContext(), passTotalOfSavedWeeks});
    }

private:
    // If the user has entered a budget for the whole month, the days are empty. Their total of 0 must not replace this
    // budget.
    static void passMonthTotal(Money total, Money totalWhenOpened, const std::function<void(Money)> &updateMonthTotal)
    {
        const bool hasOrHadDailyBudget = total != Money(0) || totalWhenOpened != Money(0);
        if (hasOrHadDailyBudget)
            updateMonthTotal(total);
    }

    AutoSaveSheet *createSheet()
    {
        const auto weekdayTitle = [month = month](int column) {
            return DateUtils::getWeekNameOfDayNum(weekdayFromSunday(month.addDays(column - 1)));
        };
        const auto isDayInMonth = [month = month](const QVariant &week, const QByteArray &field) {
            return dayOfBudgetCell(week, field) <= month.daysInMonth();
        };
        return new AutoSaveSheet(
            {.source = [this](const QString &, const ListCallback &show) { fetchWeeks(show); },
             .identity = "firstDay",
             .fixedColumns = {{"days", "date", 80},
                              {.field = "total",
                               .title = "total",
                               .width = 120,
                               .text =
                                   [](const QVariant &week) { return QVariant::fromValue(totalBudgetOfWeek(week)); }}},
             .valueColumns = createBudgetValueColumns(7, weekdayTitle),
             .save = saveDailyBudgetValue,
             .fetchCurrentValue = fetchDailyBudgetValue,
             .canEditInCell = isDayInMonth,
             .allowsNegative = true});
    }

    void fetchWeeks(const ListCallback &show)
    {
        const auto showWeeks = [this, show](const QList<BudgetDto> &items) {
            if (items.isEmpty()) {
                show({});
                return;
            }
            const auto &budgetOfMonth = items.first();
            if (!originalMonthTotal)
                originalMonthTotal = budgetOfMonth.total();
            show(splitBudgetIntoWeeks(budgetOfMonth, month.daysInMonth()));
        };
        fetchBudgetOfDays(itemCode, month, {this, showWeeks});
    }

    const QString itemCode;
    const QDate month;
    const std::function<void(Money)> updateMonthTotal;
    std::optional<Money> originalMonthTotal; // set when the days are loaded for the first time
    AutoSaveSheet *const dailyBudgetSheet;
};

void fetchPossibleBudgetParents(const SuggestedRecordsCallback &answer)
{
    const auto answerWithParents = [answer](const QList<BudgetEnterDto> &tree) {
        answer(toVariantRows(allPossibleBudgetParents(tree)));
    };
    listBudgetEnterTree(BudgetEnter::createRecordForCurrentHotel(), {UserManager::sessionContext(), answerWithParents});
}

void saveNewBudgetItem(BudgetEnter item, const CompletionHandler &saved)
{
    item.descriptEn = item.descript;        // the form has only one field for the name
    item.parentId = item.parentId.orZero(); // 0 for an item at the top of the tree
    item.createUser = UserManager::getUserCode();
    const auto saveUnlessDuplicate = [=](const QList<BudgetEnter> &existingItems) {
        if (existingItems.isEmpty())
            saveBudgetMessage(item, saved);
        else // the form stays open
            TheAlert::show(Language::text("budget_item_exists"));
    };
    auto searchCriteria = BudgetEnter::createRecordForCurrentHotel();
    searchCriteria.code = item.code;
    searchCriteria.descript = item.descript;
    searchCriteria.budgetDate = item.budgetDate; // the year
    findBudgetEnter(searchCriteria, {UserManager::sessionContext(), saveUnlessDuplicate});
}

} // namespace

BudgetEnterClient::BudgetEnterClient()
    : yearComboBox(createYearComboBox())
    , itemFilter(new QLineEdit)
    , monthlyOrDailyEntryFilter(new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + monthlyOrDailyEntryChoices))
    , monthlyBudgetSheet(createMonthlyBudgetSheet())
{
    setRefreshButtonEnabled(true);
    connect(yearComboBox, &QComboBox::activated, this, &BudgetEnterClient::refresh);
    connect(monthlyOrDailyEntryFilter, &QComboBox::activated, this, &BudgetEnterClient::refresh);
    connect(itemFilter, &QLineEdit::editingFinished, this, &BudgetEnterClient::searchIfItemFilterChanged);
    auto *actions = createActions();
    connect(actions, &ActionList::actionFinished, this, &BudgetEnterClient::refresh);
    Column{new ActionBar(actions),
           Row{"year", yearComboBox, "budget_item", itemFilter, "budget_entered", monthlyOrDailyEntryFilter, stretch},
           {monthlyBudgetSheet, 1}}
        .attachTo(this);
}

AutoSaveSheet *BudgetEnterClient::createMonthlyBudgetSheet()
{
    // The text is a list, in which January has the index 0.
    const auto monthTitle = [](int month) { return QStringLiteral("budget_months[%1]").arg(month - 1); };
    const auto isEnteredByMonth = [](const QVariant &item, const QByteArray &) {
        // Only the hotel's own items can be entered by day. Their rows have the `inputType` in this field.
        const auto inputType = value(item, "targetCode");
        return inputType != BudgetEnter::Daily;
    };
    return new AutoSaveSheet(
        {.source = [this](const QString &year, const ListCallback &show) { fetchItems(year, show); },
         .identity = budgetItemKey,
         .fixedColumns = budgetItemColumns,
         .valueColumns = createBudgetValueColumns(12, monthTitle),
         .save = saveBudgetValue,
         .fetchCurrentValue = fetchMonthlyBudgetValue,
         .canEditInCell = isEnteredByMonth,
         .openExternalEditor = [this](const QVariant &item,
                                      const QByteArray &monthField) { openDailyBudget(item, monthField); },
         .allowsNegative = true});
}

ActionList *BudgetEnterClient::createActions()
{
    const auto deletionError = [](const QVariant &item) {
        return toRecord<BudgetDto>(item).isCustomItem() ? "" : "budget_only_own";
    };
    const auto deletionQuestion = [this](const QVariant &item) {
        return Language::text("budget_delete", value(item, "item"), yearComboBox->currentText());
    };
    const auto deleteItem = [this](const QVariant &item, const CompletionHandler &done) {
        auto deletedItem = BudgetEnter::createRecordForCurrentHotel();
        deletedItem.code = value(item, "itemCode").toString();
        deletedItem.budgetDate = yearComboBox->currentText();
        deleteBudgetEnter(deletedItem, done);
    };
    return new ContextActionList<QVariant>(
        this,
        {createAddAction([this](const CompletionHandler &done) { openNewItemForm(done); }),
         {.caption = "delete_label",
          .icon = "delete",
          .refusalReason = deletionError,
          .question = deletionQuestion,
          .execute = deleteItem},
         createReturnToHomeScreenAction()},
        [this] { return selectedItem(); });
}

void BudgetEnterClient::opened()
{
    resetYearChoices(yearComboBox); // also selects the current year again
    refresh();
    monthlyBudgetSheet->setFocus();
}

void BudgetEnterClient::refresh() { monthlyBudgetSheet->load(yearComboBox->currentText()); }

void BudgetEnterClient::fetchItems(const QString &year, const ListCallback &show)
{
    const auto item = itemFilter->text().trimmed();
    const auto inputType = monthlyOrDailyEntryFilter->value();
    const bool isFiltered = !item.isEmpty() || !inputType.isEmpty();
    if (isFiltered)
        findBudgetValuesByParam(alwaysEmpty, item, year, inputType, show);
    else
        fetchBudgetOfYear(year, show);
}

// The field emits editingFinished() also if the user leaves it without a change.
void BudgetEnterClient::searchIfItemFilterChanged()
{
    if (itemFilter->text() == lastSearchedItem)
        return;
    lastSearchedItem = itemFilter->text();
    refresh();
}

QVariant BudgetEnterClient::selectedItem() const
{
    const auto cell = monthlyBudgetSheet->currentIndex();
    return cell.isValid() ? monthlyBudgetSheet->rows().value(cell.row()) : QVariant();
}

void BudgetEnterClient::openNewItemForm(const CompletionHandler &done)
{
    static constexpr CodeListDefinition parentItemList{
        .key = "id",
        .descript = "descript",
        .searchedFields = {"descript", "code"},
        .columns = {{{"code", "code", 90}, {"descript", "budget_item", 200}}},
        .inputHidesCode = true};
    auto item = BudgetEnter::createRecordForCurrentHotel();
    item.budgetDate = yearComboBox->currentText();
    item.inputType = BudgetEnter::Monthly;
    auto *dialog =
        new FormDialog("budget_new_item", item,
                       {{"code", "code", new QLineEdit, FieldRules{.check = required("code_canot_null")}},
                        {"descript", "budget_item", new QLineEdit, FieldRules{.check = required("not_is_null")}},
                        {"parentId", "budget_parent", new SuggestDataInput(parentItemList, fetchPossibleBudgetParents)},
                        {"inputType", "budget_entered", new ChoiceBox(monthlyOrDailyEntryChoices)},
                        {"budgetDate", "year", createYearComboBox()}},
                       saveNewBudgetItem);
    dialog->open(done);
}

void BudgetEnterClient::openDailyBudget(const QVariant &item, const QByteArray &monthField)
{
    const auto year = yearComboBox->currentText();
    const QDate month(year.toInt(), monthOrDayOfValueField(monthField), 1);
    // This screen may be deleted before the last days are saved.
    const QPointer<AutoSaveSheet> sheet = monthlyBudgetSheet;
    const auto updateMonthTotal = [=](Money sum) {
        if (sheet)
            sheet->saveComputedValue(year, item, monthField, sum.toDouble());
    };
    auto *dialog = new BudgetListClient(item, month, updateMonthTotal);
    dialog->open();
}
