#pragma once

#include <QTest>

// On whatever weekday a test runs, tonight is cheap and the next two nights are dear.
inline QByteArray weekendFromTomorrow()
{
    const int today = QDate::currentDate().dayOfWeek();
    return QByteArray::number((today + 1) % 7) + ',' + QByteArray::number((today + 2) % 7);
}

// A test begins and ends on the same day.
inline void beginOnOneDay()
{
    while (QTime::currentTime() >= QTime(23, 57))
        QTest::qWait(1000);
}
