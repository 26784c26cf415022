#pragma once

#include "app/records/record_form.h"
#include "hotel/receivable/receivable_account.h"

// The record of a receivable account: beside the list of all, and with the account itself.
class AccountForm : public RecordForm<ArAccountDto>
{
public:
    // The one beside the list also adds accounts, and takes more over from a company.
    AccountForm(QObject *owner, const QList<Action<ArAccountDto>> &actions, bool isOfList = false);
    void show(const ArAccountDto &account);

private:
    QString validateEndDate(const QVariant &end) const;
    void openAccount(const ArAccountDto &typed, const RecordStore<ArAccountDto>::SaveCallback &saved);
    void focusProfileField();
    void copyCompanyData();

    const bool isBesideList;
    QDateTime startedAt; // of a new one
};
