#pragma once

#include "app/records/list_screen.h"

// What the hotel owes to those who send guests: a tab for each state of the records, and one for the payments.
class CmsClient : public TabScreen
{
    Q_OBJECT

public:
    CmsClient();
    void closed() override { tabs->open(0); } // the next time it begins with the new ones
};
