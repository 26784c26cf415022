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

// Arguments for hasOneOfStatuses(), which consist of the codes in StaySta.
namespace StatusGroup {
constexpr QStringView reserved = u"R", inHouse = u"I", reservedOrInHouse = u"RI", departed = u"STO";
constexpr QStringView beforeCheckOut = u"RIST", notCancelled = u"RISTO", cancelledOrNoShow = u"XN";
} // namespace StatusGroup

QObject *sessionContext() { return UserManager::sessionContext(); }

auto createStatusCheck(QStringView states)
{
    return [states](const ActionContext &context) { return context.hasOneOfStatuses(states); };
}

// Like createStatusCheck(), but false for house accounts, which have no guest and no room.
auto createNonHouseAccountStatusCheck(QStringView states)
{
    return [states](const ActionContext &context) {
        return context.hasOneOfStatuses(states) && context.stay.masterBase.rsvClass != StayClass::HOUSE_ACCOUNT;
    };
}

// Whether the order comes from an online marketplace and is paid after the departure.
bool isPostpaidByMarketplace(const ActionContext &context) { return MasterUtil::isTaoBaoFace(context.stay.masterSub); }
bool hasReservation(const ActionContext &context) { return context.stay.masterBase.rsvId.orZero() > 0; }
bool isInGroup(const ActionContext &context) { return context.stay.masterBase.grpAccnt.orZero() > 0; }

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
        if (current.masterBase.sta == StaySta::CANCELLED)
            CardHolds::showCancelledStayHoldNotices(current);
        else
            CardHolds::dismissNotices(current);
    });
}

void checkInReservedGuest(ShownStay &shownStay, const ActionContext &context, const CompletionHandler &done)
{
    const auto &stay = context.stay;
    CheckIns::checkInReservedStays(
        stay.masterBase.rsvId, {{stay.masterBase.id.toString(), stay.masterBase.rmno, stay.masterGuest.name}},
        {&shownStay,
         [&shownStay, done](const std::optional<FMasterDto> &reservation) {
             shownStay.fetchAndMerge(
                 {&shownStay, [&shownStay](const FMasterDto &current) {
                      if (current.masterBase.sta != StaySta::IN_HOUSE)
                          return;
                      Q_EMIT shownStay.statusMessageRequested(
                          Language::text("stay_checked_in", current.roomAndGuestName()));
                      shownStay.saveThenRun({&shownStay, [] {}}); // saves guests who were scanned meanwhile
                  }});
             if (reservation)
                 transferDepositAfterCheckIn(*reservation, "vad_if_together",
                                             {&shownStay, [&shownStay] { shownStay.fetchAndMerge(); }});
             done();
         }},
        done);
}

void checkInAgain(ShownStay &shownStay, const ActionContext &context, const CompletionHandler &done)
{
    const auto handleCheckedIn = [shownStay = QPointer(&shownStay), done, before = context.stay](const FMasterDto &) {
        reportToPolice(before);
        CardHolds::dismissNotices(before);
        if (!shownStay)
            return;
        shownStay->fetchAndMerge({sessionContext(), [done, before = before.masterBase](const FMasterDto &current) {
                                      if (current.isWholeReservation())
                                          Views::openClient(StaticConst::CLIENT_RESRV, QVariant::fromValue(current));
                                      done();
                                      if (const auto nightsNotice = unchargedNightsNotice(before, before.dep);
                                          !nightsNotice.isEmpty())
                                          TheAlert::show(nightsNotice);
                                  }});
    };
    FMasterFacadeService::reCheckin(context.stay.masterBase.id, {sessionContext(), handleCheckedIn});
}

// Returns a function that cancels a reserved room. If it is the last room of its reservation, the function cancels
// the whole reservation, because a reservation without rooms could neither be found nor restored. If the user
// restores the reservation later, its rooms are restored, too.
CompletionHandler createReservedRoomCancellationCall(ShownStay &shownStay, const ActionContext &context,
                                                     const CompletionHandler &done)
{
    const auto &base = context.stay.masterBase;
    const Callback<FMasterDto> cancelled = makeCancellationReplyHandler(shownStay, done);
    const auto updateReservation = [=, id = base.rsvId](const FMasterDto &current) {
        StayDesk::updateReservationDatesFromRooms(id, {sessionContext(), [cancelled, current] { cancelled(current); }},
                                                  done);
    };
    const auto cancelRoomOnly = [=, id = base.id] {
        FMasterFacadeService::cancelResrvDetailSingle(id, {}, {}, {sessionContext(), updateReservation}, done);
    };
    const auto handleReservation = [=, &shownStay, id = base.id](std::optional<FMasterDto> reservation) {
        if (!reservation || reservation->masterBase.sta != StaySta::RESERVED)
            return cancelRoomOnly();
        reservation->masterLinkList.removeIf([id](const FMasterDto &line) { return line.masterBase.id == id; });
        if (hasUncancelledRooms(*reservation))
            return cancelRoomOnly();
        const auto handleReservationCancelled = done.withReplyHandler(
            [&shownStay, cancelledReservation = *reservation,
             depositNotice = MivoUtil::appendDepositNotice({}, MivoUtil::depositAffectedByCancellation(*reservation))] {
                dismissNoticesOfOutdatedCards(*shownStay);
                CardHolds::showCancelledStayHoldNotices(*shownStay);
                CardHolds::showCancelledStayHoldNotices(cancelledReservation);
                shownStay.fetchAndMerge();
                if (!depositNotice.isEmpty())
                    TheAlert::show(depositNotice);
            });
        FMasterFacadeService::cancelResrv(reservation->masterBase.id, {}, {}, "F", handleReservationCancelled);
    };
    const auto cancel = [=, isReserved = hasReservation(context), reservation = base.rsvId] {
        if (isReserved)
            StayDesk::load(reservation, {sessionContext(), handleReservation}, done);
        else
            cancelRoomOnly();
    };
    return {sessionContext(), cancel, done.failureCallback()};
}

enum class CheckInCancellation { BackToReservation, CancelRoom };

ActionFunction<ActionContext> createCheckInCancellationCall(ShownStay &shownStay, CheckInCancellation kind)
{
    return [&shownStay, kind](const ActionContext &context, const CompletionHandler &done) {
        const bool backToReservation = kind == CheckInCancellation::BackToReservation;
        const Callback<FMasterDto> showCancelledStay = makeCancellationReplyHandler(shownStay, done);
        if (backToReservation || !hasReservation(context))
            return FMasterFacadeService::cancelCheckIn(context.stay.masterBase.id, backToReservation, showCancelledStay,
                                                       done);
        // A guest with a reservation is first set back to reserved. Then the room is cancelled, unless the guest has
        // left meanwhile.
        const auto handleCancelled = [showCancelledStay, cancel = createReservedRoomCancellationCall(
                                                             shownStay, context, done)](const FMasterDto &current) {
            if (current.masterBase.sta == StaySta::RESERVED)
                cancel();
            else
                showCancelledStay(current);
        };
        FMasterFacadeService::cancelCheckIn(context.stay.masterBase.id, true, {sessionContext(), handleCancelled},
                                            done);
    };
}

// Returns a function that creates the question before an action, with the names of all affected guests. An action on
// the main guest also affects co-guests with the same status. If `givesUpRoom`, it also affects co-guests who haven't
// arrived yet.
auto createQuestionWithGuestNames(const char *question, bool givesUpRoom = false)
{
    return [=](const ActionContext &context) {
        auto names = context.names();
        for (const auto &sharer : context.stay.masterLiveList) {
            const auto &sta = sharer.masterBase.sta;
            const bool isStatusAffected =
                sta == context.stay.masterBase.sta || (givesUpRoom && sta == StaySta::RESERVED);
            if (context.stay.isMainGuest() && isStatusAffected)
                names << sharer.masterGuest.name;
        }
        return TheAlert::formatQuestionWithNames(Language::text(question), names);
    };
}

// A co-guest can't cancel the main guest's room.
bool canCancelReservedRoom(const ActionContext &context) { return hasReservation(context) && !context.stay.isSharer(); }

// Removes the stay from its group. The stay loses the group's rate, so the step with the rate is shown next.
void removeStayFromGroup(ShownStay &shownStay, const CompletionHandler &done)
{
    const auto showRates = [&shownStay, done] {
        shownStay.fetchAndMerge({&shownStay, [&shownStay, done](const FMasterDto &) {
                                     Q_EMIT shownStay.stepRequested(StaticConst::MASTER_STEP3);
                                     done();
                                 }});
    };
    const auto removeFromGroup = [&shownStay, showRates](const FMasterDto &current) {
        FMasterFacadeService::outGroup(current, {&shownStay, showRates});
    };
    StayDesk::fetchAndMergeStay(shownStay.loadedRecord(), {&shownStay, removeFromGroup}, done.failureCallback());
}

// Lists the groups that are reserved or in the house.
void fetchActiveGroups(const SuggestedRecordsCallback &answer)
{
    MasterQueryDto query;
    query.rsvClass = StayClass::GROUP;
    FMasterFacadeService::listReserve1(query, 1, 0, StayLists::serverListNumber(StayLists::Reservations), {},
                                       {sessionContext(), [answer](const Container &groups) {
                                            QVariantList rows;
                                            for (const auto &group : groups.results)
                                                rows << QVariantMap{{"id", value(group, "accnt")},
                                                                    {"descript", value(group, "username")},
                                                                    {"arr", value(group, "arr")},
                                                                    {"dep", value(group, "dep")}};
                                            answer(rows);
                                        }});
}

Tile *createJoinGroupForm(ShownStay &shownStay)
{
    return new StayFormTile(
        shownStay,
        {{"group",
          "group",
          new SuggestDataInput(SuggestGroupAccnt, fetchActiveGroups),
          {.check = required("group_missing")}}},
        [](const FMasterDto &) {
            return QVariant(QVariantMap{{"group", ""}});
        },
        [&shownStay](const FormEdits &input, const CompletionHandler &done) {
            const auto joinGroup = [&shownStay, done,
                                    group = Num(value(input.record, "group").toDouble())](const FMasterDto &current) {
                FMasterFacadeService::inGroup(group, current, {&shownStay, [&shownStay, done](const QVariant &) {
                                                                   shownStay.fetchAndMerge();
                                                                   done();
                                                               }});
            };
            StayDesk::fetchAndMergeStay(shownStay.loadedRecord(), {&shownStay, joinGroup}, done.failureCallback());
        });
}

void payNightsWithCardAndReload(ShownStay &shownStay, const CardBalanceChangeRequest &payment,
                                const CompletionHandler &done)
{
    payment(done.withReplyHandler([&shownStay] { shownStay.fetchAndMerge(); }), done);
}

// Pays nights with the points of a member's card. The server chooses the nights. The holder of the card has to confirm
// the payment.
Tile *createPayWithPointsForm(ShownStay &shownStay)
{
    return new StayFormTile(
        shownStay, {{"card", "vip_no_colon", new QLabel}},
        [](const FMasterDto &stay) {
            return QVariant(QVariantMap{{"card", stay.memberCardNumbers().join(u'，')}});
        },
        [&shownStay](const FormEdits &, const CompletionHandler &done) {
            const Callback<> pay{&shownStay, [&shownStay, done] {
                                     payNightsWithCardAndReload(shownStay,
                                                                CardBalanceChangeRequest::createPointsPaymentForNights(
                                                                    shownStay.loadedRecord(), createUniqueTimestamp()),
                                                                done);
                                 }};
            const auto confirmPayment = [=](const std::optional<MemberWithCardDto> &member) {
                if (!member) {
                    TheAlert::show(Language::text("card_unavailable"));
                    return;
                }
                const auto &card = member->cardInfoDto.cardBase;
                TheAlert::confirm(Language::text("points_pay_nights",
                                                 card.cardNo + u' ' + member->memberInfoDto.memberBase.name,
                                                 card.points()),
                                  {sessionContext(), [=] { verifyCardHolder(*member, PaymentKind::Points, {}, pay); }});
            };
            CardFacadeService::findPersonWithCardByCardNo(shownStay.loadedRecord().memberCardNumbers().value(0), "F",
                                                          {&shownStay, confirmPayment}, done.failureCallback());
        });
}

bool hasMemberCard(const ActionContext &context) { return !context.stay.memberCardNumbers().isEmpty(); }

} // namespace

StayActionContext StayActionContext::fromStay(const FMasterDto &stay) { return {stay, stay.isHistory()}; }

QList<Action<StayActionContext>> stayActions(ShownStay &shownStay)
{
    return {
        {.caption = "account",
         .icon = "bill",
         .isEnabledInHistory = true,
         .execute = [&shownStay] { Q_EMIT shownStay.stepRequested(StaticConst::MASTER_STEP6); }},
        {.caption = "in_live",
         .icon = "walkIn",
         .isShown = createStatusCheck(StatusGroup::reserved),
         .isEnabled = createStatusCheck(StatusGroup::reserved),
         .permission = "recept!fit!ci",
         .refusalReason = [](const ActionContext &context) { return earlyCheckInRefusalReason(context.stay); },
         .prepare =
             [&shownStay](const CompletionHandler &proceed) {
                 shownStay.saveThenRun({&shownStay, [&shownStay, proceed] {
                                            MasterIdNoLiving::confirmDuplicateIdNo(
                                                shownStay->masterBase, shownStay->masterGuest.idNo,
                                                {sessionContext(), [proceed](bool isConfirmed) {
                                                     if (isConfirmed)
                                                         proceed();
                                                 }});
                                        }});
             },
         .execute = [&shownStay](const ActionContext &context,
                                 const CompletionHandler &done) { checkInReservedGuest(shownStay, context, done); }},
        {.caption = "re_in_live",
         .icon = "walkIn",
         .isShown = createStatusCheck(u"STOXD"), // departed, cancelled or deleted
         .isEnabled = createStatusCheck(StatusGroup::departed),
         .execute = [&shownStay](const ActionContext &context,
                                 const CompletionHandler &done) { checkInAgain(shownStay, context, done); },
         .successMessage = "re_inlive_succ"},
        {.caption = "change_house_title",
         .icon = "move",
         .shortcut = 'H',
         .isShown =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::inHouse) && !context.isArchived;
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
         .isEnabled = createNonHouseAccountStatusCheck(StatusGroup::inHouse),
         .makeFormTile = createRecordsTileFactory(shownStay, wakeUpCallListDefinition)},
        {.caption = "message",
         .icon = "message",
         .shortcut = 'M',
         .isEnabled = createNonHouseAccountStatusCheck(StatusGroup::reservedOrInHouse),
         .makeFormTile = createRecordsTileFactory(shownStay, guestMessageListDefinition)},
        {.caption = "remark",
         .icon = "note",
         .isEnabled = createStatusCheck(StatusGroup::notCancelled),
         .isEnabledInHistory = true,
         .makeFormTile = [&shownStay]() -> Tile * { return createRemarkForm(shownStay); }},
        {.caption = "join_house",
         .icon = "link",
         .isEnabled =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::beforeCheckOut) && !isInGroup(context);
             },
         .permission = "rmlink!q",
         .refusalReason = createPostpaidStayRefusalCheck("credit_stay_not_linked"),
         .makeFormTile = createRecordsTileFactory(shownStay, linkedRoomListDefinition)},
        {.caption = "linked_change",
         .icon = "edit",
         .shortcut = 'N',
         .isShown =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::reservedOrInHouse) && !context.stay.isNew() &&
                        !context.stay.isWholeReservation() && !context.stay.masterLinkList.isEmpty();
             },
         .isEnabled = createNonHouseAccountStatusCheck(StatusGroup::reservedOrInHouse),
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
         .isEnabledInHistory = true,
         .makeFormTile = createRecordsTileFactory(shownStay, rentalListDefinition)},
        {.caption = "roomCheck",
         .icon = "search",
         .shortcut = 'K',
         .isEnabledInHistory = true,
         .makeFormTile = createRecordsTileFactory(shownStay, roomCheckListDefinition)},
        {.caption = "cyc_recieve_cost",
         .icon = "refresh",
         .shortcut = 'Y',
         .isEnabled = createNonHouseAccountStatusCheck(StatusGroup::reservedOrInHouse),
         .makeFormTile = createRecordsTileFactory(shownStay, fixedChargeListDefinition)},
        {.caption = "attachment",
         .icon = "picture",
         .shortcut = 'U',
         .isEnabledInHistory = true,
         .makeFormTile = createRecordsTileFactory(shownStay, attachmentListDefinition)},
        {.caption = "e_coupons",
         .icon = "gift",
         .shortcut = 'Q',
         .isShown = createStatusCheck(StatusGroup::reservedOrInHouse),
         .isEnabledInHistory = true,
         .makeFormTile = createRecordsTileFactory(shownStay, couponList)},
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
        {.caption = "part_time",
         .icon = "clock",
         .isShown =
             [](const ActionContext &context) {
                 return context.stay.isDayuse() && context.stay.valueMap.value("memberParttime") == "T";
             },
         .isEnabledInHistory = true,
         .makeFormTile = [&shownStay]() -> Tile * {
             return createStayFieldsFormTile(shownStay, {{"masterBase.dep", "leaving_colon", new DateTimeField}});
         }},
        {.caption = "tour_plan",
         .icon = "luggage",
         .isShown = [](const ActionContext &context) { return !context.stay.masterBase.tourNo.trimmed().isEmpty(); },
         .isEnabledInHistory = true,
         .execute = [](const ActionContext &context) { (new TourPlanWnd(context.stay.masterBase.tourNo))->open(); }},
        {.caption = "invoice",
         .icon = "print",
         .isShown = [](const ActionContext &) { return Views::hasScreen(StaticConst::CLIENT_INVOICE); },
         .isEnabledInHistory = true,
         .execute =
             [](const ActionContext &context) {
                 Views::openClient(StaticConst::CLIENT_INVOICE, QVariant::fromValue(context.stay));
             }},
        {.caption = "in_group",
         .icon = "group",
         .isShown =
             [](const ActionContext &context) {
                 return !isInGroup(context) && !context.hasOneOfStatuses(StatusGroup::cancelledOrNoShow) &&
                        context.stay.masterBase.sta != StaySta::CHECKED_OUT && !context.stay.isDayuse();
             },
         .isEnabled =
             [](const ActionContext &context) {
                 return !isInGroup(context) && !context.hasOneOfStatuses(StatusGroup::cancelledOrNoShow) &&
                        !isPostpaidByMarketplace(context);
             },
         .permission = "recept!fit!mem",
         .makeFormTile = [&shownStay] { return createJoinGroupForm(shownStay); }},
        {.caption = "out_group",
         .icon = "group",
         .isShown = isInGroup,
         .isEnabled =
             [](const ActionContext &context) {
                 return isInGroup(context) && !context.hasOneOfStatuses(StatusGroup::cancelledOrNoShow);
             },
         .permission = "recept!fit!mem",
         .refusalReason =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::reserved) ? "vad_order_state_unavailable" : "";
             },
         .question = "ok_house_out",
         .execute = [&shownStay](const CompletionHandler &done) { removeStayFromGroup(shownStay, done); }},
        {.caption = "resrv_cancel",
         .icon = "close",
         .isShown =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::reserved) && !context.isArchived &&
                        !context.stay.isNew() && !isPostpaidByMarketplace(context);
             },
         .refusalReason = [](const ActionContext &context) { return cancellationRefusalReason(context.stay); },
         .question =
             [](const ActionContext &context) {
                 return MivoUtil::appendDepositNotice(createQuestionWithGuestNames("ok_cancel_master")(context),
                                                      MivoUtil::depositAffectedByCancellation(context.stay));
             },
         .execute =
             [&shownStay](const ActionContext &context, const CompletionHandler &done) {
                 createReservedRoomCancellationCall(shownStay, context, done)();
             }},
        {.caption = "cancel_inlive",
         .icon = "undo",
         .isShown = createStatusCheck(StatusGroup::inHouse),
         .isEnabled = createStatusCheck(StatusGroup::inHouse),
         .permission = "recept!fit!ci!cxl",
         .refusalReason = createPostpaidStayRefusalCheck("credit_stay_not_cancelled_in"),
         .prepare =
             [](const ActionContext &context, const CompletionHandler &proceed) {
                 if (!canCancelReservedRoom(context))
                     return proceed();
                 constexpr bool givesUpRoom = true;
                 const auto question = createQuestionWithGuestNames("ok_cancel_inlive_reserved", givesUpRoom)(context);
                 TheAlert::confirmDefaultNo(question, proceed);
             },
         .question =
             [](const ActionContext &context) {
                 return canCancelReservedRoom(context) ? QString()
                                                       : createQuestionWithGuestNames("ok_cancel_inlive")(context);
             },
         .execute = createCheckInCancellationCall(shownStay, CheckInCancellation::CancelRoom)},
        {.caption = "renew_res",
         .icon = "reservation",
         .isShown =
             [](const ActionContext &context) {
                 return context.hasOneOfStatuses(StatusGroup::inHouse) && hasReservation(context);
             },
         .permission = "resrv!fit!back",
         .question = createQuestionWithGuestNames("ok_renew_res"),
         .execute = createCheckInCancellationCall(shownStay, CheckInCancellation::BackToReservation)},
        {.caption = "log",
         .icon = "history",
         .isShown = [](const ActionContext &context) { return !context.stay.isNew(); },
         .isEnabledInHistory = true,
         .makeFormTile = createRecordsTileFactory(shownStay, changeLogListDefinition)},
    };
}
