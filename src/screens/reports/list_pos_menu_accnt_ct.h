#pragma once

#include "ui/panels/dialog.h"

class ListCallback;
class ListView;

// Shows the account to which the bill of an outlet, such as a restaurant, was charged. Lists the charges and payments
// that were posted to this account on the day of the bill.
class ListPosMenuAccntCT : public AbstractWnd
{
    Q_OBJECT

public:
    explicit ListPosMenuAccntCT(QWidget *owner);
    void opened() override;

    QString accnt, accntId; // the account's number, and the id of the line to select
    QDateTime bizDate;
    static constexpr QLatin1String Folio{"FRONT"}, Receivable{"AR"}, CardMoney{"CARD"}, CardPoints{"CARDPOINT"};
    QString ctType; // one of these kinds of accounts

Q_SIGNALS:
    // `line` is empty if none is selected.
    void openStayOfLineRequested(const QVariant &line);

private:
    void fetchLinesOfChargedAccount(const ListCallback &show);

    ListView *chargedAccountLineListView;
    QPushButton *openMasterBaseBtn;
};
