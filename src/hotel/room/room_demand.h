#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_period.h"

// A number of rooms of one type that are needed for the nights from one day to another.
struct RoomDemand
{
    QString rmtype;
    QDate from, to; // first night, and day of departure
    int rooms = 1;
    bool operator==(const RoomDemand &) const = default;
};

// Returns the rooms that `stay` needs in addition to those that its version on the server, `saved`, already has.
// `periodOfAllGuests` is the time from the first arrival to the last departure of all guests in the room, if it is
// known. `saved` doesn't always contain all these guests.
QList<RoomDemand> additionalRoomDemand(const FMasterDto &stay, const FMasterDto &saved,
                                       const StayPeriod &periodOfAllGuests = {});
// Checks whether the rooms for a changed stay are available, before the stay is saved. Passes a text with a line for
// each reason why a room isn't available. The text is empty if all rooms are available, or if the request has failed.
// The second argument is true if the stay can't be saved at all, because the guest would move into an occupied room.
// Also refreshes the business date.
void checkRoomAvailability(const FMasterDto &stay, const FMasterDto &saved, const Callback<QString, bool> &done);
