#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"

// After a check-in: transfers the reservation's deposit to the stay of the guests who have arrived. If the
// reservation has several rooms, asks first, and lets the user select one of them.
void offerDepositTransfer(const FMasterDto &reservation, const char *question, const Callback<> &moved = {});
