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

constexpr int maxShownDays = 370, maxListedConflicts = 10;

}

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
    const auto selectRowsOfWeek = [this] {
        const int currentRow = priceTable->currentIndex().row(),
                  firstRowOfWeek = currentRow - priceModel->shownPriceSheet().date(currentRow).dayOfWeek() % 7;
        priceTable->selectRows(firstRowOfWeek, firstRowOfWeek + 6);
    };
    const auto selectRowsOfMonth = [this] {
        const int currentRow = priceTable->currentIndex().row();
        const auto date = priceModel->shownPriceSheet().date(currentRow);
        priceTable->selectRows(currentRow - date.day() + 1, currentRow - date.day() + date.daysInMonth());
    };
    auto *saveButton = createButtonWithShortcut("save", addAltToCharacterKey('S'), [this] { savePrices(); });
    setStyleClass(saveButton, "primary");
    setStyleClass(unsavedLabel, "warning");
    Column{noMargin,
           Row{noMargin, createButtonWithShortcut("rates_week", addAltToCharacterKey('W'), selectRowsOfWeek),
               createButtonWithShortcut("rates_month", addAltToCharacterKey('M'), selectRowsOfMonth),
               createButtonWithShortcut("rates_copy_down", Qt::CTRL | Qt::Key_D,
                                        [this] { priceTable->copyFirstSelectedRowDown(); }),
               stretch},
           {priceTable, 1},
           Row{noMargin, stretch, unsavedLabel, saveButton,
               createPushButton("cancelLabel", this, [this] { Q_EMIT leaveRequested(); })}}
        .attachTo(this);
    const auto hasUnsavedPrices = [this] {
        return priceModel->shownPriceSheet().hasPriceChange() || priceTable->hasUncommittedInput();
    };
    new UnsavedChanges(this, {.isModified = hasUnsavedPrices, .discard = [this] {
                                  startEditing(QStringList(priceModel->shownPriceSheet().rmtypes()));
                              }});
    const auto showUnsavedState = [=, this] {
        unsavedLabel->setText(hasUnsavedPrices() ? Language::text("rates_unsaved") : QString());
        saveButton->setEnabled(hasUnsavedPrices());
    };
    connect(priceModel, &DayPriceModel::pricesEdited, this, showUnsavedState);
    connect(priceTable, &SheetTable::uncommittedInputChanged, this, showUnsavedState);
}

void DayPriceEditor::startEditing(const QStringList &rmtypes)
{
    priceModel->setShownPriceSheet({});
    if (!selectedRateAndRoomType.ratecode())
        return;
    const auto &ratecode = *selectedRateAndRoomType.ratecode();
    const auto today = DateUtils::serverTime().date(), firstDay = std::max(today, ratecode.dateBegin.date());
    const int dayCount = int(std::min<qint64>(maxShownDays, firstDay.daysTo(ratecode.dateEnd.date()) + 1));
    fetchPrices(PriceSheet(firstDay, std::max(0, dayCount), rmtypes), [this](const PriceSheet &sheet) {
        priceModel->setShownPriceSheet(sheet);
        priceTable->setCurrentIndex(priceModel->index(
            0, int(std::max<qsizetype>(0, sheet.rmtypes().indexOf(selectedRateAndRoomType.roomType())))));
        priceTable->setFocus();
    });
}

void DayPriceEditor::fetchPrices(const PriceSheet &emptySheet,
                                 const std::function<void(const PriceSheet &current)> &handlePrices)
{
    RatecodeFacadeService::findByCodeAndDateAndRmtypes(
        selectedRateAndRoomType.ratecode()->code, emptySheet.date(0).startOfDay(),
        emptySheet.date(emptySheet.days() - 1).startOfDay(), emptySheet.rmtypes().join(u','), 1, {}, {},
        {this, latestPriceRequest([emptySheet, handlePrices](const QList<CodeRatecodeDetail> &answer) {
             auto current = emptySheet;
             current.load(answer);
             handlePrices(current);
         })});
}

void DayPriceEditor::savePrices()
{
    if (!selectedRateAndRoomType.ratecode() || focusFirstInvalidField(priceTable))
        return;
    const auto &editedSheet = priceModel->shownPriceSheet();
    fetchPrices(PriceSheet(editedSheet.date(0), editedSheet.days(), editedSheet.rmtypes()),
                [this](const PriceSheet &current) {
                    const auto &editedSheet = priceModel->shownPriceSheet();
                    QStringList priceConflicts;
                    for (int day = 0; day < editedSheet.days(); ++day)
                        for (int rmtype = 0; rmtype < editedSheet.rmtypes().size(); ++rmtype)
                            if (editedSheet.hasConflict(day, rmtype, current))
                                priceConflicts << DateUtils::format(editedSheet.date(day).startOfDay(), "MM-DD EEE") +
                                                      u' ' + editedSheet.rmtypes()[rmtype] + ": " +
                                                      current.price(day, rmtype).toString();
                    const auto sendAllPrices = [this] {
                        sendRequestsOneByOne(
                            priceModel->shownPriceSheet().buildSaveRequests(*selectedRateAndRoomType.ratecode()));
                    };
                    if (priceConflicts.isEmpty())
                        return sendAllPrices();
                    if (priceConflicts.size() > maxListedConflicts)
                        priceConflicts = priceConflicts.first(maxListedConflicts) << QStringLiteral("…");
                    const auto acceptServerPrices = [this, current] {
                        const auto cell = priceTable->currentIndex();
                        auto sheet = priceModel->shownPriceSheet();
                        sheet.mergeServerPrices(current);
                        priceModel->setShownPriceSheet(sheet);
                        priceTable->setCurrentIndex(priceModel->index(cell.row(), cell.column()));
                    };
                    confirmOverwritingServerChanges(u'\n' + priceConflicts.join(u'\n'), {this, sendAllPrices},
                                                    {this, acceptServerPrices});
                });
}

// Sends the requests one after the other. If a request fails, its prices and those of the remaining requests stay
// highlighted as unsaved.
void DayPriceEditor::sendRequestsOneByOne(QList<CodeRatecodeDetailDtoS> requests)
{
    if (requests.isEmpty()) {
        hideNotSavedToast();
        return Q_EMIT pricesSaved();
    }
    const auto request = requests.takeFirst();
    RatecodeFacadeService::saveOrUpdateCodeRatecodeDetail(request, "1",
                                                          {this,
                                                           [this, request, requests] {
                                                               priceModel->markSentPricesAsSaved(request);
                                                               sendRequestsOneByOne(requests);
                                                           }},
                                                          createSaveErrorHandler());
}
