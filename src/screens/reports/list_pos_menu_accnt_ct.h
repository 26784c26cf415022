#pragma once

#include "base/value.h"
#include "ui/panels/dialog.h"

class ListCallback;
class ListView;

// Where an outlet's bill went: what was posted to that account on the day.
class ListPosMenuAccntCT : public AbstractWnd
{
    Q_OBJECT

public:
    explicit ListPosMenuAccntCT(QWidget *owner);
    void opened() override;

    QString accnt, accntId; // the account, and the line in it
    QDateTime bizDate;
    QString ctType; // "FRONT", "AR", or a member's "CARD" or "CARDPOINT"

Q_SIGNALS:
    // A line of a stay, or none of them.
    void lineChosen(const QVariant &line);

private:
    void fetchPostings(const ListCallback &show);

    ListView *list;
    QPushButton *openMasterBaseBtn;
};
