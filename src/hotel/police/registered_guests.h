#pragma once

#include "device/scan.h"
#include "hotel/police/police.h"
#include "hotel/stay/stay_query.h"

struct FMasterDto;

// Guests whom the police system has registered before the hotel checks them in. The hotel names their records, and
// hears with each check-in which of them it was for.
namespace RegisteredGuests {

using Guests = QList<PoliceGuestLog>;

// As the hotel is asked about them.
QVariantList asked(const QList<ScannedGuest> &registered);

// Those still to come, of one room where it is given, or those who are in already.
Guests listed(const Guests &all, bool done, const QString &rmno);
// Everybody of this very room.
Guests ofRoom(const Guests &all, const QString &rmno);
// Who is registered in the same room and may come along.
Guests companions(const PoliceGuestLog &guest, const Guests &others);

// Somebody lives in the room already, with whom the guest will share it.
bool joins(const PoliceGuestLog &guest);
// Why the guest can't be checked in, as the key of a text; nothing when it can be done.
const char *fault(const std::optional<PoliceGuestLog> &guest, bool isReserved);

// A walk-in from now on.
FMasterDto walkIn(const PoliceGuestLog &guest);
// Those who came along share its room.
void bring(FMasterDto &stay, const PoliceGuestLog &guest, const Guests &companions);
// The guest shares the room of a stay in the house, as typed, or is who has this document there, or only a place or a
// name. Answers them as they stand in the stay.
const FMasterDto &join(FMasterDto &there, const PoliceGuestLog &guest, const FMasterDto &typed);
// The room of a reservation that the guest moves into, and the stay there once it has the guest's data, and none of who
// booked it.
ResrvListDto reserved(const QVariant &line, const PoliceGuestLog &guest, const FMasterDto &typed);
FMasterDto named(FMasterDto there, const FMasterDto &typed, const QString &booker);

} // namespace RegisteredGuests
