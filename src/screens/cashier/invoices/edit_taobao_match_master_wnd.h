#pragma once

#include "hotel/guest/face_scan.h"
#include "ui/panels/callout_panel.h"

class ListView;
class QLineEdit;

// Assigns a guest whose face was scanned to a reservation. If the guest has none, starts a check-in without a
// reservation. "Master" means a stay or a reservation in many names.
class EditTaobaoMatchMasterWnd : public CalloutPanel
{
    Q_OBJECT

public:
    explicit EditTaobaoMatchMasterWnd(QWidget *owner);

    void openForFaceScan(const TaobaoFacescan &scan);

private:
    void assignFaceScanToStay(const QVariant &stay);
    void saveMatchAndOpenStay(const TaobaoFacescan &matchedScan, Num stayId);
    void confirmCheckInWithoutReservation();
    void startCheckInWithoutReservation();

    TaobaoFacescan faceScan;
    QLineEdit *searchTextTi; // the text to search for, at first the guest's name
    ListView *reservationListView;
};
