#pragma once

#include "base/reply.h"
#include "hotel/receivable/receivable_view.h"

#include <QFrame>

class ElidedLabel;
class QBoxLayout;

// What is known of an account at a glance, above everything else of it.
class AccountHead : public QFrame
{
    Q_OBJECT

public:
    AccountHead();
    void show(const ReceivableView &account);

Q_SIGNALS:
    // One of those that it belongs together with.
    void linkPicked(const QString &id);

private:
    void showLinks(const ArAccountDto &account);

    ElidedLabel *name, *state;
    QList<ElidedLabel *> facts;
    QBoxLayout *links;
    QString linksOf; // the account whose links are shown
    Latest latest;
};
