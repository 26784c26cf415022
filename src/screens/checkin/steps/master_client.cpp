#include "screens/checkin/steps/master_client.h"

#include "app/records/actions.h"
#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/shared_state.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_marks.h"
#include "screens/checkin/steps/guest_step.h"
#include "screens/checkin/steps/rate_step.h"
#include "screens/checkin/steps/room_step.h"
#include "screens/stay/actions/action_step.h"
#include "screens/stay/folio/deposit_step.h"
#include "screens/stay/folio/folio_step.h"
#include "screens/stay/record/master_detail_client.h"
#include "screens/stay/record/summaries.h"
#include "ui/forms/layout.h"
#include "ui/input/shortcut.h"

#include <QPushButton>

FMasterClient::FMasterClient()
    : CheckInAndStayScreen(
          // Other parts of the program read the open stay from `masterClientData`.
          {.key = StaticConst::CLIENT_MASTER, .isResrv = false, .globalOpenStayRecord = StaticVar::masterClientData})
    , guestStep(new MasterStepContainer2(stay)) // such a class has the number of its step
    , rateStep(new MasterStepContainer3(stay, pricing))
{
    guestEditor = guestStep;
    // The button for guests who are registered with the police is only shown on the guest step.
    connect(stepContainer, &StepContainer::currentStepChanged, policeCheckin,
            [this](const QString &step) { policeCheckin->setVisible(step == guestStepName); });
    createSteps();
    connect(rateStep, &MasterStepContainer3::stepCompleted, this, &FMasterClient::saveCompletedNewStay);
    connect(&stay, &ShownStay::roomLinkingRequested, this, [this] { runStayAction("join_house"); });
    addShortcuts();
}

void FMasterClient::createSteps()
{
    depositSummaryPanel = new StepReciveMoney(stay); // beside the form; the deposit step is AdvanceReceipt
    auto *stayDetailsButton = createPushButton("detail", this, [this] { openOtherView(); });
    folioStep = new CheckinInfo(stay); // the folio, the guest's account
    stayActionsStep = new MasterStepContainer5(stay);
    // The numbers are shortcuts, together with Alt.
    setPages({{roomStepName, "live_info_1", '1', new MasterStepContainer1(stay, pricing), createRoomSummary(stay)},
              {guestStepName, "live_user_info_2", '2', guestStep, createGuestSummary(stay)},
              {rateStepName, "market_sale_3", '3', rateStep, createRateSummary(stay)},
              {depositStepName, "advance_info_4", '4', new AdvanceReceipt(stay), depositSummaryPanel},
              {actionsStepName, "stay_actions_5", '5', stayActionsStep, createActionsStepSummary(stay)},
              {folioStepName, "account_info_6", '6', folioStep}},
             {policeCheckin, stayDetailsButton, printBtn, closeBtn, saveBtn});
}

// showStepAndRun() tells the user if a shortcut isn't available yet, for example for a new stay.
void FMasterClient::addShortcuts()
{
    bindShortcut(this, Qt::ALT | Qt::Key_A, [this] {
        stepContainer->showStepAndRun(guestStepName, [this] { guestStep->validateAndAddAnotherGuest(); });
    });
    bindShortcut(this, Qt::ALT | Qt::Key_B, [this] { stepContainer->showStepAndRun(folioStepName); });
    for (const auto &[key, action] : {std::pair{Qt::Key_I, "in_live"}, // "Check in"
                                      {Qt::Key_L, "join_house"},       // "Linked rooms"
                                      {Qt::Key_C, "remark"},
                                      {Qt::Key_F2, "log"},
                                      {Qt::Key_F12, "door_card"}})
        bindShortcut(this, Qt::ALT | key, [this, action = action] { runStayAction(action); });
    bindShortcut(this, Qt::ALT | Qt::Key_E,
                 [this] { stepContainer->showStepAndRun(folioStepName, [this] { folioStep->openChargeForm(); }); });
}

void FMasterClient::openOtherView()
{
    getStepValues(); // writes the fields into the record
    // Some hotels prefer another screen for editing stays. If this one is preferred, opens the read-only overview.
    const auto preferredScreen = Views::screenPreferredByHotel(StaticConst::CLIENT_MASTER);
    if (preferredScreen != StaticConst::CLIENT_MASTER)
        return Views::openClient(preferredScreen, dataForOtherScreen());
    const StayWithFolioTotals overview{.stay = *stay,
                                       .ownTotals = depositSummaryPanel->singleAccount,
                                       .linkedRoomsTotals = depositSummaryPanel->linkPreAccount};
    Views::openClient(StaticConst::CLIENT_MASTER_DETAIL, QVariant::fromValue(overview));
}

void FMasterClient::saveCompletedNewStay()
{
    if (!stay->isNew())
        return;
    if (isNewStayAutoSaveEnabled)
        save(RequiredStepsCompleted);
    else
        saveBtn->setFocus(Qt::TabFocusReason);
}

void FMasterClient::runStayAction(const char *action)
{
    stepContainer->showStepAndRun(
        actionsStepName, [this, action] { stayActionsStep->stayActionList->run(QString::fromLatin1(action)); });
}

void FMasterClient::opened()
{
    CheckInAndStayScreen::opened();
    guestStep->scanDocumentsOnAllSteps(contextWhileOpen());
}

QString FMasterClient::initialStepName() const
{
    if (stay->isNew())
        return roomStepName;
    const bool isReserved = stay->masterBase.sta == StaySta::RESERVED;
    return isReserved ? actionsStepName : folioStepName; // the actions contain the check-in
}

void FMasterClient::focusRoomSelection() { stepContainer->setSelected(roomStepName); }

QStringList FMasterClient::namesOfNewGuests(const FMasterDto &savedStay)
{
    if (stay->isNew())
        return {savedStay.roomAndGuestName()};
    if (savedStay.masterBase.sta != StaySta::IN_HOUSE)
        return {};
    // Makes the same preparation as the save, which may have added a guest: if a colleague has removed a guest whom the
    // user has replaced, the replacement is a new guest.
    auto editedStay = *stay, loadedStay = stay.loadedRecord();
    StayDesk::prepareReplacedGuestsForMerge(editedStay, loadedStay, savedStay);
    QStringList names;
    for (const auto &sharer : std::as_const(editedStay.masterLiveList))
        if (sharer.isNew())
            names << sharer.roomAndGuestName();
    return names;
}

void FMasterClient::handleSaved(const FMasterDto &answer, SaveTrigger trigger)
{
    const bool wasNew = stay->isNew();
    const bool isDepositNewlyRequired = StayMark::requiresDeposit(answer.masterBase.extraFlag) &&
                                        !StayMark::requiresDeposit(stay.loadedRecord().masterBase.extraFlag);
    const auto newGuests = namesOfNewGuests(answer);
    auto record = answer;
    if (wasNew || trigger == RequiredStepsCompleted || isDepositNewlyRequired)
        record.selectedStepName = depositStepName;
    else if (record.selectedStepName.isEmpty())
        record.selectedStepName = stepContainer->selectedStepName();
    showRecord(record);
    showSaveResult(newGuests.isEmpty() ? Language::text("comm_save_success")
                                       : Language::text("stay_checked_in", newGuests.join(", ")));
}
