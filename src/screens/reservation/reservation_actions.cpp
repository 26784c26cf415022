#include "screens/reservation/reservation_actions.h"

#include "app/window/module_area.h"
#include "base/rows.h"
#include "hotel/reservation/confirmation.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/stay/stay_service.h"
#include "hotel/stay/stay_text.h"
#include "screens/cashier/bills/print_bills.h"
#include "screens/cashier/payments/held_cards.h"
#include "screens/stay/actions/attachments.h"
#include "screens/stay/actions/stay_form.h"
#include "screens/stay/actions/stay_records.h"
#include "screens/stay/actions/tour_plan.h"
#include "screens/stay/folio/deposit_move.h"
#include "screens/stay/saving/check_ins.h"
#include "screens/stay/saving/for_each_stay.h"
#include "ui/panels/passing_note.h"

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

void cancelReservation(const Rooms &chosen, const Done &done)
{
    const auto cancelled = done.after([before = *chosen.reservation] { HeldCards::tellCancelled(before); });
    FMasterFacadeService::cancelResrv({}, chosen.reservation->masterBase.id, {}, {}, "F", cancelled);
}

void recoverReservation(const Rooms &chosen, const Done &done)
{
    const auto recovered = done.after([before = *chosen.reservation] { HeldCards::keep(before); });
    FMasterFacadeService::recoverResrv({}, chosen.reservation->masterBase.id, "F", recovered);
}

// Those that go or come back by their own ids leave the days of the reservation as they were.
Done settlesDays(const Rooms &chosen, const Done &done)
{
    const auto settle = [done, id = chosen.reservation->masterBase.id] { StayDesk::settleDays(id, done, done); };
    return {UserManager::whileLoggedIn(), settle, done.failed()};
}

// Each goes by its own id, and those that are only a count by their block. Without any room a reservation couldn't be
// found nor taken back.
void cancelRooms(const Rooms &chosen, const Done &done)
{
    if (chosen.isAll)
        return cancelReservation(chosen, done);
    const auto cancelNamed = [ids = idsOf(chosen.in(StaySta::RESERVED)), done, settled = settlesDays(chosen, done)] {
        if (ids.isEmpty())
            return done();
        forEachStay(
            ids,
            [](Num id, const Done &one, const Reply<Fault> &failed) {
                const auto look = [=](const FMasterDto &now) {
                    const auto &sta = now.masterBase.sta;
                    if (sta == StaySta::CANCELLED)
                        HeldCards::tellCancelled(now);
                    sta.isEmpty() || sta == StaySta::CANCELLED
                        ? one()
                        : failed(Fault::business(FrontDesk::notExpected(now.called(), sta)));
                };
                FMasterFacadeService::cancelResrvDetailSingle({}, id, {}, {}, {UserManager::whileLoggedIn(), look},
                                                              failed);
            },
            settled);
    };
    if (const auto left = chosen.withoutUnnamed())
        StayDesk::save(*left, *chosen.reservation, Done(UserManager::whileLoggedIn(), cancelNamed), done);
    else
        cancelNamed();
}

bool isSta(const Rooms &chosen, QLatin1String sta) { return chosen.reservation->masterBase.sta == sta; }

// A reservation's rooms come back with it, and none of several alone.
bool isGone(const Rooms &chosen) { return isSta(chosen, StaySta::CANCELLED) || isSta(chosen, StaySta::NO_SHOW); }

// Who was cancelled or didn't come, and may be taken back.
QList<ResrvListDto> gone(const Rooms &chosen) { return chosen.in(StaySta::CANCELLED) + chosen.in(StaySta::NO_SHOW); }

bool canComeBack(const Rooms &chosen)
{
    const auto rooms = gone(chosen).size();
    return rooms > 0 && (!isGone(chosen) || rooms >= chosen.gone);
}

// Without any room the reservation is cancelled, too.
QString askCancelRooms(const Rooms &chosen)
{
    const auto rooms = chosen.in(StaySta::RESERVED);
    Money deposit(0);
    for (const auto &room : rooms)
        deposit += std::max(room.pay - room.charge, Money(0));
    return MivoUtil::withDeposit(TheAlert::about(Language::text("resrv_cancel_rooms_ask"), namesOf(rooms)),
                                 chosen.isAll ? MivoUtil::depositOf(*chosen.reservation) : deposit);
}

QString askCancel(const Rooms &chosen)
{
    return MivoUtil::withDeposit(TheAlert::about(Language::text("resrv_cancel_ask"), chosen.names()),
                                 MivoUtil::depositOf(*chosen.reservation));
}

// One alone may get another number.
QString askAgain(const Rooms &chosen)
{
    for (const auto &room : chosen.numbered())
        for (const auto &before : chosen.rooms)
            if (room.id > 0 && before.id == room.id && !before.rmno.isEmpty())
                return TheAlert::about(
                    LanguageUtil::getMessage(Language::text("resrv_arrange_again"), before.rmno, room.rmno),
                    namesOf({before}));
    return {};
}

// A colleague may have cancelled one of them meanwhile.
void tellCheckedIn(const QStringList &ids, const FMasterDto &reservation)
{
    QStringList guests;
    for (const auto &stay : reservation.masterLinkList)
        if (stay.masterBase.sta == StaySta::IN_HOUSE && ids.contains(stay.masterBase.id.toString()))
            guests << stay.called();
    if (!guests.isEmpty())
        sayInPassing(LanguageUtil::getMessage(Language::text("stay_checked_in"), guests.join(", ")));
}

// Reading the reservation again would take away what was typed.
QString unsaved(const Rooms &chosen) { return chosen.isChanged ? QStringLiteral("resrv_save_first") : QString(); }

QString notToCancel(const Rooms &chosen)
{
    const auto why = cancelRefusal(*chosen.reservation);
    return why.isEmpty() ? unsaved(chosen) : why;
}

} // namespace

const QList<Action<Rooms>> &roomActions()
{
    static const QList<Action<Rooms>> table{
        {.caption = "resrv_arrange",
         .keys = 'R',
         .works = [](const Rooms &chosen) { return !chosen.numbered().isEmpty(); },
         .right = "resrv!fit!edit",
         .refusal = unsaved,
         .question = askAgain,
         .call =
             [](const Rooms &chosen, const Done &done) {
                 FMasterFacadeService::saveOrUpdateArrangedRooms({}, chosen.numbered(), done);
             }},
        {.caption = "resrv_arrange_all",
         .keys = 'Z',
         .works = [](const Rooms &chosen) { return chosen.hasUnarranged(); },
         .right = "resrv!fit!edit",
         .refusal = unsaved,
         .call =
             [](const Rooms &chosen, const Done &done) {
                 auto rooms = asSent(chosen.in(StaySta::RESERVED));
                 rooms.removeIf([](const ResrvListDto &room) { return !room.rmno.isEmpty(); });
                 FMasterFacadeService::autoArrangeRooms({}, rooms, "F", done);
             }},
        {.caption = "resrv_unarrange",
         .works = [](const Rooms &chosen) { return !chosen.withoutNumbers().isEmpty(); },
         .right = "resrv!fit!edit",
         .refusal = unsaved,
         .call =
             [](const Rooms &chosen, const Done &done) {
                 FMasterFacadeService::saveOrUpdateArrangedRooms({}, chosen.withoutNumbers(), done);
             }},
        {.caption = "resrv_check_in",
         .keys = 'I',
         .works = [](const Rooms &chosen) { return !chosen.ready().isEmpty(); },
         .right = "recept!fit!ci",
         .refusal = unsaved,
         .call =
             [](const Rooms &chosen, const Done &done) {
                 const auto ready = chosen.ready();
                 const auto ids = idsOf(ready);
                 QStringList numbers;
                 for (const auto &room : ready)
                     numbers << room.rmno;
                 CheckIns::reserved(chosen.reservation->masterBase.id, ids, numbers,
                                    FrontDesk::arrivalOf(asRows(ready)),
                                    {UserManager::whileLoggedIn(),
                                     [done, ids](const std::optional<FMasterDto> &reservation) {
                                         done();
                                         if (!reservation)
                                             return;
                                         tellCheckedIn(ids, *reservation);
                                         offerDeposit(*reservation, "vad_if_together", done);
                                     }},
                                    done);
             }},
        {.caption = "quick_reg_model",
         .works = [](const Rooms &chosen) { return !chosen.arranged().isEmpty(); },
         .right = "recept!fit!ci",
         .refusal = unsaved,
         .call =
             [](const Rooms &chosen, const Done &) {
                 Views::openClient(StaticConst::CLIENT_MASTER_QUICK, QVariant::fromValue(chosen.arranged()));
             }},
        {.caption = "resrv_cancel_rooms",
         .works = [](const Rooms &chosen) { return !chosen.in(StaySta::RESERVED).isEmpty(); },
         .right = "resrv!fit!edit",
         .refusal = notToCancel,
         .question = askCancelRooms,
         .call = cancelRooms},
        {.caption = "resrv_recover_rooms",
         .works = canComeBack,
         .right = "resrv!fit!edit",
         .refusal = unsaved,
         .call =
             [](const Rooms &chosen, const Done &done) {
                 if (isGone(chosen))
                     return recoverReservation(chosen, done);
                 QVariantList ids;
                 for (const auto &id : idsOf(gone(chosen)))
                     ids.append(id.toDouble());
                 const auto keep = [ids, rooms = chosen.reservation->masterLinkList] {
                     for (const auto &room : rooms)
                         if (ids.contains(room.masterBase.id.toDouble()))
                             HeldCards::keep(room);
                 };
                 FMasterFacadeService::recoverResrvDetail({}, ids, settlesDays(chosen, done).after(keep));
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
        {.caption = "message", .icon = "message", .keys = 'M', .form = recordsTile(shown, guestMessages)},
        {.caption = "remark",
         .icon = "note",
         .inHistory = true,
         .form = [&shown]() -> Tile * { return remarkForm(shown); }},
        {.caption = "cyc_recieve_cost", .icon = "refresh", .keys = 'Y', .form = recordsTile(shown, fixedCharges)},
        {.caption = "attachment", .icon = "copy", .inHistory = true, .form = recordsTile(shown, attachments)},
        {.caption = "log", .icon = "history", .inHistory = true, .form = recordsTile(shown, changeLog)},
        {.caption = "team_fee",
         .icon = "cash",
         .shows = isGroup,
         .call = [postFee](const Rooms &, const Done &) { postFee(); }},
        {.caption = "grp_bill",
         .icon = "print",
         .shows = isGroup,
         .inHistory = true,
         .right = "bill!fo",
         .call =
             [&shown](const Rooms &, const Done &) {
                 shown.whenRead(
                     {&shown, [&shown](const FMasterDto &) {
                          BillPrintWndPM::printBill({"GROUP_BILL", shown->masterBase.id.toString(), groupBill(*shown)});
                      }});
             }},
        {.caption = "tour_plan",
         .icon = "calendar",
         .shows = [](const Rooms &chosen) { return !chosen.reservation->masterBase.tourNo.isEmpty(); },
         .inHistory = true,
         .call = [](const Rooms &chosen,
                    const Done &) { (new TourPlanWnd(chosen.reservation->masterBase.tourNo))->open(); }},
        {.caption = "resrv_cancel",
         .icon = "close",
         .shows = [](const Rooms &chosen) { return isSta(chosen, StaySta::RESERVED); },
         .right = "resrv!fit!edit",
         .refusal = notToCancel,
         .question = askCancel,
         .call = cancelReservation,
         .wide = true},
        {.caption = "resrv_unlock",
         .icon = "lock",
         .shows = [](const Rooms &chosen) { return chosen.reservation->locked == u"T"; },
         .question = "resrv_unlock_ask",
         .call =
             [](const Rooms &chosen, const Done &done) {
                 MasterFacadeService::updateUnlockedById({}, chosen.reservation->masterBase.id, done);
             }},
        {.caption = "resrv_recover",
         .icon = "undo",
         .shows = isGone,
         .right = "resrv!fit!edit",
         .call = recoverReservation,
         .wide = true},
    };
}
