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

// Removes stays that are no longer reserved. A colleague may have checked them in since the list was loaded, and they
// were already reported to the police then.
static void findStillReserved(const QStringList &stays, const Callback<QStringList> &found)
{
    struct Looked
    {
        qsizetype open;
        QStringList expected, others;
    };
    const auto results = std::make_shared<Looked>(Looked{stays.size(), stays, {}});
    auto *login = UserManager::sessionContext();
    for (const auto &id : stays)
        MasterFacadeService::findMasterBaseByMasterBaseId(
            id,
            {login,
             [=](const std::optional<MasterBase> &current) {
                 if (!current || current->sta != StaySta::RESERVED) {
                     results->expected.removeOne(id);
                     results->others << (current ? FrontDesk::notExpectedMessage(current->rmno, current->sta)
                                                 : Language::text("record_gone"));
                 }
                 if (--results->open > 0)
                     return;
                 const auto others = results->others.join(u'\n');
                 // If no stay can be checked in, continues after the user has read the reason.
                 if (results->expected.isEmpty())
                     return void(TheAlert::show(others, Language::infoAlert(), TheAlert::OK, nullptr,
                                                {login, [=](TheAlert::Button) { found({}); }}));
                 if (!others.isEmpty())
                     TheAlert::show(others);
                 found(results->expected);
             }},
            showFault(login));
}

// Some sales channels don't allow a check-in before the day of arrival. The lists don't contain the channel, so each
// stay is loaded.
static void rejectTooEarly(QStringList stays, const QDateTime &due, const Callback<> &proceed)
{
    if (stays.isEmpty() || due.date() <= DateUtils::localTime().date())
        return proceed();
    const auto id = stays.takeFirst().toDouble();
    const auto next = [=](const std::optional<FMasterDto> &stay) {
        if (const auto reason = stay ? earlyCheckInRefusalReason(*stay) : QString(); !reason.isEmpty())
            TheAlert::show(stay->displayName() + ": " + Language::text(reason));
        else
            rejectTooEarly(stays, due, proceed);
    };
    StayDesk::load(id, false, {UserManager::sessionContext(), next});
}

static void send(Num reservation, const QStringList &stays, const Callback<std::optional<FMasterDto>> &done,
                 const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    for (const auto &id : stays)
        StaticVar::updatedByMe.insert(id.toLongLong());
    const auto followUp = PendingFollowUp::save({.stays = stays, .isBatch = stays.size() > 1});
    FMasterFacadeService::checkIn({}, reservation, stays,
                                  {login,
                                   [=](const std::optional<FMasterDto> &answer) {
                                       done(answer);
                                       followUp->runAfterReply();
                                   }},
                                  {login, [=](const Fault &fault) {
                                       failed(fault);
                                       // The server may have checked the
                                       // guests in although the reply was
                                       // lost, and the user won't try again.
                                       // So the outcome is checked in the
                                       // background.
                                       PendingRequest::isNotProcessed(fault) ? followUp->markDone()
                                                                             : followUp->checkStays();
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
    const auto checkRooms = [=] { checkDirtyRooms(rooms, {login, find}, {}, showFault(login)); };
    rejectTooEarly(stays, due, {login, [=] { confirmEarlyArrival(due, {login, checkRooms}); }});
}

void CheckIns::checkInWalkIns(const QList<FMasterDto> &stays, const Callback<QList<ResrvListDto>> &done)
{
    struct Rooms
    {
        QHash<QString, std::shared_ptr<PendingFollowUp>> sold;
        QList<Fault> faults;
        QStringList given; // messages about rooms that were given to other guests
    };
    const auto rooms = std::make_shared<Rooms>();
    auto *login = UserManager::sessionContext();
    const auto proceed = [=] {
        if (rooms->sold.size() + rooms->faults.size() < stays.size())
            return;
        QList<ResrvListDto> checkedIn;
        QList<FMasterDto> missing;
        for (const auto &stay : stays) {
            const auto followUp = rooms->sold.value(stay.masterBase.rmno);
            if (!followUp) {
                missing << stay;
                continue;
            }
            ResrvListDto room;
            room.id = followUp->stays().first().toDouble();
            room.rmno = stay.masterBase.rmno;
            room.name = stay.masterGuest.name;
            checkedIn << room;
        }
        done(checkedIn);
        for (const auto &others : std::as_const(rooms->given))
            TheAlert::show(others);
        for (const auto &room : std::as_const(checkedIn))
            rooms->sold[room.rmno]->checkStays();
        if (!missing.isEmpty())
            PendingRequest::withRetry({login, UnansweredCheckIns::reportFault}, [=] {
                checkInWalkIns(missing, {login, [=](const auto &others) { done(checkedIn + others); }});
            })(PendingRequest::mergeFaults(rooms->faults));
    };
    StayDesk::quickCheckIn(stays,
                           {login,
                            [=](const FMasterDto &soldStay) {
                                const auto &rmno = soldStay.masterBase.rmno, &name = soldStay.masterGuest.name;
                                // An earlier request may have given the room to
                                // another guest although its reply was lost. That
                                // guest needs the follow-up, too.
                                if (std::none_of(stays.begin(), stays.end(), [&](const FMasterDto &stay) {
                                        return stay.masterBase.rmno == rmno && stay.masterGuest.name == name;
                                    }))
                                    rooms->given
                                        << LanguageUtil::getMessage(Language::text("stay_given_meanwhile"), rmno, name);
                                rooms->sold[soldStay.masterBase.rmno] =
                                    PendingFollowUp::save({.stays = {soldStay.masterBase.id.toString()},
                                                           .isBatch = stays.size() > 1,
                                                           .isConfirmedByServer = true});
                                proceed();
                            }},
                           {login, [=](const Fault &fault) {
                                rooms->faults << fault;
                                proceed();
                            }});
}

void CheckIns::removeFromRoom(const FMasterDto &guest, const Callback<FMasterDto> &done)
{
    const auto id = guest.masterBase.id;
    const auto followUp = PendingFollowUp::save({.stays = {id.toString()}, .before = guest, .isLeaving = true});
    FMasterFacadeService::deleteMaster({}, id,
                                       {UserManager::sessionContext(),
                                        [=](const FMasterDto &remainingStay) {
                                            PendingFollowUp::reportDeparture(guest);
                                            followUp->markDone();
                                            done(remainingStay);
                                        }},
                                       {UserManager::sessionContext(), [=](const Fault &fault) {
                                            followUp->handleFault(fault);
                                            MivoUtil::showFaultMessage(fault);
                                        }});
}
