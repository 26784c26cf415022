#pragma once

#include "screens/stay/record/stay_step.h"

class ActionBoard;
class ActionList;

// What reception does for a stay from its arrival to its departure, as a board of tiles.
class MasterStepContainer5 : public StayStep
{
    Q_OBJECT

public:
    explicit MasterStepContainer5(ShownStay &stay);

    void opened() override;
    void closed() override;
    void setPageValues() override;

    // What can be done here, for the keys of the screen.
    ActionList *const actions;

private:
    ActionBoard *board = nullptr; // made with some twenty forms when it is first seen
    Num shownStayId;
};
