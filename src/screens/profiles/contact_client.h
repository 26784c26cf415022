#pragma once

#include "app/records/list_screen.h"

// The hotel's telephone directory, with the numbers of the rooms, of the staff, and of other contacts.
struct ContactClient : TabbedScreen
{
    ContactClient();
};
