#pragma once

#include "hotel/stay/stay.h"

// What of a stay can't be changed any more, and what others decide. Computed anew whenever a step shows.
struct StayFieldLocks
{
    explicit StayFieldLocks(const FMasterDto &stay);

    bool all;           // the guest has left, or it is a house account
    bool shared;        // the room and its price are the main guest's
    bool arrival;       // the guest is here
    bool departure;     // days and hours
    bool departureTime; // the hour of departure
    bool rate;          // or the booking centre keeps it
    bool channel;
    bool card; // the booking centre's order carries a member card
};

// Why the desk can't do it with what others have sold, as the key of a text; empty where it can.
QString cancelRefusalReason(const FMasterDto &stay);
QString earlyCheckInRefusalReason(const FMasterDto &stay); // to check in before the day of arrival
