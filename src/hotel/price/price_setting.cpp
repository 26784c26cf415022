#include "hotel/price/price_setting.h"

#include "base/date_utils.h"
#include "hotel/staff/session.h"

using DateUtils::dateCompare;

int weekdayFromSunday(QDate day) { return day.dayOfWeek() % 7; }

bool isRatecodeValidOn(const CodeRatecode &ratecode, const QDateTime &day)
{
    const bool isTooEarly = ratecode.dateBegin.isValid() && dateCompare(day, ratecode.dateBegin) < 0;
    const bool isTooLate = ratecode.dateEnd.isValid() && dateCompare(day, ratecode.dateEnd) > 0;
    return !isTooEarly && !isTooLate;
}

CodeRatecodeDetailDtoS WeekdayPriceChange::toRequest(const CodeRatecode &ratecode) const
{
    CodeRatecodeDetailDtoS request;
    request.rmtypes = rmtypes;
    request.dateBegin = begin;
    request.dateEnd = end;
    request.ratecode = ratecode.code;
    request.market = ratecode.market;
    request.src = ratecode.src;
    request.hotelId = UserManager::getHotelId().toString();
    request.hotelGroupId = UserManager::getHotelGroupId().toString();
    for (size_t weekday = 0; weekday < prices.size(); ++weekday) {
        if (prices[weekday].isEmpty())
            continue;
        Sdetail detail;
        detail.week = QString::number(weekday);
        detail.rate1 = prices[weekday]; // the room price
        detail.extraRate = "0";
        detail.packages = "";
        request.sDetails += detail;
    }
    return request;
}

bool hasZeroOnAnyWeekday(const std::array<QString, 7> &values, const QDateTime &begin, const QDateTime &end)
{
    for (int weekday = 0; weekday < 7; ++weekday) { // from Sunday
        const auto &value = values[size_t(weekday)];
        const bool isZero = !value.isEmpty() && value.toDouble() == 0;
        if (!isZero)
            continue;
        const bool isWeekdayInPeriod = dateCompare(findFirstDateWithWeekday(begin, weekday), end) <= 0;
        if (isWeekdayInPeriod)
            return true;
    }
    return false;
}

QList<RPVo> WeekdayPriceChange::preview(const QList<RPVo> &current, const QDateTime &from, int days) const
{
    QHash<QDate, RPVo> currentPricesByDate;
    for (const auto &day : current) // if there are several prices for a day, the first one is shown
        if (!currentPricesByDate.contains(day.date.date()))
            currentPricesByDate.insert(day.date.date(), day);
    QList<RPVo> calendar;
    for (int i = 0; i < days; ++i) {
        const auto date = DateUtils::addDays(from, i);
        const auto &newPrice = prices[size_t(weekdayFromSunday(date.date()))];
        auto day = currentPricesByDate.value(date.date());
        day.date = date;
        const bool isInPeriod = dateCompare(date, begin) >= 0 && dateCompare(date, end) <= 0;
        day.isPreview = isInPeriod && !newPrice.isEmpty();
        if (day.isPreview)
            day.price = newPrice;
        calendar += day;
    }
    return calendar;
}

QDateTime findFirstDateWithWeekday(const QDateTime &from, int weekday)
{
    const int daysUntilWeekday = (weekday - weekdayFromSunday(from.date()) + 7) % 7;
    return DateUtils::addDays(from, daysUntilWeekday);
}
