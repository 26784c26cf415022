#pragma once

#include "base/callback.h"
#include "hotel/receivable/receivable_view.h"

#include <QFrame>

class ElidedLabel;
class QPushButton;

// What is known of an account at a glance, above everything else of it.
class AccountSummary : public QFrame
{
    Q_OBJECT

public:
    AccountSummary();
    void showAccount(const ReceivableView &account);
    // All that it belongs together with.
    void showLinkedAccounts(const ArAccountDto &account);

Q_SIGNALS:
    void linkedAccountSelected(const QString &id);
    void closePressed();

private:
    void setLinkedAccounts(QList<ArAccountDto> accounts);
    void showLinkCount();

    ElidedLabel *name, *state;
    QList<ElidedLabel *> facts;
    QPushButton *linksButton;
    QVariantList linkedAccounts;
    QString shownAccountId;
    StaleReplyFilter latest;
};
