#include "screens/stay/saving/check_ins.h"

#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/guest/guest_matching.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_service.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/stay_change_follow_up.h"
#include "screens/stay/saving/unanswered_check_ins.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

// Whether a colleague has replaced the guest, or moved the guest to another room, since the user has seen the stay. If
// the name was only entered or completed, or moved to the field for the Latin name, it is still the same guest.
static bool hasOtherGuestOrRoom(const FMasterDto &current, const CheckIns::SeenStay &seen)
{
    const auto &guest = current.masterGuest;
    const bool isSameGuest = seen.guest.isEmpty() || seen.guest == StaticConst::NoName ||
                             GuestMatching::isSameName(seen.guest, guest.name) ||
                             GuestMatching::isPartialNameOf(seen.guest, guest.name) ||
                             GuestMatching::isPartialNameOf(seen.guest, guest.name2);
    return current.masterBase.rmno != seen.rmno || !isSameGuest;
}

// Loads the stays in the given order. A stay that doesn't exist any more is empty.
static void loadStays(const QList<CheckIns::SeenStay> &stays, const Callback<QList<std::optional<FMasterDto>>> &loaded)
{
    struct Replies
    {
        qsizetype missing;
        QList<std::optional<FMasterDto>> stays;
    };
    const auto replies = std::make_shared<Replies>(Replies{stays.size(), {}});
    replies->stays.resize(stays.size());
    auto *login = UserManager::sessionContext();
    for (qsizetype i = 0; i < stays.size(); ++i) {
        const auto handleStay = [=](const std::optional<FMasterDto> &stay) {
            replies->stays[i] = stay;
            if (--replies->missing == 0)
                loaded(replies->stays);
        };
        StayDesk::load(stays[i].id.toDouble(), {login, handleStay}, createFaultMessageCallback(login));
    }
}

static void sendCheckIn(Num reservation, const QStringList &stays, const Callback<std::optional<FMasterDto>> &done,
                        const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    for (const auto &id : stays)
        StaticVar::updatedByMe.insert(id.toLongLong());
    const auto followUp = StayChangeFollowUp::storeFollowUp({.stayIds = stays, .isBatch = stays.size() > 1});
    const auto handleFault = [=](const Fault &fault) {
        failed(fault);
        // If the reply was lost, the server may have checked the guests in. Asks for the outcome in the background,
        // because the user may not try again.
        if (PendingRequest::isCertainlyNotProcessed(fault))
            followUp->discardStoredFollowUp();
        else
            followUp->runFollowUpForSucceededChanges();
    };
    FMasterFacadeService::checkIn(reservation, stays,
                                  {login,
                                   [=](const std::optional<FMasterDto> &answer) {
                                       done(answer);
                                       followUp->loadStaysAndRun();
                                   }},
                                  {login, handleFault});
}

// Whether the user has already answered the questions about the stays as they are in `seenStays`.
enum class StayQuestions { Open, Answered };

static void confirmAndCheckIn(Num reservation, const QList<CheckIns::SeenStay> &seenStays, StayQuestions questions,
                              const Callback<std::optional<FMasterDto>> &done, const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto checkStays = [=](const QList<std::optional<FMasterDto>> &currentStays) {
        QStringList stays, rooms, notReservedMessages, changeMessages;
        QDateTime latestArrival;
        auto confirmedStays = seenStays;
        for (qsizetype i = 0; i < currentStays.size(); ++i) {
            const auto &current = currentStays[i];
            if (!current || current->masterBase.sta != StaySta::RESERVED) {
                notReservedMessages << (current ? FrontDesk::noLongerExpectedMessage(current->masterBase.rmno,
                                                                                     current->masterBase.sta)
                                                : Language::text("record_gone"));
                continue;
            }
            if (const auto reason = earlyCheckInRefusalReason(*current); !reason.isEmpty()) {
                TheAlert::show(current->roomAndGuestName() + ": " + Language::text(reason));
                return;
            }
            const auto &base = current->masterBase;
            const auto &name = current->masterGuest.name;
            if (hasOtherGuestOrRoom(*current, seenStays[i]))
                changeMessages << Language::text("room_given_meanwhile", base.rmno, name);
            confirmedStays[i] = {seenStays[i].id, base.rmno, name};
            stays << seenStays[i].id;
            rooms << base.rmno;
            latestArrival = std::max(latestArrival, base.arr);
        }
        const Callback<> stop{login, [=] { done(std::nullopt); }};
        const auto message = notReservedMessages.join(u'\n');
        // If no stay can be checked in, continues after the user has read the reason.
        if (stays.isEmpty()) {
            TheAlert::show(message, Language::infoAlert(), TheAlert::OK, nullptr,
                           {login, [=](TheAlert::Button) { stop(); }});
            return;
        }
        const auto send = [=] {
            if (!message.isEmpty())
                TheAlert::show(message);
            sendCheckIn(reservation, stays, done, failed);
        };
        if (questions == StayQuestions::Answered && changeMessages.isEmpty())
            return send();
        // If the user has answered a question, colleagues may have changed the stays while it was open.
        const auto sendOrCheckAgain = [=, action = UserActionId::current()] {
            const bool hasAsked = UserActionId::current().isNewerThan(action);
            if (hasAsked)
                confirmAndCheckIn(reservation, confirmedStays, StayQuestions::Answered, done, failed);
            else
                send();
        };
        const auto checkRooms = [=] {
            checkDirtyRooms(rooms, {login, sendOrCheckAgain}, stop, createFaultMessageCallback(login));
        };
        const auto checkArrivalAndRooms = [=] { confirmCheckInBeforeReservedDay(latestArrival, {login, checkRooms}); };
        if (changeMessages.isEmpty())
            return checkArrivalAndRooms();
        const auto handleAnswer = [=](TheAlert::Button pressed) {
            if (pressed == TheAlert::YES)
                checkArrivalAndRooms();
            else
                stop();
        };
        TheAlert::show(changeMessages.join(u'\n') + "\n\n" + Language::text("yes_need_choise_note_inlive"),
                       Language::infoAlert(), TheAlert::YES | TheAlert::NO, nullptr, {login, handleAnswer},
                       {.defaultButtonFlag = TheAlert::NO});
    };
    loadStays(seenStays, {login, checkStays});
}

void CheckIns::checkInReservedStays(Num reservation, const QList<SeenStay> &stays,
                                    const Callback<std::optional<FMasterDto>> &done, const Callback<Fault> &failed)
{
    confirmAndCheckIn(reservation, stays, StayQuestions::Open, done, failed);
}

void CheckIns::checkInWalkIns(const QList<FMasterDto> &stays, const Callback<QList<ResrvListDto>> &done)
{
    struct Results
    {
        QHash<QString, std::shared_ptr<StayChangeFollowUp>>
            followUpsByRoomNumber; // by room number, for rooms that were checked in
        QList<Fault> faults;
        QStringList roomTakenMessages; // messages about rooms in which other guests were checked in
    };
    const auto results = std::make_shared<Results>();
    auto *login = UserManager::sessionContext();
    const auto finishAfterLastReply = [=] {
        if (results->followUpsByRoomNumber.size() + results->faults.size() < stays.size())
            return;
        QList<ResrvListDto> checkedIn;
        QList<FMasterDto> missing;
        for (const auto &stay : stays) {
            const auto followUp = results->followUpsByRoomNumber.value(stay.masterBase.rmno);
            if (!followUp) {
                missing << stay;
                continue;
            }
            ResrvListDto room;
            room.id = followUp->changedStayIds().first().toDouble();
            room.rmno = stay.masterBase.rmno;
            room.name = stay.masterGuest.name;
            checkedIn << room;
        }
        done(checkedIn);
        for (const auto &message : std::as_const(results->roomTakenMessages))
            TheAlert::show(message);
        for (const auto &room : std::as_const(checkedIn))
            results->followUpsByRoomNumber[room.rmno]->runFollowUpForSucceededChanges();
        if (!missing.isEmpty())
            PendingRequest::createFaultHandlerOfferingRecheck(
                {login, UnansweredCheckIns::showFaultAndCheckOutcome}, [=] {
                    checkInWalkIns(missing, {login, [=](const auto &others) { done(checkedIn + others); }});
                })(PendingRequest::mergeFaultsOfRequests(results->faults));
    };
    StayDesk::quickCheckIn(
        stays,
        {login,
         [=](const FMasterDto &checkedInStay) {
             const auto &rmno = checkedInStay.masterBase.rmno, &name = checkedInStay.masterGuest.name;
             // An earlier request, whose reply was lost, may have checked another guest into the room. The tasks that
             // follow a check-in, such as the police report, are also needed for that guest.
             const bool isRequestedGuest = std::ranges::any_of(stays, [&](const FMasterDto &stay) {
                 return stay.masterBase.rmno == rmno && stay.masterGuest.name == name;
             });
             if (!isRequestedGuest)
                 results->roomTakenMessages << Language::text("stay_given_meanwhile", rmno, name);
             results->followUpsByRoomNumber[checkedInStay.masterBase.rmno] =
                 StayChangeFollowUp::storeFollowUp({.stayIds = {checkedInStay.masterBase.id.toString()},
                                                    .isBatch = stays.size() > 1,
                                                    .isConfirmedByServer = true});
             finishAfterLastReply();
         }},
        {login, [=](const Fault &fault) {
             results->faults << fault;
             finishAfterLastReply();
         }});
}

void CheckIns::deleteGuestStay(const FMasterDto &guest, const Callback<FMasterDto> &done)
{
    const auto id = guest.masterBase.id;
    const auto followUp = StayChangeFollowUp::storeFollowUp(
        {.stayIds = {id.toString()}, .stayBeforeChange = guest, .removesGuest = true});
    FMasterFacadeService::deleteMaster(id,
                                       {UserManager::sessionContext(),
                                        [=](const FMasterDto &remainingStay) {
                                            StayChangeFollowUp::reportCheckOutToPolice(guest);
                                            followUp->discardStoredFollowUp();
                                            done(remainingStay);
                                        }},
                                       {UserManager::sessionContext(), [=](const Fault &fault) {
                                            followUp->checkOutcomeAfterFault(fault);
                                            MivoUtil::showFaultMessage(fault);
                                        }});
}
