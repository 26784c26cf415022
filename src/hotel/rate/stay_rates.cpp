#include "hotel/rate/stay_rates.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/shared/constants.h"

int countNights(const FMasterDto &stay)
{
    return qMax(0, DateUtils::dayDifference(stay.masterBase.arr, stay.masterBase.dep));
}

QString paidRmtype(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    const bool isUpgraded = !base.upRmtype.isEmpty(); // `upRmtype` is the type from before the upgrade
    return isUpgraded ? base.upRmtype : base.rmtype;
}

RateQueryDto makeRatecodeSearchQuery(const FMasterDto &stay, const RateCustomer &customer)
{
    const auto &base = stay.masterBase;
    RateQueryDto query;
    if (base.sta == StaySta::RESERVED) {
        query.arr = base.arr;
        query.dateDayCount = countNights(stay);
    } else {
        // After midnight, the hotel still sells the previous day until the night audit closes it. For example, a rate
        // code that ends on December 31 is still offered in the first hours of January 1.
        const auto businessDate = DateUtils::bizDate.value();
        const auto nextNight = std::max(firstNight({base.arr, base.dep}), businessDate.date());
        const int remainingNights = DateUtils::dayDifference(businessDate, base.dep);
        query.arr = dateTimeAt(nextNight, DateUtils::serverTime().time()); // now, if that is the next night
        const bool isOverdue = remainingNights < 0;
        // 0 on the day of departure. An overdue guest may stay for another night.
        query.dateDayCount = isOverdue ? 1 : remainingNights;
    }
    query.rmtypes = paidRmtype(stay);
    query.isGroupCompany = customer.isGroupCompany;
    if (customer.rateCategoryFlag == RateFlag::MEMBER)
        query.cardNo = customer.cardNo;
    else if (customer.rateCategoryFlag == RateFlag::COMPANY)
        query.corCode = customer.companyId.toString();
    else if (customer.rateCategoryFlag == RateFlag::BOOKING_CENTRE)
        query.centerCode = customer.companyId.toString();
    return query;
}

RateQueryDto makeHourRatecodeQuery(const FMasterDto &stay)
{
    RateQueryDto query;
    query.arr = stay.masterBase.arr;
    query.dep = stay.masterBase.dep;
    query.rmtypes = paidRmtype(stay);
    query.cardNo = stay.masterBase.memberNo;
    query.rsvClass = StayClass::DAY_USE;
    return query;
}

QList<RsvRate> createRatesForAddedNights(const QDateTime &oldDeparture, const QDateTime &newDeparture, Money rate,
                                         const QList<CodeRatecodeDetail> &prices)
{
    QList<RsvRate> nights;
    for (auto day = oldDeparture.date(); day < newDeparture.date(); day = day.addDays(1)) {
        const auto price = std::find_if(prices.begin(), prices.end(),
                                        [&](const CodeRatecodeDetail &price) { return price.date.date() == day; });
        const bool hasOwnPrice = price != prices.end();
        RsvRate night;
        night.rsvDate = day.startOfDay();
        night.realRate = hasOwnPrice ? Num(price->rate1.toDouble()).toString() : rate.toString();
        nights.append(night);
    }
    return nights;
}

std::optional<CodeRatecodeDetail> mostExpensiveNightToApprove(Money newRate, Money currentRate,
                                                              const QList<CodeRatecodeDetail> &prices)
{
    if (prices.isEmpty())
        return {};
    const auto &mostExpensive = *std::ranges::max_element(prices, {}, &CodeRatecodeDetail::rate1);
    const bool isPriceLowered = newRate < currentRate;
    const bool isBelowListPrice = newRate < mostExpensive.rate1;
    return isPriceLowered && isBelowListPrice ? std::optional(mostExpensive) : std::nullopt;
}

QDate firstUnpricedNight(const QVariantList &nights, const StayPeriod &days, const QDate &today)
{
    auto nextNight = std::max(today, days.arr.date()); // the first night without a row so far
    for (const auto &night : nights) {
        const auto day = value(night, "rsvDate").toDateTime().date();
        const bool hasNoPrice = Money(value(night, "realRate").toDouble()) == Money(0);
        if (day >= today && hasNoPrice)
            return day;
        nextNight = std::max(nextNight, day.addDays(1));
    }
    return !nights.isEmpty() && nextNight < days.dep.date() ? nextNight : QDate();
}

bool isNightPriceRow(const QVariant &night)
{
    const auto type = value(night, "type").toString();
    return type.isEmpty() || type == MarketActivityConstant::DIS_RMFEE; // despite its name, a rate without a discount
}
