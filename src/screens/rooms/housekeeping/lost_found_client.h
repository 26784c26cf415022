#pragma once

#include "app/records/list_screen.h"

// Lists lost items and found items, with the settled cases of both.
class LostFoundClient : public TabScreen
{
    Q_OBJECT

public:
    LostFoundClient();
    void closed() override { tabs->open(0); }
};
