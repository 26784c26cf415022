#include "screens/stay/saving/unanswered_check_ins.h"

#include "app/unanswered_requests.h"
#include "app/window/tray.h"
#include "hotel/calls/pending_task.h"
#include "hotel/guest/face_match.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "remote/call_context.h"
#include "screens/stay/saving/nameless_rooms.h"
#include "screens/stay/saving/stay_follow_up.h"
#include "ui/panels/fault_message.h"

#include <QCoreApplication>
#include <QTimer>

// Whether the request checks in a whole room, and not only new sharers.
static bool isRoomCheckIn(const PendingRequest &sent) { return sent.subject.startsWith(SubjectPrefix::CheckIn); }
static bool isCheckIn(const PendingRequest &sent)
{
    return isRoomCheckIn(sent) || sent.subject.startsWith(SubjectPrefix::NewSharers);
}
static bool isCheckedIn(const std::optional<FMasterDto> &serverStay)
{
    return serverStay && serverStay->masterBase.sta != StaySta::RESERVED;
}
static bool isExpired(const PendingRequest &sent) { return sent.sentAt.daysTo(QDateTime::currentDateTime()) > 1; }

// Asks the server whether the check-in has succeeded. If so, runs the tasks that follow. If not, checks again until the
// request can't arrive any more, and then shows a notice.
static void checkCheckIn(const PendingRequest &sent);

static void checkCheckInLater(const Fault &fault)
{
    static QSet<QString> waitingSubjects; // requests for which a check is already scheduled
    for (const auto &sent : PendingRequest::find(fault)) {
        if (waitingSubjects.contains(sent.subject))
            continue;
        waitingSubjects.insert(sent.subject);
        // Removes the subject as soon as the last copy of this pointer is deleted: before the check, or on logout.
        std::shared_ptr<void> waitToken(nullptr, [subject = sent.subject](void *) { waitingSubjects.remove(subject); });
        PendingTask::retryLater([sent, waitToken]() mutable {
            waitToken.reset();
            checkCheckIn(sent);
        });
    }
}

// If the program has ended since the check-in was sent, puts its form back into the tray, so that the user can try
// again.
static void restoreFormInTray(const PendingRequest &sent)
{
    auto stay = toRecord<FMasterDto>(sent.what);
    stay.isTray = true;
    auto &tray = TrayManager::getInstance();
    if (isRoomCheckIn(sent) && sent.program != QCoreApplication::applicationPid() &&
        !tray.retrieveTray(stay.serialVersionUID).isValid())
        tray.addTray({.id = stay.serialVersionUID,
                      .data = QVariant::fromValue(stay),
                      .currentStep = stay.selectedStepName,
                      .label = stay.masterBase.rmno,
                      .isSaved = false});
}

static void checkCheckIn(const PendingRequest &sent)
{
    const auto isPending = [sent] {
        const auto request = PendingRequest::find(sent.subject);
        return request && !request->isDone && request->sentAt == sent.sentAt;
    };
    const bool isWholeRoom = isRoomCheckIn(sent);
    if (!isPending() || !isCheckIn(sent))
        return;
    const auto checkAgain = [sent] { checkCheckInLater(sent.pendingFault()); };
    const auto handleStay = [=](const std::optional<FMasterDto> &serverStay) {
        if (!isPending())
            return;
        if (sent.isClaimed()) // the check-in is being sent again right now
            return checkAgain();
        if (!isCheckedIn(serverStay) && sent.mayBeInTransit())
            return checkAgain();
        if (!isCheckedIn(serverStay)) {
            restoreFormInTray(sent);
            return UnansweredRequests::showNotice(sent);
        }
        NamelessRooms::showNotice(*serverStay);
        const auto stay = toRecord<FMasterDto>(sent.what);
        auto before = stay;
        before.masterLiveList.removeIf([](const FMasterDto &sharer) { return sharer.isNew(); });
        if (isWholeRoom)
            TrayManager::getInstance().removeTray(stay.serialVersionUID);
        // Guests who were only reserved weren't reported to the police yet.
        const bool isNew = isWholeRoom || stay.masterBase.sta == StaySta::RESERVED;
        FaceMatch::linkScanToStay(stay, serverStay->masterBase.id);
        StayFollowUp{.isUserBusy = true, .isKnownToPolice = stay.valueMap.contains("pglIdStr")}.run(
            isNew ? FMasterDto() : before, *serverStay);
        sent.markDoneWithoutReply();
    };
    auto *login = UserManager::sessionContext();
    const IgnoreFailures quiet;
    StayDesk::findSentCheckIn(sent, {login, handleStay}, {login, [checkAgain](const Fault &) { checkAgain(); }});
}

void UnansweredCheckIns::reportFault(const Fault &fault)
{
    auto *message = MivoUtil::showFaultMessage(
        fault, nullptr, {UserManager::sessionContext(), [fault](TheAlert::Button) { checkCheckInLater(fault); }});
    if (!fault.retry)
        return;
    const auto finishIfCheckedIn = [=](const std::optional<FMasterDto> &serverStay) {
        if (!isCheckedIn(serverStay) || !message->isOpen())
            return;
        message->dismiss();
        fault.retry();
    };
    const auto checkServer = [=] {
        const IgnoreFailures quiet;
        for (const auto &sent : PendingRequest::find(fault))
            if (isCheckIn(sent))
                StayDesk::findSentCheckIn(sent, {message, finishIfCheckedIn}, {message, [](const Fault &) {}});
    };
    auto *next = new QTimer(message);
    QObject::connect(next, &QTimer::timeout, message, checkServer);
    next->start(PendingTask::retryDelay);
}

void UnansweredCheckIns::resume()
{
    auto &tray = TrayManager::getInstance();
    const auto trayItems = tray.trayStack();
    for (const auto &item : trayItems) {
        // Another user may have completed the check-in in this tray item.
        const auto sent = PendingRequest::find(SubjectPrefix::CheckIn + item.id.toString());
        if (sent && sent->isDone && toRecord<FMasterDto>(sent->what).serialVersionUID == item.id)
            tray.removeTray(item.id);
    }
    for (const auto &sent : PendingRequest::all()) {
        // Check-ins that were sent since this login are already being checked.
        if (isCheckIn(sent) && !sent.isDone && sent.sentAt < UserManager::getLoginTimeClient())
            checkCheckIn(sent);
        else if (isExpired(sent) && (sent.isDone || sent.isFoundOnServer()))
            sent.discard();
    }
}
