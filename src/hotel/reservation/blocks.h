#pragma once

#include "hotel/stay/stay.h"

// The blocks of a reservation: rooms of one type for the same nights.

// Rooms that have a guest or a number already; the block's own count lacks them.
int arrangedRooms(const FMasterDto &reservation, const RsvSrc &block);
