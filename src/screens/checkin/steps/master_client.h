#pragma once

#include "screens/checkin/steps/check_in_screen.h"

class MasterStepContainer2;
class MasterStepContainer3;

// Checks a guest in who walks in, and shows and changes stays that are in the house, step by step.
class FMasterClient : public CheckInScreen
{
    Q_OBJECT

public:
    FMasterClient();

    void opened() override;

protected:
    QString firstStep() const override;
    void chooseOtherRoom() override;
    void showSaved(const FMasterDto &answer, bool goingOn) override;

private:
    MasterStepContainer2 *guestStep;
    MasterStepContainer3 *rateStep;
};
