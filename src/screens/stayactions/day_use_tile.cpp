#include "screens/stayactions/day_use_tile.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"

#include <QLabel>

namespace {

// Until the usual hour of tomorrow, or for the usual hours from now.
QDateTime usualDeparture(bool byHour)
{
    const auto now = DateUtils::serverTime();
    if (byHour)
        return now.addSecs(3600 * std::max(1, option("walkin", "hourRoom_basehour").toInt()));
    return QDateTime(now.date().addDays(1), MivoUtil::departureTime({12, 0}));
}

} // namespace

DayUseToNormalTile::DayUseToNormalTile(ShownStay &stay)
    : stay(stay)
    , what(new QLabel)
    , ratecode(new SuggestDataInput(
          SuggestCodeDescript,
          [this](const SuggestAnswer &rates) {
              if (changed.isDayuse())
                  FRoomFacadeService::listHourRateCodeByRateQueryDto({}, hourRateSearch(changed), rates);
              else
                  FRoomFacadeService::listByRateQueryDto({}, {}, rateSearch(changed, {}), rates);
          }))
    , fields(new FieldTable(this, {{"masterBase.dep",
                                    "leaving_colon",
                                    new DateTimeField,
                                    {.check =
                                         [this](const QVariant &dep) {
                                             return dep.toDateTime() > this->stay->masterBase.arr
                                                        ? ""
                                                        : "outhotel_no_lg_inlivetime";
                                         }}},
                                   {"masterBase.ratecode",
                                    "room_rate_code_colon",
                                    ratecode,
                                    {.check = required("ratecode_missing"), .edited = [this] { askPrice(); }}},
                                   {"masterBase.realRate", "house_price_colon", new NumericTextinput}}))
{
    setLook(what, "title");
    Column{what, fields->form(), stretch}.attachTo(content());
}

void DayUseToNormalTile::opened()
{
    changed = stay.loaded();
    const bool byHour = !changed.isDayuse();
    changed.masterBase.rsvClass = byHour ? StayClass::DAY_USE : StayClass::ORDINARY;
    changed.masterBase.dep = usualDeparture(byHour);
    changed.masterBase.ratecode.clear();
    changed.masterBase.realRate = 0;
    setText(what, byHour ? "stay_to_hours" : "stay_to_nights");
    ratecode->forgetSuggestDatas();
    fields->show(changed);
}

void DayUseToNormalTile::askPrice()
{
    const auto code = ratecode->text();
    const auto take = [this](Money amount) { fields->set("masterBase.realRate", amount.toDouble()); };
    if (changed.isDayuse())
        return take(value(ratecode->selectedItem(), "baseRate").toDouble());
    FRoomFacadeService::findRateCodeDetailByCodeRmtypeDate(
        {}, code, DateUtils::bizDate, pricedRmtype(changed),
        {this, price([take](const std::optional<CodeRatecodeDetail> &found) {
             if (found)
                 take(found->rate1);
         })});
}

void DayUseToNormalTile::doOk()
{
    if (!fields->check())
        return;
    auto filled = changed;
    fields->take(filled);
    auto &base = filled.masterBase;
    const auto row = ratecode->selectedItem();
    base.negoRate = base.rackRate = base.realRate;
    for (const auto &[field, name] : {std::pair(&base.ratecodeCategory, "category"), std::pair(&base.market, "market")})
        if (const auto text = value(row, name).toString(); !text.isEmpty())
            *field = text;
    (filled.isDayuse() ? FMasterFacadeService::updateNormalToDayUse
                       : FMasterFacadeService::updateDayUseToNormal)({}, filled,
                                                                     {this,
                                                                      [this](const QVariant &) {
                                                                          stay.reload();
                                                                          closeApp();
                                                                      }},
                                                                     {});
}
