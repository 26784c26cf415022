#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/record/stay_screen.h"

class GuestEditorInterface;

// Base class of the screens that check in guests and edit current stays. They only differ in the layout of the form.
class CheckInAndStayScreen : public StayScreen
{
    Q_OBJECT

public:
    void opened() override;

protected:
    explicit CheckInAndStayScreen(const ScreenConfiguration &kind,
                                  Pricing::RateSelectionCriterion inputMode = Pricing::SelectRateCategory);

    FMasterDto createDefaultRecord() override;
    void setPageStatus() override;
    void save() override { save(false); }
    // `isAutomatic` is true if the program saves a completed new stay, without a click on Save.
    void save(bool isAutomatic, const Callback<> &then = {});

    virtual void validateAndConfirmDeposit(const Callback<> &proceed) { proceed(); }
    // Called if the room isn't clean or is occupied. Lets the user choose another one.
    virtual void focusRoomSelection() = 0;
    virtual void handleSaved(const FMasterDto &answer, bool isAutomatic) = 0;

    GuestEditorInterface *guestEditor = nullptr;
    Pricing pricing;
    QPushButton *printBtn;
    QPushButton *policeCheckin; // checks in guests who are registered with the police for this room
    // A new stay is saved automatically only once per room; after that, the user has to click Save.
    bool isNewStayAutoSaveEnabled = true;

private:
    void runSaveChecksFrom(size_t index);
    void runGuestSaveChecks(const Callback<> &proceed);
    void continueSaveIfValidAndEdited(const Callback<> &proceed);
    void confirmPriceIfChanged(const Callback<> &proceed);
    void confirmWalkInWithReservation(const Callback<> &proceed);
    void confirmAddedNights(const Callback<> &proceed);
    void sendStay();
    void printRegistration();
    void showAlerts();
    void offerMemberRateAboveAgreedPrice(const VipGuestInfoDto &member, bool isSelf, Money price);

    bool isAutoSave = false;                  // the program has started the current save, not the user
    QPointer<QObject> pendingSaveChecksOwner; // owns pending replies; a second save cancels them
    Callback<> afterSave;
    // The dates and the price that the guest was told. Set if the form was restored from the tray, because they
    // may have changed since. The next save then asks for confirmation.
    std::optional<MasterBase> quotedDatesAndPrice;
};
