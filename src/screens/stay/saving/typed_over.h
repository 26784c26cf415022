#pragma once

#include "base/reply.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"

// For every change of a stay that the hotel knows: goes on with it as it is there by now, and what was typed since it
// was loaded; then with what the hotel has. Where a colleague has changed the same, the user is asked first. Who gives
// way fails with a fault that is told, and is shown what the colleague typed.
void typedOver(const FMasterDto &typed, const FMasterDto &loaded, const Reply<FMasterDto, FMasterDto> &go,
               const Reply<Fault> &failed);

// Saves what was typed, over what the hotel has by now; both are told before it leaves. Who sells rooms that a
// colleague may have sold meanwhile is asked where there aren't enough, and nobody sells a night of a day that has
// ended.
void saveTyped(const FMasterDto &typed, const FMasterDto &loaded, const Reply<FMasterDto> &saved,
               const Reply<Fault> &failed, const Reply<FMasterDto, FMasterDto> &leaving = {});
// The question alone.
void whenFree(const FMasterDto &stay, const FMasterDto &now, const Reply<> &goOn, const Reply<Fault> &failed);
