#pragma once

#include "base/reply.h"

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
    void forget();
    const QVariantList &rows() const { return leaving; }
    QString rooms() const;

    // Whole minutes until a stay is to leave, below 0 once it is late.
    static int minutesLeft(const QVariant &row, const QDateTime &now);
    static QVariantList due(const QVariantList &rows, const QDateTime &now, const QString &window);

Q_SIGNALS:
    void changed();

private:
    QVariantList leaving;
    QSet<qint64> known;
    Latest latest;
};
