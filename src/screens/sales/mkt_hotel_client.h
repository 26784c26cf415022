#pragma once

#include "app/records/list_screen.h"

// What the hotel group offers its hotels, as a tree of activities and their groups.
struct MktHotelClient : ListScreen<>
{
    MktHotelClient();
};
