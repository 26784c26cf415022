#pragma once

#include "hotel/stay/stay.h"

// A single room tells by itself who comes, when and for which company, whatever was told with the reservation.
FMasterDto withSingleRoomData(const FMasterDto &reservation);

// What the bills of a reservation are told, by the names that their design has for it.
QVariantMap confirmationBillData(const FMasterDto &reservation);
QVariantMap groupBillData(const FMasterDto &reservation);
