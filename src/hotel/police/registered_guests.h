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
QVariantList toQueryRecords(const QList<ScannedGuest> &registered);

// Those still to come, of one room where it is given, or those who are in already.
Guests filterGuests(const Guests &all, bool done, const QString &rmno);
// Everybody of this very room.
Guests guestsInRoom(const Guests &all, const QString &rmno);
// Who is registered in the same room and may come along.
Guests companions(const PoliceGuestLog &guest, const Guests &others);

// Somebody lives in the room already, with whom the guest will share it.
bool joinsOccupiedRoom(const PoliceGuestLog &guest);
// Why the guest can't be checked in, as the key of a text; nothing when it can be done.
const char *checkInError(const std::optional<PoliceGuestLog> &guest, bool isReserved);

// A walk-in from now on.
FMasterDto createWalkIn(const PoliceGuestLog &guest);
// Those who came along share its room.
void addCompanions(FMasterDto &stay, const PoliceGuestLog &guest, const Guests &companions);
// The guest shares the room of a stay in the house, as typed, or is who has this document there, or only a place or a
// name. Answers them as they stand in the stay.
const FMasterDto &addToStay(FMasterDto &there, const PoliceGuestLog &guest, const FMasterDto &typed);
// The room of a reservation that the guest moves into, and the stay there once it has the guest's data, and none of who
// booked it.
ResrvListDto makeReservedRoom(const QVariant &line, const PoliceGuestLog &guest, const FMasterDto &typed);
FMasterDto withGuestData(FMasterDto there, const FMasterDto &typed, const QString &booker);

} // namespace RegisteredGuests
