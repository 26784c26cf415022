#pragma once

#include "screens/checkin/steps/check_in_and_stay_screen.h"

class MasterStepContainer2;
class MasterStepContainer3;

// Checks in guests and edits current stays, step by step.
class FMasterClient : public CheckInAndStayScreen
{
    Q_OBJECT

public:
    FMasterClient();

    void opened() override;

protected:
    QString initialStepName() const override;
    void focusRoomSelection() override;
    void handleSaved(const FMasterDto &answer, bool isAutomatic) override;

private:
    MasterStepContainer2 *guestStep;
    MasterStepContainer3 *rateStep;
};
