#pragma once

#include <QTest>
#include <ctime>

// On whatever weekday a test runs, tonight is cheap and the next two nights are dear.
inline QByteArray expensiveWeekdaysFromTomorrow()
{
    const int today = QDate::currentDate().dayOfWeek();
    return QByteArray::number((today + 1) % 7) + ',' + QByteArray::number((today + 2) % 7);
}

// No test, nor what it starts, sees midnight, the night's end at six or an hour that comes twice: it is noon for them.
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
