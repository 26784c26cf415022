#pragma once

#include "screens/stay/record/stay_screen_step.h"

class Pricing;
class RoomFields;

// The dates and the room of a stay.
class MasterStepContainer1 : public StayScreenStep
{
    Q_OBJECT

public:
    MasterStepContainer1(ShownStay &stay, Pricing &pricing);

    void opened() override;
    void setPageValues() override; // fills the fields from the record
    void getPageValues() override; // writes the fields into the record
    bool validate() override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    RoomFields *roomFields;
};
