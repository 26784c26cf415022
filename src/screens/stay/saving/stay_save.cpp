#include "screens/stay/saving/stay_save.h"

#include "app/window/tray.h"
#include "device/police_report_queue.h"
#include "hotel/guest/face_match.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/stay_change_follow_up.h"
#include "screens/stay/saving/stay_merge.h"
#include "screens/stay/saving/unanswered_check_ins.h"
#include "ui/forms/field_table.h"
#include "ui/panels/fault_message.h"

StaySave::StaySave(const FMasterDto &stay, const FMasterDto &loaded)
    : QObject(UserManager::sessionContext())
    , sendCustomRequest([this](const auto &...answers) { sendEdits(answers...); })
    , stay(stay)
    , loaded(loaded)
{
    connect(PoliceReportQueue::instance(), &PoliceReportQueue::reportSent, this, [this](const PoliceReport &report) {
        if (report.flag == MasterUtil::CHECK_IN)
            sentPoliceReports << report;
    });
}

bool StaySave::entersNewRoom() const
{
    const auto &base = stay.masterBase;
    return !base.rmno.isEmpty() &&
           (loaded.isNew() || (base.sta == StaySta::IN_HOUSE && base.rmno != loaded.masterBase.rmno));
}

void StaySave::start()
{
    hideNotSavedToast();
    if (!entersNewRoom())
        return checkEarlierAttemptThenSave();
    checkDirtyRooms({stay.masterBase.rmno}, {this, [this] { checkEarlierAttemptThenSave(); }},
                    {this,
                     [this] {
                         Q_EMIT dirtyRoomDeclined();
                         showNotSavedToast();
                         deleteLater();
                     }},
                    {this, &StaySave::showFaultAndFinish});
}

void StaySave::showFaultAndFinish(const Fault &fault)
{
    MivoUtil::showFaultMessage(fault);
    Q_EMIT failed(fault);
    deleteLater();
}

void StaySave::checkEarlierAttemptThenSave()
{
    const auto proceed = [this](const std::optional<FMasterDto> &serverStay, const FMasterDto &mergedStay) {
        if (serverStay) {
            TrayManager::getInstance().removeTray(stay.serialVersionUID);
            stay = mergedStay;
            loaded = *serverStay;
            sendCustomRequest = [this](const auto &...answers) { sendEdits(answers...); };
        }
        sendSaveRequest();
    };
    StayDesk::fetchAlreadyCheckedInStay(stay, {this, proceed}, {this, &StaySave::showFaultAndFinish});
}

FMasterDto StaySave::markGuestsReportedToPolice(FMasterDto answer) const
{
    for (const auto &report : sentPoliceReports) {
        auto *guest = StayDesk::findGuestInStay(answer, Num(report.masterId.toDouble()));
        if (!guest || guest->masterGuest.idNo != report.idNo || guest->masterBase.isSend == u'T')
            continue;
        guest->masterBase.isSend = 'T';
        MasterUtil::savePoliceReportedFlag(guest->masterBase.id, true);
    }
    return answer;
}

void StaySave::sendSaveRequest()
{
    // A follow-up is stored under the id of the stay, and new guests don't have one yet. For them, UnansweredCheckIns
    // runs the follow-up if the reply is lost.
    const auto &sharers = stay.masterLiveList;
    const bool areAllGuestsStored =
        !stay.isNew() &&
        std::none_of(sharers.begin(), sharers.end(), [](const FMasterDto &sharer) { return sharer.isNew(); });
    auto expectedStay = stay;
    if (loaded.isNew()) // this save checks the guests in
        expectedStay.masterBase.sta = StaySta::IN_HOUSE;
    const bool needsStoredFollowUp = areAllGuestsStored && !followUp.isGuestDataFromPolice &&
                                     StaySaveFollowUp::needsPoliceReport(loaded, expectedStay);
    const auto pendingFollowUp = needsStoredFollowUp
                                     ? StayChangeFollowUp::storeFollowUp(
                                           {.stayIds = {stay.masterBase.id.toString()}, .stayBeforeChange = loaded})
                                     : nullptr;
    const auto handleSaved = [this, pendingFollowUp](const FMasterDto &received) {
        // Removes the copy in the tray, from which the guests could be checked in again.
        if (!keepsTrayItem)
            TrayManager::getInstance().removeTray(trayItemId(stay));
        StaticVar::updatedByMe.insert(received.masterBase.id.toId());
        FMasterDto answer;
        {
            // Further requests run in the background, because the user may already be entering the next guest.
            const LookupScope background(UserManager::sessionContext());
            answer = markGuestsReportedToPolice(received);
            Q_EMIT saved(answer);
            FaceMatch::linkFaceScanToStay(stay, answer.masterBase.id);
            followUp.run(loaded, answer);
        }
        if (pendingFollowUp)
            pendingFollowUp->discardStoredFollowUp();
        Q_EMIT finished(answer);
        deleteLater();
    };
    const auto handleFault = [this, pendingFollowUp](const Fault &fault) {
        if (pendingFollowUp)
            pendingFollowUp->checkOutcomeAfterFault(fault);
        // An earlier attempt of this save has already reached the server.
        if (PendingRequest::isAlreadyProcessedFault(fault) && !hasRetried) {
            hasRetried = true;
            return checkEarlierAttemptThenSave();
        }
        if (fault.kind == Fault::Business && !fault.retry) {
            const auto reportFailure = [this, fault](TheAlert::Button) {
                Q_EMIT failed(fault);
                deleteLater();
            };
            MivoUtil::showFaultMessage(fault, nullptr, {this, reportFailure});
            return;
        }
        UnansweredCheckIns::showFaultAndCheckOutcome(fault);
        Q_EMIT failed(fault);
        if (!PendingRequest::isPendingFault(fault))
            deleteLater();
    };
    sendCustomRequest({this, handleSaved}, {this, handleFault});
}

// Before the edits are sent, `loaded` is replaced by the server's current version. So the follow-up handles only the
// changes of this save, and not those that colleagues have made since the stay was loaded.
void StaySave::sendEdits(const Callback<FMasterDto> &saved, const Callback<Fault> &failed)
{
    const auto beforeSending = [this](const FMasterDto &mergedStay, const FMasterDto &current) {
        stay = mergedStay;
        loaded = current;
        followUp.applyGuestChangeToForm(
            current.masterBase.id,
            [marks = current.masterBase.extraFlag](FMasterDto &guest) { guest.masterBase.extraFlag = marks; });
    };
    mergeAndSaveEdits(stay, loaded, saved, failed, {this, beforeSending});
}
