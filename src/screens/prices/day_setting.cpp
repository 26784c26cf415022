#include "screens/prices/day_setting.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/rate/rate_service.h"
#include "screens/prices/sheet_table.h"
#include "ui/forms/layout.h"
#include "ui/forms/shortcut.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>

namespace {

constexpr int shownDays = 370;

}

DaySetting::DaySetting(ChosenRate &chosen)
    : chosen(chosen)
    , table(new SheetTable)
    , unsaved(new QLabel)
{
    const auto button = [this](const char *text, const QKeySequence &keys, auto press) {
        auto *button = pushButton(text, this, press);
        shortcut(button, keys);
        return button;
    };
    auto *ok = button("save", withAlt('S'), [this] { save(); });
    setLook(ok, "primary");
    setLook(unsaved, "warning");
    Column{noMargin,
           Row{noMargin, button("rates_week", withAlt('W'), [this] { table->selectWeek(); }),
               button("rates_month", withAlt('M'), [this] { table->selectMonth(); }),
               button("rates_copy_down", Qt::CTRL | Qt::Key_D, [this] { table->copyDown(); }), stretch},
           {table, 1},
           Row{noMargin, pushButton("cancelLabel", this, [this] { Q_EMIT left(); }), ok, unsaved, stretch}}
        .attachTo(this);
    connect(table->sheet, &SheetModel::edited, this, [this, ok] {
        unsaved->setText(holdsWork() ? Language::text("rates_unsaved") : QString());
        ok->setEnabled(holdsWork());
    });
}

bool DaySetting::holdsWork() const { return table->sheet->sheet().isChanged(); }

void DaySetting::prepare(const QStringList &rmtypes)
{
    table->sheet->setSheet({});
    if (!chosen.ratecode())
        return;
    const auto &ratecode = *chosen.ratecode();
    const auto today = DateUtils::serverTime().date(), first = std::max(today, ratecode.dateBegin.date());
    const int days = int(std::min<qint64>(shownDays, first.daysTo(ratecode.dateEnd.date()) + 1));
    PriceSheet sheet(first, std::max(0, days), rmtypes);
    RatecodeFacadeService::findByCodeAndDateAndRmtypes(
        ratecode.code, first.startOfDay(), first.addDays(days - 1).startOfDay(), rmtypes.join(u','), 1, {}, {},
        {this, latest([this, sheet = std::move(sheet)](const QList<CodeRatecodeDetail> &prices) {
             auto filled = sheet;
             filled.load(prices);
             table->sheet->setSheet(filled);
             table->setCurrentIndex(
                 table->sheet->index(0, int(std::max<qsizetype>(0, sheet.rmtypes().indexOf(chosen.roomType())))));
             table->setFocus();
         })});
}

void DaySetting::save()
{
    if (chosen.ratecode())
        send(table->sheet->sheet().requests(*chosen.ratecode()));
}

// One after the other, so that what couldn't be saved still stands out.
void DaySetting::send(QList<CodeRatecodeDetailDtoS> requests)
{
    if (requests.isEmpty())
        return Q_EMIT saved();
    const auto request = requests.takeFirst();
    RatecodeFacadeService::saveOrUpdateCodeRatecodeDetail(request, "1",
                                                          {this,
                                                           [this, request, requests] {
                                                               table->sheet->saved(request);
                                                               send(requests);
                                                           }},
                                                          {this, showPriceFault});
}
