#pragma once

#include "app/records/list_screen.h"

// What goes to the hotel's accounts: the vouchers of some days, to be handed on, and how they are made.
class BurSarClient : public TabScreen
{
    Q_OBJECT

public:
    BurSarClient();
    void closed() override { tabs->open(0); } // it begins with what is handed on
};
