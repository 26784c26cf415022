#pragma once

#include "app/records/record_form.h"
#include "hotel/receivable/receivable_account.h"

// The record of a receivable account: beside the list of all, and with the account itself.
class AccountForm : public RecordForm<ArAccountDto>
{
public:
    AccountForm(QObject *owner, const QList<Action<ArAccountDto>> &actions, bool adds = false);

private:
    void open(const ArAccountDto &typed, const Stored<ArAccountDto>::Saved &saved);
    void goToProfile();
    void copyCompany();

    QDateTime begun; // of a new one
};
