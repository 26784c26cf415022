#pragma once

#include "hotel/room/room.h"

#include <QFrame>

class QLabel;
class QPushButton;
class QVBoxLayout;

// Shows a room's guests and details beside its tile, with buttons for a check-in or reservation.
class RoomToolTip : public QFrame
{
    Q_OBJECT

public:
    explicit RoomToolTip(QWidget *board);

    QString rmNo() const { return shownRoom.rmno; }
    // Opens beside the room's tile, and stays within `boardArea`.
    void show(const RealTimeRoomSta &newRoom, const RoomToopTip &tip, const QRect &tileArea, const QRect &boardArea);

Q_SIGNALS:
    void openStayRequested(Num id);
    void checkInRequested(const QString &rmno);
    void newReservationRequested(const QString &rmno);

private:
    void addTextLine(const QString &text, const char *styleClass = nullptr);
    void addStay(const RoomInfoDto &stay);
    void addClosure(const RoomItemDto &closure);
    void addBookingButtons();
    void moveBesideTile(const QRect &tileArea, const QRect &boardArea);

    RealTimeRoomSta shownRoom;
    QVBoxLayout *linesLayout;
};
