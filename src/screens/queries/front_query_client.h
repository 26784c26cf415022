#pragma once

#include "app/window/module_area.h"

class ButtonBar;
class FieldTable;
class FrontQueryConditionWnd;
class ListPosMenuAccntCT;
class ListView;
class QCheckBox;
class QLabel;
class SuggestDataInput;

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
    void choose(int mode);
    void query(const QVariantMap &asked);
    void showSums(const QVariantList &now);
    void openStayOf(const QVariant &line);
    void resetPos();
    void queryPos();
    void openFolio(const QVariant &dish);

    ButtonBar *modes;
    QStackedWidget *pages;
    FrontQueryConditionWnd *conditions;
    ListView *dg;
    QLabel *lblTotal;
    QVariantList sums; // of the lines that were asked for: their number, charges and payments
    Latest latestSum;
    bool returnsToList = false; // from a stay

    SuggestDataInput *taCode;
    QCheckBox *chk;
    FieldTable *posFields;
    ListView *posDg, *posDetailDg;
    ListPosMenuAccntCT *posted;
};
