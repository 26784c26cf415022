#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_time.h"

// A number of rooms of one type that are needed for the nights from one day to another.
struct RoomDemand
{
    QString rmtype;
    QDate from, to;
    int rooms = 1;
    bool operator==(const RoomDemand &) const = default;
};

// Returns the rooms that are needed to save `stay`, in addition to those that it already has on the server (`current`).
// `room` is the time for which other guests in the same room have it anyway.
QList<RoomDemand> additionalRoomDemand(const FMasterDto &stay, const FMasterDto &current, const StayTime &room = {});
// Checks whether the rooms for a changed stay are available before it is saved. Passes the reasons why they aren't, one
// per line. The text is empty if the rooms are available, or if the check has failed. The second argument is true if
// the stay can't be saved at all, because the guest would move into an occupied room. Also refreshes the business date.
void checkAvailability(const FMasterDto &stay, const FMasterDto &current, const Callback<QString, bool> &answer);
