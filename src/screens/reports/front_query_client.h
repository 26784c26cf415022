#pragma once

#include "app/window/module_area.h"

class FrontQueryConditionWnd;
class ListPosMenuAccntCT;
class ListView;
class QLabel;
class SuggestDataInput;
class Tabs;

// The screen on which users search the charges and payments of all folios, and the bills of outlets such as
// restaurants.
class FrontQueryClient : public HistroyClient
{
    Q_OBJECT

public:
    FrontQueryClient();
    void opened() override;
    void closed() override;

private:
    QWidget *createFolioPage();
    QWidget *createOutletBillsPage();
    void resetOutletBillSearch();
    void searchFolioLines(const QVariantMap &conditions);
    void showFolioLineTotals(const QVariantList &newTotals);
    void openStayOfLine(const QVariant &line);
    void openAccountChargedForDish(const QVariant &dish);

    Tabs *tabs;
    FrontQueryConditionWnd *searchPanel;
    ListView *dg;
    QLabel *lblTotal;
    QVariantList folioLineTotals; // number, charges and payments of all lines that match the query
    StaleReplyFilter latestTotalsRequest;

    SuggestDataInput *outletInput;
    ListView *posDg;
    ListPosMenuAccntCT *chargedAccountLinesWindow;
};
