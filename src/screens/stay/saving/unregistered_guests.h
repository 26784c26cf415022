#pragma once

#include <QString>

struct FMasterDto;
struct ScannedGuest;

// Notices about people at the desk who aren't registered in any stay. Each disappears when its person is checked in.
namespace UnregisteredGuests {

// Shows a notice about a person whose document was scanned, but who isn't registered in any room.
void showGuestWithoutStayNotice(const ScannedGuest &document);
// Shows a notice for each guest on the walk-in form who isn't part of the reservation. Call if the user has opened the
// reservation instead of checking in the walk-in.
void showNoticesOfUnreservedCompanions(const FMasterDto &walkIn, const FMasterDto &reservation);
void removeNoticeOfGuestWithoutStay(const QString &idNo);
// Removes the notices about the guests who are registered now. If companions of these guests aren't registered yet,
// their notices now name the room. Call after a check-in.
void updateNoticesAfterCheckIn(const FMasterDto &stay);

} // namespace UnregisteredGuests
