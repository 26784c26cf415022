#pragma once

#include "base/reply.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

// For every change of a stay that the hotel knows. `go` gets the stay with what was typed since it was loaded laid over
// what the hotel has by now, and beside it what the hotel has. Where a colleague has changed the same, the user is
// asked first. Who gives way fails with a fault that is told, and is shown what the colleague typed; and so does
// whoever typed something of a guest who isn't there any more.
void typedOver(const FMasterDto &typed, const FMasterDto &loaded, const Reply<FMasterDto, FMasterDto> &go,
               const Reply<Fault> &failed);

// Saves what was typed, over what the hotel has by now; `leaving` gets both just before. Who sells rooms that a
// colleague may have sold meanwhile is asked where there aren't enough, and nobody sells a night of a day that has
// ended.
void saveTyped(const FMasterDto &typed, const FMasterDto &loaded, const Reply<FMasterDto> &saved,
               const Reply<Fault> &failed, const Reply<FMasterDto, FMasterDto> &leaving = {});
// Only the questions about its days: a departure that has passed, and whether there are enough rooms.
void askDays(const FMasterDto &stay, const FMasterDto &now, const Reply<> &goOn, const Reply<Fault> &failed);
