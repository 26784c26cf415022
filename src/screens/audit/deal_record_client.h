#pragma once

#include "app/records/list_screen.h"

// Operations on accounts that somebody has to pass: what was, what shall be, who asks and why.
class AccountDealRecordClient : public HistroyClient
{
    Q_OBJECT

public:
    AccountDealRecordClient();
    void opened() override;
    void refresh() override;

private:
    ListView *const dg;
    ActionList *actions;
};
