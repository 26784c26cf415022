#pragma once

#include "screens/reservation/reservation_screen.h"

class ReservationPage;

// Takes a reservation on one page, and changes it there. Its rooms and its folio belong to the screen with the steps,
// which follows a save.
class SimpleResrvClient : public ReservationScreen
{
    Q_OBJECT

public:
    SimpleResrvClient();

protected:
    QString firstStep() const override;
    void setPageStatus() override;
    void leave() override { leaveToRoomBoard(); }
    // Who may only make new ones saves them here, too.
    QString savePermission() const override;
    void confirmPrices(const Callback<> &allowed) override;
    void showSaved(const FMasterDto &answer, bool goingOn) override;

private:
    ReservationPage *page;
};
