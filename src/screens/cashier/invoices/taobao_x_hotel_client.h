#pragma once

#include "app/records/list_screen.h"

// What the marketplace's guests ask for: their invoices, and the check-in after a scan of their face.
class TaobaoXHotelClient : public TabScreen
{
public:
    TaobaoXHotelClient();
    void closed() override { tabs->open(0); } // the next time it begins with the invoices
};
