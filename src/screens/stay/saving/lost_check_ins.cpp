#include "screens/stay/saving/lost_check_ins.h"

#include "app/lost_work.h"
#include "app/window/tray.h"
#include "hotel/calls/unfinished.h"
#include "hotel/guest/face_match.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "remote/background.h"
#include "screens/stay/saving/nameless_rooms.h"
#include "screens/stay/saving/stay_follow_up.h"
#include "ui/panels/fault_message.h"

#include <QCoreApplication>
#include <QTimer>

static bool isCheckIn(const Underway &sent)
{
    return sent.subject.startsWith("stay ") || sent.subject.startsWith("sharers ");
}
static bool isIn(const std::optional<FMasterDto> &there) { return there && there->masterBase.sta != StaySta::RESERVED; }
static bool isOld(const Underway &sent) { return sent.sentAt.daysTo(QDateTime::currentDateTime()) > 1; }

static void hearOf(const Underway &sent);

static void hearLater(const Fault &fault)
{
    static QSet<QString> awaited;
    for (const auto &sent : Underway::of(fault)) {
        if (awaited.contains(sent.subject))
            continue;
        awaited.insert(sent.subject);
        // Ends with the wait, also where a logout ends that.
        std::shared_ptr<void> until(nullptr, [subject = sent.subject](void *) { awaited.remove(subject); });
        Unfinished::later([sent, until]() mutable {
            until.reset();
            hearOf(sent);
        });
    }
}

// The form in which it was typed ended with the program that sent it.
static void bringBack(const Underway &sent)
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
static void hearOf(const Underway &sent)
{
    const auto isOpen = [sent] {
        const auto now = Underway::of(sent.subject);
        return now && !now->isDone && now->sentAt == sent.sentAt;
    };
    const bool isStay = sent.subject.startsWith("stay ");
    if (!isOpen() || !isCheckIn(sent))
        return;
    const auto again = [sent] { hearLater(sent.fault()); };
    const auto follow = [=](const std::optional<FMasterDto> &there) {
        if (!isOpen())
            return;
        if (sent.isClaimed()) // somebody sends it again just now
            return again();
        if (!isIn(there) && sent.mayArrive())
            return again();
        if (!isIn(there)) {
            bringBack(sent);
            return LostWork::tell(sent);
        }
        NamelessRooms::tell(*there);
        const auto stay = toRecord<FMasterDto>(sent.what);
        auto before = stay;
        before.masterLiveList.removeIf([](const FMasterDto &sharer) { return sharer.isNew(); });
        if (isStay)
            TrayManager::getInstance().removeTray(stay.serialVersionUID);
        // The police never heard of who was reserved only.
        const bool isNew = isStay || stay.masterBase.sta == StaySta::RESERVED;
        FaceMatch::arrived(stay, there->masterBase.id);
        StayFollowUp{.goesOn = true, .isRegistered = stay.valueMap.contains("pglIdStr")}.begin(
            isNew ? FMasterDto() : before, *there);
        sent.closeUnheard();
    };
    auto *login = UserManager::whileLoggedIn();
    const Unheard quiet;
    StayDesk::findCheckedIn(sent, {login, follow}, {login, [again](const Fault &) { again(); }});
}

void LostCheckIns::tell(const Fault &fault)
{
    auto *message = MivoUtil::showFaultMessage(
        fault, nullptr, {UserManager::whileLoggedIn(), [fault](TheAlert::Button) { hearLater(fault); }});
    if (!fault.again)
        return;
    const auto goOn = [=](const std::optional<FMasterDto> &there) {
        if (!isIn(there) || !message->isOpen())
            return;
        message->dismiss();
        fault.again();
    };
    const auto look = [=] {
        const Unheard quiet;
        for (const auto &sent : Underway::of(fault))
            if (isCheckIn(sent))
                StayDesk::findCheckedIn(sent, {message, goOn}, {message, [](const Fault &) {}});
    };
    auto *next = new QTimer(message);
    QObject::connect(next, &QTimer::timeout, message, look);
    next->start(Unfinished::retryAfter);
}

void LostCheckIns::resume()
{
    auto &tray = TrayManager::getInstance();
    const auto parked = tray.trayStack();
    for (const auto &item : parked) {
        const auto sent = Underway::of("stay " + item.id.toString()); // another user may have saved it
        if (sent && sent->isDone && toRecord<FMasterDto>(sent->what).serialVersionUID == item.id)
            tray.removeTray(item.id);
    }
    for (const auto &sent : Underway::all()) {
        // What this program has sent it looks after itself.
        if (isCheckIn(sent) && !sent.isDone && sent.sentAt < UserManager::getLoginTimeClient())
            hearOf(sent);
        else if (isOld(sent) && (sent.isDone || sent.hasArrived()))
            sent.forget();
    }
}
