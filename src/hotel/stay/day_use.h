#pragma once

#include "base/callback.h"

#include <QVariant>

// The day-use stays that leave within the next minutes or should have left. Each poll of the hotel looks for them, and
// EventTypes::DAYUSECHANGE tells of one that came due.
class DayUseShow : public QObject
{
    Q_OBJECT

public:
    static DayUseShow &getInstance();

    void getDayUseRoomList();
    // The next login hears of all anew.
    void reset();
    const QVariantList &rows() const { return dueStays; }
    QString roomNumbers() const;

    // Whole minutes until a stay is to leave, below 0 once it is late.
    static int minutesUntilDeparture(const QVariant &row, const QDateTime &now);
    static QVariantList filterDue(const QVariantList &rows, const QDateTime &now, const QString &window);

Q_SIGNALS:
    void changed();

private:
    QVariantList dueStays;
    QSet<qint64> notifiedStays;
    StaleReplyFilter latest;
};
