#include "screens/cashier/payments/account_actions.h"

#include "app/window_hooks.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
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
#include "local/codes/payment_kind.h"
#include "local/codes/pos_util.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/invoices/invoice_request.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/cashier/payments/card_holds.h"
#include "screens/cashier/payments/folio_form.h"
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
using ActionHandler = std::function<void(const View &, const CompletionHandler &)>;

QString checkOutPermission(const View &view)
{
    return view.stay.masterBase.rsvClass == StayClass::HOUSE_ACCOUNT ? "act!h!checkout" : "act!checkout";
}

QObject *sessionContext() { return UserManager::sessionContext(); }

void refreshFolioLines(const QList<Num> &lines) { EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lines); }

// The stay or reservation is another one now: left, or back in the house.
void refreshStayScreens()
{
    for (const auto &event : {EventTypes::MASTER_REFRESH, EventTypes::RESRV_REFRESH_RESRV})
        EventLocator::dispatchEvent(event, {});
}

// What the guests have borrowed; nothing keeps them from leaving.
void confirmUnreturnedRentals(const View &view, bool linked, const CompletionHandler &goOn)
{
    const auto out = Rental::openRentalQuery(view.stay.masterBase.id);
    const Callback<Fault> anyway{sessionContext(), [goOn](const Fault &) { goOn(); }};
    RentalFacadeService::countRental(
        linked, out,
        {sessionContext(),
         [=](Num count) {
             if (count.orZero() < 1)
                 return goOn();
             TheAlert::show(Language::text("return_leave_item"), Language::infoAlert(),
                            TheAlert::YES | TheAlert::CANCEL, nullptr,
                            {sessionContext(),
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

void confirmCheckOut(const View &view, bool linked, const CompletionHandler &goOn)
{
    QList<Num> accounts;
    for (const auto &room : view.rooms(linked))
        accounts.append(room.accnt);
    SettlementPanel::confirmCheckOut(view, accounts, goOn);
}

// The remark of the stay is shown to who settles it, where the hotel wants it.
void confirmSettlement(const View &view, bool linked, const CompletionHandler &goOn, bool allLeave = true)
{
    // Where rooms are chosen, it is asked for those that are.
    const CompletionHandler returned(sessionContext(),
                                     [=] { allLeave ? confirmCheckOut(view, linked, goOn) : goOn(); });
    const CompletionHandler remarked(sessionContext(),
                                     [=] { confirmUnreturnedRentals(view, linked && allLeave, returned); });
    const auto &remark = view.stay.masterBase.remark;
    if (!isOptionOn("account", "isShowRemark") || remark.isEmpty())
        return remarked();
    TheAlert::show(remark, Language::text("remark"), TheAlert::OK | TheAlert::CANCEL, nullptr,
                   {sessionContext(), [=](TheAlert::Button pressed) {
                        if (pressed == TheAlert::OK)
                            remarked();
                    }});
}

// One of the chosen lines may be reversed, split or moved by what is still on its way.
void ensureNoPendingChanges(const View &view, const CompletionHandler &goOn)
{
    QList<Num> lines;
    for (const auto &line : view.selectedLines)
        lines << line.id;
    FolioChanges::ensureNoPendingChangesTo(lines, {sessionContext(), [goOn] { goOn(); }}, showFault(sessionContext()));
}

void handleDeparture(const View &view, const QList<Num> &guests)
{
    OutdatedCards::dismissNotices(guests);
    CardHolds::notifyOpenHolds(view, guests);
}

void openSettlement(const SettlementPanel::Bill &bill, const CompletionHandler &done)
{
    const bool leaves = bill.lines.isEmpty();
    // A co-guest's stay doesn't tell who else is in the room, and whose bill is paid.
    if (const auto payer = bill.lines.value(0).accnt; !leaves && !View{bill.stay}.findGuest(payer)) {
        const auto add = [=](const std::optional<FMasterDto> &other) {
            if (!other)
                return void(TheAlert::show(Language::text("stay_gone")));
            auto known = bill;
            known.stay.masterLinkList.append(*other);
            openSettlement(known, done);
        };
        return FMasterFacadeService::findByMasterId({}, payer, {sessionContext(), add});
    }
    (new SettlementPanel(bill,
                         {sessionContext(),
                          [=](const QList<Num> &leaving) {
                              leaves ? refreshStayScreens() : refreshFolioLines({});
                              done();
                              handleDeparture({bill.stay}, leaving);
                          }},
                         {sessionContext(), refreshFolioLines}))
        ->open();
}

QList<SettlementPanel::Room> roomsOf(const View &view, bool linked)
{
    QList<SettlementPanel::Room> rooms;
    for (const auto &room : view.rooms(linked))
        rooms.append({room.accnt, room.name});
    return rooms;
}

ActionHandler settlementAction(const char *title, bool linked, bool choosesRooms = false)
{
    return [=](const View &view, const CompletionHandler &done) {
        openSettlement({title, view.stay, roomsOf(view, linked), {}, choosesRooms}, done);
    };
}

// What was paid at the terminal goes back there, also where it was held: the code for that takes no payment.
QString refundPayWay(const QList<AccountTransRmDto> &lines)
{
    auto ways = LocalDBUtil::getCodeTransactionFilterPay(true, false);
    ways.removeIf([](const CodeTransaction &code) { return kindOf(code) != PaymentKind::CardTerminal; });
    const auto wayOf = [&](const AccountTransRmDto &line) {
        if (!CardPayment::isTerminalPayment(line))
            return QString();
        const auto same = std::ranges::find(ways, line.taCode, &CodeTransaction::code);
        return (same == ways.end() ? ways.value(0) : *same).code;
    };
    const auto way = wayOf(lines.value(0));
    return std::ranges::all_of(lines, [&](const auto &line) { return wayOf(line) == way; }) ? way : QString();
}

void settleLines(const View &view, const CompletionHandler &done)
{
    openSettlement(
        {"settle_lines", view.stay, roomsOf(view, false), view.selectedLines, false, refundPayWay(view.selectedLines)},
        done);
}

bool isPartialSettlement(const View &view) { return !view.selectedLines.isEmpty() && !view.isAutoSelected; }

// The chosen lines, or all that is owed, from a guest's phone.
void settleByPhone(const View &view, const CompletionHandler &done)
{
    const auto codes = ScanPayUtils::getScanPayCodes();
    const bool linked = !view.onlyThisRoom || view.stay.isReservation();
    SettlementPanel::Bill bill{"scan_pay", view.stay, roomsOf(view, linked)};
    bill.defaultPayWay = codes.value(0);
    if (isPartialSettlement(view))
        bill.lines = view.selectedLines;
    if (bill.isCheckOut())
        bill.title = "scan_pay_leave";
    openSettlement(bill, done);
}

// What the marketplace guarantees it pays, and the guests leave.
void settleByMarketplace(const View &view, const CompletionHandler &done)
{
    const auto accnt = view.stay.masterBase.id;
    // The bill as far as the hotel doesn't say it.
    const QVariantMap shown{{"balance", view.amountOwed().toDouble()},
                            {"accounts", FolioRequest::joinIds(view.accountsInRooms({accnt}))}};
    FAccountSubFacadeService::findTaoBaoFaceResrvListAndBalance(
        {}, accnt, {sessionContext(), [=](const QVariantMap &said) {
                        auto bill = shown;
                        bill.insert(said);
                        const Num balance = bill["balance"].toDouble();
                        if (const Money over = -balance.orZero(); over > Money(0)) // it is the guest's own
                            return void(TheAlert::show(
                                LanguageUtil::getMessage(Language::text("marketplace_not_owed"), over.toString())));
                        const auto left = [=] {
                            refreshStayScreens();
                            handleDeparture(view, view.accountsInRooms({accnt}));
                        };
                        const auto send = [=] {
                            FAccountSubFacadeService::updateCheckOutTaoBaoFace({}, accnt, bill["accounts"].toString(),
                                                                               balance, "", done.after(left));
                        };
                        TheAlert::confirm(LanguageUtil::getMessage(Language::text("marketplace_pays"),
                                                                   Money(balance.toDouble()).toString()),
                                          {sessionContext(), send});
                    }});
}

ActionHandler folioFormAction(FolioForm::Kind kind)
{
    return [kind](const View &view, const CompletionHandler &done) {
        const bool aboutLines = kind > FolioForm::Adjust;
        (new FolioForm(kind, view.stay, aboutLines ? view.selectedLines : QList<AccountTransRmDto>(),
                       {sessionContext(),
                        [done](const QList<Num> &lines) {
                            refreshFolioLines(lines);
                            done();
                        }}))
            ->open();
    };
}

QString suspendError(const View &view)
{
    if (view.stay.masterBase.isPermanent == u"T")
        return "suspend_permanent";
    return optionValue("account", "account_losses_f") == u"F" && view.amountOwed() > Money(0) && !view.isMarketplace()
               ? "account_losses_info"
               : "";
}

void suspendAccount(const View &view, const CompletionHandler &done)
{
    const QList<Num> account{view.stay.masterBase.id};
    const auto left = [=] {
        refreshStayScreens();
        OutdatedCards::dismissNotices(view.accountsInRooms(account));
    };
    AccountSubFacadeService::addRoomChargeAndsuspend(FolioRequest{account}.toDto(), done.after(left));
}

// The settlement of the chosen lines, or else the latest: of a check-out, or of some lines. The one that the question
// names is taken back.
void reverseSettlement(const View &view, const CompletionHandler &done)
{
    const auto lines = view.settledLines();
    const auto account = lines.isEmpty() ? view.stay.masterBase.id : lines[0].accnt;
    const auto ask = [=](const QVariantList &settlements) {
        const auto wanted = std::ranges::find_if(settlements, [&](const QVariant &row) {
            return lines.isEmpty() || Num(value(row, "closeId").toDouble()) == lines[0].closeId;
        });
        if (wanted == settlements.end())
            return refreshStayScreens(); // a colleague was quicker
        const Num number = value(*wanted, "closeId").toDouble();
        QStringList question{
            LanguageUtil::getMessage(Language::text("settle_back_sure"), number.toString(), settlementText(*wanted))};
        const auto settled = value(*wanted, "genDate").toDateTime(); // unless nothing was on the bill
        const int guests = value(*wanted, "guests").toInt();
        if (guests > 0) {
            const auto &stay = view.stay.masterBase;
            question << LanguageUtil::getMessage(Language::text("settle_back_guests"), guests)
                     << nightsSinceCheckOutNotice(stay, settled.isValid() ? settled : stay.dep);
        }
        if (settled.isValid())
            question << Language::text("settle_back_money");
        question.removeAll(QString());
        const auto back = [=] {
            refreshStayScreens();
            if (guests > 0)
                CardHolds::dismissNotices(view.stay);
        };
        const Callback<> yes{
            sessionContext(),
            [=] { FolioChanges::reverseSettlement(account, number, newTimestamp(), done.after(back), done); }};
        // Who comes back to one room may have left with others, who are gone. Not every hotel says how many.
        const bool othersCome = value(*wanted, "guests").isValid()
                                    ? guests > view.accountsInRooms({view.stay.masterBase.id}).size()
                                    : !view.stay.masterLinkList.isEmpty();
        othersCome ? TheAlert::confirmDefaultNo(question.join(u'\n'), yes)
                   : TheAlert::confirm(question.join(u'\n'), yes);
    };
    FolioChanges::listSettlements(account, {sessionContext(), ask});
}

// A whole day or half of it, for the room or for all that are linked. -1 shows first what that comes to.
void addRoomCharge(const View &view, const CompletionHandler &done)
{
    const auto post = [=](const AccountDto &request) {
        const auto days = request.fixedCharge->amount;
        if (days != Money(0) && days != Money(1))
            return void(TheAlert::show(Language::text("room_charge_wrong")));
        FolioChanges::addRoomCharge(request, view.stay.masterBase.rmno, newTimestamp(),
                                    done.after([] { refreshFolioLines({}); }), done);
    };
    const auto send = [=](const QString &kind, const QString &target, int days) {
        AccountDto request;
        request.fixedCharge = FixedCharge();
        request.fixedCharge->taCode = kind;
        request.fixedCharge->arrangeCode = target;
        request.fixedCharge->amount = days;
        days < 0 ? PreviewRoomCharge::open(request, {sessionContext(), post}) : post(request);
    };
    TheAlert::show(Language::text("choise_add_way"), Language::infoAlert(),
                   TheAlert::YES | TheAlert::NO | TheAlert::OK | TheAlert::CANCEL, nullptr,
                   {sessionContext(),
                    [=](TheAlert::Button pressed) {
                        if (pressed == TheAlert::CANCEL)
                            return;
                        const int days = pressed == TheAlert::YES ? 1 : pressed == TheAlert::NO ? 0 : -1;
                        const auto main = view.stay.masterBase.masterId.orZero() > 0 ? view.stay.masterBase.masterId
                                                                                     : view.stay.masterBase.id;
                        if (view.onlyThisRoom)
                            return send("accnt", main.toString(), days);
                        AccountFacadeService::listGroupAccnts(
                            view.stay.masterBase.id, {sessionContext(), [=](const QString &accounts) {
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
void addSlip(const View &view, const CompletionHandler &done)
{
    const auto sign = [line = view.selectedLines[0]](const QVariantMap &entered, const CompletionHandler &signedOne) {
        const auto slip = entered["slip"].toString().trimmed();
        if (slip.isEmpty())
            return;
        CardPayments::instance()->attachSignedSlip(
            line, slip, signedOne,
            {sessionContext(), [](const CardPaymentError &fault) { TheAlert::show(fault.text); }});
    };
    (new FormDialog("folio_slip", QVariantMap{{"slip", ""}}, {{"slip", "card_slip", new QLineEdit}}, sign))->open(done);
}

bool isLinked(const View &view) { return !view.stay.masterLinkList.isEmpty(); }

void printBills(const View &view, const CompletionHandler &)
{
    const auto id = view.stay.masterBase.id;
    if (view.isHistory)
        return printPastBill(id);
    QList<Num> sharers;
    for (const auto &sharer : view.stay.masterLiveList)
        sharers.append(sharer.masterBase.id);
    // A reservation may still wait for others when its guests have left.
    const bool hasLeft = view.stay.masterBase.sta == StaySta::CHECKED_OUT || !view.isUnsettled(false);
    const auto guests = !hasLeft                               ? BilledGuests::InHouse
                        : isLinked(view) || !sharers.isEmpty() ? BilledGuests::CheckedOutTogether
                                                               : BilledGuests::CheckedOutAlone;
    const auto print = [=](const QString &linked) {
        printAccountBill(id, linked, FolioRequest::joinIds(sharers), guests);
    };
    if (view.onlyThisRoom)
        return print("");
    AccountFacadeService::listGroupAccnts(
        id, {sessionContext(), [print](const QString &accounts) { print(accounts.section(u'|', 0, 0)); }});
}

void requireSettlements(const View &view, const CompletionHandler &goOn)
{
    const auto look = [goOn](const QVariantList &settled) {
        settled.isEmpty() ? void(TheAlert::show(Language::text("invoice_nothing_settled"))) : goOn();
    };
    FCommonFacadeService::listBySyslistMeta({}, "list_close_id_f", view.invoiceCondition(), {sessionContext(), look});
}

void invoice(const View &view, const CompletionHandler &)
{
    requestInvoice({"FO", view.stay.masterBase.id.toString(), view.invoiceCondition()});
}

void openMarketplaceCredit(const View &view, const CompletionHandler &) { openOfflineCredit(view.stay); }

void showDailyRates(const View &view, const CompletionHandler &done)
{
    const auto *right = view.stay.isReservation() ? "resrv!ratechange" : "recept!chgrate";
    DailyRates::open(blockAsStay(view.stay, 0), UserManager::checkAuth(right) == u"1", done);
}

// A reservation settles all its rooms from any view. Of several linked rooms one is settled where only it is shown, and
// all where all are; elsewhere one hears so.
Rule canSettle(bool linked)
{
    return [linked](const View &view) {
        const bool isInView = linked || view.onlyThisRoom || !view.stay.isReservation();
        return view.isOpen() && view.onlyOpenLines && isInView && view.canSettleHere() && view.isUnsettled(linked);
    };
}

QString linkedSettlementError(const FolioView &view)
{
    return view.onlyThisRoom && !view.stay.isReservation() ? "settle_all_linked" : "";
}

// Lines are open while only open ones are shown.
bool hasSelection(const View &view) { return view.isOpen() && view.onlyOpenLines && !view.selectedLines.isEmpty(); }
bool canPostCharges(const View &view) { return view.isOpen() && view.onlyThisRoom; }
bool isSavedStay(const View &view) { return !view.stay.isNew(); }
bool isStay(const View &view) { return !view.stay.isReservation(); }
bool isMarketplace(const View &view) { return view.isMarketplace(); }

} // namespace

const QList<Action<FolioView>> &accountActions()
{
    static const QList<Action<View>> table{
        // What is done all day.
        {.caption = "settle_room",
         .keys = 'O',
         .isEnabled = canSettle(false),
         .permission = checkOutPermission,
         .refusalReason = [](const View &view) { return view.onlyThisRoom ? "" : "settle_this_room"; },
         .prepare = [](const View &view, const CompletionHandler &goOn) { confirmSettlement(view, false, goOn); },
         .call = settlementAction("settle_room", false)},
        {.caption = "folio_post",
         // The screen has its key, which works from every step.
         .isEnabled = canPostCharges,
         .permission = "act!posting",
         .call = folioFormAction(FolioForm::Post)},
        {.caption = "folio_article",
         .keys = 'W',
         .isEnabled = [](const View &view) { return view.isOpen(); },
         .permission = "act!postingarticle",
         .call = folioFormAction(FolioForm::Article)},
        {.caption = "folio_reverse",
         .keys = 'R',
         .isEnabled = [](const View &view) { return view.canReverse(); },
         .permission = "act!cancelaccount",
         .refusalReason =
             [](const View &view) {
                 return CardPayment::isTerminalPayment(view.selectedLines[0]) ? "card_reverse_refused" : "";
             },
         .call = folioFormAction(FolioForm::Reverse)},
        {.caption = "print_bills",
         .keys = 'F',
         .isEnabled = isSavedStay,
         .isEnabledInHistory = true,
         .permission = "act!bill",
         .call = printBills},
        {.caption = "settle_lines",
         .keys = 'K',
         .isEnabled = hasSelection,
         .permission = "act!partout",
         .prepare = ensureNoPendingChanges,
         .call = settleLines},
        {.caption = "folio_transfer",
         .keys = 'T',
         .isEnabled = hasSelection,
         .permission = "act!transfer",
         .call = folioFormAction(FolioForm::Transfer)},
        {.caption = "invoice",
         .isEnabled = isSavedStay,
         .isEnabledInHistory = true,
         .prepare = requireSettlements,
         .call = invoice},
        {.caption = "settle_linked",
         .keys = 'G',
         .isEnabled = [](const View &view) { return isLinked(view) && canSettle(true)(view); },
         .permission = checkOutPermission,
         .refusalReason = linkedSettlementError,
         .prepare = [](const View &view, const CompletionHandler &goOn) { confirmSettlement(view, true, goOn); },
         .call = settlementAction("settle_linked", true)},
        // The rest.
        {.caption = "settle_rooms",
         .keys = 'M',
         .isShown = isLinked,
         .isEnabled = canSettle(true),
         .permission = checkOutPermission,
         .refusalReason = linkedSettlementError,
         .prepare = [](const View &view, const CompletionHandler &goOn) { confirmSettlement(view, true, goOn, false); },
         .call = settlementAction("settle_rooms", true, true),
         .isInMoreMenu = true},
        {.caption = "scan_pay",
         .keys = 'Q',
         .isEnabled =
             [](const View &view) {
                 return view.isOpen() && (view.onlyOpenLines || view.selectedLines.isEmpty()) &&
                        view.isUnsettled(!view.onlyThisRoom);
             },
         .permission =
             [](const View &view) { return isPartialSettlement(view) ? "act!partout" : checkOutPermission(view); },
         .prepare =
             [](const View &view, const CompletionHandler &goOn) {
                 isPartialSettlement(view) ? ensureNoPendingChanges(view, goOn)
                                           : confirmSettlement(view, !view.onlyThisRoom, goOn);
             },
         .call = settleByPhone,
         .isInMoreMenu = true},
        {.caption = "marketplace_settle",
         .isShown = isMarketplace,
         .isEnabled = [](const View &view) { return view.isOpen() && view.onlyOpenLines && view.isUnsettled(false); },
         .permission = checkOutPermission,
         .prepare =
             [](const View &view, const CompletionHandler &goOn) {
                 CardEntry::beforeCheckOut(view.accountsInRooms({view.stay.masterBase.id}),
                                           {sessionContext(), [=] { confirmSettlement(view, false, goOn); }});
             },
         .call = settleByMarketplace,
         .isInMoreMenu = true},
        {.caption = "suspend",
         .keys = 'U',
         .isShown = isStay,
         .isEnabled =
             [](const View &view) {
                 return view.isOpen() && view.canSettleHere() && view.stay.masterBase.sta == StaySta::IN_HOUSE;
             },
         .permission = "act!suspend",
         .refusalReason = suspendError,
         .prepare =
             [](const View &view, const CompletionHandler &goOn) {
                 confirmUnreturnedRentals(view, false, {sessionContext(), [=] { confirmCheckOut(view, false, goOn); }});
             },
         .question = "suspend_sure",
         .call = suspendAccount,
         .isInMoreMenu = true},
        {.caption = "settle_back",
         .keys = 'V',
         .isEnabled =
             [](const View &view) {
                 const auto lines = view.settledLines();
                 const auto isOfFirst = [&](const auto &line) { return line.closeId == lines[0].closeId; };
                 return view.isOpen() && (view.hasSettlements || !lines.isEmpty()) &&
                        std::ranges::all_of(lines, isOfFirst);
             },
         .permission = "act!cancelcheckout",
         .call = reverseSettlement,
         .isInMoreMenu = true},
        {.caption = "folio_adjust",
         .keys = 'J',
         .isEnabled = canPostCharges,
         .permission = "act!adjust",
         .allowsSupervisorOverride = true,
         .affectedRecords =
             [](const View &view) {
                 return CheckUserAuth::AffectedRecords{QStringList{view.stay.masterBase.id.toString()},
                                                       QStringList{view.stay.masterGuest.name}};
             },
         .call = folioFormAction(FolioForm::Adjust),
         .isInMoreMenu = true},
        {.caption = "folio_split",
         .keys = 'D',
         .isEnabled = [](const View &view) { return hasSelection(view) && view.selectedLines.size() == 1; },
         .permission = "act!split",
         .call = folioFormAction(FolioForm::Split),
         .isInMoreMenu = true},
        {.caption = "folio_room_charge",
         .keys = 'H',
         .isShown =
             [](const View &view) {
                 const auto &kind = view.stay.masterBase.rsvClass;
                 return isStay(view) && kind != StayClass::DAY_USE && kind != StayClass::HOUSE_ACCOUNT;
             },
         .isEnabled =
             [](const View &view) {
                 return view.isOpen() && QStringLiteral("IRXN").contains(view.stay.masterBase.sta);
             },
         .permission = "act!rmpost",
         .call = addRoomCharge,
         .isInMoreMenu = true},
        {.caption = "daily_roomrate",
         .keys = 'Y',
         .isEnabled =
             [](const View &view) {
                 const auto &base = view.stay.masterBase; // nights are before them
                 return isSavedStay(view) && view.stay.rsvSrcList.size() < 2 && base.rsvClass == StayClass::ORDINARY &&
                        (base.sta == StaySta::IN_HOUSE || base.sta == StaySta::RESERVED);
             },
         .call = showDailyRates,
         .isInMoreMenu = true},
        {.caption = "card_release",
         .keys = 'X',
         .isEnabled = [](const View &view) { return view.isOpen(); },
         .permission = "act!accredit",
         .call =
             [](const View &view, const CompletionHandler &done) {
                 QList<Num> accounts;
                 for (const auto &room : view.rooms(!view.onlyThisRoom))
                     accounts.append(room.accnt);
                 CardHolds::release(view, view.accountsInRooms(accounts), done.after(refreshStayScreens));
             },
         .isInMoreMenu = true},
        {.caption = "folio_slip",
         .isEnabled =
             [](const View &view) {
                 return view.selectedLines.size() == 1 && view.selectedLines[0].isPayment() &&
                        PosUtil::posCodeTransaction(view.selectedLines[0].taCode);
             },
         .call = addSlip,
         .isInMoreMenu = true},
        {.caption = "offline_stay_credit",
         .isShown = isMarketplace,
         .isEnabled = isSavedStay,
         .call = openMarketplaceCredit,
         .isInMoreMenu = true},
        // The step goes there.
        {.caption = "folio_back",
         .keys = 'Z',
         .isEnabledInHistory = true,
         .call = [](const View &, const CompletionHandler &done) { done(); },
         .isInMoreMenu = true},
    };
    return table;
}
