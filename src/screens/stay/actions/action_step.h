#pragma once

#include "screens/stay/record/stay_screen_step.h"

class ActionBoard;
class ActionList;

// The step with everything that the front desk can do for a stay, from arrival to departure. Each action is a tile.
class MasterStepContainer5 : public StayScreenStep
{
    Q_OBJECT

public:
    explicit MasterStepContainer5(ShownStay &stay);

    void opened() override;
    void closed() override;
    void setPageValues() override;

    // Public, because the screen binds the keyboard shortcuts of these actions for all steps.
    ActionList *const stayActionList;

private:
    ActionBoard *actionBoard = nullptr; // created on first use, because it contains about twenty forms
    Num shownStayId;
};
