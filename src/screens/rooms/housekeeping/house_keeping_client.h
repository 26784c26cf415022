#pragma once

#include "app/records/list_screen.h"

// Shows the cleaning log, the housekeepers, and the scores for their work.
class HouseKeepingClient : public TabbedScreen
{
    Q_OBJECT

public:
    HouseKeepingClient();
    void closed() override { tabs->open(0); } // the next time, the screen begins with the first tab
};
