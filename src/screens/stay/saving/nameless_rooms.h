#pragma once

#include "hotel/stay/stay.h"

// Rooms into which a guest was checked in before the name was entered.
namespace NamelessRooms {

// Makes sure that a notice is shown after the next login if the program ends unexpectedly before the name is entered.
// Call when the user is about to enter it.
void trackMissingGuestName(const FMasterDto &stay);
// Shows a notice that the guest's name is missing. Call if the user isn't about to enter it.
void showMissingGuestNameNotice(const FMasterDto &stay);
// Shows the notices about rooms whose names weren't entered before the program ended. Call after a login.
void resumeMissingGuestNameNotices();

} // namespace NamelessRooms
