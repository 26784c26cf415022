#include "screens/prices/days/day_setting.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/rate_service.h"
#include "screens/prices/days/day_prices.h"
#include "ui/forms/draft.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/grids/sheet_table.h"
#include "ui/hands/shortcut.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>

namespace {

constexpr int shownDays = 370, mostNamed = 10;

}

DaySetting::DaySetting(ChosenRate &chosen)
    : chosen(chosen)
    , prices(new DayPrices(this))
    , table(new SheetTable(prices))
    , unsaved(new QLabel)
{
    const auto button = [this](const char *text, const QKeySequence &keys, auto press) {
        auto *button = pushButton(text, this, press);
        shortcut(button, keys);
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
    setLook(ok, "primary");
    setLook(unsaved, "warning");
    Column{noMargin,
           Row{noMargin, button("rates_week", withAlt('W'), selectWeek),
               button("rates_month", withAlt('M'), selectMonth),
               button("rates_copy_down", Qt::CTRL | Qt::Key_D, [this] { table->copyDown(); }), stretch},
           {table, 1},
           Row{noMargin, stretch, unsaved, ok, pushButton("cancelLabel", this, [this] { Q_EMIT left(); })}}
        .attachTo(this);
    const auto isTyped = [this] { return prices->sheet().isChanged() || table->isTyping(); };
    new Draft(this, {.isTyped = isTyped, .giveUp = [this] { prepare(QStringList(prices->sheet().rmtypes())); }});
    const auto showWork = [=, this] {
        unsaved->setText(isTyped() ? Language::text("rates_unsaved") : QString());
        ok->setEnabled(isTyped());
    };
    connect(prices, &DayPrices::edited, this, showWork);
    connect(table, &SheetTable::typingChanged, this, showWork);
}

void DaySetting::prepare(const QStringList &rmtypes)
{
    prices->setSheet({});
    if (!chosen.ratecode())
        return;
    const auto &ratecode = *chosen.ratecode();
    const auto today = DateUtils::serverTime().date(), first = std::max(today, ratecode.dateBegin.date());
    const int days = int(std::min<qint64>(shownDays, first.daysTo(ratecode.dateEnd.date()) + 1));
    read(PriceSheet(first, std::max(0, days), rmtypes), [this](const PriceSheet &filled) {
        prices->setSheet(filled);
        table->setCurrentIndex(
            prices->index(0, int(std::max<qsizetype>(0, filled.rmtypes().indexOf(chosen.roomType())))));
        table->setFocus();
    });
}

void DaySetting::read(const PriceSheet &empty, const std::function<void(const PriceSheet &now)> &filled)
{
    RatecodeFacadeService::findByCodeAndDateAndRmtypes(
        chosen.ratecode()->code, empty.date(0).startOfDay(), empty.date(empty.days() - 1).startOfDay(),
        empty.rmtypes().join(u','), 1, {}, {}, {this, latest([empty, filled](const QList<CodeRatecodeDetail> &answer) {
                                                    auto now = empty;
                                                    now.load(answer);
                                                    filled(now);
                                                })});
}

void DaySetting::save()
{
    if (!chosen.ratecode() || returnToLeft(table))
        return;
    const auto &typed = prices->sheet();
    read(PriceSheet(typed.date(0), typed.days(), typed.rmtypes()), [this](const PriceSheet &now) {
        const auto &typed = prices->sheet();
        QStringList overtaken;
        for (int day = 0; day < typed.days(); ++day)
            for (int rmtype = 0; rmtype < typed.rmtypes().size(); ++rmtype)
                if (typed.isOvertaken(day, rmtype, now))
                    overtaken << DateUtils::format(typed.date(day).startOfDay(), "MM-DD EEE") + u' ' +
                                     typed.rmtypes()[rmtype] + ": " + now.price(day, rmtype).toString();
        const auto sendAll = [this] { send(prices->sheet().requests(*chosen.ratecode())); };
        if (overtaken.isEmpty())
            return sendAll();
        if (overtaken.size() > mostNamed)
            overtaken = overtaken.first(mostNamed) << QStringLiteral("…");
        const auto giveWay = [this, now] {
            const auto place = table->currentIndex();
            auto sheet = prices->sheet();
            sheet.giveWay(now);
            prices->setSheet(sheet);
            table->setCurrentIndex(prices->index(place.row(), place.column()));
        };
        askOver(u'\n' + overtaken.join(u'\n'), {this, sendAll}, {this, giveWay});
    });
}

// One after the other, so that what couldn't be saved still stands out.
void DaySetting::send(QList<CodeRatecodeDetailDtoS> requests)
{
    if (requests.isEmpty()) {
        endNotSaved();
        return Q_EMIT saved();
    }
    const auto request = requests.takeFirst();
    RatecodeFacadeService::saveOrUpdateCodeRatecodeDetail(request, "1",
                                                          {this,
                                                           [this, request, requests] {
                                                               prices->saved(request);
                                                               send(requests);
                                                           }},
                                                          pricesFailed());
}
