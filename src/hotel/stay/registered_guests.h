#pragma once

#include "device/scan.h"
#include "hotel/police/police.h"
#include "hotel/stay/stay_query.h"
#include "remote/fault.h"

struct FMasterDto;
struct MasterGuest;

// Guests who were registered in the police system before their check-in. The server stores a record for each of them. A
// check-in also sends the ids of the records that it completes.
namespace RegisteredGuests {

using PoliceRecords = QList<PoliceGuestLog>;

// Converts guests from the police system to the parameter of listMasterGuestByPolice(), which returns their records.
QVariantList toPoliceGuestLogs(const QList<ScannedGuest> &registered);

PoliceRecords guestsAlreadyCheckedIn(const PoliceRecords &all);
// Returns the guests who haven't checked in yet. If `rmno` isn't empty, they must be registered for this room.
PoliceRecords guestsToCheckIn(const PoliceRecords &all, const QString &rmno);
PoliceRecords guestsRegisteredForRoom(const PoliceRecords &all, const QString &rmno);
// Returns the other guests who are registered for the same room and may check in together.
PoliceRecords findCompanionsToCheckIn(const PoliceGuestLog &guest, const PoliceRecords &all);

bool joinsOccupiedRoom(const PoliceGuestLog &guest);
// Returns the key of a text that says why the guest can't be checked in, or null. `isReserved`: the user has selected a
// reservation for the guest.
const char *checkInError(const std::optional<PoliceGuestLog> &guest, bool isReserved);

FMasterDto createWalkIn(const PoliceGuestLog &guest);
void addCompanionsAsSharers(FMasterDto &stay, const PoliceGuestLog &guest, const PoliceRecords &companions);
// Adds the guest to a stay in house, and returns the guest's record there. `edited` has the data from the form,
// including the user's edits. If the stay already has a guest with this document, or with the same name and no
// document, that guest is updated instead.
const FMasterDto &addOrUpdateGuestInStay(FMasterDto &stay, const PoliceGuestLog &guest, const FMasterDto &edited);

// The remaining functions check a guest into a room that was reserved in the name of `booker`. `edited` has the guest's
// data from the form.

// Returns the room to assign. `reservedRoom` is its row in the list of reservations.
ResrvListDto createRoomAssignmentForCheckIn(const QVariant &reservedRoom, const PoliceGuestLog &guest,
                                            const FMasterDto &edited);
// Replaces the booker's data in the room's stay with the guest's data.
FMasterDto replaceBookerData(FMasterDto stay, const FMasterDto &edited, const QString &booker);
// If the registered name is spelt differently from the booked one, the server removes the guest's profile from the
// room. Restores it if the guest is the same person as `booked`, with a new passport: name, nationality and birthday
// must match.
FMasterDto restoreBookedProfile(FMasterDto stay, const MasterGuest &booked);
// Loads the stay `checkedIn`, and saves it with the guest's data.
void saveGuestData(const FMasterDto &checkedIn, const FMasterDto &edited, const QString &booker,
                   const Callback<FMasterDto> &saved, const Callback<Fault> &failed);
// Returns the stay marked as reported to the police. If saveGuestData() fails, the stay keeps the booker's data. The
// mark prevents that the booker is reported: the police already know the guest.
FMasterDto markReportedToPolice(FMasterDto stay);

} // namespace RegisteredGuests
