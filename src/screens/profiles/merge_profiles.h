#pragma once

#include "app/records/actions.h"
#include "hotel/guest/guest_file.h"
#include "ui/forms/stored.h"

// One person may have come under two names: the other profile is chosen, and its stays go to this one.
void mergeProfiles(const Stored<GuestFile> &guests, const GuestFile &stays, const Done &done);
