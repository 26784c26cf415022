#include "screens/stay/record/stay_save.h"

#include "app/lost_work.h"
#include "app/window/tray.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/unfinished.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/stay/record/check_in_questions.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

#include <QTimer>

// What follows a change of stays that the hotel knows, above all the reports to the police: it is still to be done when
// the answer gets lost or the program ends.
struct StaySave::Owed
{
    QStringList stays;
    FMasterDto before;      // new where nobody was in the house
    bool isLeaving = false; // who is taken out of the room
    bool isOneOfMany = true;
    bool hasArrived = false; // as the hotel said
    QDateTime sentAt = QDateTime::currentDateTime();
    Unfinished work{name, (isLeaving ? "out " : before.isNew() ? "in " : "") + stays.value(0)};
    QSet<QString> documents{}; // of who is in one of the rooms

    static constexpr auto name = "owed";
};

// Who was reserved only, the police never heard of.
static void tellLeft(const FMasterDto &guest)
{
    if (guest.masterBase.sta != StaySta::RESERVED && isOn("interface", "send_to_police"))
        MasterUtil::sendDataToPolice(guest, MasterUtil::CHECK_OUT, false);
}

std::shared_ptr<StaySave::Owed> StaySave::owe(const Owed &owed)
{
    owed.work.keep(QVariantMap{{"stays", owed.stays},
                               {"before", QVariant::fromValue(owed.before)},
                               {"isLeaving", owed.isLeaving},
                               {"sentAt", owed.sentAt}});
    owed.work.hold();
    return std::make_shared<Owed>(owed);
}

std::shared_ptr<StaySave::Owed> StaySave::owe(const FMasterDto &stay, const FMasterDto &before)
{
    return owe({{stay.masterBase.id.toString()}, before});
}

void StaySave::forget(const std::shared_ptr<Owed> &owed) { owed->work.done(); }

void StaySave::unheard(const std::shared_ptr<Owed> &owed, const Fault &fault)
{
    if (Underway::isRefused(fault))
        return owed->work.done();
    for (const auto &id : owed->stays)
        lookLater(owed, id);
}

void StaySave::lookLater(const std::shared_ptr<Owed> &owed, const QString &id)
{
    Unfinished::later([=] { look(owed, id); });
}

// Another program may be at it, or what the last login has sent.
void StaySave::look(const std::shared_ptr<Owed> &owed, const QString &id)
{
    owed->work.attempt([=] { ask(owed, id); });
}

void StaySave::ask(const std::shared_ptr<Owed> &owed, const QString &id)
{
    auto *login = UserManager::whileLoggedIn();
    const auto follow = [=](const std::optional<FMasterDto> &now) {
        if (!owed->work.isOpen())
            return;
        const bool isInHouse = now && now->masterBase.sta == StaySta::IN_HOUSE;
        const bool isGone = !now || now->masterBase.sta == StaySta::DELETED;
        auto before = owed->before;
        // The deposit is asked for where the stay is opened.
        if (now && before.isNew())
            before.masterBase.extraFlag = now->masterBase.extraFlag;
        if (owed->isLeaving && isGone) {
            tellLeft(before);
        } else if (!owed->isLeaving && isInHouse &&
                   (owed->hasArrived || !StayDesk::followUps(before, *now, {}, {}).police.isEmpty())) {
            auto *save = new StaySave(*now, before);
            save->isOneOfMany = save->goesOn = owed->isOneOfMany;
            save->elsewhere = owed->documents;
            for (const auto &guest : now->masterLiveList + QList{*now})
                owed->documents << guest.masterGuest.idNo;
            save->followUp(*now);
        } else if (!owed->hasArrived &&
                   owed->sentAt.addSecs(Underway::longestWay.count()) > QDateTime::currentDateTime()) {
            return lookLater(owed, id);
        }
        owed->stays.removeOne(id);
        if (owed->stays.isEmpty())
            owed->work.done();
    };
    const LookUp background(login);
    StayDesk::load(id.toDouble(), false, {login, follow}, {login, [=](const Fault &) { lookLater(owed, id); }});
}

void StaySave::takeOut(const FMasterDto &guest, const Reply<FMasterDto> &done)
{
    const auto id = guest.masterBase.id;
    const auto owed = owe({.stays = {id.toString()}, .before = guest, .isLeaving = true});
    FMasterFacadeService::deleteMaster({}, id,
                                       {UserManager::whileLoggedIn(),
                                        [=](const FMasterDto &left) {
                                            tellLeft(guest);
                                            owed->work.done();
                                            done(left);
                                        }},
                                       {UserManager::whileLoggedIn(), [=](const Fault &fault) {
                                            unheard(owed, fault);
                                            MivoUtil::showFaultMessage(fault);
                                        }});
}

// A colleague may have been quicker since a list was read. Who came in by them was reported to the police, too.
static void findExpected(const QStringList &stays, const Reply<QStringList> &found)
{
    struct Looked
    {
        qsizetype open;
        QStringList expected, others;
    };
    const auto looked = std::make_shared<Looked>(Looked{stays.size(), stays, {}});
    auto *login = UserManager::whileLoggedIn();
    for (const auto &id : stays)
        MasterFacadeService::findMasterBaseByMasterBaseId(
            id,
            {login,
             [=](const std::optional<MasterBase> &now) {
                 if (!now || now->sta != StaySta::RESERVED) {
                     looked->expected.removeOne(id);
                     looked->others << (now ? FrontDesk::notExpected(now->rmno, now->sta)
                                            : Language::text("record_gone"));
                 }
                 if (--looked->open > 0)
                     return;
                 if (!looked->others.isEmpty())
                     TheAlert::show(looked->others.join(u'\n'));
                 found(looked->expected);
             }},
            tellFault(login));
}

// A list doesn't say who sold the stay.
static void refuseTooEarly(QStringList stays, const QDateTime &due, const Reply<> &goOn)
{
    if (stays.isEmpty() || due.date() <= DateUtils::localTime().date())
        return goOn();
    const auto id = stays.takeFirst().toDouble();
    const auto next = [=](const std::optional<FMasterDto> &stay) {
        if (const auto why = stay ? earlyRefusal(*stay) : QString(); !why.isEmpty())
            TheAlert::show(stay->called() + ": " + Language::text(why));
        else
            refuseTooEarly(stays, due, goOn);
    };
    StayDesk::load(id, false, {UserManager::whileLoggedIn(), next});
}

void StaySave::checkIn(Num reservation, const QStringList &stays, const QStringList &rooms, const QDateTime &due,
                       const Reply<std::optional<FMasterDto>> &done, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    const auto send = [=] {
        findExpected(stays, {login, [=](const QStringList &expected) {
                                 expected.isEmpty() ? done(std::nullopt) : checkIn(reservation, expected, done, failed);
                             }});
    };
    const auto ask = [=] { askDirtyRooms(rooms, {login, send}, {}, tellFault(login)); };
    refuseTooEarly(stays, due, {login, [=] { confirmEarly(due, {login, ask}); }});
}

void StaySave::checkIn(Num reservation, const QStringList &stays, const Reply<std::optional<FMasterDto>> &done,
                       const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    for (const auto &id : stays)
        StaticVar::updatedByMe.insert(id.toLongLong());
    const auto owed = owe({.stays = stays, .isOneOfMany = stays.size() > 1});
    FMasterFacadeService::checkIn({}, reservation, stays,
                                  {login,
                                   [=](const std::optional<FMasterDto> &answer) {
                                       done(answer);
                                       owed->work.letGo();
                                       const auto follows =
                                           owe({.stays = stays, .isOneOfMany = stays.size() > 1, .hasArrived = true});
                                       for (const auto &id : stays)
                                           look(follows, id);
                                   }},
                                  {login, [=](const Fault &fault) {
                                       failed(fault);
                                       if (Underway::isRefused(fault))
                                           return owed->work.done();
                                       // They are in most likely, and nobody presses the same again.
                                       for (const auto &id : stays)
                                           look(owed, id);
                                   }});
}

void StaySave::checkIn(const QList<FMasterDto> &stays, const Reply<QList<ResrvListDto>> &done)
{
    struct Rooms
    {
        QHash<QString, std::shared_ptr<Owed>> sold;
        QList<Fault> faults;
        QStringList given; // to others
    };
    const auto rooms = std::make_shared<Rooms>();
    auto *login = UserManager::whileLoggedIn();
    const auto goOn = [=] {
        if (rooms->sold.size() + rooms->faults.size() < stays.size())
            return;
        QList<ResrvListDto> made;
        QList<FMasterDto> missing;
        for (const auto &stay : stays) {
            const auto owed = rooms->sold.value(stay.masterBase.rmno);
            if (!owed) {
                missing << stay;
                continue;
            }
            ResrvListDto room;
            room.id = owed->stays.first().toDouble();
            room.rmno = stay.masterBase.rmno;
            room.name = stay.masterGuest.name;
            made << room;
        }
        done(made);
        for (const auto &others : std::as_const(rooms->given))
            TheAlert::show(others);
        for (const auto &room : std::as_const(made))
            look(rooms->sold[room.rmno], room.id.toString());
        if (!missing.isEmpty())
            Underway::orAgain({login, tellUnheard}, [=] {
                checkIn(missing, {login, [=](const auto &others) { done(made + others); }});
            })(Underway::together(rooms->faults));
    };
    StayDesk::quickCheckIn(
        stays,
        {login,
         [=](const FMasterDto &there) {
             const auto &rmno = there.masterBase.rmno, &name = there.masterGuest.name;
             // An earlier sale that nobody had heard of; its guest is looked after all the same.
             if (std::none_of(stays.begin(), stays.end(), [&](const FMasterDto &stay) {
                     return stay.masterBase.rmno == rmno && stay.masterGuest.name == name;
                 }))
                 rooms->given << LanguageUtil::getMessage(Language::text("stay_given_meanwhile"), rmno, name);
             rooms->sold[there.masterBase.rmno] =
                 owe({.stays = {there.masterBase.id.toString()}, .isOneOfMany = stays.size() > 1, .hasArrived = true});
             goOn();
         }},
        {login, [=](const Fault &fault) {
             rooms->faults << fault;
             goOn();
         }});
}

static bool isCheckIn(const Underway &sent)
{
    return sent.subject.startsWith("stay ") || sent.subject.startsWith("sharers ");
}
static bool isIn(const std::optional<FMasterDto> &there) { return there && there->masterBase.sta != StaySta::RESERVED; }
static bool isOld(const Underway &sent) { return sent.sentAt.daysTo(QDateTime::currentDateTime()) > 1; }

void StaySave::resume()
{
    const LookUp background(UserManager::whileLoggedIn());
    for (const auto &work : Unfinished::all(Owed::name)) {
        const auto kept = work.what();
        const auto owed = std::make_shared<Owed>(Owed{.stays = value(kept, "stays").toStringList(),
                                                      .before = toRecord<FMasterDto>(value(kept, "before")),
                                                      .isLeaving = value(kept, "isLeaving").toBool(),
                                                      .sentAt = value(kept, "sentAt").toDateTime(),
                                                      .work = work});
        // What this login owes it looks after itself.
        if (owed->sentAt < UserManager::getLoginTimeClient())
            for (const auto &id : QStringList(owed->stays))
                look(owed, id);
    }
    for (const auto &sent : Underway::all()) {
        if (sent.isDone && sent.subject.startsWith("stay ")) // another user may have parked it
            TrayManager::getInstance().removeTray(toRecord<FMasterDto>(sent.what).serialVersionUID);
        // What this program has sent it looks after itself.
        if (isCheckIn(sent) && !sent.isDone && sent.sentAt < UserManager::getLoginTimeClient())
            hearOf(sent);
        else if (isOld(sent) && (sent.isDone || sent.hasArrived))
            sent.forget();
    }
}

// As soon as the hotel tells that they are in, the message goes by itself, and what it kept waiting goes on.
void StaySave::tellUnheard(const Fault &fault)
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
    connect(next, &QTimer::timeout, message, look);
    next->start(Unfinished::retryAfter);
}

void StaySave::hearLater(const Fault &fault)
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

void StaySave::hearOf(const Underway &sent)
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
        if (sent.isHeld()) // somebody sends it again just now
            return again();
        if (!isIn(there))
            return sent.mayArrive() ? again() : LostWork::tell(sent);
        sent.close();
        const auto stay = toRecord<FMasterDto>(sent.what);
        auto before = stay;
        before.masterLiveList.removeIf([](const FMasterDto &sharer) { return sharer.isNew(); });
        if (isStay)
            TrayManager::getInstance().removeTray(stay.serialVersionUID);
        // The police never heard of who was reserved only.
        const bool isNew = isStay || stay.masterBase.sta == StaySta::RESERVED;
        auto *save = new StaySave(stay, isNew ? FMasterDto() : before);
        save->goesOn = true;
        save->isRegistered = stay.valueMap.contains("pglIdStr");
        save->followUp(*there);
    };
    auto *login = UserManager::whileLoggedIn();
    const Unheard quiet;
    StayDesk::findCheckedIn(sent, {login, follow}, {login, [again](const Fault &) { again(); }});
}
