#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"

// A reservation whose guests have come in leaves them its money: a single room at once, one of several by the user's
// choice. Nothing happens when it has none.
void offerDepositTransfer(const FMasterDto &reservation, const char *question, const Callback<> &moved = {});
