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

CheckInAndStayScreen::CheckInAndStayScreen(const ScreenConfiguration &kind, Pricing::RateSelectionCriterion inputMode)
    : StayScreen(kind)
    , pricing([this]() -> FMasterDto & { return *stay; }, inputMode)
    , printBtn(createPushButton("settings_scene_stay", this, [this] { printRegistration(); }))
    , policeCheckin(createPushButton("board_police_check_in", this, [this] {
        FieldTable::submit(
            this,
            {contextWhileOpen(), [this] { // the user may have just typed the room
                 getStepValues();
                 (new MasterCheckInByPolice(MasterCheckInByPolice::OpenedFromStay, stay->masterBase.rmno))->open();
             }});
    }))
{
    showShortcutInToolTip(printBtn, Qt::ALT | Qt::Key_P);
    bindShortcut(this, Qt::ALT | Qt::Key_P,
                 [this] { printBtn->click(); }); // shows a message if there is nothing to print yet
    // Pricing has to load the record before the form shows it.
    connect(&stay, &ShownStay::recordReplaced, this, [this] {
        pricing.resetForLoadedStay(stay.loadedRecord());
        quotedDatesAndPrice.reset();
    });
    connect(&stay, &ShownStay::roomNumberEdited, this, [this] { isNewStayAutoSaveEnabled = true; });
    connect(&stay, &ShownStay::saveRequested, this, [this](const Callback<> &then) { save(false, then); });
    connect(&pricing, &Pricing::higherMemberPriceFound, this, &CheckInAndStayScreen::offerMemberRateAboveAgreedPrice);
    // An accompanying guest's card doesn't change the rate.
    connect(&stay, &ShownStay::memberCardAssigned, this, [this](const VipGuestInfoDto &member, bool isSelf) {
        getStepValues();
        if (!stay->isSharer())
            pricing.applyMember(member, isSelf);
    });
    connect(&stay, &ShownStay::memberCardRemoved, this, [this] {
        if (!stay->isSharer())
            pricing.removeMember();
    });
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
                         [this](const QString &isLateDeparture) {
                             if (stay->isDayuse() || !stay->masterBase.dep.isValid())
                                 return;
                             pricing.applyAllowedDepartureTime(
                                 isLateDeparture == u"T" ? QTime(14, 0) : MivoUtil::defaultDepartureTime({12, 0}));
                         });
    isNewStayAutoSaveEnabled = true;
    if (stay->isTray && stay->isNew()) {
        if (!quotedDatesAndPrice) // keeps the first quote, even if the form was left and restored several times
            quotedDatesAndPrice = stay->masterBase;
        pricing.setArrivalToNow(); // the form may have been in the tray since yesterday
    }
    StayScreen::opened();
    showAlerts();
}

// Shows the remarks about a booking that was made on the web.
void CheckInAndStayScreen::showAlerts()
{
    const auto &order = stay->masterSub;
    if (order.webClass.isEmpty())
        return;
    AlertsFacadeService::showAlerts(
        "MASTER", order.id.toString(), "MOP",
        {contextWhileOpen(), [guestName = stay->roomAndGuestName()](const QList<Alerts> &alerts) {
             QStringList remarks;
             for (const auto &alert : alerts)
                 remarks.append(alert.remark);
             if (!remarks.isEmpty())
                 NoticeBar::showNotice("order" + guestName, guestName + u'\n' + remarks.join(u'\n'));
         }});
}

void CheckInAndStayScreen::printRegistration()
{
    const auto &guest = guestEditor->selectedGuest();
    auto loaded = stay.loadedRecord();
    const auto *loadedGuest = StayDesk::findGuestInStay(loaded, guest.masterBase.id);
    printRegistrationForm(guest, loadedGuest ? *loadedGuest : guest);
}

FMasterDto CheckInAndStayScreen::createDefaultRecord() { return DataUtil::generateInitFMasterDto(); }

// Called if the member's rate is higher than the agreed price. Keeps the agreed price, but offers the member's rate
// in a notice, which doesn't interrupt the user's typing.
void CheckInAndStayScreen::offerMemberRateAboveAgreedPrice(const VipGuestInfoDto &member, bool isSelf, Money price)
{
    const auto guestName = stay->roomAndGuestName();
    const Callback<> applyMemberRate{this, [=, this, serial = stay->serialVersionUID] {
                                         if (stay->serialVersionUID != serial)
                                             return;
                                         getStepValues();
                                         constexpr bool atAnyPrice = true;
                                         pricing.applyMember(member, isSelf, atAnyPrice);
                                     }};
    NoticeBar::showNotice("memberRate" + guestName,
                          guestName + u'\n' + Language::text("member_rate_dearer", price, stay->masterBase.realRate),
                          {{"member_rate_take", applyMemberRate}, {"member_rate_keep"}});
}

void CheckInAndStayScreen::save(bool isAutomatic, const Callback<> &then)
{
    if (isQuestionOpen())
        return;
    afterSave = then;
    const auto startChecks = [this, isAutomatic] {
        getStepValues();
        isAutoSave = isAutomatic;
        delete pendingSaveChecksOwner;
        pendingSaveChecksOwner = new QObject(contextWhileOpen());
        runSaveChecksFrom(0);
    };
    FieldTable::submit(this, {this, startChecks});
}

void CheckInAndStayScreen::runSaveChecksFrom(size_t index)
{
    // The checks before a save, in order. A check that doesn't call `proceed` ends the save.
    static constexpr void (CheckInAndStayScreen::*checks[])(const Callback<> &proceed) = {
        &CheckInAndStayScreen::runGuestSaveChecks,           // waits until scanned documents are identified
        &CheckInAndStayScreen::continueSaveIfValidAndEdited, // the form is valid and was changed
        &CheckInAndStayScreen::confirmPriceIfChanged, // also confirms the date if the form was begun on another day
        &CheckInAndStayScreen::confirmWalkInWithReservation, // if the guest of a new stay has a reservation
        &CheckInAndStayScreen::validateAndConfirmDeposit,
        &CheckInAndStayScreen::confirmAddedNights, // if nights were added
    };
    if (index == std::size(checks))
        return sendStay();
    const auto proceed = releaseAfter(TypeAhead::pauseInput(this), [this, index] { runSaveChecksFrom(index + 1); });
    (this->*checks[index])({pendingSaveChecksOwner, proceed});
}

void CheckInAndStayScreen::runGuestSaveChecks(const Callback<> &proceed) { guestEditor->runSaveChecks(proceed); }

void CheckInAndStayScreen::continueSaveIfValidAndEdited(const Callback<> &proceed)
{
    if (!stepContainer->validateAll())
        return;
    // A stay that was restored from the tray may be unchanged since. If it is new, it still has to be saved.
    if (isAutoSave || stay.hasUnsavedEdits() || (stay->isTray && stay->isNew())) {
        proceed();
    } else if (afterSave) { // nothing has to be saved before this action
        const auto then = std::exchange(afterSave, {});
        then();
    } else {
        showSaveResult(Language::text("not_find_modify"));
    }
}

void CheckInAndStayScreen::confirmPriceIfChanged(const Callback<> &proceed)
{
    const auto previousQuote = quotedDatesAndPrice.value_or(stay->masterBase);
    pricing.setArrivalToNow();
    const auto confirmQuote = [this, previousQuote, proceed] {
        quotedDatesAndPrice.reset();
        confirmChangedPriceOrDates(previousQuote, stay->masterBase, proceed);
    };
    pricing.checkPricePermission({pendingSaveChecksOwner, [this, confirmQuote] {
                                      if (stepContainer->validateAll()) // values may have arrived meanwhile
                                          pricing.checkRatecodeIsOffered({pendingSaveChecksOwner, confirmQuote});
                                  }});
}

void CheckInAndStayScreen::confirmWalkInWithReservation(const Callback<> &proceed)
{
    if (stay->isNew())
        confirmWalkInDespiteReservation(*stay, proceed);
    else
        proceed();
}

void CheckInAndStayScreen::confirmAddedNights(const Callback<> &proceed)
{
    getStepValues();
    MasterUtil::prepareData(*stay);
    stay->stayRsvRate.clear(); // removes the added nights of an earlier save that was rejected
    const auto &loadedStay = stay.loadedRecord();
    const auto &base = stay->masterBase;
    if (stay->isNew() || base.rsvClass == StayClass::HOUSE_ACCOUNT ||
        base.dep.date() <= loadedStay.masterBase.dep.date())
        return proceed();
    const auto applyExtension = [this, proceed](const StayExtension &extension) {
        stay->masterBase.dep = extension.newDeparture;
        stay->stayRsvRate = extension.addedNightRates;
        proceed();
    };
    // Another user may have changed the rate or added these nights meanwhile.
    const auto confirmExtension = [this, applyExtension, proceed](const FMasterDto &editedStay,
                                                                  const FMasterDto &current) {
        // Another guest may stay in this room for longer. The room is already sold for these nights, so they aren't
        // added again.
        const auto askUser = [=, this](const FMasterDto &room) {
            const auto occupiedUntil = StayDesk::roomOccupancyPeriod(room).dep;
            if (editedStay.masterBase.dep.date() <= occupiedUntil.date())
                return proceed();
            auto extendedStay = editedStay;
            if (current.isSharer())
                extendedStay.masterBase.realRate = room.masterBase.realRate;
            (new StayLiveView(current, extendedStay, occupiedUntil))
                ->open(nullptr, {pendingSaveChecksOwner, applyExtension});
        };
        StayDesk::fetchMainGuestStay(current, {pendingSaveChecksOwner, askUser},
                                     createFaultMessageCallback(contextWhileOpen()));
    };
    StayDesk::fetchAndMergeStay(*stay, loadedStay, {pendingSaveChecksOwner, confirmExtension},
                                createFaultMessageCallback(contextWhileOpen()));
}

void CheckInAndStayScreen::sendStay()
{
    if (stay->isNew()) {
        stay->masterBase.isSecret = "0";
        isNewStayAutoSaveEnabled = false;
        if (isAutoSave)
            showStatusMessage(Language::text("system_auto_save"));
    }

    setSaveButtonDisabled(true);
    auto *save = new StaySave(*stay, stay.loadedRecord());
    save->followUp.omitsMinorNotices = isAutoSave;
    save->followUp.scannedGuestsByIdNo = guestEditor->scannedGuestsByIdNo();
    const auto isShown = stay.makeStillShownCheck(this);
    const auto handleNotSaved = [this, isShown](bool needsRoom) {
        if (!isShown())
            return;
        showStatusMessage({});
        setSaveButtonDisabled(false);
        if (needsRoom)
            focusRoomSelection();
    };
    connect(save, &StaySave::dirtyRoomDeclined, this, [handleNotSaved] { handleNotSaved(true); });
    connect(save, &StaySave::failed, this,
            [this, isShown, handleNotSaved, isAutomatic = isAutoSave](const Fault &fault) {
                const bool isRefused = fault.kind == Fault::Business;
                handleNotSaved(isAutomatic && isRefused);
                if (isShown())
                    reloadAfterFailedSave(fault);
                if (fault.extendedData.value("field") == "dep" && isShown())
                    Q_EMIT stay.departureCorrectionRequested();
                if (isRefused && !fault.isUserInformed && !isAutomatic && isShown())
                    Q_EMIT stay.saveRejectedByServer();
            });
    connect(save, &StaySave::saved, this, [this, save, isShown, isAutomatic = isAutoSave](const FMasterDto &answer) {
        guestEditor->handleSaved(answer);
        if (!isShown())
            return;
        setSaveButtonDisabled(false);
        handleSaved(answer, isAutomatic);
        if (afterSave)
            connect(save, &StaySave::finished, this, [this, then = std::exchange(afterSave, {})] {
                guestEditor->assignScannedDocuments(); // before `then` checks in the guests
                then();
            });
    });
    save->followUp.applyGuestChangeToForm = {
        this, [this](Num guest, const auto &change) { stay.applyServerChange(guest, change); }};
    save->start();
}
