#pragma once

#include "hotel/stay/stay.h"

// Returns the reservation with the guest, dates and company of its room, if there is only one.
FMasterDto withSingleRoomData(const FMasterDto &reservation);

// Return the data for printed forms, by the field names of the form's template.
QVariantMap confirmationBillData(const FMasterDto &reservation);
QVariantMap groupBillData(const FMasterDto &reservation);
