#include "screens/prices/days/hour_price_editor.h"

#include "hotel/rate/rate_service.h"
#include "hotel/room/room_service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/record_store.h"

namespace {

// `baseRate` is the price of the first `baseHour` hours, and `unitRate` that of each further `unitHour` hours.
constexpr const char *hourPriceAmountFields[] = {"baseHour", "baseRate", "unitHour", "unitRate", "maxHour"};

FormField createAmountField(const char *field, const char *caption, const char *emptyError)
{
    return {field, caption, new NumericTextinput({.isNonNegative = true}), {.emptyError = emptyError}};
}

const RecordStore<RoomDayuseDefine> hourPriceRecordStore{
    .find =
        [](const RoomDayuseDefine &price, const auto &found) {
            FRoomFacadeService::findRoomDayuseDefineByRmtypeAndRateCode(price.rmType, price.rateCode, found);
        },
    .add =
        [](const RoomDayuseDefine &price, const auto &saved) {
            const QStringList roomTypesWithPrice{price.rmType};
            RoomDayuseDefineFacadeService::saveRoomDayUseDefine(roomTypesWithPrice, price, saved);
        },
    .update = RoomDayuseDefineFacadeService::updateRoomDayuserDefine};

} // namespace

HourPriceEditor::HourPriceEditor(SelectedRatecodePrices &selection)
    : selectedRateAndRoomType(selection)
{
    fields = new FieldTable(
        this, {
                  {"rmType",
                   "room_type",
                   new SuggestDataInput(SuggestCodeDescript, createServerListSource("list_rmtype_f")),
                   {.check = required("input_house_type"),
                    .possibleLockReasons = {"pricesEntered"},
                    .onEdited = [this] { loadHourPrices(fields->text("rmType")); }}},
                  createAmountField("baseHour", "start_time_ju_colon" /* "Starting hours" */, "input_start_time_ju"),
                  createAmountField("baseRate", "start_price_ju_colon", "input_start_price_ju"),
                  createAmountField("unitRate", "rates_unit_price", "input_cmp_price"),
                  createAmountField("unitHour", "rates_unit_hours", "input_cmp_time_ju"),
                  createAmountField("maxHour", "most_hour_ju_colon", "input_most_time_ju"),
                  {"openTime", "opened_hour_ju_colon", new QLineEdit, {.check = required("input_opened_time_ju")}},
                  {"listOrder", "rates_order", createListPositionField()},
                  {"isHalt", noCaption, new CheckBoxX("stop_use")},
              });
    setPlaceholder(fields->control("openTime"), "rates_open_example");
    // Selecting another room type would replace the prices that the user has entered, so it is locked then.
    connect(fields, &FieldTable::edited, this, [this](const QByteArray &field) {
        const bool isOtherFieldEdited = field != "rmType";
        fields->lock("pricesEntered", isOtherFieldEdited);
    });
    layOutWithButtons(Column{noMargin, fields->form(), stretch},
                      createOkCancelButtons("save", [this] { saveHourPrices(); }));
}

void HourPriceEditor::startEditing()
{
    loadHourPrices(selectedRateAndRoomType.roomType());
    fields->control("baseHour")->setFocus();
}

void HourPriceEditor::loadHourPrices(const QString &rmtype)
{
    RoomDayuseDefine definition;
    definition.baseHour = definition.baseRate = definition.unitHour = definition.unitRate = definition.maxHour = 0;
    definition.rmType = rmtype;
    definition.rateCode = selectedRateAndRoomType.code();
    definition.isHalt = "F";
    fields->clearErrors();
    fields->lock("pricesEntered", false);
    fields->show(definition);
    // The record contains zeros, but an unknown price must not appear as zero.
    for (const auto *field : hourPriceAmountFields)
        static_cast<QLineEdit *>(fields->control(field))->clear();
    startTrackingChanges();
    const auto showFoundPrices = [this](const std::optional<RoomDayuseDefine> &found) {
        if (!found)
            return;
        fields->show(*found);
        startTrackingChanges();
    };
    FRoomFacadeService::findRoomDayuseDefineByRmtypeAndRateCode(rmtype, selectedRateAndRoomType.code(),
                                                                {this, latestHourPricesRequest(showFoundPrices)});
}

void HourPriceEditor::saveHourPrices()
{
    if (!selectedRateAndRoomType.isByHour()) // also false while the rate code is loading
        return;
    const auto handleSaved = [this](const RoomDayuseDefine &) {
        stopTrackingChanges();
        Q_EMIT pricesSaved();
    };
    hourPriceRecordStore.save({fields}, {this, handleSaved}); // the program's general message reports errors
}
