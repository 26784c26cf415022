#pragma once

#include "hotel/stay/stay.h"

// Rooms into which a guest was checked in before the name was entered.
namespace NamelessRooms {

// Call when the user is about to enter the name. If the program ends unexpectedly before that, a notice is shown
// after the next login.
void trackMissingGuestName(const FMasterDto &stay);
// Shows a notice that the guest's name is missing. Call if the user isn't about to enter it.
void showMissingGuestNameNotice(const FMasterDto &stay);
// Call after a login. Shows the notices about rooms whose names weren't entered before the program ended.
void resumeMissingGuestNameNotices();

} // namespace NamelessRooms
