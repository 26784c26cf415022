/*
 * Keeps the departure of a stay in step with its arrival, and reads opening hours and check-out
 * times from text. The setters change dep to follow arr, while nights and hours are worked out
 * from both on each call.
 */
#include "hotel/stay_time.h"

#include "base/date_utils.h"

int StayTime::nights() const { return DateUtils::dayDifference(arr, dep); }

void StayTime::setNights(int nights)
{
    dep = QDateTime(arr.date().addDays(nights), dep.isValid() ? dep.time() : QTime(12, 0));
    keepOrder();
}

void StayTime::setArrival(const QDateTime &arrival, const QDateTime &now)
{
    arr = arrival.date() < now.date() ? now : arrival;
    // Only an arrival at or after dep moves the departure, to the next day at the same time;
    // otherwise the number of nights changes.
    if (arr >= dep)
        dep = QDateTime(arr.date().addDays(1), dep.time());
}

// Rounds up, so 90 minutes count as 2 hours.
int StayTime::hours() const { return int(std::ceil(arr.secsTo(dep) / 3600.)); }

void StayTime::keepOrder()
{
    // With 0 nights, an arrival at 15:00 and a departure at 12:00 would run backwards, so dep
    // becomes 23:59.
    if (arr.date() == dep.date() && arr.time() > dep.time())
        dep.setTime(QTime(23, 59));
}

bool isOpenAt(const QString &windows, const QTime &time)
{
    if (windows.isEmpty())
        return true;
    for (const auto &window : windows.split(u',')) {
        const auto times = window.split(u'-');
        // An entry that isn't two parts around one hyphen counts as open at any time, but one with
        // unreadable times is passed over.
        if (times.size() != 2)
            return true;
        const auto from = QTime::fromString(times[0].trimmed(), "H:m");
        const auto to = QTime::fromString(times[1].trimmed(), "H:m");
        if (from.isValid() && to.isValid() && time >= from && time <= to)
            return true;
    }
    return false;
}

QTime checkOutTime(const QString &text)
{
    return text.size() >= 5 && text[2] == u':' ? QTime::fromString(text.first(5), "hh:mm") : QTime();
}
