#pragma once

#include "base/callback.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

// For every change of a stay that the hotel knows. `go` gets the stay with what was typed since it was loaded laid over
// what the hotel has by now, and beside it what the hotel has. Where a colleague has changed the same, the user is
// asked first. Who gives way fails with a fault that is told, and is shown what the colleague typed; and so does
// whoever typed something of a guest who isn't there any more.
void mergeWithServer(const FMasterDto &typed, const FMasterDto &loaded, const Callback<FMasterDto, FMasterDto> &go,
                     const Callback<Fault> &failed);

// Saves what was typed, over what the hotel has by now; `leaving` gets both just before. Who sells rooms that a
// colleague may have sold meanwhile is asked where there aren't enough, and nobody sells a night of a day that has
// ended.
void saveEdits(const FMasterDto &typed, const FMasterDto &loaded, const Callback<FMasterDto> &saved,
               const Callback<Fault> &failed, const Callback<FMasterDto, FMasterDto> &leaving = {});
// Only the questions about its days: a departure that has passed, and whether there are enough rooms.
void confirmDates(const FMasterDto &stay, const FMasterDto &now, const Callback<> &goOn, const Callback<Fault> &failed);
