#pragma once

#include "ui/panels/opened.h"

class EditTaobaoMatchMasterWnd;
class ListView;
class QCheckBox;

// Guests whom the marketplace knows by their face, and the stays that they belong to.
class TaobaoFacescanWnd : public OCContainer
{
    Q_OBJECT

public:
    TaobaoFacescanWnd();
    void opened() override;
    void refresh();

private:
    QList<QCheckBox *> states;
    ListView *list;
    EditTaobaoMatchMasterWnd *matchWnd;
};
