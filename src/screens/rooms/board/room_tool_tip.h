#pragma once

#include "hotel/room/room.h"

#include <QFrame>

class QLabel;
class QPushButton;
class QVBoxLayout;

// Who is in a room, who comes next and what is known of it, beside its tile; with the ways on from there.
class RoomToolTip : public QFrame
{
    Q_OBJECT

public:
    // Stands in the window of the board.
    explicit RoomToolTip(QWidget *board);

    QString rmNo() const { return room.rmno; }
    // Beside the tile, kept inside the area.
    void show(const RealTimeRoomSta &room, const RoomToopTip &tip, const QRect &tile, const QRect &area);

Q_SIGNALS:
    void openStayRequested(Num id);
    void checkInRequested(const QString &rmno);
    void reservationRequested(const QString &rmno);

private:
    void addLine(const QString &text, const char *look = nullptr);

    RealTimeRoomSta room;
    QVBoxLayout *linesLayout;
};
