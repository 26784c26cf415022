#pragma once

#include "screens/checkin/steps/check_in_and_stay_screen.h"

class StayPage;

// Checks in guests and edits stays on a single page. After a save, the stay is shown in the step-by-step screen.
class SimpleFMasterClient : public CheckInAndStayScreen
{
    Q_OBJECT

public:
    SimpleFMasterClient();

protected:
    QString initialStepName() const override;
    void leaveScreenWithoutAsking() override { leaveToRoomBoard(); }
    void validateAndConfirmDeposit(const Callback<> &proceed) override;
    void focusRoomSelection() override;
    void handleSaved(const FMasterDto &answer, bool isAutomatic) override;

private:
    StayPage *page;
};
