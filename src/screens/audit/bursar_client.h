#pragma once

#include "app/records/list_screen.h"

// Exports the vouchers for the hotel's accounting system, and defines the rules by which they are generated.
class BurSarClient : public TabbedScreen
{
    Q_OBJECT

public:
    BurSarClient();
    void closed() override
    {
        constexpr int exportTab = 0;
        tabs->open(exportTab); // the next time, the screen begins with it
    }
};
