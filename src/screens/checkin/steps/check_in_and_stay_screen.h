#pragma once

#include "hotel/rate/pricing.h"
#include "hotel/shared/constants.h"
#include "screens/stay/record/stay_screen.h"

class GuestEditorInterface;
class StaySave;
struct StayExtension;

// Base class of the screens that check in guests and edit current stays. They only differ in the layout of the form.
class CheckInAndStayScreen : public StayScreen
{
    Q_OBJECT

public:
    void opened() override;

protected:
    // The steps of FMasterClient, which other screens can open.
    static constexpr auto roomStepName = StaticConst::MASTER_STEP1, guestStepName = StaticConst::MASTER_STEP2,
                          rateStepName = StaticConst::MASTER_STEP3, depositStepName = StaticConst::MASTER_STEP4,
                          actionsStepName = StaticConst::MASTER_STEP5, folioStepName = StaticConst::MASTER_STEP6;

    explicit CheckInAndStayScreen(const ScreenConfiguration &kind,
                                  Pricing::RateSelectionCriterion criterion = Pricing::SelectRateCategory);

    FMasterDto createDefaultRecord() override;
    void setPageStatus() override; // updates the buttons for the shown record
    void save() override { save(SaveRequestedByUser); }
    void save(SaveTrigger trigger, const Callback<> &then = {});

    virtual void validateAndConfirmDeposit(const Callback<> &proceed) { proceed(); }
    // Called if the room can't be used, or if the server has refused an automatic save. Lets the user choose another
    // room.
    virtual void focusRoomSelection() = 0;
    virtual void handleSaved(const FMasterDto &answer, SaveTrigger trigger) = 0;

    GuestEditorInterface *guestEditor = nullptr; // the part of the form with the guests; set by the subclass
    Pricing pricing;
    QPushButton *printBtn;      // prints the guest's registration form
    QPushButton *policeCheckin; // checks in guests who are registered with the police for this room
    // A new stay is saved automatically only once per room; after that, the user has to click Save.
    bool isNewStayAutoSaveEnabled = true;

private:
    void connectToStay();
    void openPoliceCheckIn();
    void setLateDepartureAllowed(bool isAllowed);
    void runSaveChecksFrom(size_t index);
    void runGuestSaveChecks(const Callback<> &proceed);
    void continueSaveIfValidAndEdited(const Callback<> &proceed);
    void finishWithoutSaving(); // because nothing was changed
    // The user needs the permission for the price. If the price or the dates differ from what the guest was told, the
    // user has to confirm them.
    void validateRateAndConfirmChanges(const Callback<> &proceed);
    void validateRatecodeAndConfirmChanges(const MasterBase &quoted, const Callback<> &proceed);
    void confirmWalkInWithReservation(const Callback<> &proceed);
    void completeGuestData(const Callback<> &proceed);
    void confirmAddedNights(const Callback<> &proceed);
    // `mainGuestStay` contains the stays of all guests in the room.
    void askForExtension(const FMasterDto &editedStay, const FMasterDto &current, const FMasterDto &mainGuestStay,
                         const Callback<> &proceed);
    void sendStay();
    void connectSave(StaySave *save);
    void handleNotSaved();
    void handleSaveFailed(const Fault &fault, SaveTrigger trigger, const std::function<bool()> &isShown);
    void runAfterSaveWhenFinished(StaySave *save);
    void printRegistration();
    void showAlerts();
    void offerMemberRateAboveAgreedPrice(const VipGuestInfoDto &member, bool isGuestCardHolder, Money price);

    SaveTrigger saveTrigger = SaveRequestedByUser; // of the current save
    QPointer<QObject> pendingSaveChecksOwner;      // owns pending replies; a second save cancels them
    Callback<> afterSave;                          // runs after the current save, or if there is nothing to save
    // The dates and the price that the guest was told. Set if the form was restored from the tray, the list of
    // unfinished records, because they may have changed since. The next save then asks for confirmation.
    std::optional<MasterBase> quotedDatesAndPrice;
};
