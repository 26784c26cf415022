#include "screens/stay/saving/check_ins.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/underway.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/stay/stay_service.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/lost_check_ins.h"
#include "screens/stay/saving/stay_owed.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

// A colleague may have checked some of them in since the list was read, and reported them to the police.
static void findStillReserved(const QStringList &stays, const Reply<QStringList> &found)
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
                 const auto others = looked->others.join(u'\n');
                 // Where nobody is left, what follows waits until the user has read why.
                 if (looked->expected.isEmpty())
                     return void(TheAlert::show(others, Language::infoAlert(), TheAlert::OK, nullptr,
                                                {login, [=](TheAlert::Button) { found({}); }}));
                 if (!others.isEmpty())
                     TheAlert::show(others);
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

static void send(Num reservation, const QStringList &stays, const Reply<std::optional<FMasterDto>> &done,
                 const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    for (const auto &id : stays)
        StaticVar::updatedByMe.insert(id.toLongLong());
    const auto owed = StayOwed::keep({.stays = stays, .isOneOfMany = stays.size() > 1});
    FMasterFacadeService::checkIn({}, reservation, stays,
                                  {login,
                                   [=](const std::optional<FMasterDto> &answer) {
                                       done(answer);
                                       owed->arrived();
                                   }},
                                  {login, [=](const Fault &fault) {
                                       failed(fault);
                                       // The guests are in most likely, and nobody presses the same again.
                                       Underway::isRefused(fault) ? owed->done() : owed->follow();
                                   }});
}

void CheckIns::reserved(Num reservation, const QStringList &stays, const QStringList &rooms, const QDateTime &due,
                        const Reply<std::optional<FMasterDto>> &done, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    const auto find = [=] {
        findStillReserved(stays, {login, [=](const QStringList &expected) {
                                      expected.isEmpty() ? done(std::nullopt)
                                                         : send(reservation, expected, done, failed);
                                  }});
    };
    const auto ask = [=] { askDirtyRooms(rooms, {login, find}, {}, tellFault(login)); };
    refuseTooEarly(stays, due, {login, [=] { confirmEarly(due, {login, ask}); }});
}

void CheckIns::walkIns(const QList<FMasterDto> &stays, const Reply<QList<ResrvListDto>> &done)
{
    struct Rooms
    {
        QHash<QString, std::shared_ptr<StayOwed>> sold;
        QList<Fault> faults;
        QStringList given; // texts of those that others have got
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
            room.id = owed->stays().first().toDouble();
            room.rmno = stay.masterBase.rmno;
            room.name = stay.masterGuest.name;
            made << room;
        }
        done(made);
        for (const auto &others : std::as_const(rooms->given))
            TheAlert::show(others);
        for (const auto &room : std::as_const(made))
            rooms->sold[room.rmno]->follow();
        if (!missing.isEmpty())
            Underway::orAgain({login, LostCheckIns::tell}, [=] {
                walkIns(missing, {login, [=](const auto &others) { done(made + others); }});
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
             rooms->sold[there.masterBase.rmno] = StayOwed::keep(
                 {.stays = {there.masterBase.id.toString()}, .isOneOfMany = stays.size() > 1, .hasArrived = true});
             goOn();
         }},
        {login, [=](const Fault &fault) {
             rooms->faults << fault;
             goOn();
         }});
}

void CheckIns::takeOut(const FMasterDto &guest, const Reply<FMasterDto> &done)
{
    const auto id = guest.masterBase.id;
    const auto owed = StayOwed::keep({.stays = {id.toString()}, .before = guest, .isLeaving = true});
    FMasterFacadeService::deleteMaster({}, id,
                                       {UserManager::whileLoggedIn(),
                                        [=](const FMasterDto &left) {
                                            StayOwed::tellLeft(guest);
                                            owed->done();
                                            done(left);
                                        }},
                                       {UserManager::whileLoggedIn(), [=](const Fault &fault) {
                                            owed->unheard(fault);
                                            MivoUtil::showFaultMessage(fault);
                                        }});
}
