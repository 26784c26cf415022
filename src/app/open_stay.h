#pragma once

#include "base/value.h"

#include <QString>
#include <functional>

struct FMasterDto;

enum class StayScreenChoice {
    Automatic,   // reservations in their own screen, all other stays in the check-in screen
    CheckIn,     // always the check-in screen
    ArchivedStay // a stay that has been archived
};

// Fetches a stay from the server and opens it in the right screen. `step` selects a page of that screen. `prepare` can
// change the stay before it is displayed. It isn't called if the stay doesn't exist.
void openStay(Num id, StayScreenChoice screenChoice = StayScreenChoice::Automatic, const QString &step = {},
              const std::function<void(FMasterDto &)> &prepare = {});
