#include "screens/stay/saving/check_ins.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/guest/guest_matching.h"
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

// Whether the stay has another guest than the one with the name `seenName`. If a colleague has only completed this
// name, or moved it to the field for the Latin name, it is still the same guest.
static bool hasOtherGuest(const FMasterDto &stay, const QString &seenName)
{
    const auto &guest = stay.masterGuest;
    return !seenName.isEmpty() && !MasterUtil::isSameName(seenName, guest.name) &&
           !MasterUtil::isPartialNameOf(seenName, guest.name) && !MasterUtil::isPartialNameOf(seenName, guest.name2);
}

// Loads the stays, because colleagues may have changed them since the list was loaded, and passes those that can be
// checked in to `found`. Shows a message about stays that aren't reserved any more: a second check-in would report
// their guests to the police again. If a colleague has replaced a guest, or moved one to a room that isn't clean, the
// user decides. `guests` and `rooms` are the names and room numbers that the user has seen; an empty one isn't
// compared.
static void findStaysToCheckIn(const QStringList &stays, const QStringList &guests, const QStringList &rooms,
                               const Callback<QStringList> &found)
{
    struct Results
    {
        qsizetype missingReplies;
        QStringList reservedStayIds, notReservedMessages, newGuestMessages, newRooms;
    };
    const auto results = std::make_shared<Results>(Results{stays.size(), stays, {}, {}, {}});
    auto *login = UserManager::sessionContext();
    const auto checkNewRooms = [=] {
        checkDirtyRooms(results->newRooms, {login, [=] { found(results->reservedStayIds); }}, {},
                        createFaultMessageCallback(login));
    };
    const auto passReservedStays = [=] {
        const auto message = results->notReservedMessages.join(u'\n');
        // If no stay can be checked in, continues after the user has read the reason.
        if (results->reservedStayIds.isEmpty())
            return void(TheAlert::show(message, Language::infoAlert(), TheAlert::OK, nullptr,
                                       {login, [=](TheAlert::Button) { found({}); }}));
        if (!message.isEmpty())
            TheAlert::show(message);
        if (results->newGuestMessages.isEmpty())
            return checkNewRooms();
        const auto passIfConfirmed = [=](TheAlert::Button pressed) {
            pressed == TheAlert::YES ? checkNewRooms() : found({});
        };
        TheAlert::show(results->newGuestMessages.join(u'\n') + "\n\n" + Language::text("yes_need_choise_note_inlive"),
                       Language::infoAlert(), TheAlert::YES | TheAlert::NO, nullptr, {login, passIfConfirmed},
                       {.defaultButtonFlag = TheAlert::NO});
    };
    for (qsizetype i = 0; i < stays.size(); ++i) {
        const auto checkStay = [=, id = stays[i], seenName = guests.value(i),
                                seenRoom = rooms.value(i)](const std::optional<FMasterDto> &current) {
            if (!current || current->masterBase.sta != StaySta::RESERVED) {
                results->reservedStayIds.removeOne(id);
                results->notReservedMessages
                    << (current ? FrontDesk::noLongerExpectedMessage(current->masterBase.rmno, current->masterBase.sta)
                                : Language::text("record_gone"));
            } else {
                if (hasOtherGuest(*current, seenName))
                    results->newGuestMessages << LanguageUtil::getMessage(
                        Language::text("room_given_meanwhile"), current->masterBase.rmno, current->masterGuest.name);
                if (!seenRoom.isEmpty() && current->masterBase.rmno != seenRoom)
                    results->newRooms << current->masterBase.rmno;
            }
            if (--results->missingReplies == 0)
                passReservedStays();
        };
        StayDesk::load(stays[i].toDouble(), false, {login, checkStay}, createFaultMessageCallback(login));
    }
}

// Some sales channels don't allow a check-in before the reserved day of arrival. If one of the stays was sold by such a
// channel, shows the reason and stops. The lists don't contain the channel, so each stay is loaded.
static void runIfChannelAllowsEarlyCheckIn(QStringList stays, const QDateTime &due, const Callback<> &proceed)
{
    if (stays.isEmpty() || due.date() <= DateUtils::localTime().date())
        return proceed();
    const auto id = stays.takeFirst().toDouble();
    const auto checkSalesChannel = [=](const std::optional<FMasterDto> &stay) {
        if (const auto reason = stay ? earlyCheckInRefusalReason(*stay) : QString(); !reason.isEmpty())
            TheAlert::show(stay->roomAndGuestName() + ": " + Language::text(reason));
        else
            runIfChannelAllowsEarlyCheckIn(stays, due, proceed);
    };
    StayDesk::load(id, false, {UserManager::sessionContext(), checkSalesChannel});
}

static void sendCheckIn(Num reservation, const QStringList &stays, const Callback<std::optional<FMasterDto>> &done,
                        const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    for (const auto &id : stays)
        StaticVar::updatedByMe.insert(id.toLongLong());
    const auto followUp =
        StayChangeFollowUp::storeFollowUpBeforeSending({.stayIds = stays, .isBatch = stays.size() > 1});
    FMasterFacadeService::checkIn({}, reservation, stays,
                                  {login,
                                   [=](const std::optional<FMasterDto> &answer) {
                                       done(answer);
                                       followUp->loadStaysAndRun();
                                   }},
                                  {login, [=](const Fault &fault) {
                                       failed(fault);
                                       // If the reply was lost, the server
                                       // may have checked the guests in. The
                                       // program asks for the outcome in the
                                       // background, because the user may
                                       // not try again.
                                       PendingRequest::isCertainlyNotProcessed(fault)
                                           ? followUp->discardStoredFollowUp()
                                           : followUp->runFollowUpForSucceededChanges();
                                   }});
}

void CheckIns::checkInReservedStays(Num reservation, const QStringList &stays, const QStringList &guests,
                                    const QStringList &rooms, const QDateTime &due,
                                    const Callback<std::optional<FMasterDto>> &done, const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto checkInStillReserved = [=] {
        findStaysToCheckIn(stays, guests, rooms, {login, [=](const QStringList &expected) {
                                                      expected.isEmpty()
                                                          ? done(std::nullopt)
                                                          : sendCheckIn(reservation, expected, done, failed);
                                                  }});
    };
    const auto checkRooms = [=] {
        checkDirtyRooms(rooms, {login, checkInStillReserved}, {}, createFaultMessageCallback(login));
    };
    runIfChannelAllowsEarlyCheckIn(stays, due, {login, [=] {
                                                    confirmCheckInBeforeReservedDay(due, {login, checkRooms});
                                                }});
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
    const auto proceed = [=] {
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
             if (std::none_of(stays.begin(), stays.end(), [&](const FMasterDto &stay) {
                     return stay.masterBase.rmno == rmno && stay.masterGuest.name == name;
                 }))
                 results->roomTakenMessages
                     << LanguageUtil::getMessage(Language::text("stay_given_meanwhile"), rmno, name);
             results->followUpsByRoomNumber[checkedInStay.masterBase.rmno] =
                 StayChangeFollowUp::storeFollowUpBeforeSending({.stayIds = {checkedInStay.masterBase.id.toString()},
                                                                 .isBatch = stays.size() > 1,
                                                                 .isConfirmedByServer = true});
             proceed();
         }},
        {login, [=](const Fault &fault) {
             results->faults << fault;
             proceed();
         }});
}

void CheckIns::deleteGuestStay(const FMasterDto &guest, const Callback<FMasterDto> &done)
{
    const auto id = guest.masterBase.id;
    const auto followUp = StayChangeFollowUp::storeFollowUpBeforeSending(
        {.stayIds = {id.toString()}, .stayBeforeChange = guest, .removesGuest = true});
    FMasterFacadeService::deleteMaster({}, id,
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
