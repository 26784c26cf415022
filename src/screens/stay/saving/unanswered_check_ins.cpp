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

static bool isCheckIn(const PendingRequest &sent)
{
    return sent.subject.startsWith("stay ") || sent.subject.startsWith("sharers ");
}
static bool isCheckedIn(const std::optional<FMasterDto> &there)
{
    return there && there->masterBase.sta != StaySta::RESERVED;
}
static bool isExpired(const PendingRequest &sent) { return sent.sentAt.daysTo(QDateTime::currentDateTime()) > 1; }

static void checkCheckIn(const PendingRequest &sent);

static void checkCheckInLater(const Fault &fault)
{
    static QSet<QString> awaited;
    for (const auto &sent : PendingRequest::find(fault)) {
        if (awaited.contains(sent.subject))
            continue;
        awaited.insert(sent.subject);
        // Ends with the wait, also where a logout ends that.
        std::shared_ptr<void> until(nullptr, [subject = sent.subject](void *) { awaited.remove(subject); });
        PendingTask::retryLater([sent, until]() mutable {
            until.reset();
            checkCheckIn(sent);
        });
    }
}

// The form in which it was typed ended with the program that sent it.
static void restoreForm(const PendingRequest &sent)
{
    auto stay = toRecord<FMasterDto>(sent.what);
    stay.isTray = true;
    auto &tray = TrayManager::getInstance();
    if (sent.subject.startsWith("stay ") && sent.program != QCoreApplication::applicationPid() &&
        !tray.retrieveTray(stay.serialVersionUID).isValid())
        tray.addTray({.id = stay.serialVersionUID,
                      .data = QVariant::fromValue(stay),
                      .currentStep = stay.selectedStepName,
                      .label = stay.masterBase.rmno,
                      .isSaved = false});
}

// What follows a check-in whose answer got lost goes on as soon as the hotel tells that it arrived.
static void checkCheckIn(const PendingRequest &sent)
{
    const auto isOpen = [sent] {
        const auto now = PendingRequest::find(sent.subject);
        return now && !now->isDone && now->sentAt == sent.sentAt;
    };
    const bool isStay = sent.subject.startsWith("stay ");
    if (!isOpen() || !isCheckIn(sent))
        return;
    const auto again = [sent] { checkCheckInLater(sent.fault()); };
    const auto follow = [=](const std::optional<FMasterDto> &there) {
        if (!isOpen())
            return;
        if (sent.isClaimed()) // somebody sends it again just now
            return again();
        if (!isCheckedIn(there) && sent.mayBeInTransit())
            return again();
        if (!isCheckedIn(there)) {
            restoreForm(sent);
            return UnansweredRequests::showNotice(sent);
        }
        NamelessRooms::showNotice(*there);
        const auto stay = toRecord<FMasterDto>(sent.what);
        auto before = stay;
        before.masterLiveList.removeIf([](const FMasterDto &sharer) { return sharer.isNew(); });
        if (isStay)
            TrayManager::getInstance().removeTray(stay.serialVersionUID);
        // The police never heard of who was reserved only.
        const bool isNew = isStay || stay.masterBase.sta == StaySta::RESERVED;
        FaceMatch::markMatched(stay, there->masterBase.id);
        StayFollowUp{.isUserBusy = true, .isKnownToPolice = stay.valueMap.contains("pglIdStr")}.run(
            isNew ? FMasterDto() : before, *there);
        sent.markDoneUnreported();
    };
    auto *login = UserManager::sessionContext();
    const IgnoreFailures quiet;
    StayDesk::findSentCheckIn(sent, {login, follow}, {login, [again](const Fault &) { again(); }});
}

void UnansweredCheckIns::reportFault(const Fault &fault)
{
    auto *message = MivoUtil::showFaultMessage(
        fault, nullptr, {UserManager::sessionContext(), [fault](TheAlert::Button) { checkCheckInLater(fault); }});
    if (!fault.retry)
        return;
    const auto goOn = [=](const std::optional<FMasterDto> &there) {
        if (!isCheckedIn(there) || !message->isOpen())
            return;
        message->dismiss();
        fault.retry();
    };
    const auto look = [=] {
        const IgnoreFailures quiet;
        for (const auto &sent : PendingRequest::find(fault))
            if (isCheckIn(sent))
                StayDesk::findSentCheckIn(sent, {message, goOn}, {message, [](const Fault &) {}});
    };
    auto *next = new QTimer(message);
    QObject::connect(next, &QTimer::timeout, message, look);
    next->start(PendingTask::retryAfter);
}

void UnansweredCheckIns::resume()
{
    auto &tray = TrayManager::getInstance();
    const auto parked = tray.trayStack();
    for (const auto &item : parked) {
        const auto sent = PendingRequest::find("stay " + item.id.toString()); // another user may have saved it
        if (sent && sent->isDone && toRecord<FMasterDto>(sent->what).serialVersionUID == item.id)
            tray.removeTray(item.id);
    }
    for (const auto &sent : PendingRequest::all()) {
        // What this program has sent it looks after itself.
        if (isCheckIn(sent) && !sent.isDone && sent.sentAt < UserManager::getLoginTimeClient())
            checkCheckIn(sent);
        else if (isExpired(sent) && (sent.isDone || sent.isFoundOnServer()))
            sent.discard();
    }
}
