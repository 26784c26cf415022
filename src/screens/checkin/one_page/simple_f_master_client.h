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
    void handleSaved(const FMasterDto &answer, SaveTrigger trigger) override;

private:
    void removeDefaultGuestName();
    // Takes the deposit after the check-in. If this fails, the guest is still checked in, and the deposit step opens
    // for another attempt.
    void takeDeposit(const FMasterDto &checkedInStay);
    // Continues in the step-by-step screen. `failedPayment` contains the entered values of a deposit.
    void openStepByStepScreen(const QString &step, const QVariant &failedPayment = {});

    StayPage *page;
};
