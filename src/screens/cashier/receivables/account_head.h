#pragma once

#include "base/reply.h"
#include "hotel/receivable/receivable_view.h"

#include <QFrame>

class ElidedLabel;
class QPushButton;

// What is known of an account at a glance, above everything else of it.
class AccountHead : public QFrame
{
    Q_OBJECT

public:
    AccountHead();
    void show(const ReceivableView &account);
    // All that it belongs together with.
    void showLinks(const ArAccountDto &account);

Q_SIGNALS:
    void linkPicked(const QString &id);
    void closePressed();

private:
    void takeLinks(QList<ArAccountDto> accounts);
    void showLinkCount();

    ElidedLabel *name, *state;
    QList<ElidedLabel *> facts;
    QPushButton *links;
    QVariantList linked;
    QString shown;
    Latest latest;
};
