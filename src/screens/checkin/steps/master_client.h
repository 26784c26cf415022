#pragma once

#include "screens/checkin/steps/check_in_and_stay_screen.h"

class CheckinInfo; // the folio, the guest's account
class MasterStepContainer2;
class MasterStepContainer3;
class MasterStepContainer5;
class StepReciveMoney;

// Checks in guests and edits current stays, step by step. The server calls a stay "FMaster", and "client" means a
// screen.
class FMasterClient : public CheckInAndStayScreen
{
    Q_OBJECT

public:
    FMasterClient();

    void opened() override;

protected:
    QString initialStepName() const override;
    void focusRoomSelection() override;
    void handleSaved(const FMasterDto &answer, SaveTrigger trigger) override;

private:
    void createSteps();
    void addShortcuts();
    void openOtherView();
    void saveCompletedNewStay();
    // Returns the guests whom the save has checked in, with their room.
    QStringList namesOfNewGuests(const FMasterDto &savedStay);
    // Runs an action of the actions step, such as "log". Unavailable for a new stay, which has no actions yet.
    void runStayAction(const char *action);

    MasterStepContainer2 *guestStep;
    MasterStepContainer3 *rateStep;
    MasterStepContainer5 *stayActionsStep;
    CheckinInfo *folioStep;
    StepReciveMoney *depositSummaryPanel;
};
