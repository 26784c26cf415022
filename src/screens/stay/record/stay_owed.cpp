#include "screens/stay/record/stay_owed.h"

#include "app/lost_work.h"
#include "app/window/notice_bar.h"
#include "app/window/tray.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/stay/record/stay_follow_up.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/passing_note.h"
#include "ui/panels/the_alert.h"

#include <QCoreApplication>
#include <QTimer>

static const char *const kind = "owed", *const nameless = "nameless";

StayOwed::StayOwed(const Change &change, const Unfinished &work)
    : change(change)
    , work(work)
{}

std::shared_ptr<StayOwed> StayOwed::keep(const Change &change)
{
    const auto *way = change.isLeaving ? "out " : change.before.isNew() ? "in " : "";
    const Unfinished work(kind, way + change.stays.value(0));
    work.keep(QVariantMap{{"stays", change.stays},
                          {"before", QVariant::fromValue(change.before)},
                          {"isLeaving", change.isLeaving},
                          {"sentAt", change.sentAt}});
    work.claim();
    return std::make_shared<StayOwed>(change, work);
}

void StayOwed::arrived()
{
    work.letGo();
    change.hasArrived = true;
    change.sentAt = QDateTime::currentDateTime();
    keep(change)->follow();
}

void StayOwed::unheard(const Fault &fault)
{
    if (Underway::isRefused(fault))
        return done();
    for (const auto &id : std::as_const(change.stays))
        lookLater(id);
}

void StayOwed::follow()
{
    for (const auto &id : QStringList(change.stays))
        look(id);
}

// A room was sold, and the program ended before anybody typed who stays there.
static void tellNameless(const FMasterDto &there)
{
    const auto &base = there.masterBase;
    if (there.masterGuest.name.isEmpty() && base.sta == StaySta::IN_HOUSE)
        NoticeBar::say("nameless " + base.rmno, LanguageUtil::getMessage(Language::text("stay_nameless"), base.rmno),
                       {}, NoticeBar::MoneyOrDay);
}

// The name is typed just now. Who logs out without it knows.
static void awaitName(const FMasterDto &there)
{
    const Unfinished room(nameless, there.masterBase.id.toString());
    if (!there.masterGuest.name.isEmpty())
        return;
    room.keep(there.masterBase.id.toDouble());
    room.claim();
    QObject::connect(UserManager::whileLoggedIn(), &QObject::destroyed, qApp, [room] { room.done(); });
}

// Another program may be at it, or what the last login has sent.
void StayOwed::look(const QString &id)
{
    work.attempt([id, self = shared_from_this()] { self->ask(id); });
}

void StayOwed::lookLater(const QString &id)
{
    Unfinished::later([id, self = shared_from_this()] { self->look(id); });
}

void StayOwed::ask(const QString &id)
{
    auto *login = UserManager::whileLoggedIn();
    const auto told = [=, this, self = shared_from_this()](const std::optional<FMasterDto> &now) {
        if (!work.isOpen())
            return;
        const bool isInHouse = now && now->masterBase.sta == StaySta::IN_HOUSE;
        const bool isGone = !now || now->masterBase.sta == StaySta::DELETED;
        auto before = change.before;
        // The deposit is asked for where the stay is opened.
        if (now && before.isNew())
            before.masterBase.extraFlag = now->masterBase.extraFlag;
        // Who came along was on no list.
        if (isInHouse && now->isRoomMain() && change.hasArrived && before.isNew()) {
            QStringList names{now->called()};
            for (const auto &sharer : now->masterLiveList)
                if (sharer.masterBase.sta == StaySta::IN_HOUSE)
                    names << sharer.masterGuest.name;
            if (names.size() > 1)
                together << names.join(", ");
        }
        if (isInHouse)
            (change.sentAt < UserManager::getLoginTimeClient() ? tellNameless : awaitName)(*now);
        if (change.isLeaving && isGone) {
            tellLeft(before);
        } else if (!change.isLeaving && isInHouse &&
                   (change.hasArrived || !StayDesk::followUps(before, *now, {}, {}).police.isEmpty())) {
            StayFollowUp{.goesOn = change.isOneOfMany, .isOneOfMany = change.isOneOfMany, .elsewhere = documents}(
                *now, before, *now);
            for (const auto &guest : now->masterLiveList + QList{*now})
                documents << guest.masterGuest.idNo;
        } else if (!change.hasArrived &&
                   change.sentAt.addSecs(Underway::longestWay.count()) > QDateTime::currentDateTime()) {
            return lookLater(id);
        }
        change.stays.removeOne(id);
        if (!change.stays.isEmpty())
            return;
        work.done();
        if (!together.isEmpty())
            sayInPassing(TheAlert::about(Language::text("checked_in_together"), together));
    };
    const LookUp background(login);
    StayDesk::load(id.toDouble(), false, {login, told},
                   {login, [id, self = shared_from_this()](const Fault &) { self->lookLater(id); }});
}

void StayOwed::tellLeft(const FMasterDto &guest)
{
    if (guest.masterBase.sta != StaySta::RESERVED && isOn("interface", "send_to_police"))
        MasterUtil::sendDataToPolice(guest, MasterUtil::CHECK_OUT, false);
}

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
        std::shared_ptr<void> until(nullptr, [subject = sent.subject](void *) { awaited.remove(subject); });
        Unfinished::later([sent, until]() mutable {
            until.reset();
            hearOf(sent);
        });
    }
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
        if (!isIn(there))
            return sent.mayArrive() ? again() : LostWork::tell(sent);
        sent.closeUnheard();
        tellNameless(*there);
        const auto stay = toRecord<FMasterDto>(sent.what);
        auto before = stay;
        before.masterLiveList.removeIf([](const FMasterDto &sharer) { return sharer.isNew(); });
        if (isStay)
            TrayManager::getInstance().removeTray(stay.serialVersionUID);
        // The police never heard of who was reserved only.
        const bool isNew = isStay || stay.masterBase.sta == StaySta::RESERVED;
        StayFollowUp{.goesOn = true,
                     .isRegistered = stay.valueMap.contains("pglIdStr")}(stay, isNew ? FMasterDto() : before, *there);
    };
    auto *login = UserManager::whileLoggedIn();
    const Unheard quiet;
    StayDesk::findCheckedIn(sent, {login, follow}, {login, [again](const Fault &) { again(); }});
}

void StayOwed::tellUnheard(const Fault &fault)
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

void StayOwed::resume()
{
    const LookUp background(UserManager::whileLoggedIn());
    for (const auto &work : Unfinished::all(kind)) {
        const auto kept = work.what();
        const Change change{.stays = value(kept, "stays").toStringList(),
                            .before = toRecord<FMasterDto>(value(kept, "before")),
                            .isLeaving = value(kept, "isLeaving").toBool(),
                            .sentAt = value(kept, "sentAt").toDateTime()};
        // What this login owes it looks after itself.
        if (change.sentAt < UserManager::getLoginTimeClient())
            std::make_shared<StayOwed>(change, work)->follow();
    }
    for (const auto &room : Unfinished::all(nameless))
        room.attempt([room] {
            const auto tell = [room](const std::optional<FMasterDto> &there) {
                tellNameless(there.value_or(FMasterDto()));
                room.done();
            };
            const Unheard quiet;
            StayDesk::load(room.what().toDouble(), false, {UserManager::whileLoggedIn(), tell});
        });
    for (const auto &sent : Underway::all()) {
        if (sent.isDone && sent.subject.startsWith("stay ")) // another user may have parked it
            TrayManager::getInstance().removeTray(toRecord<FMasterDto>(sent.what).serialVersionUID);
        // What this program has sent it looks after itself.
        if (isCheckIn(sent) && !sent.isDone && sent.sentAt < UserManager::getLoginTimeClient())
            hearOf(sent);
        else if (isOld(sent) && (sent.isDone || sent.hasArrived()))
            sent.forget();
    }
}
