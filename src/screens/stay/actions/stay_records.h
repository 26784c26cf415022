#pragma once

#include "screens/stay/actions/stay_records_tile.h"

// What belongs to a stay besides its folio, for tiles of any screen that shows one.
StayRecords guestMessages();
StayRecords wakeUpCalls();
StayRecords rentals();
StayRecords fixedCharges();
StayRecords roomChecks();
StayRecords linkedRooms();
StayRecords coupons();
StayRecords changeLog();
