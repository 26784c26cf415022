#pragma once

#include "app/records/list_screen.h"

// Lists the marketing activities of the hotel group, such as promotions, in a tree of groups.
class MktHotelClient : public ListScreen<>
{
public:
    MktHotelClient();

private:
    void expandGroupsAfterNewSearch();

    ListQuery lastExpandedQuery{.page = -1}; // differs from every real query
};
