#include "hotel/stay/stay_period.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/stay_parts.h"
#include "local/options.h"

static const QTime placeholderDepartureTime(23, 59);

int StayPeriod::nights() const { return DateUtils::dayDifference(arr, dep); }

void StayPeriod::setNights(int newNights, QTime usualTime)
{
    const bool mayHavePlaceholderTime = nights() == 0;
    if (usualTime.isValid() && mayHavePlaceholderTime)
        replacePlaceholderDepartureTime(usualTime);
    const QTime noon(12, 0);
    dep = dateTimeAt(arr.date().addDays(newNights), dep.isValid() ? dep.time() : noon);
    moveSameDayDepartureAfterArrival();
}

void StayPeriod::setArrivalAndAdjustDeparture(const QDateTime &arrival, const QDateTime &now)
{
    arr = arrival.date() < now.date() ? now : arrival;
    if (arr >= dep)
        dep = dateTimeAt(arr.date().addDays(1), dep.time());
}

int StayPeriod::hoursRoundedUp() const { return int(std::ceil(exactHours())); }

void StayPeriod::moveSameDayDepartureAfterArrival()
{
    if (arr.date() == dep.date() && arr.time() > dep.time())
        dep.setTime(placeholderDepartureTime);
}

void StayPeriod::replacePlaceholderDepartureTime(QTime usualTime)
{
    if (dep.time() == placeholderDepartureTime)
        dep = dateTimeAt(dep.date(), usualTime);
}

void StayPeriod::moveToActualArrival(const QDateTime &now, bool isDayUse, bool isNightEnding)
{
    const bool isPreviousDay = arr.date() < now.date();
    if (isDayUse && !isPreviousDay)
        return; // keeps today's arrival: the guest may have come earlier, or the room may only be available later
    const int previousNights = nights();
    const double previousHours = exactHours();
    const bool isFirstNightMissed = isPreviousDay && !isNightEnding;
    const bool isDepartureOver = dep <= now;
    arr = now;
    if (isDayUse)
        setHours(previousHours);
    else if (isFirstNightMissed || isDepartureOver) // otherwise, the guest leaves as planned
        setNights(std::max(1, previousNights));
}

void SelectedStayLength::setArrivalAndKeepLength(StayPeriod &days, const QDateTime &arrival, const QDateTime &now,
                                                 QTime usualTime)
{
    const bool wasPostponedBefore = days.dep.date() == postponedDeparture;
    if (wasPostponedBefore) // the new arrival may be early enough for the original departure
        days.dep = dateTimeAt(originalDeparture, days.dep.time());
    originalDeparture = days.dep.date();
    days.setArrivalAndAdjustDeparture(arrival, now);
    const bool isPostponedNow = days.dep.date() != originalDeparture;
    postponedDeparture = isPostponedNow ? days.dep.date() : QDate();
    const bool hasUserEnteredNights = nights != 0;
    if (hasUserEnteredNights)
        days.setNights(nights, usualTime);
}

QDateTime currentArrivalTime()
{
    const auto now = DateUtils::serverTime(), businessDate = DateUtils::bizDate.value();
    const bool hasNextDayBegun = businessDate.date() > now.date();
    return hasNextDayBegun ? dateTimeAt(businessDate.date(), now.time()) : now;
}

QDate firstNight(const StayPeriod &days)
{
    const auto businessDate = DateUtils::bizDate.value();
    const bool leavesOnArrivalDay = days.nights() <= 0;
    return leavesOnArrivalDay && businessDate.isValid() ? businessDate.date() : days.arr.date();
}

QString arrivalTooFarError(const QDate &arrival)
{
    constexpr int yearsAhead = 10;
    return arrival > DateUtils::serverTime().date().addYears(yearsAhead) ? Language::text("arrival_too_far", yearsAhead)
                                                                         : QString();
}

QString tooManyNightsError(const StayPeriod &days, int maxNights)
{
    return days.nights() > maxNights ? Language::text("nights_at_most", maxNights) : QString();
}

QString pastDepartureDateError(const QDateTime &departure, const QDateTime &loadedDeparture)
{
    // Before the night audit, yesterday is still the current business date.
    const auto today = DateUtils::serverTime().date(), businessDate = DateUtils::bizDate.value().date();
    const auto earliest = businessDate.isValid() ? std::min(businessDate, today) : today;
    const bool isInPast = departure.date() < earliest;
    const bool isEdited = departure.date() != loadedDeparture.date();
    return isInPast && isEdited ? Language::text("departure_past", DateUtils::formatDate(departure)) : QString();
}

QString pastDepartureTimeQuestion(const MasterBase &edited, const MasterBase &loaded)
{
    const auto hoursAndMinutes = [](const QDateTime &time) { return DateUtils::format(time, DateUtils::timeMask); };
    const bool isTimeChanged = loaded.dep.isValid() && hoursAndMinutes(edited.dep) != hoursAndMinutes(loaded.dep);
    const bool isGuestOverdue = edited.sta == StaySta::IN_HOUSE && edited.dep < DateUtils::serverTime();
    return isTimeChanged && isGuestOverdue
               ? Language::text("departure_over", DateUtils::format(edited.dep, DateUtils::dateAndTimeMask))
               : QString();
}

QString unchargedNightsNotice(const MasterBase &stay, const QDateTime &checkOut)
{
    const auto nightsSinceCheckOut = DateUtils::dayDifference(checkOut, DateUtils::bizDate);
    if (nightsSinceCheckOut < 1 || stay.isDayuse() || stay.rsvClass == StayClass::HOUSE_ACCOUNT)
        return {};
    auto unchargedNights = DateUtils::formatDate(checkOut);
    if (nightsSinceCheckOut > 1) { // from the check-out to yesterday
        const auto lastNight = DateUtils::addDays(DateUtils::bizDate, -1);
        unchargedNights += QStringLiteral(" – ") + DateUtils::formatDate(lastNight);
    }
    return Language::text("nights_to_check", unchargedNights);
}

QString longStayTooShortError(int nights)
{
    const int minNights = int(optionValue("walkin", "room_long_min_days").toDouble());
    const auto errorBeforeNumber = Language::text("room_long_min_days_error"); // "Minimum nights of a long stay: "
    return nights < minNights ? errorBeforeNumber + QString::number(minNights) : QString();
}

bool isInHourlyRentalWindows(const QString &windows, const QTime &time)
{
    bool isAllowed = true;
    for (const auto &window : windows.split(u',', Qt::SkipEmptyParts)) {
        const auto times = window.split(u'-');
        const bool isRange = times.size() == 2;
        if (!isRange) { // such as "08:00"; allows any time, unless a valid window follows
            isAllowed = true;
            continue;
        }
        const auto start = QTime::fromString(times[0].trimmed(), "H:m");
        const auto end = QTime::fromString(times[1].trimmed(), "H:m");
        if (!start.isValid() || !end.isValid())
            continue;
        if (time >= start && time <= end)
            return true;
        isAllowed = false;
    }
    return isAllowed;
}

QTime parseMemberCheckOutTime(const QString &text)
{
    constexpr int timeLength = 5; // such as "13:30"
    const bool mayBeginWithTime = text.size() >= timeLength && text[2] == u':';
    return mayBeginWithTime ? QTime::fromString(text.first(timeLength), "hh:mm") : QTime();
}
