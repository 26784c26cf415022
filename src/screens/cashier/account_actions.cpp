/*
 * Builds the table of things a cashier can do with a folio: settle, suspend, take back a
 * settlement, post, adjust, reverse, split, transfer and add room charges. Each entry pairs rules
 * that read a FolioView with a call that opens a panel or form, or talks to the server. Work that
 * has to wait for the desk or the server is chained through callbacks: a step passes control on by
 * calling `goOn` or `done`, and a step that calls neither ends the action there. Results reach the
 * screen as events that refresh the stay or its lines.
 */
#include "screens/cashier/account_actions.h"

#include "base/language.h"
#include "hotel/cashier/folio_request.h"
#include "hotel/cashier/pos_util.h"
#include "hotel/folio/folio_service.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/housekeeping/rental.h"
#include "hotel/housekeeping/rental_service.h"
#include "hotel/staff/session.h"
#include "hotel/system/constants.h"
#include "hotel/system/event_types.h"
#include "local/options.h"
#include "screens/cashier/folio_form.h"
#include "screens/cashier/settlement_panel.h"
#include "ui/panels/fault_message.h"

namespace {

using View = FolioView;
using Rule = Action<View>::Rule;
using Call = std::function<void(const View &, const Done &)>;

// The comparison is exact, so each caller names the value that switches its behaviour on: "T" for
// showing remarks, "F" for the check of the balance.
bool isOption(const char *item, QLatin1String value)
{
    return LocalDBUtil::getSysOptionByCatalogItem("account", QLatin1String(item)) == value;
}

// House accounts have a check-out right of their own. The table stores this function rather than a
// text, because the answer depends on the stay that is open.
QString right(const View &view)
{
    return view.stay.masterBase.rsvClass == StayClass::HOUSE_ACCOUNT ? "act!h!checkout" : "act!checkout";
}

// The callbacks in these actions are bound to this object, not to a panel or a screen.
QObject *login() { return UserManager::whileLoggedIn(); }

// `lines` holds the ids that a form reports back. An empty list goes out when the caller has no
// particular lines to name, as after settling lines or adding room charges.
void showLines(const QList<Num> &lines) { EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lines); }

// The stay is another one now: left, or back in the house.
void showStay() { EventLocator::dispatchEvent(EventTypes::MASTER_REFRESH, QString(StaticConst::MASTER_STEP6)); }

// What the guests have borrowed; nothing keeps them from leaving.
void askForRentals(const View &view, bool linked, const Done &goOn)
{
    // The same criteria serve for counting and for returning, so the lines that are returned are
    // chosen like those that were counted.
    const auto out = Rental::outWith(view.stay.masterBase.id);
    // Takes the failure of either server call and goes on regardless. Without it, a fault while
    // counting or returning would stop the check-out.
    const Reply<Fault> anyway{login(), [goOn](const Fault &) { goOn(); }};
    RentalFacadeService::countRental(linked, out,
                                     {login(),
                                      [=](Num count) {
                                          // A missing count is treated as zero, and then nobody is
                                          // asked.
                                          if (count.orZero() < 1)
                                              return goOn();
                                          TheAlert::show(Language::text("return_leave_item"), Language::infoAlert(),
                                                         TheAlert::YES | TheAlert::CANCEL, nullptr,
                                                         {login(),
                                                          [=](TheAlert::Button pressed) {
                                                              // Both answers lead on. YES first has the items
                                                              // returned, and CANCEL leaves them as they are;
                                                              // unlike in the question about the remark, CANCEL
                                                              // doesn't stop the settlement here.
                                                              if (pressed == TheAlert::YES)
                                                                  RentalFacadeService::returnRentals(linked, out, goOn,
                                                                                                     anyway);
                                                              else
                                                                  goOn();
                                                          }},
                                                         {.defaultButtonFlag = TheAlert::YES});
                                      }},
                                     anyway);
}

// What should be asked at the desk before somebody leaves.
void askBefore(const QList<View::Room> &rooms, const Done &goOn)
{
    // All rooms go into one request. Three linked rooms give three accounts, but one call and at
    // most one question at the desk.
    FolioRequest request;
    for (const auto &room : rooms)
        request.accounts.append(room.accnt);
    AccountSubFacadeService::getCheckOutPromp(request.dto(), {login(), [goOn](const QStringList &questions) {
                                                                  // With nothing to ask, the chain continues without a
                                                                  // dialog.
                                                                  if (questions.isEmpty())
                                                                      return goOn();
                                                                  // The server's questions are shown together, one per
                                                                  // line, with the request to settle anyway as the
                                                                  // last line. The chain continues from this dialog's
                                                                  // callback only.
                                                                  TheAlert::ask(questions.join(u'\n') + u'\n' +
                                                                                    Language::text("settle_anyway"),
                                                                                {login(), [goOn] { goOn(); }});
                                                              }});
}

// The remark of the stay is shown to who settles it, where the hotel wants it.
void beforeSettling(const View &view, bool linked, const Done &goOn)
{
    // The steps are built from last to first, because each needs the one that follows it. They run
    // in the order remark, rentals, questions of the server, and then `goOn`, which starts the
    // settlement.
    const Done returned(login(), [=] { askBefore(view.rooms(linked), goOn); });
    const Done remarked(login(), [=] { askForRentals(view, linked, returned); });
    const auto &remark = view.stay.masterBase.remark;
    // The remark step is skipped if the option is off or there is no remark; the rentals and the
    // questions still follow.
    if (!isOption("isShowRemark", QLatin1String("T")) || remark.isEmpty())
        return remarked();
    TheAlert::show(remark, Language::text("remark"), TheAlert::OK | TheAlert::CANCEL, nullptr,
                   {login(), [=](TheAlert::Button pressed) {
                        // Any other button ends the action here: `remarked` isn't called, so
                        // nothing is counted, asked or settled.
                        if (pressed == TheAlert::OK)
                            remarked();
                    }});
}

// Makes the call for one of the three entries that settle whole rooms. `linked` decides which
// rooms the view lists, and `choosesRooms` is handed to the panel, so "settle_linked" and
// "settle_rooms" differ in nothing else but their title.
Call settles(const char *title, bool linked, bool choosesRooms = false)
{
    return [=](const View &view, const Done &done) {
        // The panel gets the account and name of each room. The empty list after the rooms is the
        // place where settleLines() passes the ids of the chosen lines.
        QList<SettlementPanel::Room> rooms;
        for (const auto &room : view.rooms(linked))
            rooms.append({room.accnt, room.name});
        (new SettlementPanel({title, view.stay, rooms, {}, choosesRooms},
                             {login(),
                              [done] {
                                  // The stay is refreshed before `done` is called. Settling whole
                                  // rooms can change the stay itself, whereas settleLines()
                                  // refreshes only the lines.
                                  showStay();
                                  done();
                              }},
                             {login(), showLines}))
            ->open();
    };
}

void settleLines(const View &view, const Done &done)
{
    // Only the ids are handed over; the panel gets the stay and the room beside them.
    QList<Num> lines;
    for (const auto &line : view.chosen)
        lines.append(line.id);
    // Chosen lines are settled for this room alone, so the linked rooms are left out. first()
    // requires that the view lists at least one room.
    const auto room = view.rooms(false).first();
    (new SettlementPanel({"settle_lines", view.stay, {{room.accnt, room.name}}, lines},
                         {login(),
                          [done] {
                              showLines({});
                              done();
                          }},
                         {login(), showLines}))
        ->open();
}

// One factory serves all the forms about postings; the entries of the table differ only in `kind`.
Call form(FolioForm::Kind kind)
{
    return [kind](const View &view, const Done &done) {
        // Posting and adjusting create something new, so lines that happen to be selected are not
        // passed to those forms. Reversing, splitting and transferring work on the selected lines
        // and get them.
        const bool aboutLines = kind != FolioForm::Post && kind != FolioForm::Adjust;
        (new FolioForm(kind, view.stay, aboutLines ? view.chosen : QList<AccountTransRmDto>(),
                       {login(),
                        [done](const QList<Num> &lines) {
                            // The form reports the ids of the lines concerned, and these go on to
                            // the grid with the refresh.
                            showLines(lines);
                            done();
                        }}))
            ->open();
    };
}

// Returns the key of the message that explains the refusal, or an empty text if the stay may be
// left open. A permanent stay is refused first, whatever its balance is.
QString whyNotOpen(const View &view)
{
    if (view.stay.masterBase.isPermanent == u"T")
        return "suspend_permanent";
    // Either of these two checks exempts the stay from the rule about the balance, but not from
    // the one about permanent stays above.
    const bool free = MasterUtil::isTaoBaoFace(view.stay.masterSub) || view.stay.isHrs8Tp();
    // With the option at "F", a stay that owes 120.00 is refused, and one that owes 0.00 passes,
    // because the amount must be greater than zero. With any other value of the option, the
    // balance doesn't matter.
    return isOption("account_losses_f", QLatin1String("F")) && view.owed() > Money(0) && !free ? "account_losses_info"
                                                                                               : "";
}

void leaveOpen(const View &view, const Done &done)
{
    // The request names only the account of this stay, even if others are linked to it.
    AccountSubFacadeService::addRoomChargeAndsuspend(FolioRequest{{view.stay.masterBase.id}}.dto(), {login(), [done] {
                                                                                                         showStay();
                                                                                                         done();
                                                                                                     }});
}

// The latest settlement: of a check-out, or of some lines.
void takeBack(const View &view, const Done &done)
{
    const auto accnt = view.stay.masterBase.id;
    AccountFacadeService::listAccountClose(accnt, {login(), [=](const QVariantList &settlements) {
                                                       // Without a settlement there is nothing to take
                                                       // back. `done` isn't called either, since nothing
                                                       // has changed.
                                                       if (settlements.isEmpty())
                                                           return;
                                                       // The first entry counts as the latest settlement,
                                                       // so this depends on the order in which the server
                                                       // lists them. The number passes through a double,
                                                       // which holds whole numbers exactly up to 2^53.
                                                       const Num number =
                                                           value(settlements.first(), "closeId").toDouble();
                                                       AccountSubFacadeService::revocationCheckOut(
                                                           FolioRequest{{accnt}, {}, number}.dto(), {login(), [done] {
                                                                                                         showStay();
                                                                                                         done();
                                                                                                     }});
                                                   }});
}

// A whole day or half of it, for the room or for all that are linked.
void addRoomCharge(const View &view, const Done &done)
{
    // Shared by the ways to charge below: `kind` is "accnt" with a single account as `target`, or
    // "group" with the accounts from the server.
    const auto send = [=](const QString &kind, const QString &target, int days) {
        AccountDto request;
        // The charge must exist before the next lines write to its fields.
        request.fixedCharge = FixedCharge();
        request.fixedCharge->taCode = kind;
        request.fixedCharge->arrangeCode = target;
        request.fixedCharge->amount = days;
        FAccountSubFacadeService::addRoomCharge(request, {login(), [done](const QString &answer) {
                                                              // Any answer but "SUCCESS" is shown to the user as
                                                              // it came, and then neither the refresh nor `done`
                                                              // follows.
                                                              if (answer != u"SUCCESS")
                                                                  return void(TheAlert::show(answer));
                                                              showLines({});
                                                              done();
                                                          }});
    };
    // The dialog's buttons get new labels: YES stands for a whole day and NO for half a day.
    // CANCEL is the default, so a hasty Enter charges nothing.
    TheAlert::show(Language::text("choise_add_way"), Language::infoAlert(),
                   TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr,
                   {login(),
                    [=](TheAlert::Button pressed) {
                        if (pressed == TheAlert::CANCEL)
                            return;
                        // The comparison becomes a number: YES gives 1 for a whole day, NO gives
                        // 0, which is how half a day is sent.
                        const int days = pressed == TheAlert::YES;
                        // The account of the main stay, if there is one. With masterId 40 and id
                        // 57 the charge goes to 40; with masterId 0 or none, it goes to 57.
                        const auto main = view.stay.masterBase.masterId.orZero() > 0 ? view.stay.masterBase.masterId
                                                                                     : view.stay.masterBase.id;
                        if (view.thisRoom)
                            return send("accnt", main.toString(), days);
                        AccountFacadeService::listGroupAccnts(
                            view.stay.masterBase.id, {login(), [=](const QString &accounts) {
                                                          // Takes everything after the first bar: "x|12,13"
                                                          // gives "12,13". An answer without a bar gives an
                                                          // empty text, and then the charge goes to the main
                                                          // account, as for a single room.
                                                          const auto charged = accounts.section(u'|', 1);
                                                          charged.isEmpty() ? send("accnt", main.toString(), days)
                                                                            : send("group", charged, days);
                                                      }});
                    }},
                   {.defaultButtonFlag = TheAlert::CANCEL,
                    .yesLabel = Language::text("promt_day"),
                    .noLabel = Language::text("promt_half_day")});
}

bool isLinked(const View &view) { return !view.stay.masterLinkList.isEmpty(); }

// Makes the rule for settling one room or the linked ones. A suspended stay can be settled as well
// as one in the house.
Rule settling(bool linked)
{
    return [linked](const View &view) {
        const auto &sta = view.stay.masterBase.sta;
        const bool here = sta == StaySta::IN_HOUSE || sta == StaySta::SUSPENDED;
        // `thisRoom != linked` keeps the two kinds apart: while the view shows this room only, the
        // entry for the room works and those for linked rooms don't; while it shows all rooms, it
        // is the other way round.
        return view.isOpen() && here && view.openLines && view.thisRoom != linked && view.settlesHere();
    };
}

// Lines are open while only open ones are shown.
bool hasChosen(const View &view) { return view.isOpen() && view.openLines && !view.chosen.isEmpty(); }
// Wider than the rule for settling: any state except checked out and cancelled will do, so money
// can also be posted before the guest arrives.
bool postsHere(const View &view)
{
    return view.isOpen() && view.thisRoom && view.stay.masterBase.sta != StaySta::CHECKED_OUT &&
           view.stay.masterBase.sta != StaySta::CANCELLED;
}

} // namespace

const QList<Action<FolioView>> &accountActions()
{
    // Built at the first call and kept for the whole run, so the returned reference stays valid.
    // That is why whatever depends on the open folio is a function of the view here, not a fixed
    // value.
    static const QList<Action<View>> table{
        {.caption = "settle_room",
         .keys = 'O',
         .works = settling(false),
         .right = right,
         .first = [](const View &view, const Done &goOn) { beforeSettling(view, false, goOn); },
         .call = settles("settle_room", false)},
        {.caption = "settle_linked",
         .keys = 'G',
         .shows = isLinked,
         .works = settling(true),
         .right = right,
         .first = [](const View &view, const Done &goOn) { beforeSettling(view, true, goOn); },
         .call = settles("settle_linked", true)},
        {.caption = "settle_rooms",
         .keys = 'M',
         .shows = isLinked,
         .works = settling(true),
         .right = right,
         .first = [](const View &view, const Done &goOn) { beforeSettling(view, true, goOn); },
         .call = settles("settle_rooms", true, true)},
        {.caption = "settle_lines", .keys = 'K', .works = hasChosen, .right = "act!partout", .call = settleLines},
        {.caption = "suspend",
         .keys = 'U',
         .works =
             [](const View &view) {
                 // A stay that is already suspended can't be suspended again, though it can still
                 // be settled.
                 return view.isOpen() && view.settlesHere() && view.stay.masterBase.sta == StaySta::IN_HOUSE;
             },
         .right = "act!suspend",
         .refusal = whyNotOpen,
         .first =
             [](const View &view, const Done &goOn) {
                 // The same steps as before settling, but without the remark, and for this room
                 // only.
                 askForRentals(view, false, {login(), [=] { askBefore(view.rooms(false), goOn); }});
             },
         .question = "suspend_sure",
         .call = leaveOpen},
        {.caption = "settle_back",
         .keys = 'V',
         .works = [](const View &view) { return view.isOpen() && view.hasSettlements; },
         .right = "act!cancelcheckout",
         .question = "settle_back_sure",
         .call = takeBack},
        {.caption = "folio_post",
         // The screen has its key, which works from every step.
         .works = postsHere,
         .right = "act!posting",
         .call = form(FolioForm::Post)},
        {.caption = "folio_adjust",
         .keys = 'J',
         .works = postsHere,
         .right = "act!adjust",
         .grantable = true,
         .concerning =
             [](const View &view) {
                 // The adjustment is checked for this very stay, named by its id and its guest.
                 return CheckUserAuth::Concerning{QStringList{view.stay.masterBase.id.toString()},
                                                  QStringList{view.stay.masterGuest.name}};
             },
         .call = form(FolioForm::Adjust)},
        {.caption = "folio_reverse",
         .keys = 'R',
         .works = [](const View &view) { return view.openLines && view.mayReverse(); },
         .right = "act!cancelaccount",
         .refusal =
             [](const View &view) {
                 // Looks at the first chosen line only, and must not be asked while nothing is
                 // chosen. A line whose code belongs to a card transaction is refused with a
                 // message instead of opening the form.
                 return PosUtil::posCodeTransaction(view.chosen[0].taCode) ? "card_reverse_refused" : "";
             },
         .call = form(FolioForm::Reverse)},
        {.caption = "folio_split",
         .keys = 'D',
         .works = [](const View &view) { return hasChosen(view) && view.chosen.size() == 1; },
         .right = "act!split",
         .call = form(FolioForm::Split)},
        {.caption = "folio_transfer",
         .keys = 'T',
         .works = hasChosen,
         .right = "act!transfer",
         .call = form(FolioForm::Transfer)},
        {.caption = "folio_room_charge",
         .keys = 'H',
         .shows =
             [](const View &view) {
                 const auto &kind = view.stay.masterBase.rsvClass;
                 // Day-use stays and house accounts don't get this entry at all, whatever their
                 // state is.
                 return kind != StayClass::DAY_USE && kind != StayClass::HOUSE_ACCOUNT;
             },
         .works =
             [](const View &view) {
                 // The state must be found among these letters, so a further state is admitted by
                 // adding its letter.
                 return view.isOpen() && QStringLiteral("IRXN").contains(view.stay.masterBase.sta);
             },
         .right = "act!rmpost",
         .call = addRoomCharge},
    };
    return table;
}
