#include "screens/stay/saving/unanswered_check_ins.h"

#include "app/unanswered_requests.h"
#include "app/window/notice_bar.h"
#include "app/window/tray.h"
#include "base/text/language.h"
#include "hotel/calls/pending_task.h"
#include "hotel/guest/face_match.h"
#include "hotel/staff/session.h"
#include "hotel/stay/registered_guests.h"
#include "hotel/stay/stay_desk.h"
#include "remote/call_context.h"
#include "screens/stay/saving/nameless_rooms.h"
#include "screens/stay/saving/stay_save_follow_up.h"
#include "ui/panels/fault_message.h"

#include <QCoreApplication>
#include <QTimer>

// Whether the request checks in all guests of a room, and not only new co-guests.
static bool isWholeRoomCheckIn(const PendingRequest &sent)
{
    return sent.subject.startsWith(SubjectPrefix::CheckInRequests);
}
static bool isCheckInRequest(const PendingRequest &sent)
{
    return isWholeRoomCheckIn(sent) || sent.subject.startsWith(SubjectPrefix::NewSharerRequests);
}
static bool isCheckedIn(const std::optional<FMasterDto> &serverStay)
{
    return serverStay && serverStay->masterBase.sta != StaySta::RESERVED;
}
static bool isSentRequestExpired(const PendingRequest &sent)
{
    return sent.sentAt.daysTo(QDateTime::currentDateTime()) > 1;
}

// Asks the server whether the check-in has succeeded. If so, runs the tasks that follow. If not, asks again as long as
// the request may still arrive at the server, and then shows a notice.
static void checkCheckInOutcome(const PendingRequest &sent);

static void scheduleOutcomeCheck(const Fault &fault)
{
    static QSet<QString> subjectsWithScheduledCheck; // requests for which a check is already scheduled
    for (const auto &sent : PendingRequest::find(fault)) {
        if (subjectsWithScheduledCheck.contains(sent.subject))
            continue;
        subjectsWithScheduledCheck.insert(sent.subject);
        // Removes the subject as soon as the last copy of this pointer is deleted: before the check, or on logout.
        std::shared_ptr<void> subjectRemover(
            nullptr, [subject = sent.subject](void *) { subjectsWithScheduledCheck.remove(subject); });
        PendingTask::retryLater([sent, subjectRemover]() mutable {
            subjectRemover.reset();
            checkCheckInOutcome(sent);
        });
    }
}

// Puts the form of the check-in back into the tray if the program was closed after it was sent, so that the user can
// try again. A check-in into a room that another person has booked has no form: the user starts it in the list
// of guests who are registered with the police.
static void restoreUnsavedStayToTray(const PendingRequest &sent)
{
    auto stay = toRecord<FMasterDto>(sent.what);
    if (StayDesk::findBookerNameInPendingCheckIn(stay))
        return;
    stay.isTray = true;
    auto &tray = TrayManager::getInstance();
    if (isWholeRoomCheckIn(sent) && sent.program != QCoreApplication::applicationPid() &&
        !tray.retrieveTray(stay.serialVersionUID).isValid())
        tray.addTray({.id = stay.serialVersionUID,
                      .data = QVariant::fromValue(stay),
                      .currentStep = stay.selectedStepName,
                      .label = stay.masterBase.rmno,
                      .isSaved = false});
}

// Replaces the booker's data in the stay by the guest's data, if the guest was checked into a room that another person
// has booked. Then calls `proceed`.
static void replaceBookerDataInBackground(const FMasterDto &guest, const FMasterDto &serverStay,
                                          const Callback<FMasterDto> &proceed, const Callback<> &retryLater)
{
    const auto booker = StayDesk::findBookerNameInPendingCheckIn(guest);
    if (!booker)
        return proceed(serverStay);
    const auto handleFault = [=](const Fault &fault) {
        const bool hasServerReplied = fault.kind == Fault::Business || fault.kind == Fault::UnexpectedServerError;
        if (!hasServerReplied)
            return retryLater();
        // The notice tells the user to check the stay. A later attempt could overwrite their corrections.
        const auto text = Language::text("police_guest_not_saved", serverStay.masterBase.rmno, guest.masterGuest.name);
        NoticeBar::showNotice("guest not saved " + serverStay.masterBase.rmno, text + u'\n' + faultText(fault));
        proceed(RegisteredGuests::markReportedToPolice(serverStay));
    };
    const IgnoreFailuresScope backgroundCallScope;
    RegisteredGuests::saveGuestData(serverStay, guest, *booker, proceed, {UserManager::sessionContext(), handleFault});
}

static void checkCheckInOutcome(const PendingRequest &sent)
{
    const auto isPending = [sent] {
        const auto request = PendingRequest::find(sent.subject);
        return request && !request->isDone && request->sentAt == sent.sentAt;
    };
    const bool isWholeRoom = isWholeRoomCheckIn(sent);
    if (!isPending() || !isCheckInRequest(sent))
        return;
    const auto checkAgain = [sent] { scheduleOutcomeCheck(sent.createPendingFault()); };
    auto *login = UserManager::sessionContext();
    const auto stay = toRecord<FMasterDto>(sent.what);
    const auto runFollowUp = [=](const FMasterDto &serverStay) {
        NamelessRooms::showMissingGuestNameNotice(serverStay);
        auto before = stay;
        before.masterLiveList.removeIf([](const FMasterDto &sharer) { return sharer.isNew(); });
        if (isWholeRoom)
            TrayManager::getInstance().removeTray(stay.serialVersionUID);
        // A guest with a reservation isn't reported to the police before the check-in. So the follow-up gets an empty
        // record as the earlier state, and reports the guest like a new one.
        const bool wasNotInHouse = isWholeRoom || stay.masterBase.sta == StaySta::RESERVED;
        FaceMatch::linkFaceScanToStay(stay, serverStay.masterBase.id);
        StaySaveFollowUp{.omitsMinorNotices = true, .isGuestDataFromPolice = stay.valueMap.contains("pglIdStr")}.run(
            wasNotInHouse ? FMasterDto() : before, serverStay);
        sent.markDoneWithoutReply();
    };
    const auto handleStay = [=](const std::optional<FMasterDto> &serverStay) {
        if (!isPending())
            return;
        if (sent.isClaimed()) // the check-in is being sent again right now
            return checkAgain();
        if (!isCheckedIn(serverStay) && sent.mayBeInTransit())
            return checkAgain();
        if (!isCheckedIn(serverStay)) {
            restoreUnsavedStayToTray(sent);
            return UnansweredRequests::showLostRequestNotice(sent);
        }
        replaceBookerDataInBackground(stay, *serverStay, {login, runFollowUp}, {login, checkAgain});
    };
    const IgnoreFailuresScope backgroundCallScope;
    StayDesk::fetchStayAfterLostReply(sent, {login, handleStay},
                                      {login, [checkAgain](const Fault &) { checkAgain(); }});
}

void UnansweredCheckIns::showFaultAndCheckOutcome(const Fault &fault)
{
    auto *message = MivoUtil::showFaultMessage(
        fault, nullptr, {UserManager::sessionContext(), [fault](TheAlert::Button) { scheduleOutcomeCheck(fault); }});
    if (!fault.retry)
        return;
    const auto retryIfCheckedIn = [=](const std::optional<FMasterDto> &serverStay) {
        if (!isCheckedIn(serverStay) || !message->isOpen())
            return;
        message->closeWithoutAnswer();
        fault.retry();
    };
    const auto checkServer = [=] {
        const IgnoreFailuresScope backgroundCallScope;
        for (const auto &sent : PendingRequest::find(fault))
            if (isCheckInRequest(sent))
                StayDesk::fetchStayAfterLostReply(sent, {message, retryIfCheckedIn}, {message, [](const Fault &) {}});
    };
    auto *checkTimer = new QTimer(message);
    QObject::connect(checkTimer, &QTimer::timeout, message, checkServer);
    checkTimer->start(PendingTask::retryDelay);
}

void UnansweredCheckIns::resumeCheckInQueries()
{
    auto &tray = TrayManager::getInstance();
    const auto trayItems = tray.trayStack();
    for (const auto &item : trayItems) {
        // The tray item may be an unfinished check-in that another user has completed meanwhile.
        const auto sent = PendingRequest::find(SubjectPrefix::CheckInRequests + item.id.toString());
        if (sent && sent->isDone && toRecord<FMasterDto>(sent->what).serialVersionUID == item.id)
            tray.removeTray(item.id);
    }
    for (const auto &sent : PendingRequest::all()) {
        // Check-ins that were sent since this login are already being checked.
        if (isCheckInRequest(sent) && !sent.isDone && sent.sentAt < UserManager::getLoginTimeClient())
            checkCheckInOutcome(sent);
        else if (isSentRequestExpired(sent) && (sent.isDone || sent.wasFoundOnServer()))
            sent.deleteFromStore();
    }
}
