#pragma once

#include "screens/reservation/reservation_screen.h"

class ReservationPage;

// Creates and edits reservations on a single page. After a save, the reservation is shown in the step-by-step screen.
class SimpleResrvClient : public ReservationScreen
{
    Q_OBJECT

public:
    SimpleResrvClient();

protected:
    QString initialStepName() const override;
    void setPageStatus() override;
    void leaveScreenWithoutAsking() override { leaveToRoomBoard(); }
    // Returns the permission that is needed to save. For a new reservation, the permission to create reservations
    // is enough.
    QString requiredSavePermission() const override;
    void checkPricesBeforeSave(const Callback<> &allowed) override;
    void handleSaved(const FMasterDto &answer, SaveTrigger trigger) override;

private:
    ReservationPage *page;
};
