#include "screens/stay/actions/stay_actions.h"

#include "app/window/module_area.h"
#include "base/text/language.h"
#include "hotel/calls/underway.h"
#include "hotel/folio/folio_view.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/member/card_changes.h"
#include "hotel/member/member_service.h"
#include "hotel/reservation/blocks.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/stay/stay_service.h"
#include "hotel/stay/stay_text.h"
#include "hotel/stay/stay_time.h"
#include "local/options.h"
#include "screens/cards/card_holder_check.h"
#include "screens/cashier/payments/held_cards.h"
#include "screens/rooms/doorcard/door_card_make.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/actions/attachments.h"
#include "screens/stay/actions/day_use_tile.h"
#include "screens/stay/actions/linked_change.h"
#include "screens/stay/actions/room_change_tile.h"
#include "screens/stay/actions/stay_form.h"
#include "screens/stay/actions/stay_records.h"
#include "screens/stay/actions/tour_plan.h"
#include "screens/stay/folio/deposit_move.h"
#include "screens/stay/saving/check_ins.h"
#include "screens/stay/saving/same_id_panel.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/forms/step_form.h"
#include "ui/panels/the_alert.h"

#include <QLabel>

namespace {

using Stay = StayAtHand;
using Call = std::function<void(const Stay &, const Done &)>;

QObject *login() { return UserManager::whileLoggedIn(); }

auto isSta(const char *states)
{
    return [states = QString::fromLatin1(states)](const Stay &at) { return at.isSta(states); };
}

// For guests with a room, and not for accounts without one.
auto isGuest(const char *states)
{
    return [states = QString::fromLatin1(states)](const Stay &at) {
        return at.isSta(states) && at.stay.masterBase.rsvClass != StayClass::HOUSE_ACCOUNT;
    };
}

bool isCredit(const Stay &at) { return MasterUtil::isTaoBaoFace(at.stay.masterSub); }
bool isReserved(const Stay &at) { return at.stay.masterBase.rsvId.orZero() > 0; }
bool isInGroup(const Stay &at) { return at.stay.masterBase.grpAccnt.orZero() > 0; }

auto whenCredit(const char *refusal)
{
    return [refusal](const Stay &at) { return isCredit(at) ? QString::fromLatin1(refusal) : QString(); };
}

void tellPolice(const FMasterDto &stay)
{
    if (isOn("interface", "send_to_police"))
        for (const auto &guest : QList<FMasterDto>{stay} + stay.masterLiveList)
            if (!guest.masterGuest.idNo.isEmpty())
                MasterUtil::sendDataToPolice(guest, MasterUtil::CHECK_IN, true);
}

// Who isn't in the house needs no other door card.
void forgetCards(const FMasterDto &stay) { OutdatedCards::forget(FolioView{stay}.sharedBy({stay.masterBase.id})); }

// What the hotel answers is the stay as it is now: cancelled, or reserved again.
auto follows(ShownStay &shown, const Done &done)
{
    return done.after([&shown](const FMasterDto &now) {
        shown.merge(now);
        forgetCards(now);
        now.masterBase.sta == StaySta::CANCELLED ? HeldCards::tellCancelled(now) : HeldCards::keep(now);
    });
}

void checkIn(ShownStay &shown, const Stay &at, const Done &done)
{
    CheckIns::reserved(at.stay.masterBase.rsvId, {at.stay.masterBase.id.toString()}, {at.stay.masterBase.rmno},
                       at.stay.masterBase.arr,
                       {&shown,
                        [&shown, done](const std::optional<FMasterDto> &reservation) {
                            shown.reload({&shown, [&shown](const FMasterDto &now) {
                                              if (now.masterBase.sta != StaySta::IN_HOUSE)
                                                  return;
                                              Q_EMIT shown.told(LanguageUtil::getMessage(
                                                  Language::text("stay_checked_in"), now.called()));
                                              shown.whenSaved({&shown, [] {}}); // whose document was read meanwhile
                                          }});
                            if (reservation)
                                offerDeposit(*reservation, "vad_if_together", {&shown, [&shown] { shown.reload(); }});
                            done();
                        }},
                       done);
}

void checkInAgain(ShownStay &shown, const Stay &at, const Done &done)
{
    const auto back = [shown = QPointer(&shown), done, before = at.stay](const FMasterDto &) {
        tellPolice(before);
        HeldCards::keep(before);
        if (!shown)
            return;
        shown->reload({login(), [done, before = before.masterBase](const FMasterDto &now) {
                           if (now.isReservation())
                               Views::openClient(StaticConst::CLIENT_RESRV, QVariant::fromValue(now));
                           done();
                           if (const auto nights = nightsToCheck(before, before.dep); !nights.isEmpty())
                               TheAlert::show(nights);
                       }});
    };
    FMasterFacadeService::reCheckin({}, at.stay.masterBase.id, {login(), back});
}

// Without any room a reservation couldn't be found nor taken back: it goes with the last one, and they come back
// together.
Done cancelsRoom(ShownStay &shown, const Stay &at, const Done &done)
{
    const auto &base = at.stay.masterBase;
    const Reply<FMasterDto> cancelled = follows(shown, done);
    const auto settle = [=, id = base.rsvId](const FMasterDto &now) {
        StayDesk::settleDays(id, {login(), [cancelled, now] { cancelled(now); }}, done);
    };
    const auto alone = [=, id = base.id] {
        FMasterFacadeService::cancelResrvDetailSingle({}, id, {}, {}, {login(), settle}, done);
    };
    const auto look = [=, &shown, id = base.id](std::optional<FMasterDto> reservation) {
        if (!reservation || reservation->masterBase.sta != StaySta::RESERVED)
            return alone();
        reservation->masterLinkList.removeIf([id](const FMasterDto &line) { return line.masterBase.id == id; });
        if (hasRooms(*reservation))
            return alone();
        const auto allCancelled = done.after(
            [&shown, whole = *reservation, kept = MivoUtil::withDeposit({}, MivoUtil::depositOf(*reservation))] {
                forgetCards(*shown);
                HeldCards::tellCancelled(*shown);
                HeldCards::tellCancelled(whole);
                shown.reload();
                if (!kept.isEmpty())
                    TheAlert::show(kept);
            });
        FMasterFacadeService::cancelResrv({}, reservation->masterBase.id, {}, {}, "F", allCancelled);
    };
    const auto cancel = [=, isReserved = isReserved(at), reservation = base.rsvId] {
        isReserved ? StayDesk::load(reservation, false, {login(), look}, done) : alone();
    };
    return {login(), cancel, done.failed()};
}

Call cancelsCheckIn(ShownStay &shown, bool backToReservation)
{
    return [&shown, backToReservation](const Stay &at, const Done &done) {
        const Reply<FMasterDto> show = follows(shown, done);
        if (backToReservation || !isReserved(at))
            return FMasterFacadeService::cancelCheckIn({}, at.stay.masterBase.id, backToReservation, show, done);
        // Who was reserved is so again before the room is cancelled, unless they have left meanwhile.
        const auto undone = [show, cancel = cancelsRoom(shown, at, done)](const FMasterDto &now) {
            now.masterBase.sta == StaySta::RESERVED ? cancel() : show(now);
        };
        FMasterFacadeService::cancelCheckIn({}, at.stay.masterBase.id, true, {login(), undone}, done);
    };
}

// Those who share the room go with its main guest, and who is still expected there where it is lost.
auto asksForRoom(const char *question, bool isLost = false)
{
    return [=](const Stay &at) {
        auto names = at.names();
        for (const auto &sharer : at.stay.masterLiveList)
            if (const auto &sta = sharer.masterBase.sta;
                at.stay.isRoomMain() && (sta == at.stay.masterBase.sta || (isLost && sta == StaySta::RESERVED)))
                names << sharer.masterGuest.name;
        return TheAlert::about(Language::text(question), names);
    };
}

// Who only shares the room leaves it to its main guest.
bool losesReservedRoom(const Stay &at) { return isReserved(at) && !at.stay.isCoGuest(); }

// The rate of the group goes with it, so the next thing to look at is the rate.
void leaveGroup(ShownStay &shown, const Done &done)
{
    const auto left = [&shown, done] {
        shown.reload({&shown, [&shown, done](const FMasterDto &) {
                          Q_EMIT shown.stepAsked(StaticConst::MASTER_STEP3);
                          done();
                      }});
    };
    const auto leave = [&shown, left](const FMasterDto &now) {
        FMasterFacadeService::outGroup({}, now, {&shown, left});
    };
    StayDesk::asItIs(shown.loaded(), {&shown, leave}, done.failed());
}

// Groups that are reserved or in the house.
void listGroups(const SuggestAnswer &answer)
{
    MasterQueryDto query;
    query.rsvClass = StayClass::GROUP;
    FMasterFacadeService::listReserve1({}, query, 1, 0, StayLists::kindOf(StayLists::Reservations), {},
                                       {login(), [answer](const Container &groups) {
                                            QVariantList rows;
                                            for (const auto &group : groups.results)
                                                rows << QVariantMap{{"id", value(group, "accnt")},
                                                                    {"descript", value(group, "username")},
                                                                    {"arr", value(group, "arr")},
                                                                    {"dep", value(group, "dep")}};
                                            answer(rows);
                                        }});
}

Tile *groupEntry(ShownStay &shown)
{
    return new StayForm(
        shown,
        {{"group", "group", new SuggestDataInput(SuggestGroupAccnt, listGroups), {.check = required("group_missing")}}},
        [](const FMasterDto &) {
            return QVariant(QVariantMap{{"group", ""}});
        },
        [&shown](const Typed &typed, const Done &done) {
            const auto enter = [&shown, done,
                                group = Num(value(typed.record, "group").toDouble())](const FMasterDto &now) {
                FMasterFacadeService::inGroup({}, group, now, {&shown, [&shown, done](const QVariant &) {
                                                                   shown.reload();
                                                                   done();
                                                               }});
            };
            StayDesk::asItIs(shown.loaded(), {&shown, enter}, done.failed());
        });
}

void payNights(ShownStay &shown, const CardChange &payment, const Done &done)
{
    payment(done.after([&shown] { shown.reload(); }), done);
}

// The points of the member's card pay the nights that the hotel chooses, and its holder agrees.
Tile *memberPoints(ShownStay &shown)
{
    return new StayForm(
        shown, {{"card", "vip_no_colon", new QLabel}},
        [](const FMasterDto &stay) {
            return QVariant(QVariantMap{{"card", stay.memberCards().join(u'，')}});
        },
        [&shown](const Typed &, const Done &done) {
            const Reply<> pay{
                &shown, [&shown, done] { payNights(shown, CardChange::nights(shown.loaded(), newMoment()), done); }};
            const auto ask = [=](const std::optional<MemberWithCardDto> &member) {
                if (!member)
                    return void(TheAlert::show(Language::text("card_unavailable")));
                const auto &card = member->cardInfoDto.cardBase;
                TheAlert::ask(LanguageUtil::getMessage(Language::text("points_pay_nights"),
                                                       card.cardNo + u' ' + member->memberInfoDto.memberBase.name,
                                                       card.points().toString()),
                              {login(), [=] { askCardHolder(*member, PayKind::Points, {}, pay); }});
            };
            CardFacadeService::findPersonWithCardByCardNo(shown.loaded().memberCards().value(0), "F", {&shown, ask},
                                                          done.failed());
        });
}

bool hasMember(const Stay &at) { return !at.stay.memberCards().isEmpty(); }

} // namespace

StayAtHand StayAtHand::of(const FMasterDto &stay) { return {stay, stay.isHistory()}; }

QList<Action<StayAtHand>> stayActions(ShownStay &shown)
{
    return {
        {.caption = "account",
         .icon = "bill",
         .inHistory = true,
         .call = [&shown](const Stay &, const Done &) { Q_EMIT shown.stepAsked(StaticConst::MASTER_STEP6); }},
        {.caption = "in_live",
         .icon = "walkIn",
         .shows = isSta("R"),
         .works = isSta("R"),
         .right = "recept!fit!ci",
         .refusal = [](const Stay &at) { return earlyRefusal(at.stay); },
         .first =
             [&shown](const Stay &, const Done &goOn) {
                 shown.whenSaved({&shown, [&shown, goOn] {
                                      MasterIdNoLiving::check(shown->masterBase, shown->masterGuest.idNo,
                                                              {login(), [goOn](bool goesOn) {
                                                                   if (goesOn)
                                                                       goOn();
                                                               }});
                                  }});
             },
         .call = [&shown](const Stay &at, const Done &done) { checkIn(shown, at, done); }},
        {.caption = "re_in_live",
         .icon = "walkIn",
         .shows = isSta("STOXD"),
         .works = isSta("STO"),
         .call = [&shown](const Stay &at, const Done &done) { checkInAgain(shown, at, done); },
         .success = "re_inlive_succ"},
        {.caption = "change_house_title",
         .icon = "move",
         .keys = 'H',
         .shows = [](const Stay &at) { return at.isSta(u"I") && !at.history; },
         .form = [&shown]() -> Tile * { return new ChangeRoomTile(shown); }},
        {.caption = "wakeup",
         .icon = "alarm",
         .keys = 'W',
         .shows = [](const Stay &at) { return at.isSta(u"I") && !at.stay.isNew() && !at.stay.isReservation(); },
         .works = isGuest("I"),
         .form = recordsTile(shown, wakeUpCalls)},
        {.caption = "message",
         .icon = "message",
         .keys = 'M',
         .works = isGuest("RI"),
         .form = recordsTile(shown, guestMessages)},
        {.caption = "remark",
         .icon = "note",
         .works = isSta("RISTO"),
         .inHistory = true,
         .form = [&shown]() -> Tile * { return remarkForm(shown); }},
        {.caption = "join_house",
         .icon = "link",
         .works = [](const Stay &at) { return at.isSta(u"RIST") && !isInGroup(at); },
         .right = "rmlink!q",
         .refusal = whenCredit("credit_stay_not_linked"),
         .form = recordsTile(shown, linkedRooms)},
        {.caption = "linked_change",
         .icon = "edit",
         .keys = 'N',
         .shows =
             [](const Stay &at) {
                 return at.isSta(u"IR") && !at.stay.isNew() && !at.stay.isReservation() &&
                        !at.stay.masterLinkList.isEmpty();
             },
         .works = isGuest("IR"),
         .right = "resrv!modify!bat",
         .grantable = true,
         .call =
             [&shown](const Stay &at, const Done &done) {
                 BatchModifyMasterView::open(BatchModifyDto::ofParty(at.stay), {&shown, [&shown, done] {
                                                                                    shown.reload();
                                                                                    done();
                                                                                }});
             }},
        {.caption = "door_card",
         .icon = "key",
         .works = isGuest("RISTO"),
         .right = "door!make",
         .call = [](const Stay &at, const Done &) { DoorCardMake::make(at.stay); }},
        {.caption = "things_rental",
         .icon = "luggage",
         .keys = 'R',
         .inHistory = true,
         .form = recordsTile(shown, rentals)},
        {.caption = "roomCheck",
         .icon = "search",
         .keys = 'K',
         .inHistory = true,
         .form = recordsTile(shown, roomChecks)},
        {.caption = "cyc_recieve_cost",
         .icon = "refresh",
         .keys = 'Y',
         .works = isGuest("RI"),
         .form = recordsTile(shown, fixedCharges)},
        {.caption = "attachment",
         .icon = "picture",
         .keys = 'U',
         .inHistory = true,
         .form = recordsTile(shown, attachments)},
        {.caption = "e_coupons",
         .icon = "gift",
         .keys = 'Q',
         .shows = isSta("IR"),
         .inHistory = true,
         .form = recordsTile(shown, coupons)},
        {.caption = "list_mem_point_label",
         .icon = "member",
         .shows = [](const Stay &at) { return hasMember(at) && at.isSta(u"RI"); },
         .right = "member!pointchange",
         .form = [&shown] { return memberPoints(shown); }},
        {.caption = "stay_day_use",
         .icon = "clock",
         .keys = 'D',
         .works = isSta("RI"),
         .refusal = [](const Stay &at) { return MivoUtil::roomIsOf(at.stay); },
         .form = [&shown]() -> Tile * { return new DayUseToNormalTile(shown); }},
        {.caption = "part_time",
         .icon = "clock",
         .shows = [](const Stay &at) { return at.stay.isDayuse() && at.stay.valueMap.value("memberParttime") == "T"; },
         .inHistory = true,
         .form = [&shown]() -> Tile * {
             return stayForm(shown, {{"masterBase.dep", "leaving_colon", new DateTimeField}});
         }},
        {.caption = "tour_plan",
         .icon = "luggage",
         .shows = [](const Stay &at) { return !at.stay.masterBase.tourNo.trimmed().isEmpty(); },
         .inHistory = true,
         .call = [](const Stay &at, const Done &) { (new TourPlanWnd(at.stay.masterBase.tourNo))->open(); }},
        {.caption = "invoice",
         .icon = "print",
         .shows = [](const Stay &) { return Views::hasClient(StaticConst::CLIENT_INVOICE); },
         .inHistory = true,
         .call = [](const Stay &at,
                    const Done &) { Views::openClient(StaticConst::CLIENT_INVOICE, QVariant::fromValue(at.stay)); }},
        {.caption = "in_group",
         .icon = "group",
         .shows = [](const Stay &at) { return !isInGroup(at) && !at.isSta(u"XNO") && !at.stay.isDayuse(); },
         .works = [](const Stay &at) { return !isInGroup(at) && !at.isSta(u"XN") && !isCredit(at); },
         .right = "recept!fit!mem",
         .form = [&shown] { return groupEntry(shown); }},
        {.caption = "out_group",
         .icon = "group",
         .shows = isInGroup,
         .works = [](const Stay &at) { return isInGroup(at) && !at.isSta(u"XN"); },
         .right = "recept!fit!mem",
         .refusal = [](const Stay &at) { return at.isSta(u"R") ? "vad_order_state_unavailable" : ""; },
         .question = "ok_house_out",
         .call = [&shown](const Stay &, const Done &done) { leaveGroup(shown, done); }},
        {.caption = "resrv_cancel",
         .icon = "close",
         .shows = [](const Stay &at) { return at.isSta(u"R") && !at.history && !at.stay.isNew() && !isCredit(at); },
         .refusal = [](const Stay &at) { return cancelRefusal(at.stay); },
         .question =
             [](const Stay &at) {
                 return MivoUtil::withDeposit(asksForRoom("ok_cancel_master")(at), MivoUtil::depositOf(at.stay));
             },
         .call = [&shown](const Stay &at, const Done &done) { cancelsRoom(shown, at, done)(); }},
        {.caption = "cancel_inlive",
         .icon = "undo",
         .shows = isSta("I"),
         .works = isSta("I"),
         .right = "recept!fit!ci!cxl",
         .refusal = whenCredit("credit_stay_not_cancelled_in"),
         .first =
             [](const Stay &at, const Done &goOn) {
                 losesReservedRoom(at) ? void(TheAlert::offer(asksForRoom("ok_cancel_inlive_reserved", true)(at), goOn))
                                       : goOn();
             },
         .question =
             [](const Stay &at) { return losesReservedRoom(at) ? QString() : asksForRoom("ok_cancel_inlive")(at); },
         .call = cancelsCheckIn(shown, false)},
        {.caption = "renew_res",
         .icon = "reservation",
         .shows = [](const Stay &at) { return at.isSta(u"I") && isReserved(at); },
         .right = "resrv!fit!back",
         .question = asksForRoom("ok_renew_res"),
         .call = cancelsCheckIn(shown, true)},
        {.caption = "log",
         .icon = "history",
         .shows = [](const Stay &at) { return !at.stay.isNew(); },
         .inHistory = true,
         .form = recordsTile(shown, changeLog)},
    };
}
