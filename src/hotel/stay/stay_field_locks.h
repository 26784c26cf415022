#pragma once

#include "hotel/stay/stay.h"

// Tells which fields of a stay the user can't change, because of its status or because the booking centre or the main
// guest's stay determines them. Computed whenever a step of the form is shown.
struct StayFieldLocks
{
    explicit StayFieldLocks(const FMasterDto &stay);

    bool areAllFieldsLocked;    // all fields: the guest has left, or it is a house account
    bool areRoomAndPriceLocked; // room and price, which the main guest's stay determines
    bool isArrivalLocked;       // date of arrival, because the guest is in house
    bool isDepartureLocked;     // date and time of departure
    bool isDepartureTimeLocked; // time of departure
    bool isRateLocked;          // rate; locked for sharers, and if the booking centre controls it
    bool isSalesChannelLocked;
    bool isMemberCardLocked; // member card, which came with the booking centre's order
};

// Stays that were booked through a marketplace or the booking centre can have restrictions. These functions return the
// key of an error text if the operation isn't allowed, otherwise an empty string.
QString cancellationRefusalReason(const FMasterDto &stay);
QString earlyCheckInRefusalReason(const FMasterDto &stay); // why the guest can't check in before the day of arrival
