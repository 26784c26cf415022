#pragma once

#include "hotel/stay/stay.h"

// If the reservation has only one room, returns it with the guest, dates and company of this room.
FMasterDto withRoomDataIfSingleRoom(const FMasterDto &reservation);

// Return the data for printed forms. The keys are the field names in the template of the form.
QVariantMap confirmationBillData(const FMasterDto &reservation);
QVariantMap tourGroupBillData(const FMasterDto &reservation);
