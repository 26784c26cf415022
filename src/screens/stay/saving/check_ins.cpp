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
#include "screens/stay/saving/stored_follow_up.h"
#include "screens/stay/saving/unanswered_check_ins.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

// Whether a colleague has replaced the guest, or moved the guest to another room, since the user has seen the stay. If
// the name was only entered or completed, or moved to the field for the Latin name, it is still the same guest.
static bool hasOtherGuestOrRoom(const FMasterDto &current, const CheckIns::SeenStay &seen)
{
    const auto &guest = current.masterGuest;
    const bool wasUnnamed = seen.guest.isEmpty() || seen.guest == StaticConst::NoName;
    const bool isSameGuest = wasUnnamed || GuestMatching::isSameName(seen.guest, guest.name) ||
                             GuestMatching::isPartialNameOf(seen.guest, guest.name) ||
                             GuestMatching::isPartialNameOf(seen.guest, guest.name2);
    return current.masterBase.rmno != seen.rmno || !isSameGuest;
}

// Loads the stays in the given order. A stay that doesn't exist any more is empty.
static void loadStays(const QList<CheckIns::SeenStay> &stays, const Callback<QList<std::optional<FMasterDto>>> &loaded)
{
    struct Replies
    {
        qsizetype missing; // number of replies that haven't arrived yet
        QList<std::optional<FMasterDto>> stays{};
    };
    const auto replies = std::make_shared<Replies>(Replies{.missing = stays.size()});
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

// Whether the user has already answered the questions before the check-in, for example about dirty rooms.
enum class StayQuestions { Open, Answered };

// Checks in reserved stays. The functions stand in the order in which they run. If the user had to answer a question,
// they run once more, because colleagues may have changed the stays meanwhile. Each callback has a copy of the object.
struct ReservedStaysCheckIn
{
    void loadCurrentStays() const;
    void askAboutCurrentStays(const QList<std::optional<FMasterDto>> &currentStays);
    void collectReservedStays(const QList<std::optional<FMasterDto>> &currentStays);
    void confirmChangedStays() const;
    void confirmArrivalDay() const;
    void confirmDirtyRooms() const;
    void sendOrLoadStaysAgain() const;
    void sendCheckIn() const;

    Num reservation;                     // unset if the stays belong to different reservations
    QList<CheckIns::SeenStay> seenStays; // as the user knows them from the screen and the questions
    StayQuestions questions;
    Callback<std::optional<FMasterDto>> done;
    Callback<Fault> failed;

    // The stays that are still reserved.
    QStringList ids{}, rooms{};
    QDateTime latestArrival{};
    QStringList notReservedMessages{};    // about the other stays, which can't be checked in
    QStringList changeMessages{};         // about stays that now have another guest or room
    UserActionId actionBeforeQuestions{}; // the key press or click that has led to the questions
};

} // namespace

void CheckIns::checkInReservedStays(Num reservation, const QList<SeenStay> &stays,
                                    const Callback<std::optional<FMasterDto>> &done, const Callback<Fault> &failed)
{
    const ReservedStaysCheckIn checkIn{.reservation = reservation,
                                       .seenStays = stays,
                                       .questions = StayQuestions::Open,
                                       .done = done,
                                       .failed = failed};
    checkIn.loadCurrentStays();
}

void ReservedStaysCheckIn::loadCurrentStays() const
{
    const auto handleStays = [checkIn = *this](const QList<std::optional<FMasterDto>> &currentStays) mutable {
        checkIn.askAboutCurrentStays(currentStays);
    };
    loadStays(seenStays, {UserManager::sessionContext(), handleStays});
}

// Returns an error message if it is too early to check in one of the reserved stays.
static QString findEarlyCheckInRefusal(const QList<std::optional<FMasterDto>> &currentStays)
{
    for (const auto &current : currentStays) {
        const bool isReserved = current && current->masterBase.sta == StaySta::RESERVED;
        const auto refusalReason = isReserved ? earlyCheckInRefusalReason(*current) : QString();
        if (!refusalReason.isEmpty())
            return current->roomAndGuestName() + ": " + Language::text(refusalReason);
    }
    return {};
}

void ReservedStaysCheckIn::askAboutCurrentStays(const QList<std::optional<FMasterDto>> &currentStays)
{
    actionBeforeQuestions = UserActionId::current();
    const auto refusal = findEarlyCheckInRefusal(currentStays);
    if (!refusal.isEmpty()) { // ends without calling `done` or `failed`
        TheAlert::show(refusal);
        return;
    }
    collectReservedStays(currentStays);
    if (ids.isEmpty()) {
        const auto finishAfterMessage = [done = done](TheAlert::Button) { done(std::nullopt); };
        TheAlert::showThen(notReservedMessages.join(u'\n'), {UserManager::sessionContext(), finishAfterMessage});
        return;
    }
    if (!changeMessages.isEmpty())
        confirmChangedStays(); // then asks the other questions, too
    else if (questions == StayQuestions::Open)
        confirmArrivalDay();
    else
        sendCheckIn();
}

// Collects the stays that are still reserved, and messages about the changed ones and the others.
void ReservedStaysCheckIn::collectReservedStays(const QList<std::optional<FMasterDto>> &currentStays)
{
    for (qsizetype i = 0; i < currentStays.size(); ++i) {
        const auto &current = currentStays[i];
        if (!current) {
            notReservedMessages << Language::text("record_gone");
            continue;
        }
        const auto &base = current->masterBase;
        if (base.sta != StaySta::RESERVED) {
            notReservedMessages << FrontDesk::noLongerExpectedMessage(base.rmno, base.sta);
            continue;
        }
        auto &seen = seenStays[i];
        const auto &name = current->masterGuest.name;
        if (hasOtherGuestOrRoom(*current, seen))
            changeMessages << Language::text("room_given_meanwhile", base.rmno, name);
        seen.rmno = base.rmno;
        seen.guest = name;
        ids << seen.id;
        rooms << base.rmno;
        latestArrival = std::max(latestArrival, base.arr);
    }
}

void ReservedStaysCheckIn::confirmChangedStays() const
{
    const auto handleAnswer = [checkIn = *this](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            checkIn.confirmArrivalDay();
        else
            checkIn.done(std::nullopt);
    };
    const auto question = Language::text("yes_need_choise_note_inlive"); // "Check in the selected reservations?"
    TheAlert::ask(changeMessages.join(u'\n') + "\n\n" + question, TheAlert::YES | TheAlert::NO,
                  {UserManager::sessionContext(), handleAnswer}, {.defaultButtonFlag = TheAlert::NO});
}

void ReservedStaysCheckIn::confirmArrivalDay() const
{
    const auto proceed = [checkIn = *this] { checkIn.confirmDirtyRooms(); };
    confirmCheckInBeforeReservedDay(latestArrival, {UserManager::sessionContext(), proceed});
}

void ReservedStaysCheckIn::confirmDirtyRooms() const
{
    auto *login = UserManager::sessionContext();
    const Callback<> proceed{login, [checkIn = *this] { checkIn.sendOrLoadStaysAgain(); }};
    const Callback<> finishWithoutCheckIn{login, [done = done] { done(std::nullopt); }};
    fetchAndConfirmDirtyRooms(rooms, proceed, finishWithoutCheckIn, createFaultMessageCallback(login));
}

void ReservedStaysCheckIn::sendOrLoadStaysAgain() const
{
    // The id changes with each click or key press, such as the answer to a question.
    const bool hasUserAnsweredQuestion = UserActionId::current().isNewerThan(actionBeforeQuestions);
    if (!hasUserAnsweredQuestion)
        return sendCheckIn();
    // Colleagues may have changed the stays while the question was open.
    const ReservedStaysCheckIn nextAttempt{.reservation = reservation,
                                           .seenStays = seenStays,
                                           .questions = StayQuestions::Answered,
                                           .done = done,
                                           .failed = failed};
    nextAttempt.loadCurrentStays();
}

void ReservedStaysCheckIn::sendCheckIn() const
{
    if (!notReservedMessages.isEmpty()) // the other stays are checked in
        TheAlert::show(notReservedMessages.join(u'\n'));
    for (const auto &id : ids)
        StaticVar::updatedByMe.insert(id.toLongLong());
    // The tasks that follow the check-in, such as police reports. They are stored in case the reply is lost.
    const auto followUp = StoredFollowUp::store({.stayIds = ids, .isSingleCheckIn = ids.size() == 1});
    // The server returns the reservation if its deposit may have to be transferred to a guest.
    const auto handleReply = [done = done, followUp](const std::optional<FMasterDto> &reservationWithDeposit) {
        done(reservationWithDeposit);
        followUp->loadStaysAndRun();
    };
    const auto handleFault = [failed = failed, followUp](const Fault &fault) {
        failed(fault);
        // If the reply was lost, the server may have checked the guests in. Asks for the outcome in the background,
        // because the user may not try again.
        if (PendingRequest::isCertainlyNotProcessed(fault))
            followUp->discard();
        else
            followUp->runFollowUpForSucceededChanges();
    };
    auto *login = UserManager::sessionContext();
    FMasterFacadeService::checkIn(reservation, ids, {login, handleReply}, {login, handleFault});
}

namespace {

struct WalkInResults
{
    QHash<QString, std::shared_ptr<StoredFollowUp>> followUpsByRoom; // by room number, for the checked-in rooms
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
    results.followUpsByRoom[rmno] = StoredFollowUp::store({.stayIds = {checkedInStay.masterBase.id.toString()},
                                                           .isSingleCheckIn = stays.size() == 1,
                                                           .isConfirmedByServer = true});
}

// Tries to check in the `missing` stays again. Then calls `done` a second time, now with all stays.
static void retryMissingWalkIns(const QList<FMasterDto> &missing, const QList<ResrvListDto> &checkedIn,
                                const Callback<QList<ResrvListDto>> &done)
{
    const auto finishWithAllStays = [=](const QList<ResrvListDto> &others) { done(checkedIn + others); };
    CheckIns::checkInWalkIns(missing, {UserManager::sessionContext(), finishWithAllStays});
}

// Shows why the `missing` stays weren't checked in. If the outcome is unknown, the message offers to try again.
static void showFaultsOfMissingWalkIns(const QList<FMasterDto> &missing, const QList<ResrvListDto> &checkedIn,
                                       const QList<Fault> &faults, const Callback<QList<ResrvListDto>> &done)
{
    const auto retry = [=] { retryMissingWalkIns(missing, checkedIn, done); };
    const Callback<Fault> showMessage{UserManager::sessionContext(), UnansweredCheckIns::showFaultAndCheckOutcome};
    const auto showMessageWithRetry = PendingRequest::createFaultHandlerOfferingRecheck(showMessage, retry);
    showMessageWithRetry(PendingRequest::mergeFaultsOfRequests(faults));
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
        const auto &checkedInStayId = followUp->changedStayIds().first(); // each walk-in has its own follow-up
        ResrvListDto room;
        room.id = checkedInStayId.toDouble();
        room.rmno = stay.masterBase.rmno;
        room.name = stay.masterGuest.name;
        checkedIn << room;
    }
    done(checkedIn); // is called again if a later attempt checks in the missing stays
    for (const auto &message : results.roomTakenMessages)
        TheAlert::show(message);
    for (const auto &room : std::as_const(checkedIn))
        results.followUpsByRoom[room.rmno]->runFollowUpForSucceededChanges();
    if (!missing.isEmpty())
        showFaultsOfMissingWalkIns(missing, checkedIn, results.faults, done);
}

void CheckIns::checkInWalkIns(const QList<FMasterDto> &stays, const Callback<QList<ResrvListDto>> &done)
{
    const auto results = std::make_shared<WalkInResults>();
    const auto finishAfterLastReply = [=] {
        // Each stay is in a room of its own, so this counts the replies.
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
    StayDesk::checkInSeveralRooms(stays, {login, handleStay}, {login, handleFault});
}

// The opposite of a check-in.
void CheckIns::deleteGuestStay(const FMasterDto &guest, const Callback<FMasterDto> &done)
{
    const auto id = guest.masterBase.id;
    // Reports the guest's departure to the police if the reply is lost.
    const auto followUp =
        StoredFollowUp::store({.stayIds = {id.toString()}, .stayBeforeChange = guest, .removesGuest = true});
    const auto handleReply = [=](const FMasterDto &remainingStay) {
        StoredFollowUp::reportCheckOutToPolice(guest);
        followUp->discard(); // its only task is done
        done(remainingStay);
    };
    auto *login = UserManager::sessionContext();
    const auto handleFault = [=](const Fault &fault) {
        const auto reportFailure = [=] {
            followUp->checkOutcomeAfterFault(fault);
            MivoUtil::showFaultMessage(fault);
        };
        if (PendingRequest::isCertainlyNotProcessed(fault))
            return reportFailure();
        // If the reply is lost, the status of the guest's stay tells whether the guest was removed.
        const Callback<Fault> checkFailed{login, [reportFailure](const Fault &) { reportFailure(); }};
        const auto finishIfRemoved = [=](const std::optional<FMasterDto> &current) {
            const bool isRemoved = current && current->masterBase.sta == StaySta::DELETED;
            const bool hasOtherMainGuest = current && current->isSharer(); // whose stay is shown next
            if (isRemoved && hasOtherMainGuest)
                StayDesk::fetchMainGuestStay(*current, {login, handleReply}, checkFailed);
            else
                reportFailure();
        };
        StayDesk::load(id, {login, finishIfRemoved}, checkFailed);
    };
    FMasterFacadeService::deleteMaster(id, {login, handleReply}, {login, handleFault});
}
