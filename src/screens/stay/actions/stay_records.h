#pragma once

#include "screens/stay/actions/stay_records_tile.h"

// Describe the lists of records that belong to a stay, such as messages for the guest. Pass them to
// createRecordsTileFactory().
StayRecordListDefinition guestMessageListDefinition();
StayRecordListDefinition wakeUpCallListDefinition();
StayRecordListDefinition rentalListDefinition();
StayRecordListDefinition fixedChargeListDefinition();
StayRecordListDefinition roomCheckListDefinition();
StayRecordListDefinition linkedRoomListDefinition();
StayRecordListDefinition couponListDefinition();
StayRecordListDefinition changeLogListDefinition();
