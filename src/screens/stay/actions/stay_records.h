#pragma once

#include "screens/stay/actions/stay_records_tile.h"

// Describe the lists of records that belong to a stay, such as messages for the guest. Pass them to
// createRecordsTileFactory().
StayRecordList guestMessageList();
StayRecordList wakeUpCallList();
StayRecordList rentalList();
StayRecordList fixedChargeList();
StayRecordList roomCheckList();
StayRecordList linkedRoomList();
StayRecordList couponList();
StayRecordList changeLogList();
