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
            --replies->missing;
            if (replies->missing == 0)
                loaded(replies->stays);
        };
        StayDesk::load(stays[i].id.toDouble(), {login, handleStay}, createFaultMessageCallback(login));
    }
}

namespace {

struct ReservedStaysCheckIn
{
    Num reservation;
    Callback<std::optional<FMasterDto>> done;
    Callback<Fault> failed;
    QList<CheckIns::SeenStay> confirmedStays; // as the user knows them after the questions
    // The stays that are still reserved.
    QStringList ids{}, rooms{};
    QDateTime latestArrival{};
    QStringList notReservedMessages{}; // about the other stays, which can't be checked in
    QStringList changeMessages{};      // about stays that now have another guest or room
    UserActionId actionBeforeQuestions = UserActionId::current();
};

// Whether the user has already answered the questions about the stays as they are in `seenStays`.
enum class StayQuestions { Open, Answered };

} // namespace

static void confirmAndCheckIn(Num reservation, const QList<CheckIns::SeenStay> &seenStays, StayQuestions questions,
                              const Callback<std::optional<FMasterDto>> &done, const Callback<Fault> &failed);

static void sendCheckIn(const ReservedStaysCheckIn &checkIn)
{
    if (!checkIn.notReservedMessages.isEmpty())
        TheAlert::show(checkIn.notReservedMessages.join(u'\n'));
    for (const auto &id : checkIn.ids)
        StaticVar::updatedByMe.insert(id.toLongLong());
    const auto followUp =
        StayChangeFollowUp::storeFollowUp({.stayIds = checkIn.ids, .isBatch = checkIn.ids.size() > 1});
    const auto handleReply = [done = checkIn.done, followUp](const std::optional<FMasterDto> &answer) {
        done(answer);
        followUp->loadStaysAndRun();
    };
    const auto handleFault = [failed = checkIn.failed, followUp](const Fault &fault) {
        failed(fault);
        // If the reply was lost, the server may have checked the guests in. Asks for the outcome in the background,
        // because the user may not try again.
        if (PendingRequest::isCertainlyNotProcessed(fault))
            followUp->discardStoredFollowUp();
        else
            followUp->runFollowUpForSucceededChanges();
    };
    auto *login = UserManager::sessionContext();
    FMasterFacadeService::checkIn(checkIn.reservation, checkIn.ids, {login, handleReply}, {login, handleFault});
}

// If the user has answered a question, colleagues may have changed the stays while it was open.
static void sendCheckInOrCheckStaysAgain(const ReservedStaysCheckIn &checkIn)
{
    const bool hasAsked = UserActionId::current().isNewerThan(checkIn.actionBeforeQuestions);
    if (hasAsked)
        confirmAndCheckIn(checkIn.reservation, checkIn.confirmedStays, StayQuestions::Answered, checkIn.done,
                          checkIn.failed);
    else
        sendCheckIn(checkIn);
}

static void confirmArrivalDayAndRooms(const ReservedStaysCheckIn &checkIn)
{
    auto *login = UserManager::sessionContext();
    const auto checkRooms = [=] {
        checkDirtyRooms(checkIn.rooms, {login, [=] { sendCheckInOrCheckStaysAgain(checkIn); }},
                        {login, [=] { checkIn.done(std::nullopt); }}, createFaultMessageCallback(login));
    };
    confirmCheckInBeforeReservedDay(checkIn.latestArrival, {login, checkRooms});
}

static void confirmChangedStays(const ReservedStaysCheckIn &checkIn)
{
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            confirmArrivalDayAndRooms(checkIn);
        else
            checkIn.done(std::nullopt);
    };
    TheAlert::ask(checkIn.changeMessages.join(u'\n') + "\n\n" + Language::text("yes_need_choise_note_inlive"),
                  TheAlert::YES | TheAlert::NO, {UserManager::sessionContext(), handleAnswer},
                  {.defaultButtonFlag = TheAlert::NO});
}

// Adds the server's current stays, and the messages about their changes. Returns an error message if it is too early to
// check in one of them.
static QString addCurrentStays(ReservedStaysCheckIn &checkIn, const QList<std::optional<FMasterDto>> &currentStays)
{
    for (qsizetype i = 0; i < currentStays.size(); ++i) {
        const auto &current = currentStays[i];
        if (!current) {
            checkIn.notReservedMessages << Language::text("record_gone");
            continue;
        }
        const auto &base = current->masterBase;
        if (base.sta != StaySta::RESERVED) {
            checkIn.notReservedMessages << FrontDesk::noLongerExpectedMessage(base.rmno, base.sta);
            continue;
        }
        const auto refusalReason = earlyCheckInRefusalReason(*current);
        if (!refusalReason.isEmpty())
            return current->roomAndGuestName() + ": " + Language::text(refusalReason);
        auto &seen = checkIn.confirmedStays[i];
        const auto &name = current->masterGuest.name;
        if (hasOtherGuestOrRoom(*current, seen))
            checkIn.changeMessages << Language::text("room_given_meanwhile", base.rmno, name);
        seen.rmno = base.rmno;
        seen.guest = name;
        checkIn.ids << seen.id;
        checkIn.rooms << base.rmno;
        checkIn.latestArrival = std::max(checkIn.latestArrival, base.arr);
    }
    return {};
}

static void confirmAndCheckIn(Num reservation, const QList<CheckIns::SeenStay> &seenStays, StayQuestions questions,
                              const Callback<std::optional<FMasterDto>> &done, const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto confirmCurrentStays = [=](const QList<std::optional<FMasterDto>> &currentStays) {
        ReservedStaysCheckIn checkIn{
            .reservation = reservation, .done = done, .failed = failed, .confirmedStays = seenStays};
        const auto refusal = addCurrentStays(checkIn, currentStays);
        if (!refusal.isEmpty()) {
            TheAlert::show(refusal);
            return;
        }
        if (checkIn.ids.isEmpty()) {
            const auto finishAfterMessage = [done](TheAlert::Button) { done(std::nullopt); };
            TheAlert::showThen(checkIn.notReservedMessages.join(u'\n'), {login, finishAfterMessage});
            return;
        }
        if (!checkIn.changeMessages.isEmpty())
            confirmChangedStays(checkIn);
        else if (questions == StayQuestions::Open)
            confirmArrivalDayAndRooms(checkIn);
        else
            sendCheckIn(checkIn);
    };
    loadStays(seenStays, {login, confirmCurrentStays});
}

void CheckIns::checkInReservedStays(Num reservation, const QList<SeenStay> &stays,
                                    const Callback<std::optional<FMasterDto>> &done, const Callback<Fault> &failed)
{
    confirmAndCheckIn(reservation, stays, StayQuestions::Open, done, failed);
}

namespace {

struct WalkInResults
{
    QHash<QString, std::shared_ptr<StayChangeFollowUp>> followUpsByRoom; // by room number, for the checked-in rooms
    QList<Fault> faults;
    QStringList roomTakenMessages; // messages about rooms in which other guests were checked in
};

} // namespace

static void handleCheckedInWalkIn(const QList<FMasterDto> &stays, WalkInResults &results,
                                  const FMasterDto &checkedInStay)
{
    const auto &rmno = checkedInStay.masterBase.rmno, &name = checkedInStay.masterGuest.name;
    // An earlier request, whose reply was lost, may have checked another guest into the room. The tasks that follow a
    // check-in, such as the police report, are also needed for that guest.
    const bool isRequestedGuest = std::ranges::any_of(
        stays, [&](const FMasterDto &stay) { return stay.masterBase.rmno == rmno && stay.masterGuest.name == name; });
    if (!isRequestedGuest)
        results.roomTakenMessages << Language::text("stay_given_meanwhile", rmno, name);
    results.followUpsByRoom[rmno] =
        StayChangeFollowUp::storeFollowUp({.stayIds = {checkedInStay.masterBase.id.toString()},
                                           .isBatch = stays.size() > 1,
                                           .isConfirmedByServer = true});
}

static void finishWalkIns(const QList<FMasterDto> &stays, const WalkInResults &results,
                          const Callback<QList<ResrvListDto>> &done)
{
    QList<ResrvListDto> checkedIn;
    QList<FMasterDto> missing;
    for (const auto &stay : stays) {
        const auto followUp = results.followUpsByRoom.value(stay.masterBase.rmno);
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
    for (const auto &message : results.roomTakenMessages)
        TheAlert::show(message);
    for (const auto &room : std::as_const(checkedIn))
        results.followUpsByRoom[room.rmno]->runFollowUpForSucceededChanges();
    if (missing.isEmpty())
        return;
    auto *login = UserManager::sessionContext();
    const auto checkInMissing = [=] {
        CheckIns::checkInWalkIns(missing, {login, [=](const auto &others) { done(checkedIn + others); }});
    };
    const auto showFault = PendingRequest::createFaultHandlerOfferingRecheck(
        {login, UnansweredCheckIns::showFaultAndCheckOutcome}, checkInMissing);
    showFault(PendingRequest::mergeFaultsOfRequests(results.faults));
}

void CheckIns::checkInWalkIns(const QList<FMasterDto> &stays, const Callback<QList<ResrvListDto>> &done)
{
    const auto results = std::make_shared<WalkInResults>();
    const auto finishAfterLastReply = [=] {
        const auto replyCount = results->followUpsByRoom.size() + results->faults.size();
        if (replyCount >= stays.size())
            finishWalkIns(stays, *results, done);
    };
    const auto handleStay = [=](const FMasterDto &checkedInStay) {
        handleCheckedInWalkIn(stays, *results, checkedInStay);
        finishAfterLastReply();
    };
    const auto handleFault = [=](const Fault &fault) {
        results->faults << fault;
        finishAfterLastReply();
    };
    auto *login = UserManager::sessionContext();
    StayDesk::quickCheckIn(stays, {login, handleStay}, {login, handleFault});
}

void CheckIns::deleteGuestStay(const FMasterDto &guest, const Callback<FMasterDto> &done)
{
    const auto id = guest.masterBase.id;
    const auto followUp = StayChangeFollowUp::storeFollowUp(
        {.stayIds = {id.toString()}, .stayBeforeChange = guest, .removesGuest = true});
    const auto handleReply = [=](const FMasterDto &remainingStay) {
        StayChangeFollowUp::reportCheckOutToPolice(guest);
        followUp->discardStoredFollowUp();
        done(remainingStay);
    };
    const auto handleFault = [=](const Fault &fault) {
        followUp->checkOutcomeAfterFault(fault);
        MivoUtil::showFaultMessage(fault);
    };
    auto *login = UserManager::sessionContext();
    FMasterFacadeService::deleteMaster(id, {login, handleReply}, {login, handleFault});
}
