#pragma once

#include "hotel/stay/stay.h"

// Tells which fields of a stay the user can't change, because of its status or because the booking centre or the main
// guest's stay determines them. Computed whenever a step of the form is shown.
struct StayFieldLocks
{
    explicit StayFieldLocks(const FMasterDto &stay);

    bool areAllFieldsLocked;    // for example, the guest has left
    bool areRoomAndPriceLocked; // this is the stay of a sharer: the main guest's stay determines them
    bool isArrivalLocked;       // for example, the guest is in house
    bool isDepartureLocked;     // date and time of the departure
    bool isDepartureTimeLocked; // time of the departure, even if the date can be changed
    bool isRateLocked;          // rate code and price: the main guest's stay or the booking centre determines them
    bool isSalesChannelLocked;
    bool isMemberCardLocked; // the card came with the booking centre's order
};

// Stays that were booked through a marketplace or the booking centre can have restrictions. These functions return the
// key of an error text if the operation isn't allowed, otherwise an empty string.
QString cancellationRefusalReason(const FMasterDto &stay);
QString earlyCheckInRefusalReason(const FMasterDto &stay); // why the guest can't check in before the day of arrival
