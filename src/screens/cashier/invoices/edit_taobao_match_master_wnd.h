#pragma once

#include "hotel/guest/face_scan.h"
#include "ui/panels/callout_panel.h"

class ListView;
class QLineEdit;

// Finds the reservation of a guest whose face was scanned, or begins a walk-in for them.
class EditTaobaoMatchMasterWnd : public CalloutPanel
{
    Q_OBJECT

public:
    explicit EditTaobaoMatchMasterWnd(QWidget *owner);

    void match(const TaobaoFacescan &scan);

private:
    void assignToStay(const QVariant &stay);
    void startWalkIn();

    TaobaoFacescan faceScan;
    QLineEdit *searchTextTi;
    ListView *list;
};
