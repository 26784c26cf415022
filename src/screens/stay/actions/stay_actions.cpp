#include "screens/stay/actions/stay_actions.h"

#include "app/window/module_area.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/folio/shown_folio.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/member/card_changes.h"
#include "hotel/member/member_service.h"
#include "hotel/reservation/blocks.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_period.h"
#include "hotel/stay/stay_service.h"
#include "hotel/stay/stay_text.h"
#include "local/options.h"
#include "screens/cards/card_holder_check.h"
#include "screens/cashier/payments/card_holds.h"
#include "screens/rooms/doorcard/door_card_make.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/actions/attachments.h"
#include "screens/stay/actions/batch_change.h"
#include "screens/stay/actions/day_use_tile.h"
#include "screens/stay/actions/room_change_tile.h"
#include "screens/stay/actions/stay_form_tile.h"
#include "screens/stay/actions/stay_records.h"
#include "screens/stay/actions/tour_plan.h"
#include "screens/stay/folio/deposit_transfer.h"
#include "screens/stay/saving/check_ins.h"
#include "screens/stay/saving/duplicate_id_no_panel.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/panels/the_alert.h"

#include <QLabel>

namespace {

using ActionContext = StayActionContext;

// Each letter is a status. R: reserved, I: in the house, S and T: the guest has left, but the account is still open,
// O: checked out, X: cancelled, N: no-show, D: deleted.
namespace StatusGroup {
constexpr QStringView reserved = u"R", inHouse = u"I", reservedOrInHouse = u"RI", departed = u"STO";
constexpr QStringView beforeCheckOut = u"RIST", notCancelled = u"RISTO", cancelledOrNoShow = u"XN";
constexpr QStringView departedCancelledOrDeleted = u"STOXD";
} // namespace StatusGroup

QObject *sessionContext() { return UserManager::sessionContext(); }

auto createStatusCheck(QStringView states)
{
    return [states](const ActionContext &context) { return context.hasOneOfStatuses(states); };
}

// False for house accounts, which have no guest and no room.
bool isGuestStay(const ActionContext &context) { return context.stay.masterBase.rsvClass != StayClass::HOUSE_ACCOUNT; }

// Like createStatusCheck(), but false for house accounts.
auto createNonHouseAccountStatusCheck(QStringView states)
{
    return [states](const ActionContext &context) { return context.hasOneOfStatuses(states) && isGuestStay(context); };
}

// Whether the order comes from an online marketplace and is paid after the departure.
bool isPostpaidByMarketplace(const ActionContext &context) { return MasterUtil::isTaoBaoFace(context.stay.masterSub); }
bool hasReservation(const ActionContext &context) { return context.stay.masterBase.rsvId.orZero() > 0; }
bool isInGroup(const ActionContext &context) { return context.stay.masterBase.grpAccnt.orZero() > 0; }
bool isCancelledOrNoShow(const ActionContext &context)
{
    return context.hasOneOfStatuses(StatusGroup::cancelledOrNoShow);
}

auto createPostpaidStayRefusalCheck(const char *textKey)
{
    return [textKey](const ActionContext &context) {
        return isPostpaidByMarketplace(context) ? QString::fromLatin1(textKey) : QString();
    };
}

void reportToPolice(const FMasterDto &stay)
{
    if (isOptionOn("interface", "send_to_police"))
        for (const auto &guest : QList<FMasterDto>{stay} + stay.masterLiveList)
            if (!guest.masterGuest.idNo.isEmpty())
                MasterUtil::sendDataToPolice(guest, MasterUtil::CHECK_IN, MasterUtil::ReportedFlag::SaveOnServer);
}

// Removes the notices about outdated door cards. A guest who isn't in the house needs no new card.
void dismissNoticesOfOutdatedCards(const FMasterDto &stay)
{
    OutdatedCards::dismissNoticesOfGuests(ShownFolio{stay}.accountsInRooms({stay.masterBase.id}));
}

// Returns a handler for the reply to a cancellation, which contains the changed stay. The handler shows this stay,
// updates the notices about it, and calls `done`.
auto makeCancellationReplyHandler(ShownStay &shownStay, const CompletionHandler &done)
{
    return done.withReplyHandler([&shownStay](const FMasterDto &current) {
        shownStay.merge(current);
        dismissNoticesOfOutdatedCards(current);
        // After a cancellation, reminds the user of amounts that are still held on the guest's card.
        if (current.masterBase.sta == StaySta::CANCELLED)
            CardHolds::showCancelledStayHoldNotices(current);
        else // only the check-in was cancelled, so the stay is reserved again
            CardHolds::dismissNotices(current);
    });
}

// Asks whether to continue if other stays have the same ID number.
void confirmIdNo(const FMasterDto &stay, const CompletionHandler &proceed)
{
    const auto proceedIfConfirmed = [proceed](bool isConfirmed) {
        if (isConfirmed)
            proceed();
    };
    MasterIdNoLiving::confirmDuplicateIdNo(stay.masterBase, stay.masterGuest.idNo,
                                           {sessionContext(), proceedIfConfirmed});
}

void prepareCheckIn(ShownStay &shownStay, const CompletionHandler &proceed)
{
    shownStay.saveThenRun({&shownStay, [&shownStay, proceed] { confirmIdNo(*shownStay, proceed); }});
}

void showCheckedInMessage(ShownStay &shownStay, const FMasterDto &current)
{
    Q_EMIT shownStay.statusMessageRequested(Language::text("stay_checked_in", current.roomAndGuestName()));
}

void reloadCheckedInStay(ShownStay &shownStay)
{
    const auto showSuccess = [&shownStay](const FMasterDto &current) {
        if (current.masterBase.sta != StaySta::IN_HOUSE)
            return;
        showCheckedInMessage(shownStay, current);
        const auto doNothing = [] {};
        shownStay.saveThenRun({&shownStay, doNothing}); // saves guests who were scanned meanwhile
    };
    shownStay.fetchAndMerge({&shownStay, showSuccess});
}

void checkInReservedGuest(ShownStay &shownStay, const ActionContext &context, const CompletionHandler &done)
{
    // The reservation is only passed on if its deposit may have to be transferred to the stay.
    const auto handleCheckedIn = [&shownStay, done](const std::optional<FMasterDto> &reservationWithDeposit) {
        reloadCheckedInStay(shownStay);
        constexpr auto transferQuestion = "vad_if_together";
        const auto reloadStay = [&shownStay] { // removes the message, so it is shown again
            shownStay.fetchAndMerge(
                {&shownStay, [&shownStay](const FMasterDto &current) { showCheckedInMessage(shownStay, current); }});
        };
        if (reservationWithDeposit)
            transferDepositAfterCheckIn(*reservationWithDeposit, transferQuestion, {&shownStay, reloadStay});
        done();
    };
    const auto &stay = context.stay;
    const CheckIns::SeenStay seenStay{stay.masterBase.id.toString(), stay.masterBase.rmno, stay.masterGuest.name};
    CheckIns::checkInReservedStays(stay.masterBase.rsvId, {seenStay}, {&shownStay, handleCheckedIn}, done);
}

// `before` is the stay as it was after the check-out.
void reloadStayCheckedInAgain(ShownStay &shownStay, const MasterBase &before, const CompletionHandler &done)
{
    const auto finish = [before, done](const FMasterDto &current) {
        if (current.isWholeReservation()) // has a screen of its own
            Views::openClient(StaticConst::CLIENT_RESRV, QVariant::fromValue(current));
        done();
        // The nights since the check-out weren't charged. Only the user knows whether the guest has slept here.
        const auto checkOut = before.dep; // other callers know a more exact time
        const auto nightsNotice = unchargedNightsNotice(before, checkOut);
        if (!nightsNotice.isEmpty())
            TheAlert::show(nightsNotice);
    };
    shownStay.fetchAndMerge({sessionContext(), finish});
}

void checkInAgain(ShownStay &shownStay, const ActionContext &context, const CompletionHandler &done)
{
    const auto handleCheckedIn = [shownStay = QPointer(&shownStay), before = context.stay, done](const FMasterDto &) {
        reportToPolice(before);
        CardHolds::dismissNotices(before);
        if (shownStay) // the screen may have been closed
            reloadStayCheckedInAgain(*shownStay, before.masterBase, done);
    };
    FMasterFacadeService::reCheckin(context.stay.masterBase.id, {sessionContext(), handleCheckedIn});
}

// Cancels the room, but not the reservation, which may have other rooms.
void cancelRoomOnly(ShownStay &shownStay, const MasterBase &room, const CompletionHandler &done)
{
    const Callback<FMasterDto> showCancelledStay = makeCancellationReplyHandler(shownStay, done);
    const auto updateReservation = [=, reservation = room.rsvId](const FMasterDto &cancelled) {
        StayDesk::updateReservationDatesFromRooms(reservation,
                                                  {sessionContext(), [=] { showCancelledStay(cancelled); }}, done);
    };
    const TextOrNull alwaysNull;
    FMasterFacadeService::cancelResrvDetailSingle(room.id, alwaysNull, alwaysNull,
                                                  {sessionContext(), updateReservation}, done);
}

void cancelWholeReservation(ShownStay &shownStay, const FMasterDto &reservation, const CompletionHandler &done)
{
    const QString noQuestion; // the user has already been asked
    const auto depositNotice =
        MivoUtil::appendDepositNotice(noQuestion, MivoUtil::depositAffectedByCancellation(reservation));
    const auto handleCancelled = [=, &shownStay] {
        // The window was blocked during the request, so the cancelled stay is still shown.
        dismissNoticesOfOutdatedCards(*shownStay);
        CardHolds::showCancelledStayHoldNotices(*shownStay);
        CardHolds::showCancelledStayHoldNotices(reservation);
        shownStay.fetchAndMerge();
        if (!depositNotice.isEmpty())
            TheAlert::show(depositNotice);
    };
    const QString alwaysEmpty, alwaysF("F");
    FMasterFacadeService::cancelResrv(reservation.masterBase.id, alwaysEmpty, alwaysEmpty, alwaysF,
                                      done.withReplyHandler(handleCancelled));
}

// Cancels a reserved room. If it is the last room of its reservation, cancels the whole reservation, because a
// reservation without rooms could neither be found nor restored. If the user restores the reservation later, its rooms
// are restored, too.
void cancelReservedRoom(ShownStay &shownStay, const ActionContext &context, const CompletionHandler &done)
{
    const auto room = context.stay.masterBase;
    if (!hasReservation(context))
        return cancelRoomOnly(shownStay, room, done);
    const auto cancelRoomOrReservation = [=, &shownStay](std::optional<FMasterDto> reservation) {
        if (!reservation || reservation->masterBase.sta != StaySta::RESERVED)
            return cancelRoomOnly(shownStay, room, done);
        auto &rooms = reservation->masterLinkList;
        rooms.removeIf([&](const FMasterDto &other) { return other.masterBase.id == room.id; });
        if (hasUncancelledRooms(*reservation))
            cancelRoomOnly(shownStay, room, done);
        else
            cancelWholeReservation(shownStay, *reservation, done);
    };
    StayDesk::load(room.rsvId, {sessionContext(), cancelRoomOrReservation}, done);
}

void setBackToReservation(ShownStay &shownStay, const ActionContext &context, const CompletionHandler &done)
{
    const bool backToReservation = true;
    const Callback<FMasterDto> showReservedStay = makeCancellationReplyHandler(shownStay, done);
    FMasterFacadeService::cancelCheckIn(context.stay.masterBase.id, backToReservation, showReservedStay, done);
}

void cancelCheckInAndRoom(ShownStay &shownStay, const ActionContext &context, const CompletionHandler &done)
{
    const auto id = context.stay.masterBase.id;
    const Callback<FMasterDto> showCancelledStay = makeCancellationReplyHandler(shownStay, done);
    const bool backToReservation = hasReservation(context);
    if (!backToReservation)
        return FMasterFacadeService::cancelCheckIn(id, backToReservation, showCancelledStay, done);
    // A guest with a reservation is first set back to reserved. Then the room is cancelled, unless the guest has left
    // meanwhile.
    const auto cancelRoomIfReserved = [=, &shownStay](const FMasterDto &current) {
        if (current.masterBase.sta == StaySta::RESERVED)
            cancelReservedRoom(shownStay, context, done); // for a co-guest, this only cancels their own stay
        else
            showCancelledStay(current);
    };
    FMasterFacadeService::cancelCheckIn(id, backToReservation, {sessionContext(), cancelRoomIfReserved}, done);
}

// Which co-guests are affected by an action on the main guest.
enum class AffectedSharers { SameStatus, SameStatusOrReserved };

// Returns the question before an action, with the names of all affected guests.
QString questionWithGuestNames(const ActionContext &context, const char *question,
                               AffectedSharers affected = AffectedSharers::SameStatus)
{
    const auto isAffected = [&](const FMasterDto &sharer) {
        const auto &sta = sharer.masterBase.sta;
        return sta == context.stay.masterBase.sta ||
               (affected == AffectedSharers::SameStatusOrReserved && sta == StaySta::RESERVED);
    };
    auto names = context.names();
    if (context.stay.isMainGuest())
        for (const auto &sharer : context.stay.masterLiveList)
            if (isAffected(sharer))
                names << sharer.masterGuest.name;
    return TheAlert::formatQuestionWithNames(Language::text(question), names);
}

// A co-guest ("sharer") can't cancel the main guest's room.
bool canCancelReservedRoom(const ActionContext &context) { return hasReservation(context) && !context.stay.isSharer(); }

void reloadStayAndShowRates(ShownStay &shownStay, const CompletionHandler &done)
{
    const auto showRates = [&shownStay, done](const FMasterDto &) {
        constexpr auto stepWithRate = StaticConst::MASTER_STEP3;
        Q_EMIT shownStay.stepRequested(stepWithRate);
        done();
    };
    shownStay.fetchAndMerge({&shownStay, showRates});
}

// Removes the stay from its group. The stay loses the group's rate, so the step with the rate is shown next.
void removeStayFromGroup(ShownStay &shownStay, const CompletionHandler &done)
{
    const auto removeFromGroup = [&shownStay, done](const FMasterDto &current) {
        const auto handleRemoved = [&shownStay, done] { reloadStayAndShowRates(shownStay, done); };
        FMasterFacadeService::outGroup(current, {&shownStay, handleRemoved});
    };
    StayDesk::fetchCurrentStay(shownStay.loadedRecord(), {&shownStay, removeFromGroup}, done.failureCallback());
}

// Lists the groups that are reserved or in the house.
void fetchActiveGroups(const SuggestedRecordsCallback &answer)
{
    const auto suggestGroups = [answer](const Container &groups) {
        QVariantList rows;
        for (const auto &group : groups.results)
            rows << QVariantMap{{"id", value(group, "accnt")},
                                {"descript", value(group, "username")},
                                {"arr", value(group, "arr")},
                                {"dep", value(group, "dep")}};
        answer(rows);
    };
    MasterQueryDto query;
    query.rsvClass = StayClass::GROUP;
    constexpr int firstPage = 1, allRows = 0;
    const TextOrNull defaultOrder;
    FMasterFacadeService::listReserve1(query, firstPage, allRows, StayLists::serverListNumber(StayLists::Reservations),
                                       defaultOrder, {sessionContext(), suggestGroups});
}

void joinGroup(ShownStay &shownStay, Num group, const CompletionHandler &done)
{
    const auto handleJoined = [&shownStay, done](const QVariant &) {
        shownStay.fetchAndMerge();
        done();
    };
    const auto addToGroup = [&shownStay, group, handleJoined](const FMasterDto &current) {
        FMasterFacadeService::inGroup(group, current, {&shownStay, handleJoined});
    };
    StayDesk::fetchCurrentStay(shownStay.loadedRecord(), {&shownStay, addToGroup}, done.failureCallback());
}

Tile *createJoinGroupForm(ShownStay &shownStay)
{
    const FormField groupField{"group",
                               "group",
                               new SuggestDataInput(SuggestGroupAccnt, fetchActiveGroups),
                               {.check = required("group_missing")}};
    const auto getInitialValues = [](const FMasterDto &) { return QVariant(QVariantMap{{"group", ""}}); };
    const auto save = [&shownStay](const FormEdits &input, const CompletionHandler &done) {
        joinGroup(shownStay, value(input.record, "group").toDouble(), done);
    };
    return new StayFormTile(shownStay, {groupField}, getInitialValues, save);
}

void payNightsWithPoints(ShownStay &shownStay, const CompletionHandler &done)
{
    const auto sendPayment =
        CardBalanceChangeRequest::createPointsPaymentForNights(shownStay.loadedRecord(), createUniqueTimestamp());
    sendPayment(done.withReplyHandler([&shownStay] { shownStay.fetchAndMerge(); }), done);
}

// Asks for confirmation, and verifies the holder of the card, before `pay` is called.
void confirmPaymentWithPoints(const MemberWithCardDto &member, const Callback<> &pay)
{
    const auto verifyHolder = [=] {
        const Money hiddenAmount; // the server determines the amount
        verifyCardHolder(member, PaymentKind::Points, hiddenAmount, pay);
    };
    const auto &card = member.cardInfoDto.cardBase;
    const auto cardAndHolder = card.cardNo + u' ' + member.memberInfoDto.memberBase.name;
    TheAlert::confirm(Language::text("points_pay_nights", cardAndHolder, card.points()),
                      {sessionContext(), verifyHolder});
}

void fetchCardAndPayNights(ShownStay &shownStay, const CompletionHandler &done)
{
    const Callback<> pay{&shownStay, [&shownStay, done] { payNightsWithPoints(shownStay, done); }};
    const auto handleMember = [pay](const std::optional<MemberWithCardDto> &member) {
        if (member)
            confirmPaymentWithPoints(*member, pay);
        else
            TheAlert::show(Language::text("card_unavailable"));
    };
    const auto firstCardNo = shownStay.loadedRecord().memberCardNumbers().value(0);
    CardFacadeService::fetchCardAndHolder(firstCardNo, {&shownStay, handleMember}, done.failureCallback());
}

// Pays nights with the points of a member's card. The server chooses the nights.
Tile *createPayWithPointsForm(ShownStay &shownStay)
{
    const auto getInitialValues = [](const FMasterDto &stay) {
        constexpr auto separatorInText = u'，'; // this text is only shown
        return QVariant(QVariantMap{{"card", stay.memberCardNumbers().join(separatorInText)}});
    };
    const auto save = [&shownStay](const FormEdits &, const CompletionHandler &done) {
        fetchCardAndPayNights(shownStay, done);
    };
    return new StayFormTile(shownStay, {{"card", "vip_no_colon", new QLabel}}, getInitialValues, save);
}

bool hasMemberCard(const ActionContext &context) { return !context.stay.memberCardNumbers().isEmpty(); }

} // namespace

StayActionContext StayActionContext::fromStay(const FMasterDto &stay) { return {stay, stay.isHistory()}; }

QList<Action<StayActionContext>> stayActions(ShownStay &shownStay)
{
    return {
        {.caption = "account", // "Folio"
         .icon = "bill",
         .isEnabledIfArchived = true,
         .execute = [&shownStay] { Q_EMIT shownStay.stepRequested(StaticConst::MASTER_STEP6); }},
        {.caption = "in_live", // "Check in"
         .icon = "walkIn",
         .isShown = createStatusCheck(StatusGroup::reserved),
         .permission = "recept!fit!ci",
         .refusalReason = [](const ActionContext &context) { return earlyCheckInRefusalReason(context.stay); },
         .prepare = [&shownStay](const CompletionHandler &proceed) { prepareCheckIn(shownStay, proceed); },
         .execute = [&shownStay](const ActionContext &context,
                                 const CompletionHandler &done) { checkInReservedGuest(shownStay, context, done); }},
        {.caption = "re_in_live", // "Check in again"
         .icon = "walkIn",
         .isShown = createStatusCheck(StatusGroup::departedCancelledOrDeleted),
         .isEnabled = createStatusCheck(StatusGroup::departed),
         .execute = [&shownStay](const ActionContext &context,
                                 const CompletionHandler &done) { checkInAgain(shownStay, context, done); },
         .successMessage = "re_inlive_succ"},
        {.caption = "change_house_title", // "Room move"
         .icon = "move",
         .shortcut = 'H',
         .isShown =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::inHouse) && !context.stay.isHistory();
             },
         .makeFormTile = [&shownStay]() -> Tile * { return new ChangeRoomTile(shownStay); }},
        {.caption = "wakeup",
         .icon = "alarm",
         .shortcut = 'W',
         .isShown =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::inHouse) && !context.stay.isNew() &&
                        !context.stay.isWholeReservation();
             },
         .isEnabled = isGuestStay,
         .makeFormTile = createRecordsTileFactory(shownStay, wakeUpCallListDefinition)},
        {.caption = "message",
         .icon = "message",
         .shortcut = 'M',
         .isEnabled = createNonHouseAccountStatusCheck(StatusGroup::reservedOrInHouse),
         .makeFormTile = createRecordsTileFactory(shownStay, guestMessageListDefinition)},
        {.caption = "remark",
         .icon = "note",
         .isEnabled = createStatusCheck(StatusGroup::notCancelled),
         .isEnabledIfArchived = true,
         .makeFormTile = [&shownStay]() -> Tile * { return createRemarkForm(shownStay); }},
        {.caption = "join_house", // "Linked rooms"
         .icon = "link",
         .isEnabled =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::beforeCheckOut) && !isInGroup(context);
             },
         .permission = "rmlink!q",
         .refusalReason = createPostpaidStayRefusalCheck("credit_stay_not_linked"),
         .makeFormTile = createRecordsTileFactory(shownStay, linkedRoomListDefinition)},
        {.caption = "linked_change", // "Change linked rooms"
         .icon = "edit",
         .shortcut = 'N',
         .isShown =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::reservedOrInHouse) && !context.stay.isNew() &&
                        !context.stay.isWholeReservation() && !context.stay.masterLinkList.isEmpty();
             },
         .isEnabled = isGuestStay,
         .permission = "resrv!modify!bat",
         .allowsSupervisorOverride = true,
         .execute =
             [&shownStay](const ActionContext &context, const CompletionHandler &done) {
                 BatchModifyMasterView::open(BatchModifyDto::createRowsForLinkedStays(context.stay),
                                             {&shownStay, [&shownStay, done] {
                                                  shownStay.fetchAndMerge();
                                                  done();
                                              }});
             }},
        {.caption = "door_card",
         .icon = "key",
         .isEnabled = createNonHouseAccountStatusCheck(StatusGroup::notCancelled),
         .permission = "door!make",
         .execute = [](const ActionContext &context) { DoorCardMake::openForStay(context.stay); }},
        {.caption = "things_rental",
         .icon = "luggage",
         .shortcut = 'R',
         .isEnabledIfArchived = true,
         .makeFormTile = createRecordsTileFactory(shownStay, rentalListDefinition)},
        {.caption = "roomCheck",
         .icon = "search",
         .shortcut = 'K',
         .isEnabledIfArchived = true,
         .makeFormTile = createRecordsTileFactory(shownStay, roomCheckListDefinition)},
        {.caption = "cyc_recieve_cost", // "Fixed charge"
         .icon = "refresh",
         .shortcut = 'Y',
         .isEnabled = createNonHouseAccountStatusCheck(StatusGroup::reservedOrInHouse),
         .makeFormTile = createRecordsTileFactory(shownStay, fixedChargeListDefinition)},
        {.caption = "attachment",
         .icon = "picture",
         .shortcut = 'U',
         .isEnabledIfArchived = true,
         .makeFormTile = createRecordsTileFactory(shownStay, attachmentListDefinition)},
        {.caption = "e_coupons",
         .icon = "gift",
         .shortcut = 'Q',
         .isShown = createStatusCheck(StatusGroup::reservedOrInHouse),
         .isEnabledIfArchived = true,
         .makeFormTile = createRecordsTileFactory(shownStay, couponListDefinition)},
        {.caption = "list_mem_point_label",
         .icon = "member",
         .isShown =
             [](const ActionContext &context) {
                 return hasMemberCard(context) && context.hasOneOfStatuses(StatusGroup::reservedOrInHouse);
             },
         .permission = "member!pointchange",
         .makeFormTile = [&shownStay] { return createPayWithPointsForm(shownStay); }},
        {.caption = "stay_day_use",
         .icon = "clock",
         .shortcut = 'D',
         .isEnabled = createStatusCheck(StatusGroup::reservedOrInHouse),
         .refusalReason =
             [](const ActionContext &context) { return MivoUtil::sharerNoticeNamingMainGuest(context.stay); },
         .makeFormTile = [&shownStay]() -> Tile * { return new DayUseToNormalTile(shownStay); }},
        {.caption = "part_time", // changes the departure
         .icon = "clock",
         .isShown =
             [](const ActionContext &context) {
                 // A part-time member pays for rooms by the hour.
                 const bool isPartTimeMember = context.stay.valueMap.value("memberParttime") == "T";
                 return context.stay.isDayuse() && isPartTimeMember;
             },
         .isEnabledIfArchived = true,
         .makeFormTile = [&shownStay]() -> Tile * {
             return createStayFieldsFormTile(shownStay, {{"masterBase.dep", "leaving_colon", new DateTimeField}});
         }},
        {.caption = "tour_plan",
         .icon = "luggage",
         .isShown = [](const ActionContext &context) { return !context.stay.masterBase.tourNo.trimmed().isEmpty(); },
         .isEnabledIfArchived = true,
         .execute = [](const ActionContext &context) { (new TourPlanWnd(context.stay.masterBase.tourNo))->open(); }},
        {.caption = "invoice",
         .icon = "print",
         .isShown = [](const ActionContext &) { return Views::hasScreen(StaticConst::CLIENT_INVOICE); },
         .isEnabledIfArchived = true,
         .execute =
             [](const ActionContext &context) {
                 Views::openClient(StaticConst::CLIENT_INVOICE, QVariant::fromValue(context.stay));
             }},
        {.caption = "in_group", // "Join group"
         .icon = "group",
         .isShown =
             [](const ActionContext &context) {
                 return !isInGroup(context) && !isCancelledOrNoShow(context) &&
                        context.stay.masterBase.sta != StaySta::CHECKED_OUT && !context.stay.isDayuse();
             },
         .isEnabled = [](const ActionContext &context) { return !isPostpaidByMarketplace(context); },
         .permission = "recept!fit!mem",
         .makeFormTile = [&shownStay] { return createJoinGroupForm(shownStay); }},
        {.caption = "out_group", // "Leave group"
         .icon = "group",
         .isShown = isInGroup,
         .isEnabled = [](const ActionContext &context) { return !isCancelledOrNoShow(context); },
         .permission = "recept!fit!mem",
         .refusalReason =
             [](const ActionContext &context) {
                 // A stay can only leave the group after the check-in.
                 return context.hasOneOfStatuses(StatusGroup::reserved) ? "vad_order_state_unavailable" : "";
             },
         .question = "ok_house_out",
         .execute = [&shownStay](const CompletionHandler &done) { removeStayFromGroup(shownStay, done); }},
        {.caption = "resrv_cancel",
         .icon = "close",
         .isShown =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::reserved) && !context.stay.isHistory() &&
                        !context.stay.isNew() && !isPostpaidByMarketplace(context);
             },
         .refusalReason = [](const ActionContext &context) { return cancellationRefusalReason(context.stay); },
         .question =
             [](const ActionContext &context) {
                 return MivoUtil::appendDepositNotice(questionWithGuestNames(context, "ok_cancel_master"),
                                                      MivoUtil::depositAffectedByCancellation(context.stay));
             },
         .execute = [&shownStay](const ActionContext &context,
                                 const CompletionHandler &done) { cancelReservedRoom(shownStay, context, done); }},
        {.caption = "cancel_inlive", // "Cancel check-in"
         .icon = "undo",
         .isShown = createStatusCheck(StatusGroup::inHouse),
         .permission = "recept!fit!ci!cxl",
         .refusalReason = createPostpaidStayRefusalCheck("credit_stay_not_cancelled_in"),
         .prepare =
             [](const ActionContext &context, const CompletionHandler &proceed) {
                 if (!canCancelReservedRoom(context))
                     return proceed();
                 // This also cancels the room, so the default answer is No. For `question`, it would be Yes.
                 TheAlert::confirmDefaultNo(questionWithGuestNames(context, "ok_cancel_inlive_reserved",
                                                                   AffectedSharers::SameStatusOrReserved),
                                            proceed);
             },
         .question =
             [](const ActionContext &context) {
                 const bool hasPrepareAsked = canCancelReservedRoom(context);
                 return hasPrepareAsked ? QString() : questionWithGuestNames(context, "ok_cancel_inlive");
             },
         .execute = [&shownStay](const ActionContext &context,
                                 const CompletionHandler &done) { cancelCheckInAndRoom(shownStay, context, done); }},
        {.caption = "renew_res", // "Restore reservation"
         .icon = "reservation",
         .isShown =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::inHouse) && hasReservation(context);
             },
         .permission = "resrv!fit!back",
         .question = [](const ActionContext &context) { return questionWithGuestNames(context, "ok_renew_res"); },
         .execute = [&shownStay](const ActionContext &context,
                                 const CompletionHandler &done) { setBackToReservation(shownStay, context, done); }},
        {.caption = "log",
         .icon = "history",
         .isShown = [](const ActionContext &context) { return !context.stay.isNew(); },
         .isEnabledIfArchived = true,
         .makeFormTile = createRecordsTileFactory(shownStay, changeLogListDefinition)},
    };
}
