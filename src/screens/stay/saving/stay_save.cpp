#include "screens/stay/saving/stay_save.h"

#include "app/window/tray.h"
#include "device/police_report_queue.h"
#include "hotel/guest/face_match.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/stay_merge.h"
#include "screens/stay/saving/stored_follow_up.h"
#include "screens/stay/saving/unanswered_check_ins.h"
#include "ui/forms/field_table.h"
#include "ui/panels/fault_message.h"

StaySave::StaySave(const FMasterDto &stay, const FMasterDto &loaded)
    : QObject(UserManager::sessionContext())
    , sendRequest(std::bind_front(&StaySave::sendEdits, this))
    , stay(stay)
    , loaded(loaded)
{
    // If a guest is reported during the save, the server's reply may not say so yet.
    connect(PoliceReportQueue::instance(), &PoliceReportQueue::reportSent, this, [this](const PoliceReport &report) {
        if (report.flag == MasterUtil::CHECK_IN)
            sentCheckInReports << report;
    });
}

bool StaySave::entersNewRoom() const
{
    const auto &base = stay.masterBase;
    const bool isMovingToOtherRoom = base.sta == StaySta::IN_HOUSE && base.rmno != loaded.masterBase.rmno;
    return !base.rmno.isEmpty() && (loaded.isNew() || isMovingToOtherRoom);
}

void StaySave::start()
{
    hideNotSavedToast(); // of an earlier attempt
    if (!entersNewRoom())
        return checkEarlierAttemptThenSave();
    fetchAndConfirmDirtyRooms({stay.masterBase.rmno}, {this, &StaySave::checkEarlierAttemptThenSave},
                              {this, &StaySave::finishWithoutSaving}, {this, &StaySave::showFaultAndFinish});
}

void StaySave::finishWithoutSaving()
{
    Q_EMIT dirtyRoomDeclined();
    showNotSavedToast();
    deleteLater();
}

void StaySave::showFaultAndFinish(const Fault &fault)
{
    MivoUtil::showFaultMessage(fault);
    Q_EMIT failed(fault);
    deleteLater();
}

void StaySave::checkEarlierAttemptThenSave()
{
    StayDesk::fetchAlreadyCheckedInStay(stay, {this, &StaySave::saveInExistingOrNewStay},
                                        {this, &StaySave::showFaultAndFinish});
}

// `serverStay` is only set if an earlier attempt has already checked the guests in.
void StaySave::saveInExistingOrNewStay(const std::optional<FMasterDto> &serverStay, const FMasterDto &mergedStay)
{
    if (serverStay) {
        const auto trayIdOfNewStay = stay.localId();
        TrayManager::getInstance().removeTray(trayIdOfNewStay);
        stay = mergedStay;
        loaded = *serverStay;
        // The form may have set a request that checks the guests in. That must not happen twice.
        sendRequest = std::bind_front(&StaySave::sendEdits, this);
    }
    storeFollowUpAndSendRequest();
}

FMasterDto StaySave::addAndSavePoliceReportMarks(FMasterDto answer) const
{
    for (const auto &report : sentCheckInReports) {
        auto *guest = StayDesk::findGuestInStay(answer, Num(report.masterId.toDouble()));
        const bool isReportedPerson = guest && guest->masterGuest.idNo == report.idNo;
        const bool isAlreadyMarked = isReportedPerson && guest->masterBase.isSend == u'T';
        if (!isReportedPerson || isAlreadyMarked)
            continue;
        guest->masterBase.isSend = 'T';
        constexpr bool isReported = true;
        MasterUtil::savePoliceReportedFlag(guest->masterBase.id, isReported); // on the server
    }
    return answer;
}

void StaySave::storeFollowUpAndSendRequest()
{
    const auto storedFollowUp = storeFollowUpIfNeeded();
    sendRequest({this, [=, this](const FMasterDto &received) { handleSaved(received, storedFollowUp); }},
                {this, [=, this](const Fault &fault) { handleSaveFault(fault, storedFollowUp); }});
}

std::shared_ptr<StoredFollowUp> StaySave::storeFollowUpIfNeeded() const
{
    // A follow-up is stored under the id of the stay, and new guests don't have one yet. For them, UnansweredCheckIns
    // runs the follow-up if the reply is lost.
    const bool hasNewGuest = stay.isNew() || std::ranges::any_of(stay.masterLiveList, &FMasterDto::isNew);
    if (hasNewGuest)
        return nullptr;
    if (followUp.isGuestDataFromPolice) // the police already know these guests
        return nullptr;
    auto expectedStay = stay;
    // `stay` isn't new, as checked above. If `loaded` is, the caller wants to check in a stay that was reserved.
    const bool checksInReservedGuests = loaded.isNew();
    if (checksInReservedGuests)
        expectedStay.masterBase.sta = StaySta::IN_HOUSE;
    if (!StaySaveFollowUp::needsPoliceReport(loaded, expectedStay))
        return nullptr;
    return StoredFollowUp::store({.stayIds = {stay.masterBase.id.toString()}, .stayBeforeChange = loaded});
}

void StaySave::handleSaved(const FMasterDto &received, const std::shared_ptr<StoredFollowUp> &storedFollowUp)
{
    // Removes the copy in the tray, from which the guests could be checked in again.
    if (!keepsTrayItem)
        TrayManager::getInstance().removeTray(trayItemId(stay));
    StaticVar::updatedByMe.insert(received.masterBase.id.toId());
    FMasterDto answer;
    {
        // Further requests run in the background, because the user may already be entering the next guest.
        const LookupScope backgroundCallScope(UserManager::sessionContext());
        answer = addAndSavePoliceReportMarks(received);
        Q_EMIT saved(answer);
        FaceMatch::linkFaceScanToStay(stay, answer.masterBase.id);
        followUp.run(loaded, answer);
    }
    if (storedFollowUp)
        storedFollowUp->discard(); // followUp.run() has taken over its tasks
    Q_EMIT finished(answer);
    deleteLater();
}

void StaySave::handleSaveFault(const Fault &fault, const std::shared_ptr<StoredFollowUp> &storedFollowUp)
{
    if (storedFollowUp)
        storedFollowUp->checkOutcomeAfterFault(fault);
    const bool hasEarlierAttemptArrived = PendingRequest::isAlreadyProcessedFault(fault);
    if (hasEarlierAttemptArrived && !hasRetried) {
        hasRetried = true;
        return checkEarlierAttemptThenSave();
    }
    const bool canTryAgain = bool(fault.retry); // the message then has a button for it
    const bool isRefusedByServer = fault.kind == Fault::Business && !canTryAgain;
    if (isRefusedByServer) {
        // Emits failed() after the user has read the reason, because the form may then move the focus.
        const auto finishAfterMessage = [this, fault](TheAlert::Button) {
            Q_EMIT failed(fault);
            deleteLater();
        };
        QWidget *const wholeWindow = nullptr;
        MivoUtil::showFaultMessage(fault, wholeWindow, {this, finishAfterMessage});
        return;
    }
    UnansweredCheckIns::showFaultAndCheckOutcome(fault); // if this isn't a check-in, only shows the fault
    Q_EMIT failed(fault);
    // While the outcome is unknown, the message offers to try again, and this object then handles the reply.
    const bool isOutcomePending = PendingRequest::isPendingFault(fault);
    if (!isOutcomePending)
        deleteLater();
}

// Before the edits are sent, `loaded` is replaced by the server's current version. So the follow-up handles only the
// changes of this save, and not those that colleagues have made since the stay was loaded.
void StaySave::sendEdits(const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    const auto beforeSending = [this](const FMasterDto &mergedStay, const FMasterDto &current) {
        stay = mergedStay;
        loaded = current;
        // The server may have set marks since the form was loaded, such as the one for attached files. The next save of
        // the form must not remove them.
        const auto copyMarks = [marks = current.masterBase.extraFlag](FMasterDto &guest) {
            guest.masterBase.extraFlag = marks;
        };
        followUp.applyGuestChangeToForm(current.masterBase.id, copyMarks);
    };
    mergeAndSaveEdits(stay, loaded, saved, failed, {this, beforeSending});
}
