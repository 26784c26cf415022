#pragma once

#include "hotel/guest/guest_profile.h"

// A guest profile as forms edit it. The street of the default address is a field of its own.
struct GuestFile : GuestInfoDto
{
    Q_GADGET
    FIELD(QString, street)

    // Forms have fields for the preferences, so `guestPrefer` must exist even if it is empty.
    GuestFile() { guestPrefer.emplace(); }
    GuestFile(const GuestInfoDto &profile)
        : GuestInfoDto(profile)
        , street(profile.street())
    {}
    // Returns the profile to save. `loaded` is the profile before the user's edits. If the user has changed the guest's
    // category, values that don't apply to the new one are removed.
    GuestInfoDto profileToSave(const GuestFile &loaded) const;
    // Fills empty fields from another profile of the same guest. If one of the two is blacklisted, so is the result.
    void fillEmptyFieldsFrom(const GuestFile &other);
};
