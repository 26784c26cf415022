#pragma once

#include "app/records/list_screen.h"

// Exports the vouchers for the hotel's accounting system, and defines the rules by which they are generated.
class BurSarClient : public TabbedScreen
{
    Q_OBJECT

public:
    BurSarClient();
    void closed() override { tabs->open(0); } // the next time, the screen opens with the export
};
