#pragma once

#include "app/records/list_screen.h"

// Lists the changes to accounts that need an approval, with the old and the new value, the user and the reason.
class AccountDealRecordClient : public HistroyClient
{
    Q_OBJECT

public:
    AccountDealRecordClient();
    void opened() override;
    void refresh() override;

private:
    ListView *const dg; // lists the changes
    ActionList *accountChangeApprovalActions;
};
