#include "screens/sales/budget_enter_client.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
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
#include <numeric>

using namespace BudgetFacadeService;

namespace {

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

QString budgetItemKey(const QVariant &row)
{
    return value(row, "category").toString() + value(row, "itemCode").toString();
}

const QList<GridColumn> budgetItemColumns{
    {"group", "serial_number", 45},
    createChoiceTextColumn("category", "budget_kind", 95,
                           {{"rep_jour", "budget_of_report"}, {"custom", "budget_of_hotel"}}),
    {"item", "budget_item", 180},
    {.field = "total", .title = "total", .width = 120, .text = [](const QVariant &row) {
         return QVariant::fromValue(toRecord<BudgetDto>(row).total());
     }}};

// Returns the number in the name of a field for a value, such as "value3".
int numberOfValueField(const QByteArray &field) { return field.mid(int(qstrlen("value"))).toInt(); }

QList<GridColumn> createBudgetValueColumns(int count, const std::function<QString(int)> &titleFor)
{
    QList<GridColumn> columns;
    for (int i = 1; i <= count; ++i)
        columns << GridColumn{"value" + QByteArray::number(i), titleFor(i), 72};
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

void fetchBudgetValue(const CellValue &cell, const Callback<QVariant> &found)
{
    const auto returnCurrentValue = [=](const QList<BudgetDto> &items) {
        for (const auto &item : items)
            if (const auto row = QVariant::fromValue(item); budgetItemKey(row) == budgetItemKey(cell.row))
                return found(value(row, cell.field));
        found({});
    };
    listBudgetValues("", "", cell.sheetName, "", true, {UserManager::sessionContext(), returnCurrentValue});
}

void fetchBudgetOfDays(const QString &item, const QDate &month, const Callback<QList<BudgetDto>> &show)
{
    // The server counts the months from 0.
    listBudgetValuesByMonth("", item, QString::number(month.year()), QString::number(month.month() - 1), true, show);
}

// Functions for a sheet that shows the days of a month in rows of seven, so that the month fits on the screen.
struct BudgetWeekRows
{
    static QVariantList splitIntoWeeks(const QVariant &item, int days)
    {
        QVariantList weeks;
        for (int first = 1; first <= days; first += 7) {
            const int last = std::min(first + 6, days);
            QVariantMap week{{"item", item}, {"first", first}, {"days", QString("%1 – %2").arg(first).arg(last)}};
            for (int day = first; day <= last; ++day)
                week["value" + QString::number(day - first + 1)] = value(item, dayValueField(day));
            weeks << week;
        }
        return weeks;
    }
    static QByteArray dayValueField(int day) { return "value" + QByteArray::number(day); }
    static int dayOfMonth(const QVariant &week, const QByteArray &field)
    {
        return value(week, "first").toInt() + numberOfValueField(field) - 1;
    }
    static Money total(const QVariant &week)
    {
        Money total = 0;
        for (int i = 1; i <= 7; ++i)
            total += Money(value(week, dayValueField(i)).toDouble());
        return total;
    }
    static Money total(const QVariantList &weeks)
    {
        return std::accumulate(weeks.begin(), weeks.end(), Money(0),
                               [](Money sum, const QVariant &week) { return sum + total(week); });
    }
    static void saveDayValue(const CellValue &cell, const Callback<> &stored)
    {
        const auto field = dayValueField(dayOfMonth(cell.row, cell.field));
        auto item = value(cell.row, "item");
        setValue(item, field, value(cell.row, cell.field));
        saveBudgetValue({cell.sheetName, item, field, cell.name}, stored);
    }
    static void fetchDayValueFromServer(const CellValue &cell, const Callback<QVariant> &found)
    {
        const auto month = QDate::fromString(cell.sheetName.left(6), "yyyyMM");
        const auto field = dayValueField(dayOfMonth(cell.row, cell.field));
        fetchBudgetOfDays(value(value(cell.row, "item"), "itemCode").toString(), month,
                          {UserManager::sessionContext(), [=](const QList<BudgetDto> &items) {
                               found(items.isEmpty() ? QVariant() : value(QVariant::fromValue(items.first()), field));
                           }});
    }
};

// Edits the budget of an item for each day of a month. When the window closes, passes the sum of the days to
// `updateMonthTotal`.
class BudgetListClient : public AbstractWnd
{
public:
    BudgetListClient(const QVariant &item, const QDate &month, const std::function<void(Money)> &updateMonthTotal)
        : saveMonthTotal(updateMonthTotal)
    {
        const auto code = value(item, "itemCode").toString();
        const auto fetchWeeks = [=, this](const QString &, const ListCallback &show) {
            fetchBudgetOfDays(code, month, {this, [=, this](const QList<BudgetDto> &rows) {
                                                if (rows.isEmpty())
                                                    return show({});
                                                if (!originalMonthTotal)
                                                    originalMonthTotal = rows.first().total();
                                                show(BudgetWeekRows::splitIntoWeeks(QVariant::fromValue(rows.first()),
                                                                                    month.daysInMonth()));
                                            }});
        };
        dailyBudgetSheet = new AutoSaveSheet(
            {.source = fetchWeeks,
             .identity = "first",
             .fixedColumns =
                 {{"days", "date", 80},
                  {.field = "total",
                   .title = "total",
                   .width = 120,
                   .text = [](const QVariant &week) { return QVariant::fromValue(BudgetWeekRows::total(week)); }}},
             .valueColumns = createBudgetValueColumns(
                 7, [month](int day) { return DateUtils::getWeekNameOfDayNum((month.dayOfWeek() + day - 1) % 7); }),
             .save = BudgetWeekRows::saveDayValue,
             .fetchCurrentValue = BudgetWeekRows::fetchDayValueFromServer,
             .canEditInCell =
                 [month](const QVariant &week, const QByteArray &field) {
                     return BudgetWeekRows::dayOfMonth(week, field) <= month.daysInMonth();
                 },
             .allowsNegative = true});
        dailyBudgetSheet->setMinimumSize(Theme::size(860), Theme::size(190));
        auto *totalLabel = new QLabel;
        setStyleClass(totalLabel, "title");
        connect(dailyBudgetSheet, &AutoSaveSheet::changed, totalLabel,
                [=, this] { totalLabel->setText(BudgetWeekRows::total(dailyBudgetSheet->rows()).toString()); });
        showTitleBar(true);
        setTitleText(Language::text("budget_days", value(item, "item"),
                                    QLocale().toString(month, Language::text("calendar_title"))));
        Column{{dailyBudgetSheet, 1},
               Row{"total", totalLabel, stretch, createPushButton("close_label", this, [this] { dismiss(); })}}
            .attachTo(content());
        dailyBudgetSheet->load(dailyBudgetSheetName(month, budgetItemKey(item)));
    }

protected:
    void setInitialFocus() override { dailyBudgetSheet->setFocus(Qt::PopupFocusReason); }
    void closed() override
    {
        dailyBudgetSheet->runWhenAllSaved(
            {UserManager::sessionContext(),
             [previousTotal = originalMonthTotal, updateMonthTotal = saveMonthTotal](const QVariantList &rows) {
                 if (rows.isEmpty())
                     return;
                 const auto monthTotal = BudgetWeekRows::total(rows);
                 // If the user has entered a budget for the whole month, the days are empty. Their total of 0 must not
                 // replace this budget.
                 if (monthTotal != Money(0) || previousTotal.value_or(0) != Money(0))
                     updateMonthTotal(monthTotal);
             }});
    }

private:
    const std::function<void(Money)> saveMonthTotal;
    std::optional<Money> originalMonthTotal;
    AutoSaveSheet *dailyBudgetSheet;
};

} // namespace

BudgetEnterClient::BudgetEnterClient()
    : year(createYearComboBox())
{
    setRefreshButtonEnabled(true);
    auto *nameFilter = new QLineEdit;
    auto *monthlyOrDailyEntryFilter = new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + monthlyOrDailyEntryChoices);
    const auto fetchItems = [=](const QString &sheet, const ListCallback &show) {
        const auto item = nameFilter->text().trimmed(), inputType = monthlyOrDailyEntryFilter->value();
        if (item.isEmpty() && inputType.isEmpty())
            listBudgetValues("", item, sheet, inputType, true, show);
        else
            findBudgetValuesByParam("", item, sheet, inputType, show);
    };
    const auto isEnteredByMonth = [](const QVariant &item, const QByteArray &) {
        return value(item, "targetCode") != BudgetEnter::Daily;
    };
    monthlyBudgetSheet = new AutoSaveSheet(
        {.source = fetchItems,
         .identity = budgetItemKey,
         .fixedColumns = budgetItemColumns,
         .valueColumns =
             createBudgetValueColumns(12, [](int month) { return QStringLiteral("budget_months[%1]").arg(month - 1); }),
         .save = saveBudgetValue,
         .fetchCurrentValue = fetchBudgetValue,
         .canEditInCell = isEnteredByMonth,
         .openExternalEditor = [this](const QVariant &item, const QByteArray &month) { openDailyBudget(item, month); },
         .allowsNegative = true});
    connect(year, &QComboBox::activated, this, &BudgetEnterClient::refresh);
    connect(monthlyOrDailyEntryFilter, &QComboBox::activated, this, &BudgetEnterClient::refresh);
    connect(nameFilter, &QLineEdit::editingFinished, this, [=, this] {
        if (nameFilter->text() == lastSearchedName)
            return;
        lastSearchedName = nameFilter->text();
        refresh();
    });

    const auto budgetItemDeletionError = [](const QVariant &item) {
        return toRecord<BudgetDto>(item).isCustomItem() ? "" : "budget_only_own";
    };
    auto *actions = new ContextActionList<QVariant>(
        this,
        {createAddAction([this](const CompletionHandler &done) { openNewItemForm(done); }),
         {.caption = "delete_label",
          .icon = "delete",
          .refusalReason = budgetItemDeletionError,
          .question =
              [this](const QVariant &item) {
                  return Language::text("budget_delete", value(item, "item"), year->currentText());
              },
          .execute =
              [this](const QVariant &item, const CompletionHandler &done) {
                  BudgetEnter entry = BudgetEnter::createRecordForCurrentHotel();
                  entry.code = value(item, "itemCode").toString();
                  entry.budgetDate = year->currentText();
                  deleteBudgetEnter(entry, done);
              }},
         createReturnToHomeScreenAction()},
        [this] { return selectedItem(); });
    connect(actions, &ActionList::actionFinished, this, &BudgetEnterClient::refresh);
    Column{new ActionBar(actions),
           Row{"year", year, "budget_item", nameFilter, "budget_entered", monthlyOrDailyEntryFilter, stretch},
           {monthlyBudgetSheet, 1}}
        .attachTo(this);
}

void BudgetEnterClient::opened()
{
    resetYearChoices(year);
    refresh();
    monthlyBudgetSheet->setFocus();
}

void BudgetEnterClient::refresh() { monthlyBudgetSheet->load(year->currentText()); }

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
    const auto fetchParentItems = [](const SuggestedRecordsCallback &answer) {
        listBudgetEnterTree(BudgetEnter::createRecordForCurrentHotel(),
                            {UserManager::sessionContext(),
                             [answer](const auto &tree) { answer(toVariantRows(allPossibleBudgetParents(tree))); }});
    };
    auto item = BudgetEnter::createRecordForCurrentHotel();
    item.budgetDate = year->currentText();
    item.inputType = BudgetEnter::Monthly;
    auto *dialog = new FormDialog(
        "budget_new_item", item,
        {{"code", "code", new QLineEdit, FieldRules{.check = required("code_canot_null")}},
         {"descript", "budget_item", new QLineEdit, FieldRules{.check = required("not_is_null")}},
         {"parentId", "budget_parent", new SuggestDataInput(parentItemList, fetchParentItems)},
         {"inputType", "budget_entered", new ChoiceBox(monthlyOrDailyEntryChoices)},
         {"budgetDate", "year", createYearComboBox()}},
        [](BudgetEnter typed, const CompletionHandler &saved) {
            typed.descriptEn = typed.descript;
            typed.parentId = typed.parentId.orZero();
            typed.createUser = UserManager::getUserCode();
            auto example = BudgetEnter::createRecordForCurrentHotel();
            example.code = typed.code;
            example.descript = typed.descript;
            example.budgetDate = typed.budgetDate;
            findBudgetEnter(example, {UserManager::sessionContext(), [=](const QList<BudgetEnter> &existingItems) {
                                          if (existingItems.isEmpty())
                                              saveBudgetMessage(typed, saved);
                                          else
                                              TheAlert::show(Language::text("budget_item_exists"));
                                      }});
        });
    dialog->open(done);
}

void BudgetEnterClient::openDailyBudget(const QVariant &item, const QByteArray &month)
{
    const auto sheet = year->currentText();
    const QDate monthStart(sheet.toInt(), numberOfValueField(month), 1);
    const QPointer<AutoSaveSheet> budgetSheetOfYear = monthlyBudgetSheet;
    (new BudgetListClient(item, monthStart, [=](Money sum) {
        if (budgetSheetOfYear)
            budgetSheetOfYear->saveComputedValue(sheet, item, month, sum.toDouble());
    }))->open();
}
