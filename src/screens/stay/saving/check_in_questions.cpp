#include "screens/stay/saving/check_in_questions.h"

#include "app/open_stay.h"
#include "app/window/tray.h"
#include "base/constants.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay.h"
#include "local/options.h"
#include "screens/stay/saving/duplicate_id_no_panel.h"
#include "screens/stay/saving/expected_stays.h"
#include "screens/stay/saving/unregistered_guests.h"
#include "ui/panels/popup.h"
#include "ui/panels/the_alert.h"

void confirmDirtyRoomCheckIn(const QString &rooms, const Callback<> &proceed, const Callback<> &declined)
{
    if (rooms.isEmpty())
        return proceed();
    auto *login = UserManager::sessionContext(); // after a logout, the callbacks aren't called any more
    const bool isForbidden = optionValue("reserve", "allow_dirty_checkin") == u"F";
    if (isForbidden) {
        const auto declineAfterMessage = [declined](TheAlert::Button) { declined(); };
        TheAlert::showThen(rooms + ": " + Language::text("dirty_house_ban_inlive"), {login, declineAfterMessage});
        return;
    }
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            proceed();
        else
            declined();
    };
    const auto question = rooms + Language::text("dirty_room_live"); // "1201: not clean yet. Use it anyway?"
    TheAlert::ask(question, TheAlert::YES | TheAlert::CANCEL, {login, handleAnswer},
                  {.defaultButtonFlag = TheAlert::CANCEL});
}

void fetchAndConfirmDirtyRooms(const QStringList &rooms, const Callback<> &proceed, const Callback<> &declined,
                               const Callback<Fault> &failed)
{
    struct Replies
    {
        qsizetype missing; // number of replies that haven't arrived yet
        QStringList dirtyRooms{};
        bool hasFailed = false;
    };
    if (rooms.isEmpty())
        return proceed();
    const auto replies = std::make_shared<Replies>(Replies{.missing = rooms.size()});
    // `dirtyRoom` is the room's number, or empty if the room is clean.
    const auto handleReply = [=](const QString &dirtyRoom) {
        if (!dirtyRoom.isEmpty())
            replies->dirtyRooms << dirtyRoom;
        --replies->missing;
        if (replies->missing == 0)
            confirmDirtyRoomCheckIn(replies->dirtyRooms.join(", "), proceed, declined);
    };
    // A failed reply stays missing, so only `failed` is called.
    const auto reportFirstFault = [=](const Fault &fault) {
        if (replies->hasFailed)
            return;
        replies->hasFailed = true;
        failed(fault);
    };
    auto *login = UserManager::sessionContext();
    for (const auto &room : rooms)
        FRoomFacadeService::checkDirtyRooms(room, {login, handleReply}, {login, reportFirstFault});
}

void confirmCheckInBeforeReservedDay(const QDateTime &arrival, const Callback<> &proceed)
{
    const auto question =
        FrontDesk::checkInBeforeArrivalDateQuestion(arrival.date(), FrontDesk::CalendarAndBusinessDate::current());
    if (question.isEmpty())
        proceed();
    else
        TheAlert::confirmDefaultNo(question, proceed);
}

void confirmChangedPriceOrDates(const MasterBase &quoted, const MasterBase &current, const Callback<> &proceed)
{
    const auto question = FrontDesk::changedDepartureOrPriceQuestion(quoted, current);
    if (question.isEmpty())
        proceed();
    else
        TheAlert::confirm(question, proceed);
}

static QString describeReservation(const QVariant &stay)
{
    const auto rmno = value(stay, "rmno").toString();
    const QString roomOrType = rmno.isEmpty() ? FrontDesk::roomTypeText(stay) : rmno;
    const Money rate(value(stay, "realRate").toDouble());
    const auto knownPrice = rate > 0 ? rate.toString() : QString();
    const QStringList parts{roomOrType, value(stay, "name").toString(), FrontDesk::stayPeriodText(stay), knownPrice};
    return parts.join(u' ');
}

// If a walk-in has a reservation after all, the user can open it instead. The walk-in form then stays in the tray until
// the guest is checked in. Contains the ids of these forms, by the id of the reservation. Entries are never removed: if
// the form was closed, its entry has no effect.
static QHash<qint64, Num> walkInTrayIdsByReservation;

void discardWalkInFormOfArrivedGuest(const FMasterDto &arrived)
{
    auto &tray = TrayManager::getInstance();
    // The user may have opened the stay itself, or the reservation that it belongs to.
    for (const auto &id : {arrived.masterBase.id, arrived.masterBase.rsvId}) {
        const auto trayId = walkInTrayIdsByReservation.value(id.toId());
        if (!trayId.hasValue()) // the guest has no such form
            continue;
        const auto walkIn = toRecord<FMasterDto>(tray.retrieveTray(trayId)); // empty if the form was closed meanwhile
        // The same comparison has found the reservation.
        const QVariantList arrivedGuest{QVariant::fromValue(arrived.masterGuest)};
        const bool isSameGuest = !FrontDesk::findReservationsForWalkIn(walkIn, arrivedGuest).isEmpty();
        const bool isNeededForCoGuests = !walkIn.masterLiveList.isEmpty();
        if (isSameGuest && !isNeededForCoGuests)
            tray.removeTray(trayId);
    }
}

// Opens the guest's reservation, or the stay if the guest was already checked in with it.
static void openReservationInsteadOfWalkIn(const FMasterDto &walkIn, const QVariant &reservation,
                                           const Callback<> &beforeOpening)
{
    const Num id = value(reservation, "id").toDouble();
    Popup::closeAllPopups(); // including the window with the walk-in
    beforeOpening();
    // The notice says that the walk-in's ID number belongs to another stay, which is this one.
    MasterIdNoLiving::removeDuplicateIdNoNotice(value(reservation, "idNo").toString());
    const QString defaultStep;
    const auto showMissingCompanions = [walkIn](const FMasterDto &stay) {
        UnregisteredGuests::showNoticesOfUnreservedCompanions(walkIn, stay);
    };
    openStay(id, StayScreenChoice::Automatic, defaultStep, showMissingCompanions);
    const bool isReserved = value(reservation, "sta").toString() != StaySta::IN_HOUSE;
    const auto walkInTrayId = walkIn.localId();
    if (isReserved) // otherwise, no check-in follows that could remove the form
        walkInTrayIdsByReservation[id.toId()] = walkInTrayId;
}

static void askToOpenReservation(const FMasterDto &walkIn, QVariantList stays, const Callback<> &proceed,
                                 const Callback<> &beforeOpening)
{
    const auto isInHouse = [](const QVariant &stay) { return value(stay, "sta").toString() == StaySta::IN_HOUSE; };
    const bool isCheckedIn = std::ranges::all_of(stays, isInHouse);
    if (!isCheckedIn) // offers only the rooms that are still reserved
        stays.removeIf(isInHouse);
    QStringList lines;
    for (const auto &stay : std::as_const(stays))
        lines << describeReservation(stay);
    constexpr auto openReservation = TheAlert::OK, checkInWalkIn = TheAlert::YES; // their texts are set below
    // If there are several, this button only opens the first one.
    const auto handleAnswer = [=, firstReservation = stays[0]](TheAlert::Button pressed) {
        if (pressed == checkInWalkIn)
            proceed();
        else if (pressed == openReservation)
            openReservationInsteadOfWalkIn(walkIn, firstReservation, beforeOpening);
    };
    const auto question = Language::text(isCheckedIn ? "check_in_again" : "check_in_reserved");
    TheAlert::ask(TheAlert::formatQuestionWithNames(question, lines),
                  openReservation | checkInWalkIn | TheAlert::CANCEL, {proceed, handleAnswer},
                  {.okLabel = Language::text(isCheckedIn ? "front_query_open" : "self_reservation"), // "Open …"
                   .yesLabel = Language::text("check_in")});
}

void confirmWalkInDespiteReservation(const FMasterDto &walkIn, const Callback<> &proceed,
                                     const Callback<> &beforeOpening)
{
    // This option was made for the search by ID number. It also applies to the search by name.
    const bool checksForOtherStays = isOptionOn("walkin", StaticConst::CHECK_SAME_IDNO);
    if (!checksForOtherStays)
        return proceed();
    const auto proceedOrAsk = [=](const QVariantList &stays) {
        if (stays.isEmpty())
            proceed();
        else
            askToOpenReservation(walkIn, stays, proceed, beforeOpening);
    };
    // The reply is bound to the owner of `proceed`, so nothing is asked if the form was closed meanwhile.
    fetchStaysMatchingWalkIn(walkIn, {proceed, proceedOrAsk});
}
