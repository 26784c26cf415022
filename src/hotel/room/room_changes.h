#pragma once

#include "base/reply.h"
#include "hotel/room/room.h"

// What is done to rooms that are picked on the board: choose the change, press the rooms, confirm.
struct RoomChange
{
    const char *mode; // "C", "JO" ...
    const char *right;
    const char *name;    // text key of its button
    const char *caption; // text key before the picked rooms
    enum Asks { Nothing, Housekeeper, Period, Reason, Target } asks = Nothing;
    // Only such a room can be changed so.
    bool (*fits)(const RealTimeRoomSta &room) = nullptr;
};

// What the user says beside the rooms.
struct RoomChangeDetails
{
    QString housekeeper{}, reason{}, remark{}, target{};
    QDate begin{}, end{};
};

namespace RoomChanges {
const QList<RoomChange> &table();
const RoomChange *find(const QString &mode);

// One call a room, where the hotel takes no list. Answers when the last one is through: with the rooms that the hotel
// refused and why, with those that are closed now while somebody is due in them, or with nothing.
void send(const RoomChange &change, const QStringList &rooms, const RoomChangeDetails &details,
          const Reply<QString> &done);
} // namespace RoomChanges
