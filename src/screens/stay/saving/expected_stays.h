#pragma once

#include "base/callback.h"

#include <QVariant>

struct FMasterDto;

// Finds stays that may belong to the guests of a walk-in, who may have a reservation: reservations for today or
// earlier, and reserved guests who were checked in on the current business date. The list is empty if the lookup
// fails. If the user cancels it, `found` isn't called.
void fetchStaysMatchingWalkIn(const FMasterDto &walkIn, const Callback<QVariantList> &found);
