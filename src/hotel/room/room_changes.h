#pragma once

#include "base/callback.h"
#include "hotel/room/room.h"

// What is done to rooms that are picked on the board: choose the change, press the rooms, confirm.
struct RoomChange
{
    const char *mode; // "C", "JO" ...
    const char *permission;
    const char *name;    // text key of its button
    const char *caption; // text key before the picked rooms
    enum RequiredInput { Nothing, Housekeeper, Period, Reason, Target } requiredInput = Nothing;
    // Only such a room can be changed so.
    bool (*isApplicable)(const RealTimeRoomSta &room) = nullptr;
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
          const Callback<QString> &done);
} // namespace RoomChanges
