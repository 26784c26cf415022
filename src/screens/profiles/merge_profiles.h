#pragma once

#include "app/records/actions.h"

struct GuestFile;

// One person may have come under two names: the other profile is chosen, and its stays go to this one.
void mergeProfiles(const GuestFile &stays, const Done &done);
