#pragma once

#include "app/records/list_screen.h"

// Lists items that were found and items that guests have lost. Settled cases of both are on tabs of their own.
class LostFoundClient : public TabbedScreen
{
    Q_OBJECT

public:
    LostFoundClient();
    void closed() override { tabs->open(0); } // the next time, the screen begins with the first tab
};
