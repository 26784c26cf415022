#pragma once

#include "hotel/stay/stay.h"

// If the reservation has only one room, returns the reservation with the guest, dates and company of this room.
// Otherwise returns an unchanged copy.
FMasterDto withRoomDataIfSingleRoom(const FMasterDto &reservation);

// Return the data for printed forms. The keys are the field names in the template of the form.
QVariantMap confirmationBillTemplateValues(const FMasterDto &reservation);
QVariantMap tourGroupBillTemplateValues(const FMasterDto &reservation);
