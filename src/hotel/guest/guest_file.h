#pragma once

#include "hotel/guest/guest_profile.h"

// A guest's profile as forms show it: the street of the usual address stands in a field of its own.
struct GuestFile : GuestInfoDto
{
    Q_GADGET
    FIELD(QString, street)

    // A new one has room for wishes, also while there are none.
    GuestFile() { guestPrefer.emplace(); }
    GuestFile(const GuestInfoDto &profile)
        : GuestInfoDto(profile)
        , street(profile.street())
    {}
    // What the hotel keeps of a typed one: a kind of guest leaves nothing of the others, and the hour of a birth stays.
    GuestInfoDto toProfile(const GuestFile &before) const;
    // Another file of the same guest: what isn't known here comes from there, and whom the hotel doesn't want in one of
    // them it doesn't want.
    void mergeFrom(const GuestFile &other);
};
