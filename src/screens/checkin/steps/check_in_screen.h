#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/record/stay_screen.h"

class GuestEditor;

// A screen that checks guests in who walk in, and shows and changes stays that are in the house: what a save takes and
// what comes of it, however the form looks.
class CheckInScreen : public StayScreen
{
    Q_OBJECT

public:
    void opened() override;

protected:
    explicit CheckInScreen(const ScreenType &kind, Pricing::InputMode asks = Pricing::ByCategory);

    FMasterDto newRecord() override;
    void setPageStatus() override;
    void save() override { save(false); }
    // A new stay may be saved on the way, without a press on the button.
    void save(bool goingOn, const Callback<> &then = {});

    // What the user has to agree with, beside the price.
    virtual void confirmDeposit(const Callback<> &sure) { sure(); }
    // The room isn't clean, or somebody else has it.
    virtual void chooseOtherRoom() = 0;
    // In place of the record that was typed.
    virtual void showSaved(const FMasterDto &answer, bool goingOn) = 0;

    GuestEditor *guests = nullptr; // the form's
    Pricing pricing;
    QPushButton *printBtn;
    QPushButton *policeCheckin;    // of guests whom the police have registered for the room
    bool isAutoSaveEnabled = true; // once a room: who was asked about it has to press Save

private:
    void runSaveCheck(size_t place);
    void confirmGuests(const Callback<> &goOn);
    void confirmForm(const Callback<> &goOn);
    void confirmPrice(const Callback<> &goOn);
    void confirmExpectedGuest(const Callback<> &goOn);
    void confirmNights(const Callback<> &goOn);
    void send();
    void print();
    void showAlerts();
    void offerMemberRate(const VipGuestInfoDto &member, bool isSelf, Money price);

    bool isAutoSave = false;       // saved on the way
    QPointer<QObject> saveContext; // owns the answers that a save waits for: whoever saves again meanwhile saves once
    Callback<> afterSave;
    std::optional<MasterBase>
        quotedStay; // what the guest was told before the form was put away, until a save looks at it
};
