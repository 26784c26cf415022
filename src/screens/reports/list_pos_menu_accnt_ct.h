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

    QString accnt;     // the account's number
    QString accntId;   // the id of the line with the charge, which is selected
    QDateTime bizDate; // the day of the bill
    static constexpr QLatin1String Folio{"FRONT"}, Receivable{"AR"}, CardMoney{"CARD"}, CardPoints{"CARDPOINT"};
    QString ctType; // one of these kinds of accounts

Q_SIGNALS:
    void openStayOfLineRequested(const QVariant &line);

private:
    void fetchLinesOfChargedAccount(const ListCallback &show);
    void fetchFolioLines(const ListCallback &show);
    void fetchReceivableEntries(const ListCallback &show);
    void fetchMemberCardEntries(const ListCallback &show);

    ListView *chargedAccountLineListView;
    QPushButton *openMasterBaseBtn; // opens the stay to which the selected line belongs
};
