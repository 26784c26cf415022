#pragma once

#include "screens/stay/actions/stay_records_tile.h"

// Describe the lists of records that belong to a stay, such as messages for the guest. Pass them to
// makeRecordsTile().
StayRecords guestMessages();
StayRecords wakeUpCalls();
StayRecords rentals();
StayRecords fixedCharges();
StayRecords roomChecks();
StayRecords linkedRooms();
StayRecords coupons();
StayRecords changeLog();
