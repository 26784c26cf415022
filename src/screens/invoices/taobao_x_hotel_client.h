#pragma once

#include "app/window/module_area.h"

class Tabs;

// What the marketplace's guests ask for: their invoices, and the check-in after a scan of their face.
class TaobaoXHotelClient : public HistroyClient
{
    Q_OBJECT

public:
    TaobaoXHotelClient();
    void closed() override; // the next time it begins with the invoices
    void refresh() override;

private:
    Tabs *tabs;
};
