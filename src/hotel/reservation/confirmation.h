#pragma once

#include "hotel/stay/stay.h"

// What the bills of a reservation are told, by the names that their design has for it.
QVariantMap confirmation(const FMasterDto &reservation);
QVariantMap groupBill(const FMasterDto &reservation);
