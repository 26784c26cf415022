#include "screens/prices/days/weekday_price_editor.h"

#include "base/date_utils.h"
#include "hotel/rate/rate_service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/dates/weekday_form.h"
#include "ui/fields/amount_inputs.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

namespace {

// The fields have the names "0" for Sunday to "6" for Saturday.
QByteArray weekdayFieldName(int day) { return QByteArray::number(day); }

QList<FormField> createPriceFieldForWeekday(int day)
{
    auto *price = new OptionalAmountInput({.isNonNegative = true});
    price->setText("0"); // the price until the user enters another one; save() asks about it
    return {{weekdayFieldName(day), noCaption, price}};
}

} // namespace

WeekdayPriceEditor::WeekdayPriceEditor(SelectedRatecodePrices &selection)
    : selectedRateAndRoomType(selection)
    , endDate(new DateField)
    , weekdayPriceForm(new WeekdayForm(createPriceFieldForWeekday))
{
    const auto validateDateInRatecodePeriod = [this](const QVariant &day) {
        if (!day.toDateTime().isValid())
            return QStringLiteral("rates_date_missing");
        const auto &ratecode = *selectedRateAndRoomType.ratecode(); // loaded: see showPreviewIfValid()
        if (isRatecodeValidOn(ratecode, day.toDateTime()))
            return QString();
        return Language::text("rates_valid", DateUtils::formatDate(ratecode.dateBegin),
                              DateUtils::formatDate(ratecode.dateEnd));
    };
    const auto updateWeekdayDates = [this] { weekdayPriceForm->showDatesFrom(fields->value("begin").toDateTime()); };
    fields = new FieldTable(
        this, {{"rmtypes",
                "rates_room_types",
                new SuggestDataInput(SuggestMultRoomType, createServerListSource("list_rmtype_f")),
                {.check = required("choise_house_type"), .takesWholeRow = true}},
               {"begin",
                "begin_date",
                new DateField,
                {.check = validateDateInRatecodePeriod, .onEdited = updateWeekdayDates}},
               {"end", "end_date", endDate,
                FieldRules{.check = validateDateInRatecodePeriod, .rangeStartField = {"begin", "eff_ju_invalid"}}}});
    layOutWithButtons(Column{noMargin, fields->form(TwoFieldsPerLine), Row{weekdayPriceForm}, stretch},
                      createOkCancelButtons("preview", [this] { showPreviewIfValid(); }));
}

void WeekdayPriceEditor::startEditing(const QDate &selectedDay)
{
    const auto today = DateUtils::cutDateTime(DateUtils::serverTime());
    const auto &prices = selectedRateAndRoomType.prices();
    const auto priceOfSelectedDay =
        std::ranges::find_if(prices, [&](const RPVo &price) { return price.date.date() == selectedDay; });
    const bool canEditSelectedDay = priceOfSelectedDay != prices.end() && selectedDay >= today.date();
    // The rate code is loaded, because its prices can't be edited before.
    const auto endOfRatecode = selectedRateAndRoomType.ratecode()->dateEnd;
    const auto begin = canEditSelectedDay ? selectedDay.startOfDay() : today;
    const auto end = canEditSelectedDay ? begin : endOfRatecode;
    endDate->selectableRange.rangeEnd = endOfRatecode.date();
    fields->show(QVariantMap{{"rmtypes", selectedRateAndRoomType.roomType()}, {"begin", begin}, {"end", end}});
    weekdayPriceForm->clear();
    if (canEditSelectedDay) {
        const auto price = priceOfSelectedDay->price.isEmpty() ? "0" : priceOfSelectedDay->price;
        weekdayPriceForm->showRecord(QVariantMap{{weekdayFieldName(weekdayFromSunday(selectedDay)), price}});
    }
    weekdayPriceForm->showDatesFrom(begin);
    fields->control("begin")->setFocus();
    startTrackingChanges();
}

WeekdayPriceChange WeekdayPriceEditor::enteredPrices() const
{
    WeekdayPriceChange change{.rmtypes = fields->text("rmtypes"),
                              .begin = fields->value("begin").toDateTime(),
                              .end = fields->value("end").toDateTime(),
                              .prices = {}};
    for (int weekday = 0; weekday < 7; ++weekday)
        change.prices[size_t(weekday)] = weekdayPriceForm->fields->text(weekdayFieldName(weekday));
    return change;
}

void WeekdayPriceEditor::showPreviewIfValid()
{
    // Validates only `fields`. The OK button has already looked for invalid prices, and empty ones are allowed.
    if (selectedRateAndRoomType.ratecode())
        FieldTable::submit({fields}, {this, [this] { Q_EMIT previewRequested(enteredPrices()); }});
}

void WeekdayPriceEditor::save()
{
    if (!selectedRateAndRoomType.ratecode())
        return;
    const auto change = enteredPrices();
    const auto request = change.toRequest(*selectedRateAndRoomType.ratecode());
    const bool isAnyPriceZero = hasZeroOnAnyWeekday(change.prices, change.begin, change.end);
    if (isAnyPriceZero)
        TheAlert::confirmDefaultNo(Language::text("rates_free_question"),
                                   {this, [this, request] { sendPrices(request); }});
    else
        sendPrices(request);
}

void WeekdayPriceEditor::sendPrices(const CodeRatecodeDetailDtoS &request)
{
    const auto handleSaved = [this] {
        stopTrackingChanges();
        Q_EMIT pricesSaved();
    };
    constexpr auto requiredByServer = "1";
    RatecodeFacadeService::saveOrUpdateCodeRatecodeDetail(request, requiredByServer, {this, handleSaved},
                                                          createSaveErrorHandler());
}
