#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/record/stay_screen.h"

class GuestEntry;

// A screen that checks guests in who walk in, and shows and changes stays that are in the house: what a save takes and
// what comes of it, however the form looks.
class CheckInScreen : public StayScreen
{
    Q_OBJECT

public:
    void opened() override;

protected:
    explicit CheckInScreen(const Kind &kind, Pricing::Asks asks = Pricing::ForCategory);

    FMasterDto newRecord() override;
    void setPageStatus() override;
    void save() override { save(false); }
    // A new stay may be saved on the way, without a press on the button.
    void save(bool goingOn, const Reply<> &then = {});

    // What the user has to agree with, beside the price.
    virtual void confirmRest(const Reply<> &sure) { sure(); }
    // The room isn't clean, or somebody else has it.
    virtual void chooseOtherRoom() = 0;
    // In place of the record that was typed.
    virtual void showSaved(const FMasterDto &answer, bool goingOn) = 0;

    GuestEntry *guests = nullptr; // the form's
    Pricing pricing;
    QPushButton *printBtn;
    QPushButton *policeCheckin; // of guests whom the police have registered for the room
    bool savesByItself = true;  // once a room: who was asked about it has to press Save

private:
    void ask(size_t place);
    void confirmGuests(const Reply<> &goOn);
    void confirmForm(const Reply<> &goOn);
    void confirmPrice(const Reply<> &goOn);
    void confirmExpected(const Reply<> &goOn);
    void confirmNights(const Reply<> &goOn);
    void send();
    void print();
    void showAlerts();
    void offerMemberRate(const VipGuestInfoDto &member, bool isSelf, Money price);

    bool goesOn = false;      // saved on the way
    QPointer<QObject> asking; // owns the answers that a save waits for: whoever saves again meanwhile saves once
    Reply<> afterSave;
    std::optional<MasterBase> parked; // what the guest was told before the form was put away, until a save looks at it
};
