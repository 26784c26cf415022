#include "screens/prices/weekday_setting.h"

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
    auto *price = new AmountLimit;
    price->setText("0");
    return {{priceOf(day), nullptr, price}};
}

} // namespace

WeekdaySetting::WeekdaySetting(ChosenRate &chosen)
    : chosen(chosen)
    , rt(new SuggestDataInput(SuggestMultRoomType, serverList("list_rmtype_f")))
    , startDate(new DateField)
    , endDate(new DateField)
    , weekdays(new WeekdayRows(weekdayPrice))
{
    Column{noMargin, WideForm{"rates_room_types", rt, br, "begin_date", startDate, "end_date", endDate}, Row{weekdays},
           stretch, okCancel("preview", [this] { preview(); })}
        .attachTo(this);
    connect(startDate, &MaskedField::selectedDateChanged, this, &WeekdaySetting::limitEnd);
}

void WeekdaySetting::prepare()
{
    weekdays->clear();
    acceptField(rt);
    rt->setText(chosen.roomType());
    startDate->setSelectedDate(DateUtils::cutDateTime(DateUtils::serverTime()));
    endDate->setSelectedDate(chosen.ratecode()->dateEnd);
    limitEnd();
    startDate->setFocus();
    beginWork();
}

void WeekdaySetting::limitEnd()
{
    weekdays->setStart(startDate->selectedDate());
    endDate->selectableRange = {startDate->selectedDate().date(),
                                chosen.ratecode() ? chosen.ratecode()->dateEnd.date() : QDate()};
}

WeekdayPrices WeekdaySetting::typed() const
{
    WeekdayPrices prices{rt->text(), startDate->selectedDate(), endDate->selectedDate(), {}};
    for (int day = 0; day < 7; ++day)
        prices.prices[size_t(day)] = weekdays->fields->text(priceOf(day));
    return prices;
}

void WeekdaySetting::preview()
{
    if (!chosen.ratecode() || !checkFields({{rt, !rt->text().isEmpty(), "choise_house_type"}}))
        return;
    const auto prices = typed();
    const auto wrong = prices.wrongDate(*chosen.ratecode());
    const auto reason = !prices.begin.isValid() || !prices.end.isValid() ? QStringLiteral("rates_date_missing")
                        : DateUtils::less(prices.end, prices.begin)
                            ? QStringLiteral("eff_ju_invalid")
                            : LanguageUtil::getMessage(Language::text("rates_valid"),
                                                       DateUtils::formatDate(chosen.ratecode()->dateBegin),
                                                       DateUtils::formatDate(chosen.ratecode()->dateEnd));
    if (checkFields(
            {{startDate, wrong != WeekdayPrices::Begin, reason}, {endDate, wrong != WeekdayPrices::End, reason}}))
        Q_EMIT previewed(prices);
}

void WeekdaySetting::save()
{
    if (!chosen.ratecode())
        return;
    const auto send = [this, request = typed().request(*chosen.ratecode())] {
        RatecodeFacadeService::saveOrUpdateCodeRatecodeDetail(request, "1",
                                                              {this,
                                                               [this] {
                                                                   endWork();
                                                                   Q_EMIT saved();
                                                               }},
                                                              {this, showPriceFault});
    };
    // Lines that nobody looked at begin with zero.
    const auto prices = typed().prices;
    const bool isFree = std::any_of(prices.begin(), prices.end(),
                                    [](const QString &price) { return !price.isEmpty() && price.toDouble() == 0; });
    if (isFree)
        TheAlert::ask(Language::text("rates_free_question"), {this, send});
    else
        send();
}
