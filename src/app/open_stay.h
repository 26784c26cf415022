#pragma once

#include "base/value.h"

#include <QString>
#include <functional>

struct FMasterDto;

enum class OpenStay {
    Any,     // a reservation in its own screen, every other stay in the check-in screen
    InHouse, // always the check-in screen
    History  // one that has been filed away
};

// Fetches a stay and shows it in the screen that it belongs to, on a step of that. What is to be set just before it is
// shown is set only when there is a stay to show.
void openStay(Num id, OpenStay as = OpenStay::Any, const QString &step = {},
              const std::function<void(FMasterDto &)> &prepare = {});
