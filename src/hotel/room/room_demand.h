#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_time.h"

// Rooms of one type for the nights between two days.
struct RoomDemand
{
    QString rmtype;
    QDate from, to;
    int rooms = 1;
    bool operator==(const RoomDemand &) const = default;
};

// What a save sells beyond what the hotel has sold of this stay or reservation already; nothing of day use, nor of the
// days that others in the room have it.
QList<RoomDemand> additionalRoomDemand(const FMasterDto &stay, const FMasterDto &now, const StayTime &room = {});
// Why it can't be had any more, a line each; nothing when it can, or nobody knows. Then whether the hotel would refuse
// it all the same: nobody moves into a room that isn't free. By then it is also known whether the hotel's day has ended
// meanwhile.
void checkAvailability(const FMasterDto &stay, const FMasterDto &now, const Callback<QString, bool> &answer);
