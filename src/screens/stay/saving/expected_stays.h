#pragma once

#include "base/callback.h"

#include <QVariant>

struct FMasterDto;

// The stays that may be of a walk-in's guests: those that are due by today, and those that began with a reservation on
// the hotel's day. Where they can't be looked up there are none.
void fetchExpectedStays(const FMasterDto &walkIn, const Callback<QVariantList> &found);
