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
          {.key = StaticConst::CLIENT_MASTER, .isResrv = false, .globalOpenStayRecord = StaticVar::masterClientData})
    , guestStep(new MasterStepContainer2(stay))
    , rateStep(new MasterStepContainer3(stay, pricing))
{
    guestEditor = guestStep;
    auto *depositSummaryPanel = new StepReciveMoney(stay);
    auto *stayDetailsButton = createPushButton("detail", this, [this, depositSummaryPanel] {
        getStepValues();
        if (const auto page = Views::screenPreferredByHotel(StaticConst::CLIENT_MASTER);
            page != StaticConst::CLIENT_MASTER)
            Views::openClient(page, dataForOtherScreen());
        else
            Views::openClient(StaticConst::CLIENT_MASTER_DETAIL,
                              QVariant::fromValue(StayWithFolioTotals{*stay, depositSummaryPanel->singleAccount,
                                                                      depositSummaryPanel->linkPreAccount}));
    });
    connect(stepContainer, &StepContainer::currentStepChanged, policeCheckin,
            [this](const QString &step) { policeCheckin->setVisible(step == StaticConst::MASTER_STEP2); });
    auto *folioStep = new CheckinInfo(stay);
    auto *stayActionsStep = new MasterStepContainer5(stay);
    setPages({{StaticConst::MASTER_STEP1, "live_info_1", '1', new MasterStepContainer1(stay, pricing),
               createRoomSummary(stay)},
              {StaticConst::MASTER_STEP2, "live_user_info_2", '2', guestStep, createGuestSummary(stay)},
              {StaticConst::MASTER_STEP3, "market_sale_3", '3', rateStep, createRateSummary(stay)},
              {StaticConst::MASTER_STEP4, "advance_info_4", '4', new AdvanceReceipt(stay), depositSummaryPanel},
              {StaticConst::MASTER_STEP5, "stay_actions_5", '5', stayActionsStep, createActionsStepSummary(stay)},
              {StaticConst::MASTER_STEP6, "account_info_6", '6', folioStep}},
             {policeCheckin, stayDetailsButton, printBtn, closeBtn, saveBtn});
    connect(rateStep, &MasterStepContainer3::stepCompleted, this, [this] {
        if (!stay->isNew())
            return;
        if (isNewStayAutoSaveEnabled)
            save(true);
        else
            saveBtn->setFocus(Qt::TabFocusReason);
    });
    bindShortcut(this, Qt::ALT | Qt::Key_A, [this] {
        stepContainer->showStepAndRun(StaticConst::MASTER_STEP2, [this] {
            guestStep->validateAndAddAnotherGuest();
        }); // unavailable for a new stay until its room is selected
    });
    bindShortcut(this, Qt::ALT | Qt::Key_B, [this] { stepContainer->showStepAndRun(StaticConst::MASTER_STEP6); });
    const auto runStayAction = [this, stayActionsStep](const char *action) {
        // Unavailable for a new stay, which has no actions yet.
        stepContainer->showStepAndRun(StaticConst::MASTER_STEP5,
                                      [=] { stayActionsStep->stayActionList->run(QString::fromLatin1(action)); });
    };
    for (const auto &[key, action] : {std::pair{Qt::Key_I, "in_live"},
                                      {Qt::Key_L, "join_house"},
                                      {Qt::Key_C, "remark"},
                                      {Qt::Key_F2, "log"},
                                      {Qt::Key_F12, "door_card"}})
        bindShortcut(this, Qt::ALT | key, [runStayAction, action = action] { runStayAction(action); });
    connect(&stay, &ShownStay::roomLinkingRequested, this, [runStayAction] { runStayAction("join_house"); });
    bindShortcut(this, Qt::ALT | Qt::Key_E, [this, folioStep] {
        stepContainer->showStepAndRun(StaticConst::MASTER_STEP6,
                                      [folioStep] { folioStep->openChargeForm(); }); // unavailable for a new stay
    });
}

void FMasterClient::opened()
{
    CheckInAndStayScreen::opened();
    guestStep->scanDocumentsOnAllSteps(contextWhileOpen());
}

QString FMasterClient::initialStepName() const
{
    if (stay.editedRecord()->isNew())
        return StaticConst::MASTER_STEP1;
    const bool isReserved = stay.editedRecord()->masterBase.sta == StaySta::RESERVED;
    return isReserved ? StaticConst::MASTER_STEP5 : StaticConst::MASTER_STEP6; // the check-in or the folio
}

void FMasterClient::focusRoomSelection() { stepContainer->setSelected(StaticConst::MASTER_STEP1); }

void FMasterClient::handleSaved(const FMasterDto &answer, bool isAutomatic)
{
    const bool wasNew = stay->isNew();
    const bool isDepositNewlyRequired = StayMark::requiresDeposit(answer.masterBase.extraFlag) &&
                                        !StayMark::requiresDeposit(stay.loadedRecord().masterBase.extraFlag);
    QStringList newcomers;
    auto editedStay = *stay, loadedStay = stay.loadedRecord();
    StayDesk::prepareReplacedGuestsForMerge(editedStay, loadedStay, answer);
    if (wasNew)
        newcomers << answer.roomAndGuestName();
    else if (answer.masterBase.sta == StaySta::IN_HOUSE) // the save has checked in all added guests
        for (const auto &sharer : std::as_const(editedStay.masterLiveList))
            if (sharer.isNew())
                newcomers << sharer.roomAndGuestName();
    auto record = answer;
    if (wasNew || isAutomatic || isDepositNewlyRequired)
        record.selectedStepName = StaticConst::MASTER_STEP4;
    else if (record.selectedStepName.isEmpty())
        record.selectedStepName = stepContainer->selectedStepName();
    showRecord(record);
    showSaveResult(newcomers.isEmpty() ? Language::text("comm_save_success")
                                       : Language::text("stay_checked_in", newcomers.join(", ")));
}
