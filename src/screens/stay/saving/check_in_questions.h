#pragma once

#include "base/callback.h"
#include "hotel/stay/stay_parts.h"
#include "remote/fault.h"

struct FMasterDto;

// Asks whether to check in guests although their rooms aren't cleaned yet, or refuses if the hotel doesn't allow it.
// `rooms` contains the room numbers for the message.
void confirmDirtyRoomCheckIn(const QString &rooms, const Callback<> &proceed, const Callback<> &declined = {});
// Asks the server which rooms are dirty, then calls confirmDirtyRoomCheckIn().
void fetchAndConfirmDirtyRooms(const QStringList &rooms, const Callback<> &proceed, const Callback<> &declined,
                               const Callback<Fault> &failed);
// Asks for confirmation if the reservation starts on a later day (`arrival`). Call before a check-in.
void confirmCheckInBeforeReservedDay(const QDateTime &arrival, const Callback<> &proceed);
// Asks for confirmation if the dates or the price differ from what the guest was told (`quoted`), because the form was
// filled in on an earlier day. Call before the check-in of a walk-in, a guest without a reservation.
void confirmChangedPriceOrDates(const MasterBase &quoted, const MasterBase &current, const Callback<> &proceed);
// If the guest of a walk-in seems to have a reservation, asks whether to open that instead. Otherwise, the hotel would
// still expect the guest after the check-in, and the price might be wrong. Also asks if the guest was already checked
// in with the reservation. `beforeOpening` runs before the reservation is opened. If the user cancels, neither callback
// runs.
void confirmWalkInDespiteReservation(const FMasterDto &walkIn, const Callback<> &proceed,
                                     const Callback<> &beforeOpening = {});
// Removes the guest's walk-in form from the tray, if the user has opened the guest's reservation instead. Call after a
// check-in.
void discardWalkInFormOfArrivedGuest(const FMasterDto &arrived);
