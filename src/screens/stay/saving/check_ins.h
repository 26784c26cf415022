#pragma once

#include "hotel/stay/stay_desk.h"

// Into the house without a form for each stay, and out of a room.
namespace CheckIns {

// Checks reserved stays in, each into its room; the last of them is due on this day. The hotel answers the reservation
// when its deposit may move to one of them.
void checkInReserved(Num reservation, const QStringList &stays, const QStringList &rooms, const QDateTime &due,
                     const Callback<std::optional<FMasterDto>> &done, const Callback<Fault> &failed);
// Checks walk-ins in, each into a room of its own; answers those who are in, if any, and tells of the others.
void checkInWalkIns(const QList<FMasterDto> &stays, const Callback<QList<ResrvListDto>> &done);
// Takes somebody out of the room and answers its stay.
void removeFromRoom(const FMasterDto &guest, const Callback<FMasterDto> &done);

} // namespace CheckIns
