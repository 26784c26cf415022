#pragma once

#include "screens/checkin/steps/check_in_screen.h"

class WalkInPage;

// Checks a guest in on one page, and shows and changes stays on it. What goes on in the house belongs to the screen
// with the steps, which follows a save.
class SimpleFMasterClient : public CheckInScreen
{
    Q_OBJECT

public:
    SimpleFMasterClient();

protected:
    QString firstStep() const override;
    void leave() override { leaveToRoomBoard(); }
    void confirmDeposit(const Callback<> &sure) override;
    void chooseOtherRoom() override;
    void showSaved(const FMasterDto &answer, bool goingOn) override;

private:
    WalkInPage *page;
};
