#pragma once

#include "app/records/list_screen.h"

// Lists the marketing activities of the hotel group, such as promotions, in a tree of groups.
struct MktHotelClient : ListScreen<>
{
    MktHotelClient();
};
