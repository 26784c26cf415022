#include "hotel/stay/stay_time.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_parts.h"
#include "local/options.h"

int StayTime::nights() const { return DateUtils::dayDifference(arr, dep); }

void StayTime::setNights(int nights, QTime usual)
{
    if (usual.isValid() && this->nights() == 0)
        replacePlaceholderDeparture(usual);
    dep = dateTimeAt(arr.date().addDays(nights), dep.isValid() ? dep.time() : QTime(12, 0));
    ensureDepartureAfterArrival();
}

void StayTime::setArrival(const QDateTime &arrival, const QDateTime &now)
{
    arr = arrival.date() < now.date() ? now : arrival;
    if (arr >= dep)
        dep = dateTimeAt(arr.date().addDays(1), dep.time());
}

int StayTime::hours() const { return int(std::ceil(exactHours())); }

void StayTime::ensureDepartureAfterArrival()
{
    if (arr.date() == dep.date() && arr.time() > dep.time())
        dep.setTime(QTime(23, 59));
}

void StayTime::replacePlaceholderDeparture(QTime usual)
{
    if (dep.time() == QTime(23, 59))
        dep = dateTimeAt(dep.date(), usual);
}

void StayTime::moveToActualArrival(const QDateTime &now, bool byHour, bool isNightEnding)
{
    const bool isLater = arr.date() < now.date();
    if (byHour && !isLater)
        return; // the room may open later, or the guest may have arrived before the form was begun
    const int length = nights();
    const double exact = exactHours();
    arr = now;
    if (byHour)
        setHours(exact);
    else if ((isLater && !isNightEnding) || dep <= now)
        setNights(std::max(1, length));
}

void ChosenStayLength::setArrival(StayTime &days, const QDateTime &arrival, const QDateTime &now, QTime usual)
{
    if (days.dep.date() == adjustedDeparture)
        days.dep = dateTimeAt(chosenDeparture, days.dep.time());
    chosenDeparture = days.dep.date();
    days.setArrival(arrival, now);
    adjustedDeparture = days.dep.date() == chosenDeparture ? QDate() : days.dep.date();
    if (nights)
        days.setNights(nights, usual);
}

QDateTime currentArrivalTime()
{
    const auto now = DateUtils::serverTime(), day = DateUtils::bizDate.value();
    return day.date() > now.date() ? dateTimeAt(day.date(), now.time()) : now;
}

QDate firstNight(const StayTime &days)
{
    const auto day = DateUtils::bizDate.value();
    return days.nights() > 0 || !day.isValid() ? days.arr.date() : day.date();
}

QString arrivalDateError(const QDate &arrival)
{
    constexpr int yearsAhead = 10;
    return arrival > DateUtils::serverTime().date().addYears(yearsAhead)
               ? LanguageUtil::getMessage(Language::text("arrival_too_far"), QString::number(yearsAhead))
               : QString();
}

QString departureDateError(const StayTime &days, int mostNights)
{
    return days.nights() > mostNights
               ? LanguageUtil::getMessage(Language::text("nights_at_most"), QString::number(mostNights))
               : QString();
}

QString pastDepartureError(const QDateTime &departure, const QDateTime &before)
{
    // Before the night audit, yesterday is still the current business date.
    const auto today = DateUtils::serverTime().date(), day = DateUtils::bizDate.value().date();
    const auto earliest = day.isValid() ? std::min(day, today) : today;
    return departure.date() < earliest && departure.date() != before.date()
               ? LanguageUtil::getMessage(Language::text("departure_past"), DateUtils::formatDate(departure))
               : QString();
}

QString pastDepartureQuestion(const MasterBase &now, const MasterBase &before)
{
    const auto hour = QStringLiteral("JJ:NN");
    const bool isNew = before.dep.isValid() && DateUtils::format(now.dep, hour) != DateUtils::format(before.dep, hour);
    return isNew && now.sta == StaySta::IN_HOUSE && now.dep < DateUtils::serverTime()
               ? LanguageUtil::getMessage(Language::text("departure_over"),
                                          DateUtils::format(now.dep, "YYYY-MM-DD JJ:NN"))
               : QString();
}

QString nightsSinceCheckOutNotice(const MasterBase &stay, const QDateTime &left)
{
    const auto nights = DateUtils::dayDifference(left, DateUtils::bizDate);
    if (nights < 1 || stay.isDayuse() || stay.rsvClass == StayClass::HOUSE_ACCOUNT)
        return {};
    auto days = DateUtils::formatDate(left);
    if (nights > 1)
        days += QStringLiteral(" – ") + DateUtils::formatDate(DateUtils::addDays(DateUtils::bizDate, -1));
    return LanguageUtil::getMessage(Language::text("nights_to_check"), days);
}

QString longStayError(int nights)
{
    const int least = int(optionValue("walkin", "room_long_min_days").toDouble());
    return nights < least ? Language::text("room_long_min_days_error") + QString::number(least) : QString();
}

bool isWithinTimeWindows(const QString &windows, const QTime &time)
{
    bool open = true;
    for (const auto &window : windows.split(u',', Qt::SkipEmptyParts)) {
        const auto times = window.split(u'-');
        const auto from = QTime::fromString(times.value(0).trimmed(), "H:m");
        const auto to = QTime::fromString(times.value(1).trimmed(), "H:m");
        if (times.size() != 2)
            open = true;
        else if (from.isValid() && to.isValid()) {
            open = time >= from && time <= to;
            if (open)
                return true;
        }
    }
    return open;
}

QTime parseCheckOutTime(const QString &text)
{
    return text.size() >= 5 && text[2] == u':' ? QTime::fromString(text.first(5), "hh:mm") : QTime();
}
