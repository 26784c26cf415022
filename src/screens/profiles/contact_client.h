#pragma once

#include "app/records/list_screen.h"

// Whom to call: the rooms, the staff, and the numbers that the hotel wrote down.
struct ContactClient : TabScreen
{
    ContactClient();
};
