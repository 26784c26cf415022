#include "screens/cashier/payments/account_actions.h"

#include "app/windows.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/underway.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_request.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/housekeeping/rental.h"
#include "hotel/housekeeping/rental_service.h"
#include "hotel/reservation/blocks.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "hotel/stay/stay_time.h"
#include "local/codes/pay_kind.h"
#include "local/codes/pos_util.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/invoices/invoice_request.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/cashier/payments/folio_form.h"
#include "screens/cashier/payments/held_cards.h"
#include "screens/cashier/payments/offline_credit_wnd.h"
#include "screens/cashier/payments/preview_room_charge.h"
#include "screens/cashier/payments/settlement_panel.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/fields/daily_rates.h"
#include "ui/forms/form_dialog.h"

#include <QLineEdit>

namespace {

using View = FolioView;
using Rule = Action<View>::Rule;
using Call = std::function<void(const View &, const Done &)>;

QString right(const View &view)
{
    return view.stay.masterBase.rsvClass == StayClass::HOUSE_ACCOUNT ? "act!h!checkout" : "act!checkout";
}

QObject *login() { return UserManager::whileLoggedIn(); }

void showLines(const QList<Num> &lines) { EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lines); }

// The stay or reservation is another one now: left, or back in the house.
void showStay()
{
    for (const auto &event : {EventTypes::MASTER_REFRESH, EventTypes::RESRV_REFRESH_RESRV})
        EventLocator::dispatchEvent(event, {});
}

// What the guests have borrowed; nothing keeps them from leaving.
void askForRentals(const View &view, bool linked, const Done &goOn)
{
    const auto out = Rental::outWith(view.stay.masterBase.id);
    const Reply<Fault> anyway{login(), [goOn](const Fault &) { goOn(); }};
    RentalFacadeService::countRental(
        linked, out,
        {login(),
         [=](Num count) {
             if (count.orZero() < 1)
                 return goOn();
             TheAlert::show(Language::text("return_leave_item"), Language::infoAlert(),
                            TheAlert::YES | TheAlert::CANCEL, nullptr,
                            {login(),
                             [=](TheAlert::Button pressed) {
                                 if (pressed == TheAlert::YES)
                                     RentalFacadeService::returnRentals(linked, out, goOn, anyway);
                                 else
                                     goOn();
                             }},
                            // The guests leave all the same.
                            {.defaultButtonFlag = TheAlert::CANCEL, .cancelLabel = Language::text("noLabel")});
         }},
        anyway);
}

void askBefore(const View &view, bool linked, const Done &goOn)
{
    QList<Num> accounts;
    for (const auto &room : view.rooms(linked))
        accounts.append(room.accnt);
    SettlementPanel::askBefore(view, accounts, goOn);
}

// The remark of the stay is shown to who settles it, where the hotel wants it.
void beforeSettling(const View &view, bool linked, const Done &goOn, bool allLeave = true)
{
    // Where rooms are chosen, it is asked for those that are.
    const Done returned(login(), [=] { allLeave ? askBefore(view, linked, goOn) : goOn(); });
    const Done remarked(login(), [=] { askForRentals(view, linked && allLeave, returned); });
    const auto &remark = view.stay.masterBase.remark;
    if (!isOn("account", "isShowRemark") || remark.isEmpty())
        return remarked();
    TheAlert::show(remark, Language::text("remark"), TheAlert::OK | TheAlert::CANCEL, nullptr,
                   {login(), [=](TheAlert::Button pressed) {
                        if (pressed == TheAlert::OK)
                            remarked();
                    }});
}

// One of the chosen lines may be reversed, split or moved by what is still on its way.
void afterChanges(const View &view, const Done &goOn)
{
    QList<Num> lines;
    for (const auto &line : view.chosen)
        lines << line.id;
    FolioChanges::afterChangesTo(lines, {login(), [goOn] { goOn(); }}, tellFault(login()));
}

void haveLeft(const View &view, const QList<Num> &guests)
{
    OutdatedCards::forget(guests);
    HeldCards::tell(view, guests);
}

void settle(const SettlementPanel::Bill &bill, const Done &done)
{
    const bool leaves = bill.lines.isEmpty();
    // A co-guest's stay doesn't tell who else is in the room, and whose bill is paid.
    if (const auto payer = bill.lines.value(0).accnt; !leaves && !View{bill.stay}.guest(payer)) {
        const auto add = [=](const std::optional<FMasterDto> &other) {
            if (!other)
                return void(TheAlert::show(Language::text("stay_gone")));
            auto known = bill;
            known.stay.masterLinkList.append(*other);
            settle(known, done);
        };
        return FMasterFacadeService::findByMasterId({}, payer, {login(), add});
    }
    (new SettlementPanel(bill,
                         {login(),
                          [=](const QList<Num> &leaving) {
                              leaves ? showStay() : showLines({});
                              done();
                              haveLeft({bill.stay}, leaving);
                          }},
                         {login(), showLines}))
        ->open();
}

QList<SettlementPanel::Room> roomsOf(const View &view, bool linked)
{
    QList<SettlementPanel::Room> rooms;
    for (const auto &room : view.rooms(linked))
        rooms.append({room.accnt, room.name});
    return rooms;
}

Call settles(const char *title, bool linked, bool choosesRooms = false)
{
    return [=](const View &view, const Done &done) {
        settle({title, view.stay, roomsOf(view, linked), {}, choosesRooms}, done);
    };
}

// What was paid at the terminal goes back there, also where it was held: the code for that takes no payment.
QString wayBack(const QList<AccountTransRmDto> &lines)
{
    auto ways = LocalDBUtil::getCodeTransactionFilterPay(true, false);
    ways.removeIf([](const CodeTransaction &code) { return kindOf(code) != PayKind::Terminal; });
    const auto wayOf = [&](const AccountTransRmDto &line) {
        if (!CardPayment::isAtTerminal(line))
            return QString();
        const auto same = std::ranges::find(ways, line.taCode, &CodeTransaction::code);
        return (same == ways.end() ? ways.value(0) : *same).code;
    };
    const auto way = wayOf(lines.value(0));
    return std::ranges::all_of(lines, [&](const auto &line) { return wayOf(line) == way; }) ? way : QString();
}

void settleLines(const View &view, const Done &done)
{
    settle({"settle_lines", view.stay, roomsOf(view, false), view.chosen, false, wayBack(view.chosen)}, done);
}

bool isPart(const View &view) { return !view.chosen.isEmpty() && !view.isNews; }

// The chosen lines, or all that is owed, from a guest's phone.
void settleByPhone(const View &view, const Done &done)
{
    const auto codes = ScanPayUtils::getScanPayCodes();
    const bool linked = !view.thisRoom || view.stay.isReservation();
    SettlementPanel::Bill bill{"scan_pay", view.stay, roomsOf(view, linked)};
    bill.payWay = codes.value(0);
    if (isPart(view))
        bill.lines = view.chosen;
    if (bill.guestsLeave())
        bill.title = "scan_pay_leave";
    settle(bill, done);
}

// What the marketplace guarantees it pays, and the guests leave.
void settleByMarketplace(const View &view, const Done &done)
{
    const auto accnt = view.stay.masterBase.id;
    // The bill as far as the hotel doesn't say it.
    const QVariantMap shown{{"balance", view.owed().toDouble()},
                            {"accounts", FolioRequest::listed(view.sharedBy({accnt}))}};
    FAccountSubFacadeService::findTaoBaoFaceResrvListAndBalance(
        {}, accnt, {login(), [=](const QVariantMap &said) {
                        auto bill = shown;
                        bill.insert(said);
                        const Num balance = bill["balance"].toDouble();
                        if (const Money over = -balance.orZero(); over > Money(0)) // it is the guest's own
                            return void(TheAlert::show(
                                LanguageUtil::getMessage(Language::text("marketplace_not_owed"), over.toString())));
                        const auto left = [=] {
                            showStay();
                            haveLeft(view, view.sharedBy({accnt}));
                        };
                        const auto send = [=] {
                            FAccountSubFacadeService::updateCheckOutTaoBaoFace({}, accnt, bill["accounts"].toString(),
                                                                               balance, "", done.after(left));
                        };
                        TheAlert::ask(LanguageUtil::getMessage(Language::text("marketplace_pays"),
                                                               Money(balance.toDouble()).toString()),
                                      {login(), send});
                    }});
}

Call form(FolioForm::Kind kind)
{
    return [kind](const View &view, const Done &done) {
        const bool aboutLines = kind > FolioForm::Adjust;
        (new FolioForm(kind, view.stay, aboutLines ? view.chosen : QList<AccountTransRmDto>(),
                       {login(),
                        [done](const QList<Num> &lines) {
                            showLines(lines);
                            done();
                        }}))
            ->open();
    };
}

QString whyNotOpen(const View &view)
{
    if (view.stay.masterBase.isPermanent == u"T")
        return "suspend_permanent";
    return option("account", "account_losses_f") == u"F" && view.owed() > Money(0) && !view.isMarketplace()
               ? "account_losses_info"
               : "";
}

void leaveOpen(const View &view, const Done &done)
{
    const QList<Num> account{view.stay.masterBase.id};
    const auto left = [=] {
        showStay();
        OutdatedCards::forget(view.sharedBy(account));
    };
    AccountSubFacadeService::addRoomChargeAndsuspend(FolioRequest{account}.dto(), done.after(left));
}

// The settlement of the chosen lines, or else the latest: of a check-out, or of some lines. The one that the question
// names is taken back.
void takeSettlementBack(const View &view, const Done &done)
{
    const auto lines = view.settledLines();
    const auto account = lines.isEmpty() ? view.stay.masterBase.id : lines[0].accnt;
    const auto ask = [=](const QVariantList &settlements) {
        const auto wanted = std::ranges::find_if(settlements, [&](const QVariant &row) {
            return lines.isEmpty() || Num(value(row, "closeId").toDouble()) == lines[0].closeId;
        });
        if (wanted == settlements.end())
            return showStay(); // a colleague was quicker
        const Num number = value(*wanted, "closeId").toDouble();
        QStringList question{
            LanguageUtil::getMessage(Language::text("settle_back_sure"), number.toString(), settlementText(*wanted))};
        const auto settled = value(*wanted, "genDate").toDateTime(); // unless nothing was on the bill
        const int guests = value(*wanted, "guests").toInt();
        if (guests > 0) {
            const auto &stay = view.stay.masterBase;
            question << LanguageUtil::getMessage(Language::text("settle_back_guests"), guests)
                     << nightsToCheck(stay, settled.isValid() ? settled : stay.dep);
        }
        if (settled.isValid())
            question << Language::text("settle_back_money");
        question.removeAll(QString());
        const auto back = [=] {
            showStay();
            if (guests > 0)
                HeldCards::keep(view.stay);
        };
        const Reply<> yes{login(),
                          [=] { FolioChanges::takeBack(account, number, newMoment(), done.after(back), done); }};
        // Who comes back to one room may have left with others, who are gone. Not every hotel says how many.
        const bool othersCome = value(*wanted, "guests").isValid()
                                    ? guests > view.sharedBy({view.stay.masterBase.id}).size()
                                    : !view.stay.masterLinkList.isEmpty();
        othersCome ? TheAlert::offer(question.join(u'\n'), yes) : TheAlert::ask(question.join(u'\n'), yes);
    };
    FolioChanges::listSettlements(account, {login(), ask});
}

// A whole day or half of it, for the room or for all that are linked. -1 shows first what that comes to.
void addRoomCharge(const View &view, const Done &done)
{
    const auto post = [=](const AccountDto &request) {
        const auto days = request.fixedCharge->amount;
        if (days != Money(0) && days != Money(1))
            return void(TheAlert::show(Language::text("room_charge_wrong")));
        FolioChanges::addRoomCharge(request, view.stay.masterBase.rmno, newMoment(), done.after([] { showLines({}); }),
                                    done);
    };
    const auto send = [=](const QString &kind, const QString &target, int days) {
        AccountDto request;
        request.fixedCharge = FixedCharge();
        request.fixedCharge->taCode = kind;
        request.fixedCharge->arrangeCode = target;
        request.fixedCharge->amount = days;
        days < 0 ? PreviewRoomCharge::open(request, {login(), post}) : post(request);
    };
    TheAlert::show(Language::text("choise_add_way"), Language::infoAlert(),
                   TheAlert::YES | TheAlert::NO | TheAlert::OK | TheAlert::CANCEL, nullptr,
                   {login(),
                    [=](TheAlert::Button pressed) {
                        if (pressed == TheAlert::CANCEL)
                            return;
                        const int days = pressed == TheAlert::YES ? 1 : pressed == TheAlert::NO ? 0 : -1;
                        const auto main = view.stay.masterBase.masterId.orZero() > 0 ? view.stay.masterBase.masterId
                                                                                     : view.stay.masterBase.id;
                        if (view.thisRoom)
                            return send("accnt", main.toString(), days);
                        AccountFacadeService::listGroupAccnts(
                            view.stay.masterBase.id, {login(), [=](const QString &accounts) {
                                                          const auto charged = accounts.section(u'|', 1);
                                                          charged.isEmpty() ? send("accnt", main.toString(), days)
                                                                            : send("group", charged, days);
                                                      }});
                    }},
                   {.defaultButtonFlag = TheAlert::CANCEL,
                    .okLabel = Language::text("preview"),
                    .yesLabel = Language::text("promt_day"),
                    .noLabel = Language::text("promt_half_day")});
}

// The slip of a payment by card that was signed later.
void addSlip(const View &view, const Done &done)
{
    const auto sign = [line = view.chosen[0]](const QVariantMap &entered, const Done &signedOne) {
        const auto slip = entered["slip"].toString().trimmed();
        if (slip.isEmpty())
            return;
        CardPayments::desk()->sign(line, slip, signedOne,
                                   {login(), [](const CardFault &fault) { TheAlert::show(fault.text); }});
    };
    (new FormDialog("folio_slip", QVariantMap{{"slip", ""}}, {{"slip", "card_slip", new QLineEdit}}, sign))->open(done);
}

bool isLinked(const View &view) { return !view.stay.masterLinkList.isEmpty(); }

void printBills(const View &view, const Done &)
{
    const auto id = view.stay.masterBase.id;
    if (view.history)
        return printBillHistory(id);
    QList<Num> sharers;
    for (const auto &sharer : view.stay.masterLiveList)
        sharers.append(sharer.masterBase.id);
    // A reservation may still wait for others when its guests have left.
    const bool hasLeft = view.stay.masterBase.sta == StaySta::CHECKED_OUT || !view.isUnsettled(false);
    const auto guests = !hasLeft                               ? BillOf::InHouse
                        : isLinked(view) || !sharers.isEmpty() ? BillOf::LeftTogether
                                                               : BillOf::LeftAlone;
    const auto print = [=](const QString &linked) { printAccount(id, linked, FolioRequest::listed(sharers), guests); };
    if (view.thisRoom)
        return print("");
    AccountFacadeService::listGroupAccnts(
        id, {login(), [print](const QString &accounts) { print(accounts.section(u'|', 0, 0)); }});
}

void askSettled(const View &view, const Done &goOn)
{
    const auto look = [goOn](const QVariantList &settled) {
        settled.isEmpty() ? void(TheAlert::show(Language::text("invoice_nothing_settled"))) : goOn();
    };
    FCommonFacadeService::listBySyslistMeta({}, "list_close_id_f", view.invoiceCondition(), {login(), look});
}

void invoice(const View &view, const Done &)
{
    requestInvoice({"FO", view.stay.masterBase.id.toString(), view.invoiceCondition()});
}

void giveCredit(const View &view, const Done &) { openOfflineCredit(view.stay); }

void showNights(const View &view, const Done &done)
{
    const auto *right = view.stay.isReservation() ? "resrv!ratechange" : "recept!chgrate";
    DailyRates::open(asStay(view.stay, 0), UserManager::checkAuth(right) == u"1", done);
}

// A reservation settles all its rooms from any view. Of several linked rooms one is settled where only it is shown, and
// all where all are; elsewhere one hears so.
Rule settling(bool linked)
{
    return [linked](const View &view) {
        const bool isInView = linked || view.thisRoom || !view.stay.isReservation();
        return view.isOpen() && view.openLines && isInView && view.settlesHere() && view.isUnsettled(linked);
    };
}

QString whyNotLinked(const FolioView &view)
{
    return view.thisRoom && !view.stay.isReservation() ? "settle_all_linked" : "";
}

// Lines are open while only open ones are shown.
bool hasChosen(const View &view) { return view.isOpen() && view.openLines && !view.chosen.isEmpty(); }
bool postsHere(const View &view) { return view.isOpen() && view.thisRoom; }
bool isStored(const View &view) { return !view.stay.isNew(); }
bool isStay(const View &view) { return !view.stay.isReservation(); }
bool isMarketplace(const View &view) { return view.isMarketplace(); }

} // namespace

const QList<Action<FolioView>> &accountActions()
{
    static const QList<Action<View>> table{
        // What is done all day.
        {.caption = "settle_room",
         .keys = 'O',
         .works = settling(false),
         .right = right,
         .refusal = [](const View &view) { return view.thisRoom ? "" : "settle_this_room"; },
         .first = [](const View &view, const Done &goOn) { beforeSettling(view, false, goOn); },
         .call = settles("settle_room", false)},
        {.caption = "folio_post",
         // The screen has its key, which works from every step.
         .works = postsHere,
         .right = "act!posting",
         .call = form(FolioForm::Post)},
        {.caption = "folio_article",
         .keys = 'W',
         .works = [](const View &view) { return view.isOpen(); },
         .right = "act!postingarticle",
         .call = form(FolioForm::Article)},
        {.caption = "folio_reverse",
         .keys = 'R',
         .works = [](const View &view) { return view.mayReverse(); },
         .right = "act!cancelaccount",
         .refusal =
             [](const View &view) { return CardPayment::isAtTerminal(view.chosen[0]) ? "card_reverse_refused" : ""; },
         .call = form(FolioForm::Reverse)},
        {.caption = "print_bills",
         .keys = 'F',
         .works = isStored,
         .inHistory = true,
         .right = "act!bill",
         .call = printBills},
        {.caption = "settle_lines",
         .keys = 'K',
         .works = hasChosen,
         .right = "act!partout",
         .first = afterChanges,
         .call = settleLines},
        {.caption = "folio_transfer",
         .keys = 'T',
         .works = hasChosen,
         .right = "act!transfer",
         .call = form(FolioForm::Transfer)},
        {.caption = "invoice", .works = isStored, .inHistory = true, .first = askSettled, .call = invoice},
        {.caption = "settle_linked",
         .keys = 'G',
         .works = [](const View &view) { return isLinked(view) && settling(true)(view); },
         .right = right,
         .refusal = whyNotLinked,
         .first = [](const View &view, const Done &goOn) { beforeSettling(view, true, goOn); },
         .call = settles("settle_linked", true)},
        // The rest.
        {.caption = "settle_rooms",
         .keys = 'M',
         .shows = isLinked,
         .works = settling(true),
         .right = right,
         .refusal = whyNotLinked,
         .first = [](const View &view, const Done &goOn) { beforeSettling(view, true, goOn, false); },
         .call = settles("settle_rooms", true, true),
         .rare = true},
        {.caption = "scan_pay",
         .keys = 'Q',
         .works =
             [](const View &view) {
                 return view.isOpen() && (view.openLines || view.chosen.isEmpty()) && view.isUnsettled(!view.thisRoom);
             },
         .right = [](const View &view) { return isPart(view) ? "act!partout" : right(view); },
         .first =
             [](const View &view, const Done &goOn) {
                 isPart(view) ? afterChanges(view, goOn) : beforeSettling(view, !view.thisRoom, goOn);
             },
         .call = settleByPhone,
         .rare = true},
        {.caption = "marketplace_settle",
         .shows = isMarketplace,
         .works = [](const View &view) { return view.isOpen() && view.openLines && view.isUnsettled(false); },
         .right = right,
         .first =
             [](const View &view, const Done &goOn) {
                 CardEntry::beforeLeaving(view.sharedBy({view.stay.masterBase.id}),
                                          {login(), [=] { beforeSettling(view, false, goOn); }});
             },
         .call = settleByMarketplace,
         .rare = true},
        {.caption = "suspend",
         .keys = 'U',
         .shows = isStay,
         .works =
             [](const View &view) {
                 return view.isOpen() && view.settlesHere() && view.stay.masterBase.sta == StaySta::IN_HOUSE;
             },
         .right = "act!suspend",
         .refusal = whyNotOpen,
         .first =
             [](const View &view, const Done &goOn) {
                 askForRentals(view, false, {login(), [=] { askBefore(view, false, goOn); }});
             },
         .question = "suspend_sure",
         .call = leaveOpen,
         .rare = true},
        {.caption = "settle_back",
         .keys = 'V',
         .works =
             [](const View &view) {
                 const auto lines = view.settledLines();
                 const auto isOfFirst = [&](const auto &line) { return line.closeId == lines[0].closeId; };
                 return view.isOpen() && (view.hasSettlements || !lines.isEmpty()) &&
                        std::ranges::all_of(lines, isOfFirst);
             },
         .right = "act!cancelcheckout",
         .call = takeSettlementBack,
         .rare = true},
        {.caption = "folio_adjust",
         .keys = 'J',
         .works = postsHere,
         .right = "act!adjust",
         .grantable = true,
         .concerning =
             [](const View &view) {
                 return CheckUserAuth::Concerning{QStringList{view.stay.masterBase.id.toString()},
                                                  QStringList{view.stay.masterGuest.name}};
             },
         .call = form(FolioForm::Adjust),
         .rare = true},
        {.caption = "folio_split",
         .keys = 'D',
         .works = [](const View &view) { return hasChosen(view) && view.chosen.size() == 1; },
         .right = "act!split",
         .call = form(FolioForm::Split),
         .rare = true},
        {.caption = "folio_room_charge",
         .keys = 'H',
         .shows =
             [](const View &view) {
                 const auto &kind = view.stay.masterBase.rsvClass;
                 return isStay(view) && kind != StayClass::DAY_USE && kind != StayClass::HOUSE_ACCOUNT;
             },
         .works =
             [](const View &view) {
                 return view.isOpen() && QStringLiteral("IRXN").contains(view.stay.masterBase.sta);
             },
         .right = "act!rmpost",
         .call = addRoomCharge,
         .rare = true},
        {.caption = "daily_roomrate",
         .keys = 'Y',
         .works =
             [](const View &view) {
                 const auto &base = view.stay.masterBase; // nights are before them
                 return isStored(view) && view.stay.rsvSrcList.size() < 2 && base.rsvClass == StayClass::ORDINARY &&
                        (base.sta == StaySta::IN_HOUSE || base.sta == StaySta::RESERVED);
             },
         .call = showNights,
         .rare = true},
        {.caption = "card_release",
         .keys = 'X',
         .works = [](const View &view) { return view.isOpen(); },
         .right = "act!accredit",
         .call =
             [](const View &view, const Done &done) {
                 QList<Num> accounts;
                 for (const auto &room : view.rooms(!view.thisRoom))
                     accounts.append(room.accnt);
                 HeldCards::release(view, view.sharedBy(accounts), done.after(showStay));
             },
         .rare = true},
        {.caption = "folio_slip",
         .works =
             [](const View &view) {
                 return view.chosen.size() == 1 && view.chosen[0].isPayment() &&
                        PosUtil::posCodeTransaction(view.chosen[0].taCode);
             },
         .call = addSlip,
         .rare = true},
        {.caption = "offline_stay_credit", .shows = isMarketplace, .works = isStored, .call = giveCredit, .rare = true},
        // The step goes there.
        {.caption = "folio_back",
         .keys = 'Z',
         .inHistory = true,
         .call = [](const View &, const Done &done) { done(); },
         .rare = true},
    };
    return table;
}
