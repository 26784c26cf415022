#pragma once

#include "hotel/stay/stay_desk.h"

namespace CheckIns {

// A reserved stay as a list or form shows it to the user.
struct SeenStay
{
    QString id, rmno, guest;
};

// Checks in reserved stays, each into its assigned room. Colleagues may have changed the stays since the user has seen
// them, so all checks and questions use the current ones. If a stay now has another guest or room, asks the user first.
// `reservation` can be unset if they belong to different reservations.
// `done` receives the reservation if its deposit may have to be transferred to one of the stays, and otherwise an empty
// value. Neither callback is called if it is too early for the check-in, if the user declines to check in before the
// reserved day, or if the stays or rooms can't be checked.
void checkInReservedStays(Num reservation, const QList<SeenStay> &stays,
                          const Callback<std::optional<FMasterDto>> &done, const Callback<Fault> &failed);
// Checks in walk-ins, which are guests without a reservation, each into a separate room. `done` receives the stays that
// were checked in. The user sees a message about the others. If a later attempt to check them in succeeds, `done` is
// called again, with all stays.
void checkInWalkIns(const QList<FMasterDto> &stays, const Callback<QList<ResrvListDto>> &done);
// Removes a guest from the room. `done` receives the stay of the remaining guests.
void deleteGuestStay(const FMasterDto &guest, const Callback<FMasterDto> &done);

} // namespace CheckIns
