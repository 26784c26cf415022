#pragma once

#include "base/callback.h"

#include <QVariant>

struct FMasterDto;

// Finds stays that may belong to the guests of a walk-in, in case they have a reservation after all. Searches the
// reservations for today or earlier, and the reserved guests who were already checked in on the current business date.
// `found` receives an empty list if the search fails, and isn't called if the user cancels it.
void fetchStaysMatchingWalkIn(const FMasterDto &walkIn, const Callback<QVariantList> &found);
