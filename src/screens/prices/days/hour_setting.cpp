#include "screens/prices/days/hour_setting.h"

#include "hotel/rate/rate_service.h"
#include "hotel/room/room_service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/stored.h"

namespace {

constexpr const char *amounts[] = {"baseHour", "baseRate", "unitHour", "unitRate", "maxHour"};

FormField amount(const char *field, const char *caption, const char *missing)
{
    return {field, caption, new NumericTextinput({.fromZero = true}), {.missing = missing}};
}

const Stored<RoomDayuseDefine> hourPrices{
    .find =
        [](const RoomDayuseDefine &one, const auto &now) {
            FRoomFacadeService::findRoomDayuseDefineByRmtypeAndRateCode({}, one.rmType, one.rateCode, now);
        },
    .add = [](const RoomDayuseDefine &price,
              const auto &saved) { RoomDayuseDefineFacadeService::saveRoomDayUseDefine({price.rmType}, price, saved); },
    .change = RoomDayuseDefineFacadeService::updateRoomDayuserDefine};

} // namespace

HourSetting::HourSetting(ChosenRate &chosen)
    : chosen(chosen)
{
    fields = new FieldTable(
        this, {
                  {"rmType",
                   "room_type",
                   new SuggestDataInput(SuggestCodeDescript, serverList("list_rmtype_f")),
                   {.check = required("input_house_type"),
                    .locks = {"typed"},
                    .edited = [this] { begin(fields->text("rmType")); }}},
                  amount("baseHour", "start_time_ju_colon", "input_start_time_ju"),
                  amount("baseRate", "start_price_ju_colon", "input_start_price_ju"),
                  amount("unitRate", "rates_unit_price", "input_cmp_price"),
                  amount("unitHour", "rates_unit_hours", "input_cmp_time_ju"),
                  amount("maxHour", "most_hour_ju_colon", "input_most_time_ju"),
                  {"openTime", "opened_hour_ju_colon", new QLineEdit, {.check = required("input_opened_time_ju")}},
                  {"listOrder", "rates_order", orderField()},
                  {"isHalt", nullptr, new CheckBoxX("stop_use")},
              });
    setPlaceholder(fields->control("openTime"), "rates_open_example");
    // Another room type would show its own prices in place of those.
    connect(fields, &FieldTable::edited, this,
            [this](const QByteArray &field) { fields->lock("typed", field != "rmType"); });
    lay(Column{noMargin, fields->form(), stretch}, okCancel("save", [this] { save(); }));
}

void HourSetting::prepare()
{
    begin(chosen.roomType());
    fields->control("baseHour")->setFocus();
}

// Each room type has its own.
void HourSetting::begin(const QString &rmtype)
{
    RoomDayuseDefine definition;
    definition.baseHour = definition.baseRate = definition.unitHour = definition.unitRate = definition.maxHour = 0;
    definition.rmType = rmtype;
    definition.rateCode = chosen.code();
    definition.isHalt = "F";
    fields->acceptFields();
    fields->lock("typed", false);
    fields->show(definition);
    // Nothing costs nothing because nobody could tell its price.
    for (const auto *field : amounts)
        static_cast<QLineEdit *>(fields->control(field))->clear();
    beginWork();
    FRoomFacadeService::findRoomDayuseDefineByRmtypeAndRateCode(
        {}, rmtype, chosen.code(), {this, latest([this](const std::optional<RoomDayuseDefine> &found) {
                                        if (!found)
                                            return;
                                        fields->show(*found);
                                        beginWork();
                                    })});
}

void HourSetting::save()
{
    if (chosen.isByHour())
        hourPrices.save({fields}, {this, [this](const RoomDayuseDefine &) {
                                       endWork();
                                       Q_EMIT saved();
                                   }});
}
