#include "screens/checkin/steps/check_in_and_stay_screen.h"

#include "app/window/notice_bar.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/message/message_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_query.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/checkin/quick/master_check_in_by_police.h"
#include "screens/checkin/steps/stay_live_view.h"
#include "screens/stay/guests/room_guests.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/stay_save.h"
#include "ui/forms/field_table.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

#include <QPushButton>

CheckInAndStayScreen::CheckInAndStayScreen(const ScreenConfiguration &kind, Pricing::RateSelectionCriterion criterion)
    : StayScreen(kind)
    , pricing([this]() -> FMasterDto & { return *stay; }, criterion)
    , printBtn(createPushButton("settings_scene_stay" /* "Registration form" */, this, [this] { printRegistration(); }))
    , policeCheckin(createPushButton("board_police_check_in", this, [this] {
        // Waits for the consequences of the last edit, because the user may have just typed the room.
        FieldTable::finishEdits(this, {contextWhileOpen(), [this] { openPoliceCheckIn(); }});
    }))
{
    showShortcutInToolTip(printBtn, Qt::ALT | Qt::Key_P);
    // Tells the user if there is nothing to print yet.
    bindShortcut(this, Qt::ALT | Qt::Key_P, [this] { printBtn->click(); });
    connectToStay();
}

void CheckInAndStayScreen::connectToStay()
{
    // Pricing has to load the record before the form shows it.
    connect(&stay, &ShownStay::recordReplaced, this, [this] {
        pricing.resetForLoadedStay(stay.loadedRecord());
        quotedDatesAndPrice.reset();
    });
    // A new stay is saved automatically once for each room.
    connect(&stay, &ShownStay::roomNumberEdited, this, [this] { isNewStayAutoSaveEnabled = true; });
    connect(&stay, &ShownStay::saveRequested, this,
            [this](const Callback<> &then) { save(SaveRequestedByUser, then); });
    connect(&pricing, &Pricing::higherMemberPriceFound, this, &CheckInAndStayScreen::offerMemberRateAboveAgreedPrice);
    // An accompanying guest's card doesn't change the rate.
    connect(&stay, &ShownStay::memberCardAssigned, this, [this](const VipGuestInfoDto &member, bool isGuestCardHolder) {
        getStepValues(); // writes the fields into the stay
        if (!stay->isSharer())
            pricing.applyMember(member, isGuestCardHolder);
    });
    connect(&stay, &ShownStay::memberCardRemoved, this, [this] {
        if (!stay->isSharer())
            pricing.removeMember();
    });
}

void CheckInAndStayScreen::openPoliceCheckIn()
{
    getStepValues();
    (new MasterCheckInByPolice(MasterCheckInByPolice::OpenedFromStay, stay->masterBase.rmno))->open();
}

void CheckInAndStayScreen::setPageStatus()
{
    StayScreen::setPageStatus();
    printBtn->setVisible(!stay->isNew());
    policeCheckin->setEnabled(!StayDesk::isReadOnly(*stay));
}

void CheckInAndStayScreen::opened()
{
    EventLocator::listen(EventTypes::COMPANY_DELAY_CHECKOUT, contextWhileOpen(),
                         [this](const QString &isLateDeparture) { setLateDepartureAllowed(isLateDeparture == u"T"); });
    isNewStayAutoSaveEnabled = true;
    const bool isNewStayFromTray = stay->isTray && stay->isNew();
    if (isNewStayFromTray) {
        if (!quotedDatesAndPrice) // keeps the first quote, even if the form was left and restored several times
            quotedDatesAndPrice = stay->masterBase;
        pricing.setWalkInArrivalToNow(); // the form may have been in the tray since yesterday
    }
    StayScreen::opened();
    showAlerts(); // only about a web booking
}

// The guests of some companies may leave later.
void CheckInAndStayScreen::setLateDepartureAllowed(bool isAllowed)
{
    const bool isSoldByHour = stay->isDayuse(); // then the departure depends on the number of hours
    if (isSoldByHour || !stay->masterBase.dep.isValid())
        return;
    const QTime lateDeparture(14, 0), departureIfOptionUnset(12, 0);
    pricing.applyAllowedDepartureTime(isAllowed ? lateDeparture
                                                : MivoUtil::defaultDepartureTime(departureIfOptionUnset));
}

// Shows the remarks about a booking that was made on the web.
void CheckInAndStayScreen::showAlerts()
{
    const auto &order = stay->masterSub;
    const bool wasBookedOnWeb = !order.webClass.isEmpty();
    if (!wasBookedOnWeb)
        return;
    const auto showRemarks = [guestName = stay->roomAndGuestName()](const QList<Alerts> &alerts) {
        QStringList remarks;
        for (const auto &alert : alerts)
            remarks.append(alert.remark);
        if (!remarks.isEmpty())
            NoticeBar::showNotice("order" + guestName, guestName + u'\n' + remarks.join(u'\n'));
    };
    constexpr auto ownerType = "MASTER", alertType = "MOP"; // the server's codes for remarks about a web booking
    AlertsFacadeService::showAlerts(ownerType, order.id.toString(), alertType, {contextWhileOpen(), showRemarks});
}

void CheckInAndStayScreen::printRegistration()
{
    const auto &guest = guestEditor->selectedGuest();
    auto loaded = stay.loadedRecord(); // a copy, because findGuestInStay() needs a record that can be changed
    const auto *loadedGuest = StayDesk::findGuestInStay(loaded, guest.masterBase.id);
    printCurrentRegistrationForm(guest, loadedGuest ? *loadedGuest : guest);
}

FMasterDto CheckInAndStayScreen::createDefaultRecord() { return DataUtil::generateInitFMasterDto(); }

// Called if the member's rate is higher than the agreed price. Keeps the agreed price, but offers the member's rate
// in a notice, which doesn't interrupt the user's typing.
void CheckInAndStayScreen::offerMemberRateAboveAgreedPrice(const VipGuestInfoDto &member, bool isGuestCardHolder,
                                                           Money price)
{
    const auto guestName = stay->roomAndGuestName();
    const auto applyMemberRate = [this, member, isGuestCardHolder, stayKey = stay->localId()] {
        const bool isSameStay = stay->localId() == stayKey; // a new stay has no other id yet
        if (!isSameStay)
            return;
        getStepValues();
        constexpr bool atAnyPrice = true;
        pricing.applyMember(member, isGuestCardHolder, atAnyPrice);
    };
    NoticeBar::showNotice("memberRate" + guestName,
                          guestName + u'\n' + Language::text("member_rate_dearer", price, stay->masterBase.realRate),
                          {{"member_rate_take", {this, applyMemberRate}}, {"member_rate_keep"}});
}

void CheckInAndStayScreen::save(SaveTrigger trigger, const Callback<> &then)
{
    if (isQuestionOpen())
        return;
    afterSave = then;
    const auto startChecks = [this, trigger] {
        getStepValues();
        saveTrigger = trigger;
        delete pendingSaveChecksOwner; // cancels the checks of an earlier save that are still running
        pendingSaveChecksOwner = new QObject(contextWhileOpen());
        runSaveChecksFrom(0);
    };
    FieldTable::finishEdits(this, {this, startChecks});
}

void CheckInAndStayScreen::runSaveChecksFrom(size_t index)
{
    // The checks before a save, in order. A check that doesn't call `proceed` ends the save.
    static constexpr void (CheckInAndStayScreen::*checks[])(const Callback<> &proceed) = {
        &CheckInAndStayScreen::runGuestSaveChecks,           // waits until scanned documents are identified
        &CheckInAndStayScreen::continueSaveIfValidAndEdited, // the form is valid and was changed
        &CheckInAndStayScreen::validateRateAndConfirmChanges,
        &CheckInAndStayScreen::confirmWalkInWithReservation, // if the guest of a new stay has a reservation
        &CheckInAndStayScreen::validateAndConfirmDeposit,
        &CheckInAndStayScreen::completeGuestData,  // for the following steps and the server
        &CheckInAndStayScreen::confirmAddedNights, // if nights were added
    };
    if (index == std::size(checks))
        return sendStay();
    // Keys that the user presses during a check wait until it has called `proceed` or has ended the save.
    const auto proceed = releaseAfter(TypeAhead::pauseInput(this), [this, index] { runSaveChecksFrom(index + 1); });
    (this->*checks[index])({pendingSaveChecksOwner, proceed});
}

void CheckInAndStayScreen::runGuestSaveChecks(const Callback<> &proceed) { guestEditor->runSaveChecks(proceed); }

void CheckInAndStayScreen::continueSaveIfValidAndEdited(const Callback<> &proceed)
{
    if (!stepContainer->validateAll())
        return;
    // A stay that was restored from the tray may be unchanged since. If it is new, it still has to be saved.
    const bool isNewStayFromTray = stay->isTray && stay->isNew();
    const bool hasSomethingToSave =
        saveTrigger == RequiredStepsCompleted || stay.hasUnsavedEdits() || isNewStayFromTray;
    if (hasSomethingToSave)
        proceed();
    else
        finishWithoutSaving();
}

void CheckInAndStayScreen::finishWithoutSaving()
{
    if (afterSave) { // nothing has to be saved before this action
        const auto then = std::exchange(afterSave, {});
        then();
    } else {
        showSaveResult(Language::text("not_find_modify")); // "Nothing was changed."
    }
}

void CheckInAndStayScreen::validateRateAndConfirmChanges(const Callback<> &proceed)
{
    const auto quoted = quotedDatesAndPrice.value_or(stay->masterBase); // what the guest was told
    // Only changes the arrival of a new guest without a reservation. This may also change the price.
    pricing.setWalkInArrivalToNow();
    const auto continueIfAllowed = [this, quoted, proceed] { validateRatecodeAndConfirmChanges(quoted, proceed); };
    pricing.checkPricePermission({pendingSaveChecksOwner, continueIfAllowed});
}

void CheckInAndStayScreen::validateRatecodeAndConfirmChanges(const MasterBase &quoted, const Callback<> &proceed)
{
    if (!stepContainer->validateAll()) // again, because values may have arrived from the server meanwhile
        return;
    const auto confirmChanges = [this, quoted, proceed] {
        quotedDatesAndPrice.reset();
        confirmChangedPriceOrDates(quoted, stay->masterBase, proceed);
    };
    pricing.checkRatecodeIsOffered({pendingSaveChecksOwner, confirmChanges});
}

void CheckInAndStayScreen::confirmWalkInWithReservation(const Callback<> &proceed)
{
    if (stay->isNew())
        confirmWalkInDespiteReservation(*stay, proceed);
    else
        proceed();
}

void CheckInAndStayScreen::completeGuestData(const Callback<> &proceed)
{
    getStepValues();
    MasterUtil::prepareData(*stay); // for example, adds the birthdays that the ID numbers contain
    proceed();
}

void CheckInAndStayScreen::confirmAddedNights(const Callback<> &proceed)
{
    stay->stayRsvRate.clear(); // removes the added nights of an earlier save that was rejected
    const auto &loadedStay = stay.loadedRecord();
    const auto &base = stay->masterBase;
    const bool hasAddedNights = base.dep.date() > loadedStay.masterBase.dep.date();
    const bool isHouseAccount = base.rsvClass == StayClass::HOUSE_ACCOUNT; // has neither a guest nor a room
    if (stay->isNew() || isHouseAccount || !hasAddedNights)
        return proceed();
    const auto showFaultAndReload = [this](const Fault &fault) {
        MivoUtil::showFaultMessage(fault);
        reloadAfterFailedSave(fault);
    };
    const Callback<Fault> failed{contextWhileOpen(), showFaultAndReload};
    const auto checkOtherGuests = [this, proceed, failed](const FMasterDto &editedStay, const FMasterDto &current) {
        const auto askUser = [this, editedStay, current, proceed](const FMasterDto &mainGuestStay) {
            askForExtension(editedStay, current, mainGuestStay, proceed);
        };
        StayDesk::fetchMainGuestStay(current, {pendingSaveChecksOwner, askUser}, failed);
    };
    // Another user may have changed the rate or added these nights meanwhile. `current` is the server's version.
    StayDesk::fetchAndMergeStay(*stay, loadedStay, {pendingSaveChecksOwner, checkOtherGuests}, failed);
}

void CheckInAndStayScreen::askForExtension(const FMasterDto &editedStay, const FMasterDto &current,
                                           const FMasterDto &mainGuestStay, const Callback<> &proceed)
{
    // Another guest may stay in this room for longer. The room is already sold for these nights, so they aren't
    // added again.
    const auto occupiedUntil = StayDesk::roomOccupancyPeriod(mainGuestStay).dep;
    if (editedStay.masterBase.dep.date() <= occupiedUntil.date())
        return proceed();
    auto extendedStay = editedStay;
    if (current.isSharer()) // the price belongs to the main guest's stay
        extendedStay.masterBase.realRate = mainGuestStay.masterBase.realRate;
    const auto applyExtension = [this, proceed](const StayExtension &extension) {
        stay->masterBase.dep = extension.newDeparture;
        stay->stayRsvRate = extension.addedNightRates;
        proceed();
    };
    auto *extensionDialog = new StayLiveView(current, extendedStay, occupiedUntil);
    constexpr QWidget *inMiddleOfWindow = nullptr;
    extensionDialog->open(inMiddleOfWindow, {pendingSaveChecksOwner, applyExtension});
}

void CheckInAndStayScreen::sendStay()
{
    if (stay->isNew()) {
        // A code from the list "secret": nothing about the guest is secret. The form has no field for it.
        stay->masterBase.isSecret = "0";
        isNewStayAutoSaveEnabled = false;
        if (saveTrigger == RequiredStepsCompleted)
            showStatusMessage(Language::text("system_auto_save"));
    }

    setSaveButtonDisabled(true);
    auto *save = new StaySave(*stay, stay.loadedRecord());
    const bool isAutomaticSave = saveTrigger == RequiredStepsCompleted;
    save->followUp.omitsNightPriceWarning = isAutomaticSave; // only a save by the user warns of nights without a price
    save->followUp.scannedGuestsByIdNo = guestEditor->scannedGuestsByIdNo();
    save->followUp.applyGuestChangeToForm = {
        this, [this](Num guest, const auto &change) { stay.applyServerChange(guest, change); }};
    connectSave(save);
    save->start();
}

void CheckInAndStayScreen::connectSave(StaySave *save)
{
    const auto isShown = stay.makeStillShownCheck(this);
    connect(save, &StaySave::dirtyRoomDeclined, this, [this, isShown] {
        if (!isShown())
            return;
        handleNotSaved();
        focusRoomSelection();
    });
    connect(save, &StaySave::failed, this, [this, isShown, trigger = saveTrigger](const Fault &fault) {
        if (isShown())
            handleSaveFailed(fault, trigger, isShown);
    });
    connect(save, &StaySave::saved, this, [this, save, isShown, trigger = saveTrigger](const FMasterDto &answer) {
        guestEditor->handleSaved(answer); // even if another stay is shown by now: forgets the saved guests' documents
        if (!isShown())
            return;
        setSaveButtonDisabled(false);
        handleSaved(answer, trigger);
        if (afterSave)
            runAfterSaveWhenFinished(save);
    });
}

void CheckInAndStayScreen::handleNotSaved()
{
    showStatusMessage({});
    setSaveButtonDisabled(false);
}

// Checks `isShown` again after each step, because a step may have replaced the shown stay.
void CheckInAndStayScreen::handleSaveFailed(const Fault &fault, SaveTrigger trigger,
                                            const std::function<bool()> &isShown)
{
    const bool isRefused = fault.kind == Fault::Business; // otherwise, the connection has failed
    const bool isAutomaticSave = trigger == RequiredStepsCompleted;
    handleNotSaved();
    if (isRefused && isAutomaticSave)
        focusRoomSelection(); // the first step, from which the user can go through all of them again
    if (isShown())
        reloadAfterFailedSave(fault);
    const bool isDepartureWrong = fault.extendedData.value("field") == "dep";
    if (isDepartureWrong && isShown())
        Q_EMIT stay.departureCorrectionRequested();
    const bool isReasonUnknownToUser = isRefused && !fault.isUserInformed;
    if (isReasonUnknownToUser && !isAutomaticSave && isShown())
        Q_EMIT stay.saveRejectedByServer();
}

void CheckInAndStayScreen::runAfterSaveWhenFinished(StaySave *save)
{
    connect(save, &StaySave::finished, this, [this, then = std::exchange(afterSave, {})] {
        guestEditor->assignScannedDocuments(); // before `then` checks in the guests
        then();
    });
}
