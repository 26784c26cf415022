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
    QWidget *makeFront();
    QWidget *makePos();
    void beginPos();
    void query(const QVariantMap &asked);
    void showSums(const QVariantList &now);
    void openStayOf(const QVariant &line);
    void openFolio(const QVariant &dish);

    Tabs *tabs;
    FrontQueryConditionWnd *conditions;
    ListView *dg;
    QLabel *lblTotal;
    QVariantList sums; // of the lines that were asked for: their number, charges and payments
    Latest latestSum;

    SuggestDataInput *outlet;
    ListView *posDg;
    ListPosMenuAccntCT *posted;
};
