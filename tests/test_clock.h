#pragma once

#include <QTest>
#include <ctime>

// Returns tomorrow's weekday and the next one, such as "3,4". The practice hotel charges more for these nights.
inline QByteArray weekdaysOfNextTwoDays()
{
    const int today = QDate::currentDate().dayOfWeek();
    return QByteArray::number((today + 1) % 7) + ',' + QByteArray::number((today + 2) % 7);
}

// Near midnight, 6:00 or a clock change, tests run in a time zone in which it is noon, as do their child processes.
static void avoidMidnightAndClockChanges()
{
    const auto now = QDateTime::currentDateTime(), soon = now.addSecs(30 * 60);
    const auto isNight = [](const QDateTime &moment) { return moment.time().hour() < 6; };
    if (isNight(now) != isNight(soon) || now.addSecs(-3600).offsetFromUtc() != soon.addSecs(3600).offsetFromUtc()) {
        qputenv("TZ", "NOON" + QByteArray::number(now.toUTC().time().hour() - 12));
        tzset();
    }
}
Q_COREAPP_STARTUP_FUNCTION(avoidMidnightAndClockChanges)
