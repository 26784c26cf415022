#pragma once

#include "screens/stay/actions/stay_list.h"

// What belongs to a stay besides its folio, for tiles of any screen that shows one.
StayList guestMessages();
StayList wakeUpCalls();
StayList rentals();
StayList fixedCharges();
StayList roomChecks();
StayList linkedRooms();
StayList coupons();
StayList changeLog();
