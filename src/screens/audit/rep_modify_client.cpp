#include "screens/audit/rep_modify_client.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/report/report_service.h"
#include "ui/dates/date_field.h"
#include "ui/forms/record_store.h"
#include "ui/grids/auto_save_sheet.h"
#include "ui/panels/the_alert.h"

#include <QLabel>

using namespace RepJourHistoryCustomFacadeService; // the server's requests for reports of past days

namespace {

QString formatAmount(const QVariant &row, const QByteArray &field)
{
    return QString::number(value(row, field).toDouble(), 'f', 2);
}

GridColumn createFigureColumn(const QByteArray &field, const char *title)
{
    return {.field = field, .title = title, .text = [field](const QVariant &row) { return formatAmount(row, field); }};
}

void fetchEditableReportRows(const QDateTime &day, const ListCallback &rows)
{
    RepJourHistoryCustom reportFilter;
    reportFilter.bizDate = day;
    listRepJourHistoryCustom(reportFilter, rows);
}

// Before each save, the current record is fetched again, so that a colleague's changes to it are kept. The server can
// only return all rows of the day.
const RecordStore<RepJourHistoryCustom> reportRowRecordStore{
    .find = createFetchRecordFromListFunction<RepJourHistoryCustom>(
        [](const RepJourHistoryCustom &record, const ListCallback &rows) {
            fetchEditableReportRows(record.bizDate, rows);
        }),
    .update = saveOrUpdateRepJourHistoryCustom};

void saveCorrection(const CellValue &cell, const Callback<> &saved)
{
    const auto applyCorrection = [cell](RepJourHistoryCustom &current) {
        // Only a QVariant gives access to a field by its name.
        auto row = QVariant::fromValue(current);
        setValue(row, cell.field, value(cell.row, cell.field));
        current = toRecord<RepJourHistoryCustom>(row);
    };
    reportRowRecordStore.modify(cell.row, applyCorrection, saved);
}

void fetchCurrentCellValue(const CellValue &cell, const Callback<QVariant> &current)
{
    reportRowRecordStore.fetchCurrent(
        cell.row, [=](const RepJourHistoryCustom &row) { current(value(QVariant::fromValue(row), cell.field)); });
}

const QList<GridColumn> reportValueColumns{createFigureColumn("day", "rep_jour_custom_day"),
                                           createFigureColumn("month", "rep_jour_custom_month"),
                                           createFigureColumn("year", "rep_jour_custom_year")};

} // namespace

RepModifyClient::RepModifyClient()
    : selectedDate(new DateField)
    , reDate(new DateField) // the day whose reports are generated again; changes with `selectedDate`
    , changesLabel(new QLabel)
    , dg(new AutoSaveSheet(
          {.source = [this](const QString &day, const ListCallback &show) { fetchRowsAndKeepOriginals(day, show); },
           .fixedColumns = {{"descript|descriptEn", "rep_jour_custom_biz_jour" /* "Item" */, 200}},
           .valueColumns = reportValueColumns,
           .save = saveCorrection,
           .fetchCurrentValue = fetchCurrentCellValue,
           .isRecordPerRow = true,
           .allowsNegative = true,
           .enterDirection = Qt::Vertical}))
{
    setRefreshButtonEnabled(true);
    changesLabel->setWordWrap(true);
    connect(selectedDate, &DateField::selectedDateChanged, this, [this] {
        refresh();
        reDate->setSelectedDate(selectedDate->selectedDate());
    });
    connect(dg, &AutoSaveSheet::changed, this, &RepModifyClient::showAmountChanges);
    callNowAndOnLanguageChange(this, [this] { showAmountChanges(); });
    Column{Row{noMargin, "biz_date", selectedDate, fixedSpace(Theme::size(3 * Theme::Gap)),
               "rep_jour_custom_rebuild_day" /* "Reports of" */, reDate,
               createPushButton("handle_report_again", this, [this] { rebuildReportsOfDay(); }), stretch,
               createPushButton("quit" /* "Close" */, this, [] { Views::openClient(StaticConst::CLIENT_HOME); })},
           {dg, 1},
           changesLabel}
        .attachTo(this);
}

void RepModifyClient::opened()
{
    const auto lastClosedDay = DateUtils::addDays(DateUtils::bizDate, -1);
    const QSignalBlocker blocker(selectedDate); // `reDate` only follows the days that the user selects
    selectedDate->setSelectedDate(lastClosedDay);
    refresh();
    dg->setFocus();
}

void RepModifyClient::refresh()
{
    originalRows.clear();
    dg->load(DateUtils::format(selectedDate->selectedDate(), isoDateFormat)); // the sheets are named after their days
}

void RepModifyClient::fetchRowsAndKeepOriginals(const QString &day, const ListCallback &show)
{
    const auto keepOriginalRows = [this, show](const Container &answer) {
        for (const auto &row : answer.results) {
            const auto id = valueToText(value(row, "id"));
            if (!originalRows.contains(id)) // the sheet may load the rows again after an edit
                originalRows[id] = row;
        }
        show(answer.results);
    };
    fetchEditableReportRows(DateUtils::parseDateString(day), Callback<Container>{this, keepOriginalRows});
}

// Lists the edited amounts below the sheet, such as "Rooms, Day: 100.00 → 120.00".
void RepModifyClient::showAmountChanges()
{
    QStringList changes;
    for (const auto &row : dg->rows()) {
        const Num id = value(row, "id").toDouble(); // unlike a double, its text never has an exponent
        const auto originalRow = originalRows.value(id.toString());
        if (!originalRow.isValid())
            continue;
        for (const auto &column : reportValueColumns) {
            const auto before = formatAmount(originalRow, column.field), after = formatAmount(row, column.field);
            if (before != after)
                changes << localizedValue(row, "descript|descriptEn").toString() + ", " + Language::text(column.title) +
                               ": " + before + " → " + after;
        }
    }
    changesLabel->setText(changes.join(u'\n'));
}

void RepModifyClient::rebuildReportsOfDay()
{
    const auto dayToRebuild = reDate->selectedDate();
    const bool isDayClosed = dayToRebuild < DateUtils::bizDate;
    if (!dayToRebuild.isValid() || !isDayClosed) {
        TheAlert::show(Language::text("rep_jour_custom_date_error"));
        return;
    }
    const auto refreshWithMessage = [this] {
        refresh();
        TheAlert::show(Language::text("rep_jour_custom_reBuild" /* "Rebuilt." */));
    };
    const auto sendRebuildRequest = [this, dayToRebuild, refreshWithMessage] {
        updateReBuildReport(dayToRebuild, {contextWhileOpen(), refreshWithMessage});
    };
    const bool hasUserEditedAmounts = !changesLabel->text().isEmpty();
    const bool mayOverwriteEdits = hasUserEditedAmounts && dayToRebuild == selectedDate->selectedDate();
    if (mayOverwriteEdits)
        TheAlert::confirm(Language::text("rep_jour_custom_lost"), {this, sendRebuildRequest});
    else
        sendRebuildRequest();
}
