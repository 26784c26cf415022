#include "screens/prices/days/weekday_price_editor.h"

#include "base/date_utils.h"
#include "hotel/rate/rate_service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/dates/weekday_rows.h"
#include "ui/fields/amount_inputs.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

namespace {

QByteArray priceOf(int day) { return QByteArray::number(day); }

QList<FormField> weekdayPrice(int day)
{
    auto *price = new AmountFilter({.isNonNegative = true});
    price->setText("0");
    return {{priceOf(day), nullptr, price}};
}

} // namespace

WeekdayPriceEditor::WeekdayPriceEditor(RateSelection &chosen)
    : rateSelection(chosen)
    , endDate(new DateField)
    , weekdays(new WeekdayRows(weekdayPrice))
{
    const auto covered = [this](const QVariant &day) {
        const auto &ratecode = *this->rateSelection.ratecode();
        return !day.toDateTime().isValid() ? QStringLiteral("rates_date_missing")
               : isValidOn(ratecode, day.toDateTime())
                   ? QString()
                   : LanguageUtil::getMessage(Language::text("rates_valid"), DateUtils::formatDate(ratecode.dateBegin),
                                              DateUtils::formatDate(ratecode.dateEnd));
    };
    const auto start = [this] { weekdays->setStart(fields->value("begin").toDateTime()); };
    fields = new FieldTable(
        this, {{"rmtypes",
                "rates_room_types",
                new SuggestDataInput(SuggestMultRoomType, serverList("list_rmtype_f")),
                {.check = required("choise_house_type"), .wide = true}},
               {"begin", "begin_date", new DateField, {.check = covered, .onEdited = start}},
               {"end", "end_date", endDate, FieldRules{.check = covered, .rangeBegin = {"begin", "eff_ju_invalid"}}}});
    layOutWithButtons(Column{noMargin, fields->form(2), Row{weekdays}, stretch},
                      okCancel("preview", [this] { preview(); }));
}

void WeekdayPriceEditor::startEditing(const QDate &marked)
{
    const auto today = DateUtils::cutDateTime(DateUtils::serverTime());
    const auto &prices = rateSelection.prices();
    const auto day = std::ranges::find_if(prices, [&](const RPVo &price) { return price.date.date() == marked; });
    const bool isMarked = day != prices.end() && marked >= today.date();
    const auto begin = isMarked ? marked.startOfDay() : today;
    endDate->selectableRange.rangeEnd = rateSelection.ratecode()->dateEnd.date();
    fields->show(QVariantMap{{"rmtypes", rateSelection.roomType()},
                             {"begin", begin},
                             {"end", isMarked ? begin : rateSelection.ratecode()->dateEnd}});
    weekdays->clear();
    if (isMarked)
        weekdays->show(QVariantMap{{priceOf(marked.dayOfWeek() % 7), day->price.isEmpty() ? "0" : day->price}});
    weekdays->setStart(begin);
    fields->control("begin")->setFocus();
    startTrackingChanges();
}

WeekdayPrices WeekdayPriceEditor::enteredPrices() const
{
    WeekdayPrices prices{
        fields->text("rmtypes"), fields->value("begin").toDateTime(), fields->value("end").toDateTime(), {}};
    for (int day = 0; day < 7; ++day)
        prices.prices[size_t(day)] = weekdays->fields->text(priceOf(day));
    return prices;
}

void WeekdayPriceEditor::preview()
{
    if (rateSelection.ratecode())
        FieldTable::submit({fields}, {this, [this] { Q_EMIT previewed(enteredPrices()); }});
}

void WeekdayPriceEditor::save()
{
    if (!rateSelection.ratecode())
        return;
    const auto prices = enteredPrices();
    const auto send = [this, request = prices.toRequest(*rateSelection.ratecode())] {
        RatecodeFacadeService::saveOrUpdateCodeRatecodeDetail(request, "1",
                                                              {this,
                                                               [this] {
                                                                   stopTrackingChanges();
                                                                   Q_EMIT saved();
                                                               }},
                                                              priceErrorHandler());
    };
    if (hasZeroValue(prices.prices, prices.begin, prices.end))
        TheAlert::confirmDefaultNo(Language::text("rates_free_question"), {this, send});
    else
        send();
}
