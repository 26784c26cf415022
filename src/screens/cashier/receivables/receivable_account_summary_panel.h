#pragma once

#include "base/callback.h"
#include "hotel/receivable/shown_receivable.h"

#include <QFrame>

class ElidedLabel;
class QPushButton;

// Shows the most important data of a receivable account, such as the amount due, above the account's entries.
class ReceivableAccountSummaryPanel : public QFrame
{
    Q_OBJECT

public:
    ReceivableAccountSummaryPanel();
    void showAccount(const ShownReceivable &account);
    void fetchLinkedAccounts(const ArAccountDto &account);

Q_SIGNALS:
    void linkedAccountSelected(const QString &id);
    void closePressed();

private:
    void setLinkedAccounts(QList<ArAccountDto> accounts);
    void showLinkedAccountCount();

    ElidedLabel *name;
    ElidedLabel *state; // says if the account is closed or above its credit limit
    QList<ElidedLabel *> valueLabels;
    QPushButton *linkedAccountsButton;
    QVariantList linkedAccounts; // including the shown account
    QString shownAccountId;
    StaleReplyFilter latestLinkedAccountsRequest;
};
