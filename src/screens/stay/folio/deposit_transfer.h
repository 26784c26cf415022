#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"

// Call after a check-in. Transfers the reservation's deposit to the stay of the guests who have arrived, then calls
// `proceed`. If the reservation has several rooms, asks first, and lets the user select one of them.
void transferDepositAfterCheckIn(const FMasterDto &reservation, const char *question, const Callback<> &proceed = {});
