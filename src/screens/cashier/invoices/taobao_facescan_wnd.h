#pragma once

#include "app/window/module_area.h"

class EditTaobaoMatchMasterWnd;
class ListCallback;
class ListView;
class QCheckBox;

// Lists the guests whose face was scanned by the online marketplace, with the stays to which they were assigned. The
// scan identifies the guest for the check-in: the user assigns it to a reservation, or checks the guest in without one.
class TaobaoFacescanWnd : public HistroyClient
{
    Q_OBJECT

public:
    TaobaoFacescanWnd();
    void opened() override;
    void refresh() override;

private:
    void fetchFaceScans(const ListCallback &show);

    QList<QCheckBox *> statusCheckBoxes; // one for each status, in the order of the status numbers
    ListView *list;
    EditTaobaoMatchMasterWnd *stayMatchWnd;
};
