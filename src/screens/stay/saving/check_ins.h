#pragma once

#include "hotel/stay/stay_desk.h"

namespace CheckIns {

// Checks in reserved stays, each into its assigned room. `guests` are the names that the user has seen. If a colleague
// has replaced one of these guests, asks the user first. `due` is the latest arrival among the stays. `done` receives
// the reservation if its deposit may have to be transferred to one of the stays, and otherwise an empty value.
void checkInReservedStays(Num reservation, const QStringList &stays, const QStringList &guests,
                          const QStringList &rooms, const QDateTime &due,
                          const Callback<std::optional<FMasterDto>> &done, const Callback<Fault> &failed);
// Checks in walk-ins, each into a separate room. `done` receives the stays that were checked in. The user sees a
// message about the others.
void checkInWalkIns(const QList<FMasterDto> &stays, const Callback<QList<ResrvListDto>> &done);
// Removes a guest from the room. `done` receives the stay of the remaining guests.
void deleteGuestStay(const FMasterDto &guest, const Callback<FMasterDto> &done);

} // namespace CheckIns
