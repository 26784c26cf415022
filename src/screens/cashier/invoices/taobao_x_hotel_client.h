#pragma once

#include "app/records/list_screen.h"

// Handles the requests of guests who booked on the online marketplace: invoices, and check-ins after a face scan.
class TaobaoXHotelClient : public TabbedScreen
{
public:
    TaobaoXHotelClient();
    void closed() override { tabs->open(0); } // the next time, the screen opens with the invoices
};
