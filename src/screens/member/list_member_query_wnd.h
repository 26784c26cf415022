#pragma once

#include "ui/panels/dialog.h"

#include <QVariant>

class ListView;
class QLineEdit;

// Finds the card of a member for whoever asks. There is one such window at a time.
class ListMemberQueryWnd : public AbstractWnd
{
    Q_OBJECT

public:
    // "self" for a guest who holds the card, "notSelf" for another guest, "close" without a card.
    using Picked = Reply<QString, QVariant>;

    // Searches at once for a text that is given. For "account" only cards with stored value are offered.
    static ListMemberQueryWnd *open(const QString &searchStr, Picked picked, const QString &wndType = {});

protected:
    void closeRequested() override { close(); }
    void focusStart() override;

private:
    ListMemberQueryWnd();
    void use(const QString &action);
    void finish(const QString &action, const QVariant &card = {});

    QLineEdit *searchInput;
    ListView *memberList;
    QString wndType;
    Picked picked;
};
