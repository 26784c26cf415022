#pragma once

#include "base/value.h"

enum class OpenStay {
    Any,    // a reservation in its own screen, every other stay in the check-in screen
    InHouse // always the check-in screen
};

// Fetches a stay and shows it in the screen that it belongs to.
void openStay(Num id, OpenStay as = OpenStay::Any);
