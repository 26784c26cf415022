#include "screens/prices/days/day_price_editor.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/rate_service.h"
#include "screens/prices/days/day_price_model.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/grids/sheet_table.h"
#include "ui/input/shortcut.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>

namespace {

constexpr int maxShownDays = 370; // a little more than a year
constexpr int maxListedConflicts = 10;

} // namespace

DayPriceEditor::DayPriceEditor(SelectedRatecodePrices &selection)
    : selectedRateAndRoomType(selection)
    , priceModel(new DayPriceModel(this))
    , priceTable(new SheetTable(priceModel))
    , unsavedLabel(new QLabel)
{
    const auto createButtonWithShortcut = [this](const char *text, const QKeySequence &keys, auto press) {
        auto *button = createPushButton(text, this, press);
        bindShortcut(button, keys);
        return button;
    };
    saveButton = createButtonWithShortcut("save", addAltToCharacterKey('S'), [this] { savePrices(); });
    setStyleClass(saveButton, "primary");
    setStyleClass(unsavedLabel, "warning");
    auto *weekButton =
        createButtonWithShortcut("rates_week", addAltToCharacterKey('W'), [this] { selectRowsOfWeek(); });
    auto *monthButton =
        createButtonWithShortcut("rates_month", addAltToCharacterKey('M'), [this] { selectRowsOfMonth(); });
    auto *copyDownButton = createButtonWithShortcut("rates_copy_down", Qt::CTRL | Qt::Key_D,
                                                    [this] { priceTable->copyFirstSelectedRowDown(); });
    auto *cancelButton = createPushButton("cancelLabel", this, [this] { Q_EMIT leaveRequested(); });
    Column{noMargin,
           Row{noMargin, weekButton, monthButton, copyDownButton, stretch},
           {priceTable, 1},
           Row{noMargin, stretch, unsavedLabel, saveButton, cancelButton}}
        .attachTo(this);
    const auto reloadPrices = [this] {
        const QStringList rmtypes = priceModel->shownPriceSheet().rmtypes(); // a copy, because the sheet is replaced
        startEditing(rmtypes);
    };
    // Registers this view, so that the user is asked before unsaved prices are lost.
    new UnsavedChanges(this, {.isModified = [this] { return hasUnsavedPrices(); }, .discard = reloadPrices});
    connect(priceModel, &DayPriceModel::priceSheetChanged, this, &DayPriceEditor::showUnsavedState);
    connect(priceTable, &SheetTable::uncommittedInputChanged, this, &DayPriceEditor::showUnsavedState);
}

bool DayPriceEditor::hasUnsavedPrices() const
{
    return priceModel->shownPriceSheet().hasPriceChange() || priceTable->hasUncommittedInput();
}

void DayPriceEditor::showUnsavedState()
{
    unsavedLabel->setText(hasUnsavedPrices() ? Language::text("rates_unsaved") : QString());
    saveButton->setEnabled(hasUnsavedPrices());
}

void DayPriceEditor::selectRowsOfWeek()
{
    const int currentRow = priceTable->currentIndex().row(); // -1 without days; selectRows() then does nothing
    const int daysSinceSunday = weekdayFromSunday(priceModel->shownPriceSheet().date(currentRow));
    const int sunday = currentRow - daysSinceSunday;
    priceTable->selectRows(sunday, sunday + 6); // ignores days outside of the table
}

void DayPriceEditor::selectRowsOfMonth()
{
    const int currentRow = priceTable->currentIndex().row();
    const auto date = priceModel->shownPriceSheet().date(currentRow);
    const int firstOfMonth = currentRow - date.day() + 1;
    priceTable->selectRows(firstOfMonth, firstOfMonth + date.daysInMonth() - 1); // ignores days outside of the table
}

void DayPriceEditor::startEditing(const QStringList &rmtypes)
{
    priceModel->setShownPriceSheet({});
    if (!selectedRateAndRoomType.ratecode()) // it is still loading
        return;
    const auto &ratecode = *selectedRateAndRoomType.ratecode();
    const auto today = DateUtils::serverTime().date();
    const auto firstDay = std::max(today, ratecode.dateBegin.date());
    const int dayCount = int(std::min<qint64>(maxShownDays, firstDay.daysTo(ratecode.dateEnd.date()) + 1));
    const PriceSheet emptySheet(firstDay, std::max(0, dayCount), rmtypes); // without days if the rate code has ended
    fetchPrices(emptySheet, [this](const PriceSheet &current) { showPrices(current); });
}

void DayPriceEditor::showPrices(const PriceSheet &current)
{
    const auto selectedRoomType = current.rmtypes().indexOf(selectedRateAndRoomType.roomType());
    const int column = int(std::max<qsizetype>(0, selectedRoomType)); // the first one if it isn't listed
    priceModel->setShownPriceSheet(current);
    priceTable->setCurrentIndex(priceModel->index(0, column));
    priceTable->setFocus();
}

void DayPriceEditor::fetchPrices(const PriceSheet &sheetToFill,
                                 const std::function<void(const PriceSheet &current)> &handlePrices)
{
    const auto fillSheet = [sheetToFill, handlePrices](const QList<CodeRatecodeDetail> &prices) {
        auto current = sheetToFill;
        current.load(prices);
        handlePrices(current);
    };
    // Without days, `lastDay` is before `firstDay`. Then the reply contains no prices, and the table is shown without
    // rows.
    const auto firstDay = sheetToFill.date(0).startOfDay();
    const auto lastDay = sheetToFill.date(sheetToFill.days() - 1).startOfDay();
    constexpr int requiredByServer = 1;
    const Num notSet;
    RatecodeFacadeService::findByCodeAndDateAndRmtypes(selectedRateAndRoomType.ratecode()->code, firstDay, lastDay,
                                                       sheetToFill.rmtypes().join(u','), requiredByServer, notSet,
                                                       notSet, {this, latestPriceRequest(fillSheet)});
}

// Fetches the current prices first, to find out whether a colleague has changed some of them meanwhile.
void DayPriceEditor::savePrices()
{
    if (!selectedRateAndRoomType.ratecode())
        return;
    const bool isAnyPriceInvalid = focusFirstInvalidField(priceTable);
    if (isAnyPriceInvalid)
        return;
    const auto &editedSheet = priceModel->shownPriceSheet();
    const PriceSheet emptySheet(editedSheet.date(0), editedSheet.days(), editedSheet.rmtypes());
    fetchPrices(emptySheet, [this](const PriceSheet &current) { sendPricesOrAskAboutConflicts(current); });
}

void DayPriceEditor::sendPricesOrAskAboutConflicts(const PriceSheet &current)
{
    auto conflicts = listConflicts(current);
    if (conflicts.isEmpty()) {
        sendAllPrices();
        return;
    }
    if (conflicts.size() > maxListedConflicts)
        conflicts = conflicts.first(maxListedConflicts) << QStringLiteral("…");
    confirmOverwritingServerChanges(u'\n' + conflicts.join(u'\n'), {this, &DayPriceEditor::sendAllPrices},
                                    {this, [this, current] { acceptServerPrices(current); }});
}

QStringList DayPriceEditor::listConflicts(const PriceSheet &current) const
{
    const auto &editedSheet = priceModel->shownPriceSheet();
    QStringList conflicts;
    for (int day = 0; day < editedSheet.days(); ++day)
        for (int rmtype = 0; rmtype < editedSheet.rmtypes().size(); ++rmtype)
            if (editedSheet.hasConflict(day, rmtype, current))
                conflicts << DateUtils::format(editedSheet.date(day).startOfDay(), "MM-DD EEE") + u' ' +
                                 editedSheet.rmtypes()[rmtype] + ": " + current.price(day, rmtype).toString();
    return conflicts;
}

void DayPriceEditor::sendAllPrices()
{
    sendRequestsOneByOne(priceModel->shownPriceSheet().buildSaveRequests(*selectedRateAndRoomType.ratecode()));
}

// Keeps the prices that colleagues have changed. The user's other prices stay unsaved until the user saves again.
void DayPriceEditor::acceptServerPrices(const PriceSheet &current)
{
    const auto cell = priceTable->currentIndex();
    auto sheet = priceModel->shownPriceSheet();
    sheet.acceptServerPrices(current);
    priceModel->setShownPriceSheet(sheet);
    priceTable->setCurrentIndex(priceModel->index(cell.row(), cell.column()));
}

// Sends the requests one after the other. If a request fails, its prices and those of the remaining requests stay
// highlighted as unsaved.
void DayPriceEditor::sendRequestsOneByOne(QList<CodeRatecodeDetailDtoS> requests)
{
    if (requests.isEmpty()) {
        hideNotSavedToast();
        Q_EMIT pricesSaved();
        return;
    }
    const auto request = requests.takeFirst();
    const auto sendNextRequest = [this, request, requests] {
        priceModel->markSentPricesAsSaved(request);
        sendRequestsOneByOne(requests);
    };
    constexpr auto requiredByServer = "1";
    RatecodeFacadeService::saveOrUpdateCodeRatecodeDetail(request, requiredByServer, {this, sendNextRequest},
                                                          createSaveErrorHandler());
}
