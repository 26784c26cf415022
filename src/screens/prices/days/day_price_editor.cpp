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

DayPriceEditor::DayPriceEditor(RateSelection &selection)
    : rateSelection(selection)
    , prices(new DayPriceModel(this))
    , table(new SheetTable(prices))
    , unsavedLabel(new QLabel)
{
    const auto button = [this](const char *text, const QKeySequence &keys, auto press) {
        auto *button = pushButton(text, this, press);
        bindShortcut(button, keys);
        return button;
    };
    const auto selectWeek = [this] {
        const int day = table->currentIndex().row(), first = day - prices->sheet().date(day).dayOfWeek() % 7;
        table->selectRows(first, first + 6);
    };
    const auto selectMonth = [this] {
        const int day = table->currentIndex().row();
        const auto date = prices->sheet().date(day);
        table->selectRows(day - date.day() + 1, day - date.day() + date.daysInMonth());
    };
    auto *ok = button("save", withAlt('S'), [this] { save(); });
    setStyleClass(ok, "primary");
    setStyleClass(unsavedLabel, "warning");
    Column{
        noMargin,
        Row{noMargin, button("rates_week", withAlt('W'), selectWeek), button("rates_month", withAlt('M'), selectMonth),
            button("rates_copy_down", Qt::CTRL | Qt::Key_D, [this] { table->copyDown(); }), stretch},
        {table, 1},
        Row{noMargin, stretch, unsavedLabel, ok, pushButton("cancelLabel", this, [this] { Q_EMIT leaveRequested(); })}}
        .attachTo(this);
    const auto hasUnsavedPrices = [this] { return prices->sheet().isChanged() || table->isTyping(); };
    new UnsavedChanges(this, {.isModified = hasUnsavedPrices,
                              .discard = [this] { startEditing(QStringList(prices->sheet().rmtypes())); }});
    const auto showUnsavedState = [=, this] {
        unsavedLabel->setText(hasUnsavedPrices() ? Language::text("rates_unsaved") : QString());
        ok->setEnabled(hasUnsavedPrices());
    };
    connect(prices, &DayPriceModel::edited, this, showUnsavedState);
    connect(table, &SheetTable::typingChanged, this, showUnsavedState);
}

void DayPriceEditor::startEditing(const QStringList &rmtypes)
{
    prices->setSheet({});
    if (!rateSelection.ratecode())
        return;
    const auto &ratecode = *rateSelection.ratecode();
    const auto today = DateUtils::serverTime().date(), first = std::max(today, ratecode.dateBegin.date());
    const int days = int(std::min<qint64>(maxShownDays, first.daysTo(ratecode.dateEnd.date()) + 1));
    fetchPrices(PriceSheet(first, std::max(0, days), rmtypes), [this](const PriceSheet &sheet) {
        prices->setSheet(sheet);
        table->setCurrentIndex(
            prices->index(0, int(std::max<qsizetype>(0, sheet.rmtypes().indexOf(rateSelection.roomType())))));
        table->setFocus();
    });
}

void DayPriceEditor::fetchPrices(const PriceSheet &emptySheet,
                                 const std::function<void(const PriceSheet &current)> &handlePrices)
{
    RatecodeFacadeService::findByCodeAndDateAndRmtypes(
        rateSelection.ratecode()->code, emptySheet.date(0).startOfDay(),
        emptySheet.date(emptySheet.days() - 1).startOfDay(), emptySheet.rmtypes().join(u','), 1, {}, {},
        {this, latest([emptySheet, handlePrices](const QList<CodeRatecodeDetail> &answer) {
             auto current = emptySheet;
             current.load(answer);
             handlePrices(current);
         })});
}

void DayPriceEditor::save()
{
    if (!rateSelection.ratecode() || focusInvalidField(table))
        return;
    const auto &editedSheet = prices->sheet();
    fetchPrices(
        PriceSheet(editedSheet.date(0), editedSheet.days(), editedSheet.rmtypes()), [this](const PriceSheet &current) {
            const auto &editedSheet = prices->sheet();
            QStringList conflicts;
            for (int day = 0; day < editedSheet.days(); ++day)
                for (int rmtype = 0; rmtype < editedSheet.rmtypes().size(); ++rmtype)
                    if (editedSheet.hasConflict(day, rmtype, current))
                        conflicts << DateUtils::format(editedSheet.date(day).startOfDay(), "MM-DD EEE") + u' ' +
                                         editedSheet.rmtypes()[rmtype] + ": " + current.price(day, rmtype).toString();
            const auto sendAll = [this] { sendNext(prices->sheet().saveRequests(*rateSelection.ratecode())); };
            if (conflicts.isEmpty())
                return sendAll();
            if (conflicts.size() > maxListedConflicts)
                conflicts = conflicts.first(maxListedConflicts) << QStringLiteral("…");
            const auto useServerPrices = [this, current] {
                const auto cell = table->currentIndex();
                auto sheet = prices->sheet();
                sheet.acceptServerPrices(current);
                prices->setSheet(sheet);
                table->setCurrentIndex(prices->index(cell.row(), cell.column()));
            };
            confirmOverwrite(u'\n' + conflicts.join(u'\n'), {this, sendAll}, {this, useServerPrices});
        });
}

// Sends the requests one after the other. If a request fails, its prices and those of the remaining requests stay
// highlighted as unsaved.
void DayPriceEditor::sendNext(QList<CodeRatecodeDetailDtoS> requests)
{
    if (requests.isEmpty()) {
        hideNotSavedToast();
        return Q_EMIT saved();
    }
    const auto request = requests.takeFirst();
    RatecodeFacadeService::saveOrUpdateCodeRatecodeDetail(request, "1",
                                                          {this,
                                                           [this, request, requests] {
                                                               prices->markSaved(request);
                                                               sendNext(requests);
                                                           }},
                                                          priceErrorHandler());
}
