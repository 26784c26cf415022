#pragma once

#include "app/window/module_area.h"

class FrontQueryConditionWnd;
class ListPosMenuAccntCT;
class ListView;
class QLabel;
class SuggestDataInput;
class Tabs;

// Looks through the lines of all folios, and through the bills of the outlets, without opening a stay.
class FrontQueryClient : public HistroyClient
{
    Q_OBJECT

public:
    FrontQueryClient();
    void opened() override;
    void closed() override;

private:
    QWidget *createFolioPage();
    QWidget *createOutletPage();
    void resetOutletPage();
    void query(const QVariantMap &asked);
    void showTotals(const QVariantList &now);
    void openStayOfLine(const QVariant &line);
    void openPosting(const QVariant &dish);

    Tabs *tabs;
    FrontQueryConditionWnd *conditionPanel;
    ListView *dg;
    QLabel *lblTotal;
    QVariantList totals; // of the lines that were asked for: their number, charges and payments
    StaleReplyFilter latestTotals;

    SuggestDataInput *outlet;
    ListView *posDg;
    ListPosMenuAccntCT *postingDialog;
};
