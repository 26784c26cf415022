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
#include "screens/stay/actions/stay_form.h"
#include "screens/stay/actions/stay_records.h"
#include "screens/stay/actions/tour_plan.h"
#include "screens/stay/folio/deposit_transfer.h"
#include "screens/stay/saving/check_ins.h"
#include "screens/stay/saving/for_each_stay.h"
#include "ui/panels/toast.h"

namespace {

using Rooms = ChosenRooms;

QStringList idsOf(const QList<ResrvListDto> &rooms)
{
    QStringList ids;
    for (const auto &room : rooms)
        if (room.id > 0)
            ids.append(room.id.toString());
    return ids;
}

QStringList namesOf(const QList<ResrvListDto> &rooms)
{
    QStringList names;
    for (const auto &room : rooms)
        names << QStringList{room.rmtype, room.rmno, room.name}.join(u' ').simplified();
    return names;
}

void cancelReservation(const Rooms &chosen, const CompletionHandler &done)
{
    const auto cancelled = done.after([before = *chosen.reservation] { CardHolds::notifyHoldsOfCancelled(before); });
    FMasterFacadeService::cancelResrv({}, chosen.reservation->masterBase.id, {}, {}, "F", cancelled);
}

void recoverReservation(const Rooms &chosen, const CompletionHandler &done)
{
    const auto recovered = done.after([before = *chosen.reservation] { CardHolds::dismissNotices(before); });
    FMasterFacadeService::recoverResrv({}, chosen.reservation->masterBase.id, "F", recovered);
}

// Updates the reservation's dates, because the server doesn't do it for single rooms.
CompletionHandler updateDatesThen(const Rooms &chosen, const CompletionHandler &done)
{
    const auto settle = [done, id = chosen.reservation->masterBase.id] {
        StayDesk::updateReservationDates(id, done, done);
    };
    return {UserManager::sessionContext(), settle, done.failed()};
}

// Cancels rooms with an id one by one, and reduces the block's count for others. Without any room, a reservation
// couldn't be found or restored, so it is cancelled as a whole.
void cancelRooms(const Rooms &chosen, const CompletionHandler &done)
{
    if (chosen.isWholeReservation)
        return cancelReservation(chosen, done);
    const auto cancelNamed = [ids = idsOf(chosen.withStatus(StaySta::RESERVED)), done,
                              settled = updateDatesThen(chosen, done)] {
        if (ids.isEmpty())
            return done();
        forEachStay(
            ids,
            [](Num id, const CompletionHandler &cancelled, const Callback<Fault> &failed) {
                const auto checkStatus = [=](const FMasterDto &current) {
                    const auto &sta = current.masterBase.sta;
                    if (sta == StaySta::CANCELLED)
                        CardHolds::notifyHoldsOfCancelled(current);
                    sta.isEmpty() || sta == StaySta::CANCELLED
                        ? cancelled()
                        : failed(Fault::businessFault(FrontDesk::notExpectedMessage(current.displayName(), sta)));
                };
                FMasterFacadeService::cancelResrvDetailSingle({}, id, {}, {},
                                                              {UserManager::sessionContext(), checkStatus}, failed);
            },
            settled);
    };
    if (const auto left = chosen.reservationWithoutUnarranged())
        StayDesk::save(*left, *chosen.reservation, CompletionHandler(UserManager::sessionContext(), cancelNamed), done);
    else
        cancelNamed();
}

bool hasStatus(const Rooms &chosen, QLatin1String sta) { return chosen.reservation->masterBase.sta == sta; }

// The rooms of a cancelled reservation are only restored together.
bool isReservationCancelled(const Rooms &chosen)
{
    return hasStatus(chosen, StaySta::CANCELLED) || hasStatus(chosen, StaySta::NO_SHOW);
}

// Cancelled rooms and no-shows can be restored.
QList<ResrvListDto> cancelledRooms(const Rooms &chosen)
{
    return chosen.withStatus(StaySta::CANCELLED) + chosen.withStatus(StaySta::NO_SHOW);
}

bool canRestore(const Rooms &chosen)
{
    const auto rooms = cancelledRooms(chosen).size();
    return rooms > 0 && (!isReservationCancelled(chosen) || rooms >= chosen.cancelledCount);
}

// Asks whether to cancel the rooms, and mentions their deposits. If no room would be left, the whole reservation is
// cancelled, so its total deposit is mentioned.
QString cancelRoomsQuestion(const Rooms &chosen)
{
    const auto rooms = chosen.withStatus(StaySta::RESERVED);
    Money deposit(0);
    for (const auto &room : rooms)
        deposit += std::max(room.pay - room.charge, Money(0));
    return MivoUtil::appendDepositNotice(
        TheAlert::questionWithNames(Language::text("resrv_cancel_rooms_ask"), namesOf(rooms)),
        chosen.isWholeReservation ? MivoUtil::totalDeposit(*chosen.reservation) : deposit);
}

QString cancelQuestion(const Rooms &chosen)
{
    return MivoUtil::appendDepositNotice(
        TheAlert::questionWithNames(Language::text("resrv_cancel_ask"), chosen.names()),
        MivoUtil::totalDeposit(*chosen.reservation));
}

// Asks for confirmation if a room that already has a number gets another one. This is only possible for a single
// room.
QString reassignQuestion(const Rooms &chosen)
{
    for (const auto &room : chosen.withChosenNumbers())
        for (const auto &before : chosen.rooms)
            if (room.id > 0 && before.id == room.id && !before.rmno.isEmpty())
                return TheAlert::questionWithNames(
                    LanguageUtil::getMessage(Language::text("resrv_arrange_again"), before.rmno, room.rmno),
                    namesOf({before}));
    return {};
}

// Shows which guests were checked in, because another user may have cancelled some of them.
void showCheckedInGuests(const QStringList &ids, const FMasterDto &reservation)
{
    QStringList guests;
    for (const auto &stay : reservation.masterLinkList)
        if (stay.masterBase.sta == StaySta::IN_HOUSE && ids.contains(stay.masterBase.id.toString()))
            guests << stay.displayName();
    if (!guests.isEmpty())
        showToast(LanguageUtil::getMessage(Language::text("stay_checked_in"), guests.join(", ")));
}

// Returns an error if there are unsaved edits, because the action reloads the reservation and would lose them.
QString unsavedChangesReason(const Rooms &chosen)
{
    return chosen.isChanged ? QStringLiteral("resrv_save_first") : QString();
}

QString cancelBlockedReason(const Rooms &chosen)
{
    const auto why = cancelRefusalReason(*chosen.reservation);
    return why.isEmpty() ? unsavedChangesReason(chosen) : why;
}

} // namespace

const QList<Action<Rooms>> &roomActions()
{
    static const QList<Action<Rooms>> table{
        {.caption = "resrv_arrange",
         .keys = 'R',
         .isEnabled = [](const Rooms &chosen) { return !chosen.withChosenNumbers().isEmpty(); },
         .permission = "resrv!fit!edit",
         .refusalReason = unsavedChangesReason,
         .question = reassignQuestion,
         .call =
             [](const Rooms &chosen, const CompletionHandler &done) {
                 FMasterFacadeService::saveOrUpdateArrangedRooms({}, chosen.withChosenNumbers(), done);
             }},
        {.caption = "resrv_arrange_all",
         .keys = 'Z',
         .isEnabled = [](const Rooms &chosen) { return chosen.hasUnarranged(); },
         .permission = "resrv!fit!edit",
         .refusalReason = unsavedChangesReason,
         .call =
             [](const Rooms &chosen, const CompletionHandler &done) {
                 auto rooms = toServerFormat(chosen.withStatus(StaySta::RESERVED));
                 rooms.removeIf([](const ResrvListDto &room) { return !room.rmno.isEmpty(); });
                 FMasterFacadeService::autoArrangeRooms({}, rooms, "F", done);
             }},
        {.caption = "resrv_unarrange",
         .isEnabled = [](const Rooms &chosen) { return !chosen.withoutNumbers().isEmpty(); },
         .permission = "resrv!fit!edit",
         .refusalReason = unsavedChangesReason,
         .call =
             [](const Rooms &chosen, const CompletionHandler &done) {
                 FMasterFacadeService::saveOrUpdateArrangedRooms({}, chosen.withoutNumbers(), done);
             }},
        {.caption = "resrv_check_in",
         .keys = 'I',
         .isEnabled = [](const Rooms &chosen) { return !chosen.readyForCheckIn().isEmpty(); },
         .permission = "recept!fit!ci",
         .refusalReason = unsavedChangesReason,
         .call =
             [](const Rooms &chosen, const CompletionHandler &done) {
                 const auto ready = chosen.readyForCheckIn();
                 const auto ids = idsOf(ready);
                 QStringList numbers;
                 for (const auto &room : ready)
                     numbers << room.rmno;
                 CheckIns::checkInReserved(chosen.reservation->masterBase.id, ids, numbers,
                                           FrontDesk::latestArrival(toVariantRows(ready)),
                                           {UserManager::sessionContext(),
                                            [done, ids](const std::optional<FMasterDto> &reservation) {
                                                done();
                                                if (!reservation)
                                                    return;
                                                showCheckedInGuests(ids, *reservation);
                                                offerDepositTransfer(*reservation, "vad_if_together", done);
                                            }},
                                           done);
             }},
        {.caption = "quick_reg_model",
         .isEnabled = [](const Rooms &chosen) { return !chosen.arranged().isEmpty(); },
         .permission = "recept!fit!ci",
         .refusalReason = unsavedChangesReason,
         .call =
             [](const Rooms &chosen, const CompletionHandler &) {
                 Views::openClient(StaticConst::CLIENT_MASTER_QUICK, QVariant::fromValue(chosen.arranged()));
             }},
        {.caption = "resrv_cancel_rooms",
         .isEnabled = [](const Rooms &chosen) { return !chosen.withStatus(StaySta::RESERVED).isEmpty(); },
         .permission = "resrv!fit!edit",
         .refusalReason = cancelBlockedReason,
         .question = cancelRoomsQuestion,
         .call = cancelRooms},
        {.caption = "resrv_recover_rooms",
         .isEnabled = canRestore,
         .permission = "resrv!fit!edit",
         .refusalReason = unsavedChangesReason,
         .call =
             [](const Rooms &chosen, const CompletionHandler &done) {
                 if (isReservationCancelled(chosen))
                     return recoverReservation(chosen, done);
                 QVariantList ids;
                 for (const auto &id : idsOf(cancelledRooms(chosen)))
                     ids.append(id.toDouble());
                 const auto keep = [ids, rooms = chosen.reservation->masterLinkList] {
                     for (const auto &room : rooms)
                         if (ids.contains(room.masterBase.id.toDouble()))
                             CardHolds::dismissNotices(room);
                 };
                 FMasterFacadeService::recoverResrvDetail({}, ids, updateDatesThen(chosen, done).after(keep));
             }},
    };
    return table;
}

QList<Action<Rooms>> reservationActions(ShownStay &shown, const std::function<void()> &postFee)
{
    const auto isGroup = [](const Rooms &chosen) {
        const auto &base = chosen.reservation->masterBase;
        return base.rsvClass == StayClass::GROUP || base.id == base.grpAccnt;
    };
    return {
        {.caption = "message", .icon = "message", .keys = 'M', .makeForm = makeRecordsTile(shown, guestMessages)},
        {.caption = "remark",
         .icon = "note",
         .isEnabledInHistory = true,
         .makeForm = [&shown]() -> Tile * { return remarkForm(shown); }},
        {.caption = "cyc_recieve_cost",
         .icon = "refresh",
         .keys = 'Y',
         .makeForm = makeRecordsTile(shown, fixedCharges)},
        {.caption = "attachment",
         .icon = "copy",
         .isEnabledInHistory = true,
         .makeForm = makeRecordsTile(shown, attachments)},
        {.caption = "log",
         .icon = "history",
         .isEnabledInHistory = true,
         .makeForm = makeRecordsTile(shown, changeLog)},
        {.caption = "team_fee",
         .icon = "cash",
         .isShown = isGroup,
         .call = [postFee](const Rooms &, const CompletionHandler &) { postFee(); }},
        {.caption = "grp_bill",
         .icon = "print",
         .isShown = isGroup,
         .isEnabledInHistory = true,
         .permission = "bill!fo",
         .call =
             [&shown](const Rooms &, const CompletionHandler &) {
                 shown.fetchLatest({&shown, [&shown](const FMasterDto &) {
                                        BillPrintWndPM::printBill(
                                            {"GROUP_BILL", shown->masterBase.id.toString(), groupBillData(*shown)});
                                    }});
             }},
        {.caption = "tour_plan",
         .icon = "calendar",
         .isShown = [](const Rooms &chosen) { return !chosen.reservation->masterBase.tourNo.isEmpty(); },
         .isEnabledInHistory = true,
         .call = [](const Rooms &chosen,
                    const CompletionHandler &) { (new TourPlanWnd(chosen.reservation->masterBase.tourNo))->open(); }},
        {.caption = "resrv_cancel",
         .icon = "close",
         .isShown = [](const Rooms &chosen) { return hasStatus(chosen, StaySta::RESERVED); },
         .permission = "resrv!fit!edit",
         .refusalReason = cancelBlockedReason,
         .question = cancelQuestion,
         .call = cancelReservation,
         .isWide = true},
        {.caption = "resrv_unlock",
         .icon = "lock",
         .isShown = [](const Rooms &chosen) { return chosen.reservation->locked == u"T"; },
         .question = "resrv_unlock_ask",
         .call =
             [](const Rooms &chosen, const CompletionHandler &done) {
                 MasterFacadeService::updateUnlockedById({}, chosen.reservation->masterBase.id, done);
             }},
        {.caption = "resrv_recover",
         .icon = "undo",
         .isShown = isReservationCancelled,
         .permission = "resrv!fit!edit",
         .call = recoverReservation,
         .isWide = true},
    };
}
