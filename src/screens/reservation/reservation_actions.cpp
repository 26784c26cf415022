#include "screens/reservation/reservation_actions.h"

#include "app/window/module_area.h"
#include "base/rows.h"
#include "hotel/reservation/confirmation.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_service.h"
#include "hotel/stay/stay_text.h"
#include "screens/cashier/bills/print_bills.h"
#include "screens/cashier/payments/card_holds.h"
#include "screens/stay/actions/attachments.h"
#include "screens/stay/actions/stay_form_tile.h"
#include "screens/stay/actions/stay_records.h"
#include "screens/stay/actions/tour_plan.h"
#include "screens/stay/folio/deposit_transfer.h"
#include "screens/stay/saving/check_ins.h"
#include "screens/stay/saving/for_each_stay.h"
#include "screens/stay/saving/stay_merge.h"
#include "ui/panels/toast.h"

namespace {

// Some calls have this additional argument, which is always the same. Only the server knows its meaning.
constexpr QLatin1String alwaysF{"F"};

// Returns the ids of the rooms' stays. A room has no stay until it gets a guest or a number. Its id is then 0 or, in
// lists, a negative number.
QStringList collectStayIds(const QList<ResrvListDto> &rooms)
{
    QStringList ids;
    for (const auto &room : rooms)
        if (room.id > 0)
            ids.append(room.id.toString());
    return ids;
}

QStringList roomLabels(const QList<ResrvListDto> &rooms)
{
    QStringList labels;
    for (const auto &room : rooms)
        labels << QStringList{room.rmtype, room.rmno, room.name}.join(u' ').simplified();
    return labels;
}

// Loads the rooms of the reservation again and runs `action` if those that it will send are unchanged. Otherwise, a
// colleague has changed them, and the user gets a message and the current list. For a cancellation, the guests must be
// the same, too.
void runIfRoomsAreUnchanged(const SelectedRooms &selection, const QList<ResrvListDto> &roomsToSend,
                            const CompletionHandler &done, const std::function<void()> &action,
                            bool isCancellation = false)
{
    const auto runOrRefuse = [=](const QList<ResrvListDto> &currentRooms) {
        if (selection.areUnchangedIn(currentRooms, roomsToSend, isCancellation))
            return action();
        const Callback<Fault> failed = done.failureCallback();
        failed(Fault::createLocalBusinessFault(Language::text("rooms_changed_meanwhile")));
    };
    FMasterFacadeService::listDetailResrvListDtoByAccnt(selection.reservation->masterBase.id,
                                                        {done.owner(), runOrRefuse}, done.failureCallback());
}

void cancelReservation(const SelectedRooms &selection, const CompletionHandler &done)
{
    // Tells the user which amounts are still held on the guests' cards.
    const auto cancelled =
        done.withReplyHandler([before = *selection.reservation] { CardHolds::showCancelledStayHoldNotices(before); });
    const QString alwaysEmpty;
    FMasterFacadeService::cancelResrv(selection.reservation->masterBase.id, alwaysEmpty, alwaysEmpty, alwaysF,
                                      cancelled);
}

void restoreCancelledReservation(const SelectedRooms &selection, const CompletionHandler &done)
{
    const auto recovered =
        done.withReplyHandler([before = *selection.reservation] { CardHolds::dismissNotices(before); });
    FMasterFacadeService::recoverResrv(selection.reservation->masterBase.id, alwaysF, recovered);
}

// Returns a handler that updates the reservation's dates and then calls `done`. The server doesn't update them when
// single rooms change.
CompletionHandler createReservationDatesUpdater(const SelectedRooms &selection, const CompletionHandler &done)
{
    const auto updateDates = [done, id = selection.reservation->masterBase.id] {
        StayDesk::updateReservationDatesFromRooms(id, done, done.failureCallback());
    };
    return {UserManager::sessionContext(), updateDates, done.failureCallback()};
}

// Cancels the stay of one room. Fails if the guest has checked in meanwhile.
void cancelRoomStay(Num id, const CompletionHandler &cancelled, const Callback<Fault> &failed)
{
    const auto checkStatus = [=](const FMasterDto &current) {
        const auto &sta = current.masterBase.sta;
        if (sta == StaySta::CANCELLED)
            CardHolds::showCancelledStayHoldNotices(current);
        const bool isReplyEmpty = sta.isEmpty(); // the server has cancelled the stay without returning it
        if (isReplyEmpty || sta == StaySta::CANCELLED)
            cancelled();
        else
            failed(
                Fault::createLocalBusinessFault(FrontDesk::noLongerExpectedMessage(current.roomAndGuestName(), sta)));
    };
    const TextOrNull alwaysNull;
    FMasterFacadeService::cancelResrvDetailSingle(id, alwaysNull, alwaysNull,
                                                  {UserManager::sessionContext(), checkStatus}, failed);
}

// Cancels the selected rooms. Rooms that have a stay of their own are cancelled one by one. For the others, the number
// of rooms in their block is reduced. If no room would remain, the whole reservation is cancelled, because users
// couldn't find or restore a reservation without rooms.
void cancelRooms(const SelectedRooms &selection, const CompletionHandler &done)
{
    if (selection.areAllRoomsSelectedAndReserved)
        return cancelReservation(selection, done);
    const auto stayIds = collectStayIds(selection.roomsWithStayStatus(StaySta::RESERVED));
    const auto updateDates = createReservationDatesUpdater(selection, done);
    const auto cancelStays = [stayIds, updateDates, done] {
        if (stayIds.isEmpty())
            done();
        else
            callServerForEachStay(stayIds, cancelRoomStay, updateDates);
    };
    const auto reservationWithFewerRooms = selection.reservationMinusRoomsWithoutStay();
    const bool areRoomsWithoutStaySelected = reservationWithFewerRooms.has_value();
    if (areRoomsWithoutStaySelected)
        mergeAndSaveEdits(*reservationWithFewerRooms, *selection.reservation,
                          CompletionHandler(UserManager::sessionContext(), cancelStays), done.failureCallback());
    else
        cancelStays();
}

void cancelRoomsIfUnchanged(const SelectedRooms &selection, const CompletionHandler &done)
{
    constexpr bool isCancellation = true;
    runIfRoomsAreUnchanged(
        selection, selection.roomsWithStayStatus(StaySta::RESERVED), done, [=] { cancelRooms(selection, done); },
        isCancellation);
}

bool isReservationInStatus(const SelectedRooms &selection, QLatin1String sta)
{
    return selection.reservation->masterBase.sta == sta;
}

// Whether the whole reservation is cancelled, or no guest has come. Its rooms can only be restored together.
bool isWholeReservationCancelled(const SelectedRooms &selection)
{
    return isReservationInStatus(selection, StaySta::CANCELLED) || isReservationInStatus(selection, StaySta::NO_SHOW);
}

// Returns the selected rooms that can be restored: cancelled rooms and no-shows.
QList<ResrvListDto> restorableRooms(const SelectedRooms &selection)
{
    return selection.roomsWithStayStatus(StaySta::CANCELLED) + selection.roomsWithStayStatus(StaySta::NO_SHOW);
}

bool canRestoreRooms(const SelectedRooms &selection)
{
    const auto selectedRoomCount = restorableRooms(selection).size();
    const bool areAllSelected = selectedRoomCount >= selection.cancelledRoomCountInReservation;
    const bool mustRestoreAllTogether = isWholeReservationCancelled(selection);
    return selectedRoomCount > 0 && (areAllSelected || !mustRestoreAllTogether);
}

// Returns the question whether to cancel the rooms. It mentions their deposits or, if the whole reservation will be
// cancelled, its total deposit.
QString cancelRoomsQuestion(const SelectedRooms &selection)
{
    const auto rooms = selection.roomsWithStayStatus(StaySta::RESERVED);
    Money deposit(0);
    for (const auto &room : rooms)
        deposit += std::max(room.pay - room.charge, Money(0)); // what is left of the payments
    return MivoUtil::appendDepositNotice(
        TheAlert::formatQuestionWithNames(Language::text("resrv_cancel_rooms_ask"), roomLabels(rooms)),
        selection.areAllRoomsSelectedAndReserved ? MivoUtil::depositAffectedByCancellation(*selection.reservation)
                                                 : deposit);
}

QString cancelReservationQuestion(const SelectedRooms &selection)
{
    return MivoUtil::appendDepositNotice(
        TheAlert::formatQuestionWithNames(Language::text("resrv_cancel_ask"), selection.names()),
        MivoUtil::depositAffectedByCancellation(*selection.reservation));
}

// Returns a question if the action would replace the number of a room. This only happens if a single room is selected.
// If there are several, only the rooms without a number get one.
QString reassignRoomNumberQuestion(const SelectedRooms &selection)
{
    for (const auto &newRoom : selection.copyRoomsAndAssignNumbers())
        for (const auto &currentRoom : selection.rooms) {
            const bool isSameRoom = newRoom.id > 0 && currentRoom.id == newRoom.id;
            const bool isNumberReplaced = isSameRoom && !currentRoom.rmno.isEmpty();
            if (isNumberReplaced)
                return TheAlert::formatQuestionWithNames(
                    Language::text("resrv_arrange_again", currentRoom.rmno, newRoom.rmno), roomLabels({currentRoom}));
        }
    return {};
}

// Shows the names of the guests that were checked in. Some of the selected guests may be missing, because another user
// has cancelled their stay.
void showCheckedInGuestsToast(const QStringList &ids, const FMasterDto &reservation)
{
    QStringList guests;
    for (const auto &stay : reservation.masterLinkList)
        if (stay.masterBase.sta == StaySta::IN_HOUSE && ids.contains(stay.masterBase.id.toString()))
            guests << stay.roomAndGuestName();
    if (!guests.isEmpty())
        showToast(Language::text("stay_checked_in", guests.join(", ")));
}

// Returns an error if the reservation has unsaved edits. The action reloads the reservation and would lose them.
QString unsavedChangesError(const SelectedRooms &selection)
{
    return selection.hasUnsavedReservationEdits ? QStringLiteral("resrv_save_first") : QString();
}

QString cancelBlockedReasonKey(const SelectedRooms &selection)
{
    const auto refusal = cancellationRefusalReason(*selection.reservation);
    return refusal.isEmpty() ? unsavedChangesError(selection) : refusal;
}

void assignSelectedRoomNumbers(const SelectedRooms &selection, const CompletionHandler &done)
{
    const auto rooms = selection.copyRoomsAndAssignNumbers();
    const auto assign = [=] { FMasterFacadeService::saveOrUpdateArrangedRooms(rooms, done); };
    // Rooms without a stay have no number that a colleague could have changed.
    const bool hasNothingToCheck = collectStayIds(rooms).isEmpty();
    if (hasNothingToCheck)
        assign();
    else
        runIfRoomsAreUnchanged(selection, rooms, done, assign);
}

// Lets the server assign a number to each selected room that has none.
void assignNumbersAutomatically(const SelectedRooms &selection, const CompletionHandler &done)
{
    // In the list, rooms without a stay have temporary, negative ids, which the server doesn't know.
    auto rooms = removeTemporaryRoomIds(selection.roomsWithStayStatus(StaySta::RESERVED));
    rooms.removeIf([](const ResrvListDto &room) { return !room.rmno.isEmpty(); });
    const auto assign = [rooms, done] { FMasterFacadeService::autoArrangeRooms(rooms, alwaysF, done); };
    runIfRoomsAreUnchanged(selection, rooms, done, assign);
}

void removeRoomNumbers(const SelectedRooms &selection, const CompletionHandler &done)
{
    const auto rooms = selection.copyRoomsAndClearNumbers();
    runIfRoomsAreUnchanged(selection, rooms, done,
                           [=] { FMasterFacadeService::saveOrUpdateArrangedRooms(rooms, done); });
}

void checkInSelectedRooms(const SelectedRooms &selection, const CompletionHandler &done)
{
    const auto readyRooms = selection.roomsReadyForCheckIn();
    QList<CheckIns::SeenStay> stays;
    for (const auto &room : readyRooms)
        stays << CheckIns::SeenStay{room.id.toString(), room.rmno, room.name};
    const auto stayIds = collectStayIds(readyRooms);
    const auto handleCheckedIn = [done, stayIds](const std::optional<FMasterDto> &reservation) {
        done(); // shows the new status of the rooms
        if (!reservation)
            return;
        showCheckedInGuestsToast(stayIds, *reservation);
        // "There is still money on the reservation. Transfer it to one of its rooms?"
        constexpr auto questionKey = "vad_if_together";
        const auto &refreshAfterTransfer = done; // called again, because the transfer changes the reservation
        transferDepositAfterCheckIn(*reservation, questionKey, refreshAfterTransfer);
    };
    CheckIns::checkInReservedStays(selection.reservation->masterBase.id, stays,
                                   {UserManager::sessionContext(), handleCheckedIn}, done.failureCallback());
}

void restoreRooms(const SelectedRooms &selection, const CompletionHandler &done)
{
    if (isWholeReservationCancelled(selection))
        return restoreCancelledReservation(selection, done);
    QVariantList ids; // the server needs numbers instead of texts
    for (const auto &id : collectStayIds(restorableRooms(selection)))
        ids.append(id.toDouble());
    const auto dismissNotices = [ids, rooms = selection.reservation->masterLinkList] {
        for (const auto &room : rooms)
            if (ids.contains(room.masterBase.id.toDouble()))
                CardHolds::dismissNotices(room);
    };
    FMasterFacadeService::recoverResrvDetail(
        ids, createReservationDatesUpdater(selection, done).withReplyHandler(dismissNotices));
}

} // namespace

const QList<Action<SelectedRooms>> &selectedRoomActions()
{
    static const QList<Action<SelectedRooms>> actions{
        {.caption = "resrv_arrange", // "Assign room"
         .shortcut = 'R',
         .isEnabled = [](const SelectedRooms &selection) { return !selection.copyRoomsAndAssignNumbers().isEmpty(); },
         .permission = "resrv!fit!edit",
         .refusalReason = unsavedChangesError,
         .question = reassignRoomNumberQuestion,
         .execute = assignSelectedRoomNumbers},
        {.caption = "resrv_arrange_all", // "Assign automatically"
         .shortcut = 'Z',
         .isEnabled = &SelectedRooms::hasRoomWithoutNumber,
         .permission = "resrv!fit!edit",
         .refusalReason = unsavedChangesError,
         .execute = assignNumbersAutomatically},
        {.caption = "resrv_unarrange", // "Unassign room"
         .isEnabled = [](const SelectedRooms &selection) { return !selection.copyRoomsAndClearNumbers().isEmpty(); },
         .permission = "resrv!fit!edit",
         .refusalReason = unsavedChangesError,
         .execute = removeRoomNumbers},
        {.caption = "resrv_check_in",
         .shortcut = 'I',
         .isEnabled = [](const SelectedRooms &selection) { return !selection.roomsReadyForCheckIn().isEmpty(); },
         .permission = "recept!fit!ci",
         .refusalReason = unsavedChangesError,
         .execute = checkInSelectedRooms},
        {.caption = "quick_reg_model", // "Quick check-in"
         .isEnabled = [](const SelectedRooms &selection) { return !selection.reservedRoomsWithNumber().isEmpty(); },
         .permission = "recept!fit!ci",
         .refusalReason = unsavedChangesError,
         .execute =
             [](const SelectedRooms &selection) {
                 Views::openClient(StaticConst::CLIENT_MASTER_QUICK,
                                   QVariant::fromValue(selection.reservedRoomsWithNumber()));
             }},
        {.caption = "resrv_cancel_rooms",
         .isEnabled =
             [](const SelectedRooms &selection) { return !selection.roomsWithStayStatus(StaySta::RESERVED).isEmpty(); },
         .permission = "resrv!fit!edit",
         .refusalReason = cancelBlockedReasonKey,
         .question = cancelRoomsQuestion,
         .execute = cancelRoomsIfUnchanged},
        {.caption = "resrv_recover_rooms", // "Restore rooms"
         .isEnabled = canRestoreRooms,
         .permission = "resrv!fit!edit",
         .refusalReason = unsavedChangesError,
         .execute = restoreRooms},
    };
    return actions;
}

QList<Action<SelectedRooms>> reservationActions(ShownStay &stay, const std::function<void()> &postFee)
{
    const auto isGroup = [](const SelectedRooms &selection) {
        const auto &base = selection.reservation->masterBase;
        const bool isGroupAccount = base.id == base.grpAccnt; // other stays of the group refer to this account
        return base.rsvClass == StayClass::GROUP || isGroupAccount;
    };
    const auto printGroupBill = [&stay] {
        const auto print = [&stay](const FMasterDto &) {
            BillPrintWndPM::printBill(
                {BillScene::TourGroup, stay->masterBase.id.toString(), tourGroupBillTemplateValues(*stay)});
        };
        stay.fetchAndMergeIfChanged({&stay, print});
    };
    return {
        {.caption = "message",
         .icon = "message",
         .shortcut = 'M',
         .makeFormTile = createRecordsTileFactory(stay, guestMessageListDefinition)},
        {.caption = "remark",
         .icon = "note",
         .isEnabledIfArchived = true,
         .makeFormTile = [&stay]() -> Tile * { return createRemarkForm(stay); }},
        {.caption = "cyc_recieve_cost", // "Fixed charge"
         .icon = "refresh",
         .shortcut = 'Y',
         .makeFormTile = createRecordsTileFactory(stay, fixedChargeListDefinition)},
        {.caption = "attachment",
         .icon = "copy",
         .isEnabledIfArchived = true,
         .makeFormTile = createRecordsTileFactory(stay, attachmentListDefinition)},
        {.caption = "log",
         .icon = "history",
         .isEnabledIfArchived = true,
         .makeFormTile = createRecordsTileFactory(stay, changeLogListDefinition)},
        {.caption = "team_fee" /* "Group charges" */, .icon = "cash", .isShown = isGroup, .execute = postFee},
        {.caption = "grp_bill",
         .icon = "print",
         .isShown = isGroup,
         .isEnabledIfArchived = true,
         .permission = "bill!fo",
         .execute = printGroupBill},
        {.caption = "tour_plan",
         .icon = "calendar",
         .isShown = [](const SelectedRooms &selection) { return !selection.reservation->masterBase.tourNo.isEmpty(); },
         .isEnabledIfArchived = true,
         .execute =
             [](const SelectedRooms &selection) {
                 (new TourPlanWnd(selection.reservation->masterBase.tourNo))->open();
             }},
        {.caption = "resrv_cancel",
         .icon = "close",
         .isShown = [](const SelectedRooms &selection) { return isReservationInStatus(selection, StaySta::RESERVED); },
         .permission = "resrv!fit!edit",
         .refusalReason = cancelBlockedReasonKey,
         .question = cancelReservationQuestion,
         .execute = cancelReservation,
         .hasWideTile = true},
        {.caption = "resrv_unlock", // needs no permission
         .icon = "lock",
         .isShown =
             [](const SelectedRooms &selection) {
                 const bool isLockedByBookingCentre = selection.reservation->locked == u"T";
                 return isLockedByBookingCentre;
             },
         .question = "resrv_unlock_ask",
         .execute =
             [](const SelectedRooms &selection, const CompletionHandler &done) {
                 MasterFacadeService::updateUnlockedById(selection.reservation->masterBase.id, done);
             }},
        {.caption = "resrv_recover",
         .icon = "undo",
         .isShown = isWholeReservationCancelled,
         .permission = "resrv!fit!edit",
         .execute = restoreCancelledReservation,
         .hasWideTile = true},
    };
}
