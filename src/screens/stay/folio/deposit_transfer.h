#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"

// Transfers the reservation's deposit to the stay of the guests who have arrived, then calls `refresh`. If the
// reservation has several rooms, asks first, and lets the user select one of them. Does nothing if there is no deposit.
// Call after a check-in.
void transferDepositAfterCheckIn(const FMasterDto &reservation, const char *question, const Callback<> &refresh = {});
