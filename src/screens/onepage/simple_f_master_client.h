#pragma once

#include "screens/checkin/check_in_screen.h"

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
    const FMasterDto &shownGuest() override;
    void confirmGuests(const Reply<> &known) override;
    QHash<QString, ScannedGuest> documents() const override;
    void guestsSaved(const FMasterDto &answer) override;
    void confirmRest(const Reply<> &sure) override;
    void chooseOtherRoom() override;
    void showSaved(const FMasterDto &answer, bool goingOn) override;

private:
    void openSteps(FMasterDto stay, const QString &step);

    WalkInPage *page;
};
