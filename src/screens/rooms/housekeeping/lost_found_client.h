#pragma once

#include "app/records/list_screen.h"

// What was found in the house, what guests miss, and both once they are settled.
class LostFoundClient : public TabScreen
{
    Q_OBJECT

public:
    LostFoundClient();
    void closed() override { tabs->open(0); }
};
