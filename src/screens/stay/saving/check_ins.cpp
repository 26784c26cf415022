#include "screens/stay/saving/check_ins.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_service.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/pending_follow_up.h"
#include "screens/stay/saving/unanswered_check_ins.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

// A colleague may have checked some of them in since the list was read, and reported them to the police.
static void findStillReserved(const QStringList &stays, const Callback<QStringList> &found)
{
    struct Looked
    {
        qsizetype open;
        QStringList expected, others;
    };
    const auto looked = std::make_shared<Looked>(Looked{stays.size(), stays, {}});
    auto *login = UserManager::sessionContext();
    for (const auto &id : stays)
        MasterFacadeService::findMasterBaseByMasterBaseId(
            id,
            {login,
             [=](const std::optional<MasterBase> &now) {
                 if (!now || now->sta != StaySta::RESERVED) {
                     looked->expected.removeOne(id);
                     looked->others << (now ? FrontDesk::notExpectedMessage(now->rmno, now->sta)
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
            showFault(login));
}

// A list doesn't say who sold the stay.
static void rejectTooEarly(QStringList stays, const QDateTime &due, const Callback<> &goOn)
{
    if (stays.isEmpty() || due.date() <= DateUtils::localTime().date())
        return goOn();
    const auto id = stays.takeFirst().toDouble();
    const auto next = [=](const std::optional<FMasterDto> &stay) {
        if (const auto why = stay ? earlyCheckInRefusalReason(*stay) : QString(); !why.isEmpty())
            TheAlert::show(stay->displayName() + ": " + Language::text(why));
        else
            rejectTooEarly(stays, due, goOn);
    };
    StayDesk::load(id, false, {UserManager::sessionContext(), next});
}

static void send(Num reservation, const QStringList &stays, const Callback<std::optional<FMasterDto>> &done,
                 const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    for (const auto &id : stays)
        StaticVar::updatedByMe.insert(id.toLongLong());
    const auto owed = PendingFollowUp::save({.stays = stays, .isBatch = stays.size() > 1});
    FMasterFacadeService::checkIn({}, reservation, stays,
                                  {login,
                                   [=](const std::optional<FMasterDto> &answer) {
                                       done(answer);
                                       owed->runAfterReply();
                                   }},
                                  {login, [=](const Fault &fault) {
                                       failed(fault);
                                       // The guests are in most likely, and nobody presses the same again.
                                       PendingRequest::isNotProcessed(fault) ? owed->markDone() : owed->checkStays();
                                   }});
}

void CheckIns::checkInReserved(Num reservation, const QStringList &stays, const QStringList &rooms,
                               const QDateTime &due, const Callback<std::optional<FMasterDto>> &done,
                               const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto find = [=] {
        findStillReserved(stays, {login, [=](const QStringList &expected) {
                                      expected.isEmpty() ? done(std::nullopt)
                                                         : send(reservation, expected, done, failed);
                                  }});
    };
    const auto ask = [=] { checkDirtyRooms(rooms, {login, find}, {}, showFault(login)); };
    rejectTooEarly(stays, due, {login, [=] { confirmEarlyArrival(due, {login, ask}); }});
}

void CheckIns::checkInWalkIns(const QList<FMasterDto> &stays, const Callback<QList<ResrvListDto>> &done)
{
    struct Rooms
    {
        QHash<QString, std::shared_ptr<PendingFollowUp>> sold;
        QList<Fault> faults;
        QStringList given; // texts of those that others have got
    };
    const auto rooms = std::make_shared<Rooms>();
    auto *login = UserManager::sessionContext();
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
            rooms->sold[room.rmno]->checkStays();
        if (!missing.isEmpty())
            PendingRequest::withRetry({login, UnansweredCheckIns::reportFault}, [=] {
                checkInWalkIns(missing, {login, [=](const auto &others) { done(made + others); }});
            })(PendingRequest::mergeFaults(rooms->faults));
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
             rooms->sold[there.masterBase.rmno] = PendingFollowUp::save(
                 {.stays = {there.masterBase.id.toString()}, .isBatch = stays.size() > 1, .isConfirmedByServer = true});
             goOn();
         }},
        {login, [=](const Fault &fault) {
             rooms->faults << fault;
             goOn();
         }});
}

void CheckIns::removeFromRoom(const FMasterDto &guest, const Callback<FMasterDto> &done)
{
    const auto id = guest.masterBase.id;
    const auto owed = PendingFollowUp::save({.stays = {id.toString()}, .before = guest, .isLeaving = true});
    FMasterFacadeService::deleteMaster({}, id,
                                       {UserManager::sessionContext(),
                                        [=](const FMasterDto &left) {
                                            PendingFollowUp::reportDeparture(guest);
                                            owed->markDone();
                                            done(left);
                                        }},
                                       {UserManager::sessionContext(), [=](const Fault &fault) {
                                            owed->handleFault(fault);
                                            MivoUtil::showFaultMessage(fault);
                                        }});
}
