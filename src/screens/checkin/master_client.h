#pragma once

#include "hotel/rate/pricing.h"
#include "hotel/stay/stay_desk.h"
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

private:
    // Going on from the last step that a new stay needs checks the guest in.
    void save(bool goingOn);
    void askForRoom(bool goingOn);
    void send(bool goingOn);
    void saved(const FMasterDto &before, const FMasterDto &answer, bool goingOn, bool isShown);
    void followUp(const StayDesk::FollowUps &todo, const FMasterDto &answer);
    void report(const StayDesk::FollowUps::Report &report);
    void keepDocument(const FMasterDto &answer);
    void showAlerts();

    MasterStepContainer2 *guestStep;
    Pricing pricing;
    MasterStepContainer3 *rateStep;
    bool savesByItself = true; // once a room: who was asked about it has to press Save
};
