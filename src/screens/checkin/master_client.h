#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/stay_screen.h"

class MasterStepContainer2;
class MasterStepContainer3;

// Checks a guest in who walks in, and shows and changes stays that are in the house.
class FMasterClient : public StayScreen
{
    Q_OBJECT

public:
    FMasterClient();
    void opened() override;

protected:
    FMasterDto newRecord() override;
    QString firstStep() const override;
    void save() override;
    void setPageStatus() override;

private:
    // Going on from the last step that a new stay needs checks the guest in.
    void save(bool goingOn);
    void saveKnown(bool goingOn);
    // Who stays longer than before is asked about the added nights.
    void send(bool goingOn);
    void send(bool goingOn, const QList<RsvRate> &addedNights);
    void showAlerts();

    QPushButton *printBtn;
    MasterStepContainer2 *guestStep;
    Pricing pricing;
    MasterStepContainer3 *rateStep;
    Latest confirmed;
    bool savesByItself = true; // once a room: who was asked about it has to press Save
};
