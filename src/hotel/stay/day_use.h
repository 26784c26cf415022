#pragma once

#include "base/callback.h"

#include <QVariant>

// Finds day uses, which are rooms rented by the hour, that are overdue or end within the next minutes. The list is
// updated with each poll of the server. If it has new stays, EventTypes::DAYUSECHANGE is sent.
class DayUseShow : public QObject
{
    Q_OBJECT

public:
    static DayUseShow &getInstance();

    void getDayUseRoomList(); // fetches the list from the server
    // Clears the list, so that the next user is notified of all stays in it.
    void clearEndingDayUses();
    const QVariantList &endingDayUses() const { return endingDayUseRows; }
    QString endingDayUseRoomNumbers() const;

    // Returns whole minutes, negative if the stay in this row of the server's list is overdue.
    static int minutesUntilDeparture(const QVariant &row, const QDateTime &now);
    // `minutesText` is the hotel's option for the minutes before the departure. If it isn't a number, they are 10.
    static QVariantList filterEndingDayUses(const QVariantList &rows, const QDateTime &now, const QString &minutesText);

Q_SIGNALS:
    void endingDayUsesChanged(); // after each reply, even if the list is the same

private:
    void updateEndingDayUses(const QVariantList &dayUses);

    QVariantList endingDayUseRows;
    QSet<qint64> notifiedStayIds; // stays in the list when DAYUSECHANGE was last sent
    StaleReplyFilter latestListRequest;
};
