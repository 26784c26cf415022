#pragma once

#include "app/records/list_screen.h"

// Lists the commissions that the hotel owes to its agents, with a tab for each state and one for the payments. "Cms"
// stands for "commission" in many names.
class CmsClient : public TabbedScreen
{
    Q_OBJECT

public:
    CmsClient();
    void closed() override { tabs->open(0); } // so that the screen next opens on the tab with the new commissions
};
