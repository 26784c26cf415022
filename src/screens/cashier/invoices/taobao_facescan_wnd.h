#pragma once

#include "app/window/module_area.h"

class EditTaobaoMatchMasterWnd;
class ListView;
class QCheckBox;

// Guests whom the marketplace knows by their face, and the stays that they belong to.
class TaobaoFacescanWnd : public HistroyClient
{
    Q_OBJECT

public:
    TaobaoFacescanWnd();
    void opened() override;
    void refresh() override;

private:
    QList<QCheckBox *> statusBoxes;
    ListView *list;
    EditTaobaoMatchMasterWnd *matchWnd;
};
