#pragma once

#include "base/callback.h"
#include "hotel/stay/stay_parts.h"
#include "remote/fault.h"

struct FMasterDto;

// Call before guests are checked into rooms that aren't cleaned yet. Asks the user whether to continue, or refuses if
// the hotel doesn't allow it. `rooms` contains the room numbers for the message.
void confirmDirtyRoomCheckIn(const QString &rooms, const Callback<> &proceed, const Callback<> &declined = {});
// Asks the server which rooms are dirty, then calls confirmDirtyRoomCheckIn().
void checkDirtyRooms(const QStringList &rooms, const Callback<> &proceed, const Callback<> &declined,
                     const Callback<Fault> &failed);
// Call before a check-in. If the reservation starts on a later day (`arrival`), asks for confirmation.
void confirmCheckInBeforeReservedDay(const QDateTime &arrival, const Callback<> &proceed);
// Call before a walk-in is checked in. If the form was filled in on an earlier day, the dates and the price may
// differ from what the guest was told (`quoted`). In that case, asks for confirmation.
void confirmChangedPriceOrDates(const MasterBase &quoted, const MasterBase &current, const Callback<> &proceed);
// Call before a walk-in is checked in. If the guest has a reservation, asks whether to open it instead. If the guest
// were checked in as a walk-in, the hotel would still expect the guest, and the price might differ. The question also
// appears if the guest was already checked in with the reservation. `beforeOpening` runs before the reservation is
// opened.
void confirmWalkInDespiteReservation(const FMasterDto &walkIn, const Callback<> &proceed,
                                     const Callback<> &beforeOpening = {});
// Call after a check-in. If the user had started a walk-in form for the guest, and then opened the guest's
// reservation instead, removes that form from the tray.
void discardWalkInFormOfArrivedGuest(const FMasterDto &arrived);
