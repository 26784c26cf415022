#pragma once

#include "app/records/list_screen.h"

// What room attendants did, who they are, and what their work is worth.
class HouseKeepingClient : public TabScreen
{
    Q_OBJECT

public:
    HouseKeepingClient();
    void closed() override { tabs->open(0); }
};
