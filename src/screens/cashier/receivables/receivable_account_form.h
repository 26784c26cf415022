#pragma once

#include "app/records/record_form.h"
#include "hotel/receivable/receivable_account.h"

struct CompanyProfileDto;

// The form for the data of a receivable account. It is used beside the list of accounts and in the account's own
// screen.
class ReceivableAccountForm : public RecordForm<ArAccountDto>
{
public:
    // Beside the list of accounts, the form can also add accounts, and copies more data from the selected company.
    enum Place { InAccountScreen, BesideList };
    ReceivableAccountForm(QObject *owner, const QList<Action<ArAccountDto>> &actions, Place place = InAccountScreen);
    void show(const ArAccountDto &account);

private:
    ArAccountDto startNewAccount();
    QString validateEndDate(const QVariant &end) const;
    void createAccount(const ArAccountDto &newAccount, const RecordStore<ArAccountDto>::SaveCallback &saved);
    void focusProfileField();
    void offerToCopyCompanyData();
    void copyCompanyData(const CompanyProfileDto &company);

    const bool isBesideList;
    QDateTime entryStartedAt; // identifies a new account if it is sent again
};
