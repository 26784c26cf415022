#pragma once

#include "app/records/list_screen.h"

// Lists the items that guests have borrowed, and all items that the hotel lends.
class RentalClient : public TabbedScreen
{
    Q_OBJECT

public:
    RentalClient();
    void closed() override { tabs->open(0); } // the next time, the screen begins with the first tab
};
