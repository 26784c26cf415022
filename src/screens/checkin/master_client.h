#pragma once

#include "hotel/stay_desk.h"
#include "screens/stay/stay_screen.h"

class MasterStepContainer2;
class MasterStepContainer3;

// Checks a guest in who walks in, and shows and changes stays that are in the house.
class FMasterClient : public StayScreen
{
    Q_OBJECT

public:
    FMasterClient();

protected:
    FMasterDto newRecord() override;
    QString firstStep() const override;
    void save() override;

private:
    // Going on from the last step that a new stay needs checks the guest in.
    void save(bool goingOn);
    void askForRoom(bool goingOn);
    void send(bool goingOn);
    void saved(const FMasterDto &answer, bool goingOn);
    void followUp(const StayDesk::FollowUps &todo, const FMasterDto &answer);
    void report(const StayDesk::FollowUps::Report &report);
    void keepDocument(const FMasterDto &answer);

    MasterStepContainer2 *guestStep;
    MasterStepContainer3 *rateStep;
};
