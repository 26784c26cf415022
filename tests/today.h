#pragma once

#include <QTest>
#include <ctime>

// On whatever weekday a test runs, tonight is cheap and the next two nights are dear.
inline QByteArray weekendFromTomorrow()
{
    const int today = QDate::currentDate().dayOfWeek();
    return QByteArray::number((today + 1) % 7) + ',' + QByteArray::number((today + 2) % 7);
}

// No test, nor what it starts, sees the day end at midnight or the night at six: shortly before, it is noon for them.
static void beginOnOneDay()
{
    const auto now = QTime::currentTime();
    for (const auto &end : {QTime(6, 0), QTime(23, 59, 59)})
        if (const int left = now.secsTo(end); left >= 0 && left < 30 * 60) {
            qputenv("TZ", "NOON" + QByteArray::number(QDateTime::currentDateTimeUtc().time().hour() - 12));
            tzset();
        }
}
Q_COREAPP_STARTUP_FUNCTION(beginOnOneDay)
