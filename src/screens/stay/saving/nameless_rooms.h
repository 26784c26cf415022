#pragma once

#include "hotel/stay/stay.h"

// Rooms that were sold before anybody had typed who stays there.
namespace NamelessRooms {

// The name is typed just now; should the program end before, the next login is told. Who logs out without it knows.
void track(const FMasterDto &stay);
// Nobody is typing it any more.
void showNotice(const FMasterDto &stay);
// After a login
void resume();

} // namespace NamelessRooms
