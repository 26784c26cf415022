#pragma once

#include "app/window/module_area.h"

class FrontQueryConditionWnd;
class ListPosMenuAccntCT;
class ListView;
class QLabel;
class SuggestDataInput;
struct PosInterfaceMap;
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
    ListView *createDishList();
    void resetOutletBillSearchAndFetchOutlets();
    void showOutletChoices(QList<PosInterfaceMap> outlets);
    void searchFolioLines(const QVariantMap &conditions);
    void showFolioLineTotals(const QVariantList &newTotals);
    void clearFolioLineTotals() { showFolioLineTotals({}); }
    void openStayOfLine(const QVariant &line);
    void openAccountChargedForDish(const QVariant &dish);

    Tabs *tabs;
    FrontQueryConditionWnd *searchPanel;
    ListView *dg;     // the charges and payments that match the query
    QLabel *lblTotal; // their number, and the sums of charges and payments
    enum FolioLineTotal { LineCount, TotalCharge, TotalPayment };
    QVariantList folioLineTotals; // a value for each FolioLineTotal; empty if there was no query
    StaleReplyFilter latestTotalsRequest;

    SuggestDataInput *outletInput;
    ListView *posDg; // the bills of the outlets
    ListPosMenuAccntCT *chargedAccountLinesWindow;
};
