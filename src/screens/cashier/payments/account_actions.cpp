#include "screens/cashier/payments/account_actions.h"

#include "app/main_window_dependencies.h"
#include "app/rights.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/housekeeping/rental.h"
#include "hotel/housekeeping/rental_service.h"
#include "hotel/reservation/blocks.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_period.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/payment_kind.h"
#include "local/codes/pos_util.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/invoices/invoice_request.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/cashier/payments/card_holds.h"
#include "screens/cashier/payments/folio_operation_dialog.h"
#include "screens/cashier/payments/marketplace_guarantee_details_wnd.h"
#include "screens/cashier/payments/preview_room_charge.h"
#include "screens/cashier/payments/settlement_dialog.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/fields/daily_rates.h"
#include "ui/forms/form_dialog.h"

#include <QLineEdit>

namespace {

constexpr bool withLinkedRooms = true, withoutLinkedRooms = false; // values of `includesLinkedRooms`
constexpr bool userSelectsRooms = true;                            // value of `canSelectRooms`

// Settling a house account, a folio without a room, needs a permission of its own.
QString checkOutPermissionKey(const ShownFolio &view)
{
    return view.stay.masterBase.rsvClass == StayClass::HOUSE_ACCOUNT ? "act!h!checkout" : "act!checkout";
}

// Owns callbacks that may run until the user logs out.
QObject *sessionContext() { return UserManager::sessionContext(); }

// Reloads the folio on the screen, and then selects these lines in it.
void refreshOpenFolio(const QList<Num> &linesToSelect = {})
{
    EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, linesToSelect);
}

// Reloads the open screens that show a stay or a reservation, after a check-out or its reversal.
void refreshStayScreens()
{
    const QString noOtherStep; // the screens stay in their current step
    for (const auto &event : {EventTypes::MASTER_REFRESH, EventTypes::RESRV_REFRESH_RESRV})
        EventLocator::dispatchEvent(event, noOtherStep);
}

// Asks whether the guest has returned the borrowed items. If so, marks them as returned. The check-out goes on in any
// case.
void askToReturnRentals(const Rental &openRentalCriteria, bool includesLinkedRooms, const CompletionHandler &proceed,
                        const Callback<Fault> &proceedDespiteFault)
{
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            RentalFacadeService::returnRentals(includesLinkedRooms, openRentalCriteria, proceed, proceedDespiteFault);
        else
            proceed();
    };
    // Esc means "No", so the cancel button has this label.
    TheAlert::ask(Language::text("return_leave_item"), TheAlert::YES | TheAlert::CANCEL,
                  {sessionContext(), handleAnswer},
                  {.defaultButtonFlag = TheAlert::CANCEL, .cancelLabel = Language::text("noLabel")});
}

// Reminds the user of items that the guest has borrowed. The guest can still check out without returning them.
void askIfRentalsWereReturned(const ShownFolio &view, bool includesLinkedRooms, const CompletionHandler &proceed)
{
    const auto openRentalCriteria = Rental::unreturnedItemsCriteria(view.stay.masterBase.id);
    const Callback<Fault> proceedDespiteFault{sessionContext(), [proceed](const Fault &) { proceed(); }};
    const auto askIfAnyAreOpen = [=](Num count) {
        const bool hasOpenRentals = count.orZero() >= 1;
        if (hasOpenRentals)
            askToReturnRentals(openRentalCriteria, includesLinkedRooms, proceed, proceedDespiteFault);
        else
            proceed();
    };
    RentalFacadeService::countRental(includesLinkedRooms, openRentalCriteria, {sessionContext(), askIfAnyAreOpen},
                                     proceedDespiteFault);
}

// Returns one account for each room. The accounts of co-guests aren't included.
QList<Num> accountsOfRoomsToSettle(const ShownFolio &view, bool includesLinkedRooms)
{
    QList<Num> accounts;
    for (const auto &room : view.roomsToSettle(includesLinkedRooms))
        accounts.append(room.accnt);
    return accounts;
}

void confirmCheckOut(const ShownFolio &view, bool includesLinkedRooms, const CompletionHandler &proceed)
{
    SettlementDialog::confirmCheckOut(view, accountsOfRoomsToSettle(view, includesLinkedRooms), proceed);
}

void askAboutRentalsAndCheckOut(const ShownFolio &view, bool includesLinkedRooms, bool canSelectRooms,
                                const CompletionHandler &proceed)
{
    // The user selects the rooms later, in the SettlementDialog, which then asks about the check-out itself. So far,
    // only the items borrowed for this room are checked.
    if (canSelectRooms)
        return askIfRentalsWereReturned(view, withoutLinkedRooms, proceed);
    const auto askAboutCheckOut = [=] { confirmCheckOut(view, includesLinkedRooms, proceed); };
    askIfRentalsWereReturned(view, includesLinkedRooms, {sessionContext(), askAboutCheckOut});
}

// Asks the questions before a settlement. First shows the stay's remark, if the hotel's options say so.
void askQuestionsBeforeSettlement(const ShownFolio &view, bool includesLinkedRooms, const CompletionHandler &proceed,
                                  bool canSelectRooms = false)
{
    const auto askOtherQuestions = [=] {
        askAboutRentalsAndCheckOut(view, includesLinkedRooms, canSelectRooms, proceed);
    };
    const auto &remark = view.stay.masterBase.remark;
    if (!isOptionOn("account", "isShowRemark") || remark.isEmpty())
        return askOtherQuestions();
    const auto handleAnswer = [askOtherQuestions](TheAlert::Button pressed) {
        if (pressed == TheAlert::OK) // otherwise, the user has cancelled the settlement
            askOtherQuestions();
    };
    QWidget *const noParent = nullptr;
    TheAlert::show(remark, Language::text("remark"), TheAlert::OK | TheAlert::CANCEL, noParent,
                   {sessionContext(), handleAnswer});
}

// Calls `proceed` unless a pending request may still reverse, split or transfer one of the selected lines.
void ensureNoPendingChangesOfSelectedLines(const ShownFolio &view, const CompletionHandler &proceed)
{
    QList<Num> lines;
    for (const auto &line : view.selectedLines)
        lines << line.id;
    FolioChanges::ensureNoPendingLineChanges(lines, {sessionContext(), [proceed] { proceed(); }},
                                             createFaultMessageCallback(sessionContext()));
}

void updateNoticesAfterCheckOut(const ShownFolio &view, const QList<Num> &guests)
{
    OutdatedCards::dismissNoticesOfGuests(guests); // about their door cards
    CardHolds::showOpenHoldNotices(view, guests);
}

void openSettlementDialogForKnownPayer(const SettlementDialog::Bill &bill, const CompletionHandler &done)
{
    const auto handleSettled = [=](const QList<Num> &checkedOutGuests) { // empty if only some lines were settled
        const bool hasSettledWholeBill = bill.selectedLines.isEmpty();
        if (hasSettledWholeBill) // which usually also checks the guests out
            refreshStayScreens();
        else
            refreshOpenFolio();
        done();
        updateNoticesAfterCheckOut(ShownFolio{bill.stay}, checkedOutGuests);
    };
    auto *dialog = new SettlementDialog(bill, {sessionContext(), handleSettled}, {sessionContext(), refreshOpenFolio});
    dialog->open();
}

void openSettlementDialog(const SettlementDialog::Bill &bill, const CompletionHandler &done)
{
    const bool settlesWholeBill = bill.selectedLines.isEmpty();
    const auto payer = bill.selectedLines.value(0).accnt; // unset for a whole bill
    const bool isPayerKnown = settlesWholeBill || ShownFolio{bill.stay}.findGuestByAccount(payer).has_value();
    if (isPayerKnown)
        return openSettlementDialogForKnownPayer(bill, done);
    // The selected lines belong to another guest of the room. `bill.stay` lacks this guest, whose stay is added.
    const auto addPayer = [=](const std::optional<FMasterDto> &payerStay) {
        if (!payerStay) {
            TheAlert::show(Language::text("stay_gone"));
            return;
        }
        auto extendedBill = bill;
        extendedBill.stay.masterLinkList.append(*payerStay); // where the dialog finds it
        openSettlementDialogForKnownPayer(extendedBill, done);
    };
    FMasterFacadeService::findByMasterId(payer, {sessionContext(), addPayer});
}

ActionFunction<ShownFolio> createSettlementDialogOpener(const char *title, bool includesLinkedRooms,
                                                        bool canSelectRooms = false)
{
    return [=](const ShownFolio &view, const CompletionHandler &done) {
        openSettlementDialog({.title = title,
                              .stay = view.stay,
                              .rooms = view.roomsToSettle(includesLinkedRooms),
                              .canSelectRooms = canSelectRooms},
                             done);
    };
}

// Returns the payment code for refunding these lines at the card terminal. Returns nothing if one of them wasn't paid
// there, or if they have different codes.
QString terminalRefundCode(const QList<AccountTransRmDto> &lines)
{
    auto terminalCodes = LocalDBUtil::getCodeTransactionFilterPay({.includesPreAuthorisations = false});
    terminalCodes.removeIf(
        [](const CodeTransaction &code) { return paymentKindOf(code) != PaymentKind::CardTerminal; });
    const auto refundCodeOfLine = [&](const AccountTransRmDto &line) {
        if (!CardPayment::isTerminalPayment(line))
            return QString();
        const bool isPaymentCode =
            std::ranges::find(terminalCodes, line.taCode, &CodeTransaction::code) != terminalCodes.end();
        // If the amount was held on the card first, the line has the code for holds, which can't be used for refunds.
        // Any code of the terminal can be used instead.
        return isPaymentCode ? line.taCode : terminalCodes.value(0).code;
    };
    const auto refundCode = refundCodeOfLine(lines.value(0));
    const auto hasSameCode = [&](const AccountTransRmDto &line) { return refundCodeOfLine(line) == refundCode; };
    if (!std::ranges::all_of(lines, hasSameCode))
        return {};
    return refundCode;
}

void openLineSettlement(const ShownFolio &view, const CompletionHandler &done)
{
    // If the user has selected only card payments, settling them means refunding them.
    const auto refundCode = terminalRefundCode(view.selectedLines);
    openSettlementDialog({.title = "settle_lines",
                          .stay = view.stay,
                          .rooms = view.roomsToSettle(withoutLinkedRooms),
                          .selectedLines = view.selectedLines,
                          .defaultPayWay = refundCode},
                         done);
}

bool hasManuallySelectedLines(const ShownFolio &view)
{
    return !view.selectedLines.isEmpty() && !view.areLinesAutoSelected;
}

// Settles the selected lines or the whole balance with a phone payment.
void openSettlementByPhonePayment(const ShownFolio &view, const CompletionHandler &done)
{
    // A reservation is paid with all its rooms, even if the folio shows only one of them.
    const bool includesLinkedRooms = !view.onlyThisRoom || view.stay.isWholeReservation();
    SettlementDialog::Bill bill{
        .title = "scan_pay", .stay = view.stay, .rooms = view.roomsToSettle(includesLinkedRooms)};
    bill.defaultPayWay = ScanPayUtils::getScanPayCodes().value(0); // the user can select another one
    if (hasManuallySelectedLines(view))
        bill.selectedLines = view.selectedLines;
    if (bill.isCheckOut())
        bill.title = "scan_pay_leave";
    openSettlementDialog(bill, done);
}

void sendMarketplaceCheckOut(const ShownFolio &view, const QString &commaSeparatedAccounts, Num balance,
                             const CompletionHandler &done)
{
    const auto accnt = view.stay.masterBase.id;
    const auto handleCheckOut = [=] {
        refreshStayScreens();
        updateNoticesAfterCheckOut(view, view.accountsInRooms({accnt}));
    };
    const QString noRemark = "";
    FAccountSubFacadeService::updateCheckOutTaoBaoFace(accnt, commaSeparatedAccounts, balance, noRemark,
                                                       done.withReplyHandler(handleCheckOut));
}

void confirmMarketplaceCheckOut(const ShownFolio &view, const QVariantMap &bill, const CompletionHandler &done)
{
    const Num balance = bill["balance"].toDouble();
    const Money owedToGuest = -balance.orZero();
    if (owedToGuest > Money(0)) { // the hotel has to refund this first
        TheAlert::show(Language::text("marketplace_not_owed", owedToGuest));
        return;
    }
    const auto checkOut = [=] { sendMarketplaceCheckOut(view, bill["accounts"].toString(), balance, done); };
    TheAlert::confirm(Language::text("marketplace_pays", Money(balance.toDouble())), {sessionContext(), checkOut});
}

// Checks the guests out. The online marketplace pays the balance.
void checkOutWithMarketplacePayment(const ShownFolio &view, const CompletionHandler &done)
{
    const auto accnt = view.stay.masterBase.id;
    // Only counts for values that the server doesn't return.
    const QVariantMap billOnScreen{{"balance", view.roomBalance().toDouble()},
                                   {"accounts", FolioOperationParameters::joinIds(view.accountsInRooms({accnt}))}};
    const auto confirmCurrentBill = [=](const QVariantMap &reply) {
        auto bill = billOnScreen;
        bill.insert(reply); // replaces the values from the screen
        confirmMarketplaceCheckOut(view, bill, done);
    };
    FAccountSubFacadeService::findTaoBaoFaceResrvListAndBalance(accnt, {sessionContext(), confirmCurrentBill});
}

ActionFunction<ShownFolio> createFolioOperationDialogOpener(FolioOperationDialog::Kind kind)
{
    return [kind](const ShownFolio &view, const CompletionHandler &done) {
        const bool changesLines = kind == FolioOperationDialog::Reverse || kind == FolioOperationDialog::Split ||
                                  kind == FolioOperationDialog::Transfer;
        // A new charge has nothing to do with the selected lines.
        const auto lines = changesLines ? view.selectedLines : QList<AccountTransRmDto>();
        const auto handleDone = [done](const QList<Num> &changedLines) {
            refreshOpenFolio(changedLines);
            done();
        };
        auto *dialog = new FolioOperationDialog(kind, view.stay, lines, {sessionContext(), handleDone});
        dialog->open();
    };
}

QString checkOutWithoutSettlementErrorKey(const ShownFolio &view)
{
    const bool isPermanentHouseAccount = view.stay.masterBase.isPermanent == u"T";
    if (isPermanentHouseAccount)
        return "suspend_permanent";
    const bool mustPayFirst = optionValue("account", "account_losses_f") == u"F" && !view.isPaidByMarketplace();
    const bool owesMoney = view.roomBalance() > Money(0);
    return mustPayFirst && owesMoney ? "account_losses_info" : "";
}

// Checks the guests out and leaves their bill open, so that it can be paid later.
void checkOutWithoutSettlement(const ShownFolio &view, const CompletionHandler &done)
{
    const QList<Num> accountOfRoom{view.stay.masterBase.id};
    const auto handleCheckOut = [=] {
        refreshStayScreens();
        // Doesn't remind the user to release amounts that are held on cards. They can still pay the open bill.
        OutdatedCards::dismissNoticesOfGuests(view.accountsInRooms(accountOfRoom));
    };
    AccountSubFacadeService::addRoomChargeAndsuspend(FolioOperationParameters{accountOfRoom}.toAccountDto(),
                                                     done.withReplyHandler(handleCheckOut));
}

// Returns how many guests have checked out with the settlement. Its reversal checks them in again.
int checkedOutGuestCount(const QVariant &settlement) { return value(settlement, "guests").toInt(); }

// Whether reversing the settlement also checks in guests of other rooms, who left with it.
bool doesReversalAffectOtherRooms(const ShownFolio &view, const QVariant &settlement)
{
    const bool isGuestCountKnown = value(settlement, "guests").isValid(); // some servers don't return it
    if (!isGuestCountKnown)
        return !view.stay.masterLinkList.isEmpty();
    const auto guestsOfThisRoom = view.accountsInRooms({view.stay.masterBase.id});
    return checkedOutGuestCount(settlement) > guestsOfThisRoom.size();
}

// Returns the question with the settlement's number, time and amount, and with the consequences of its reversal.
QString reversalQuestion(const ShownFolio &view, const QVariant &settlement)
{
    const auto &stay = view.stay.masterBase;
    const Num number = value(settlement, "closeId").toDouble();
    const int guestCount = checkedOutGuestCount(settlement);
    const auto settledAt = value(settlement, "genDate").toDateTime(); // invalid if the bill was empty
    QStringList lines{Language::text("settle_back_sure", number, settlementTimeAndAmount(settlement))};
    const auto checkedOutAt = settledAt.isValid() ? settledAt : stay.dep;
    if (guestCount > 0)
        lines << Language::text("settle_back_guests", guestCount) << unchargedNightsNotice(stay, checkedOutAt);
    if (settledAt.isValid())
        lines << Language::text("settle_back_money");
    lines.removeAll(QString()); // the notice is empty if all nights were charged
    return lines.join(u'\n');
}

void confirmAndReverseSettlement(const ShownFolio &view, Num account, const QVariant &settlement,
                                 const CompletionHandler &done)
{
    const Num number = value(settlement, "closeId").toDouble();
    const bool checksInGuests = checkedOutGuestCount(settlement) > 0;
    const auto refreshAfterReversal = [=] {
        refreshStayScreens();
        if (checksInGuests) // the amounts held on their cards are needed again
            CardHolds::dismissNotices(view.stay);
    };
    const auto reverse = [=] {
        FolioChanges::reverseSettlement(account, number, createUniqueTimestamp(),
                                        done.withReplyHandler(refreshAfterReversal), done.failureCallback());
    };
    const auto question = reversalQuestion(view, settlement);
    if (doesReversalAffectOtherRooms(view, settlement))
        TheAlert::confirmDefaultNo(question, {sessionContext(), reverse});
    else
        TheAlert::confirm(question, {sessionContext(), reverse});
}

// Reverses the settlement of the selected lines, after a confirmation by the user. If no settled lines are selected,
// reverses the latest settlement.
void reverseSettlement(const ShownFolio &view, const CompletionHandler &done)
{
    const auto lines = view.selectedSettledLines(); // all of one settlement; otherwise, the action is disabled
    const auto account = lines.isEmpty() ? view.stay.masterBase.id : lines[0].accnt;
    const auto findAndReverse = [=](const QVariantList &settlements) { // the latest one comes first
        const auto isChosen = [&](const QVariant &settlement) {
            const Num number = value(settlement, "closeId").toDouble();
            return lines.isEmpty() || number == lines[0].closeId;
        };
        const auto settlement = std::ranges::find_if(settlements, isChosen);
        if (settlement == settlements.end())
            refreshStayScreens(); // a colleague has already reversed it
        else
            confirmAndReverseSettlement(view, account, *settlement, done);
    };
    FolioChanges::fetchSettlements(account, {sessionContext(), findAndReverse});
}

// AccountFacadeService::listGroupAccnts() returns two lists of linked accounts, such as "10001,10002|10001,10002".
// Bills use the first list, and room charges the second one.
QString linkedAccountsForBills(const QString &listsOfAccounts) { return listsOfAccounts.section(u'|', 0, 0); }
QString linkedAccountsForRoomCharges(const QString &listsOfAccounts) { return listsOfAccounts.section(u'|', 1); }

void postRoomCharge(const ShownFolio &view, const AccountDto &request, const CompletionHandler &done)
{
    const auto days = request.fixedCharge->amount; // one of PreviewRoomCharge::Days, not money
    const bool isHalfOrWholeDay =
        days == Money(PreviewRoomCharge::HalfDay) || days == Money(PreviewRoomCharge::WholeDay);
    if (!isHalfOrWholeDay) {
        TheAlert::show(Language::text("room_charge_wrong"));
        return;
    }
    FolioChanges::addRoomCharge(request, view.stay.masterBase.rmno, createUniqueTimestamp(),
                                done.withReplyHandler([] { refreshOpenFolio(); }), done.failureCallback());
}

// Charges this room, or all rooms of the list `linkedAccounts`.
void previewOrPostRoomCharge(const ShownFolio &view, const QString &linkedAccounts, PreviewRoomCharge::Days days,
                             const CompletionHandler &done)
{
    const auto &stay = view.stay.masterBase;
    // The charge for a shared room goes to the main guest.
    const auto accountOfMainGuest = stay.masterId.orZero() > 0 ? stay.masterId : stay.id;
    const bool isOneRoom = linkedAccounts.isEmpty();
    AccountDto request;
    request.fixedCharge = FixedCharge();
    // In this request, the fields for codes contain the kind of the accounts and their numbers.
    request.fixedCharge->taCode = isOneRoom ? "accnt" : "group";
    request.fixedCharge->arrangeCode = isOneRoom ? accountOfMainGuest.toString() : linkedAccounts;
    request.fixedCharge->amount = days;
    if (days == PreviewRoomCharge::SelectedInPreview)
        PreviewRoomCharge::open(
            request, {sessionContext(), [=](const AccountDto &selected) { postRoomCharge(view, selected, done); }});
    else
        postRoomCharge(view, request, done);
}

void chargeShownRooms(const ShownFolio &view, PreviewRoomCharge::Days days, const CompletionHandler &done)
{
    const QString noLinkedAccounts;
    if (view.onlyThisRoom)
        return previewOrPostRoomCharge(view, noLinkedAccounts, days, done);
    const auto chargeLinkedRooms = [=](const QString &listsOfAccounts) {
        previewOrPostRoomCharge(view, linkedAccountsForRoomCharges(listsOfAccounts), days, done);
    };
    AccountFacadeService::listGroupAccnts(view.stay.masterBase.id, {sessionContext(), chargeLinkedRooms});
}

// Charges a whole or half a day for the room or for all linked rooms.
void addRoomCharge(const ShownFolio &view, const CompletionHandler &done)
{
    constexpr auto wholeDay = TheAlert::YES, halfDay = TheAlert::NO, preview = TheAlert::OK;
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == wholeDay)
            chargeShownRooms(view, PreviewRoomCharge::WholeDay, done);
        else if (pressed == halfDay)
            chargeShownRooms(view, PreviewRoomCharge::HalfDay, done);
        else if (pressed == preview)
            chargeShownRooms(view, PreviewRoomCharge::SelectedInPreview, done);
    };
    TheAlert::ask(Language::text("choise_add_way"), wholeDay | halfDay | preview | TheAlert::CANCEL,
                  {sessionContext(), handleAnswer},
                  {.defaultButtonFlag = TheAlert::CANCEL,
                   .okLabel = Language::text("preview"),
                   .yesLabel = Language::text("promt_day"),
                   .noLabel = Language::text("promt_half_day")});
}

// Lets the user add the slip number to the selected card payment, whose slip was signed later.
void openCardSlipNumberForm(const ShownFolio &view, const CompletionHandler &done)
{
    const auto attachSlip = [line = view.selectedLines[0]](const QVariantMap &entered,
                                                           const CompletionHandler &attached) {
        const auto slip = entered["slip"].toString().trimmed();
        if (slip.isEmpty()) // the form stays open
            return;
        const auto showError = [](const CardPaymentError &fault) { TheAlert::show(fault.text); };
        CardPayments::instance()->attachSignedSlip(line, slip, attached, {sessionContext(), showError});
    };
    const QList<FormField> fields{{"slip", "card_slip", new QLineEdit}};
    auto *form = new FormDialog("folio_slip", QVariantMap{{"slip", ""}}, fields, attachSlip);
    form->open(done);
}

bool hasLinkedStays(const ShownFolio &view) { return !view.stay.masterLinkList.isEmpty(); }

void promptAndPrintStayBill(const ShownFolio &view)
{
    const auto id = view.stay.masterBase.id;
    if (view.stay.isHistory())
        return printArchivedStayBill(id);
    QList<Num> sharers;
    for (const auto &sharer : view.stay.masterLiveList)
        sharers.append(sharer.masterBase.id);
    // While a reservation expects more guests, its status isn't CHECKED_OUT. So a settled bill is sufficient, too.
    const bool isSettled = !view.needsSettlementOrCheckOut(withoutLinkedRooms);
    const bool hasLeft = view.stay.masterBase.sta == StaySta::CHECKED_OUT || isSettled;
    const bool hasCompanions = hasLinkedStays(view) || !sharers.isEmpty(); // who may still be in house
    auto checkOutStatus = CheckOutStatus::InHouse;
    if (hasLeft)
        checkOutStatus = hasCompanions ? CheckOutStatus::LeftAsOneOfSeveral : CheckOutStatus::LeftAsOnlyGuest;
    const auto print = [=](const QString &linkedAccounts) {
        printStayBill(id, linkedAccounts, FolioOperationParameters::joinIds(sharers), checkOutStatus);
    };
    const QString noLinkedAccounts = "";
    if (view.onlyThisRoom)
        return print(noLinkedAccounts);
    const auto printWithLinkedRooms = [print](const QString &listsOfAccounts) {
        print(linkedAccountsForBills(listsOfAccounts));
    };
    AccountFacadeService::listGroupAccnts(id, {sessionContext(), printWithLinkedRooms});
}

void refuseIfNothingSettled(const ShownFolio &view, const CompletionHandler &proceed)
{
    const auto checkNotEmpty = [proceed](const QVariantList &settlements) {
        if (settlements.isEmpty())
            TheAlert::show(Language::text("invoice_nothing_settled"));
        else
            proceed();
    };
    FCommonFacadeService::listBySyslistMeta("list_close_id_f", view.invoiceAccountsCondition(),
                                            {sessionContext(), checkNotEmpty});
}

void openInvoiceRequest(const ShownFolio &view)
{
    openInvoiceRequestForm({AccntType::Folio, view.stay.masterBase.id.toString(), view.invoiceAccountsCondition()});
}

void showMarketplaceGuaranteeOfStay(const ShownFolio &view) { openMarketplaceGuaranteeDetails(view.stay); }

void openDailyRatesDialog(const ShownFolio &view, const CompletionHandler &done)
{
    const auto *permission = view.stay.isWholeReservation() ? "resrv!ratechange" : "recept!chgrate";
    const int firstBlock = 0; // a block is a line of a reservation; with several, the action is disabled
    DailyRates::open(blockAsStay(view.stay, firstBlock), UserManager::hasRights(permission), done);
}

// Returns the rule that enables the actions for settling one room or, with `includesLinkedRooms`, all linked rooms. In
// a reservation, a single room can be settled only while the folio shows just this room.
Action<ShownFolio>::Condition createSettleActionCondition(bool includesLinkedRooms)
{
    return [includesLinkedRooms](const ShownFolio &view) {
        const bool isInView = includesLinkedRooms || view.onlyThisRoom || !view.stay.isWholeReservation();
        return view.isOpen() && view.onlyOpenLines && isInView && view.canSettleInProgram() &&
               view.needsSettlementOrCheckOut(includesLinkedRooms);
    };
}

QString linkedRoomsNotShownErrorKey(const ShownFolio &view)
{
    return view.onlyThisRoom && !view.stay.isWholeReservation() ? "settle_all_linked" : "";
}

// Only certain while settled lines are hidden. Otherwise, the user may have selected some of them.
bool hasSelectedOpenLines(const ShownFolio &view)
{
    return view.isOpen() && view.onlyOpenLines && !view.selectedLines.isEmpty();
}
bool canPostCharges(const ShownFolio &view) { return view.isOpen() && view.onlyThisRoom; }
bool isSavedStay(const ShownFolio &view) { return !view.stay.isNew(); }
bool belongsToSingleStay(const ShownFolio &view) { return !view.stay.isWholeReservation(); }
bool isStayPaidByMarketplace(const ShownFolio &view) { return view.isPaidByMarketplace(); }
bool areLinkedRoomsShown(const ShownFolio &view) { return !view.onlyThisRoom; }

} // namespace

const QList<Action<ShownFolio>> &allFolioActions()
{
    // When the user starts an action, the program checks `permission` and `refusalReason`, runs `prepare`, asks the
    // `question`, and then calls `execute`.
    static const QList<Action<ShownFolio>> table{
        {.caption = "settle_room",
         .shortcut = 'O',
         .isEnabled = createSettleActionCondition(withoutLinkedRooms),
         .permission = checkOutPermissionKey,
         // While all linked rooms are shown, the button isn't disabled, so that it can say what to do first.
         .refusalReason = [](const ShownFolio &view) { return view.onlyThisRoom ? "" : "settle_this_room"; },
         .prepare =
             [](const ShownFolio &view, const CompletionHandler &proceed) {
                 askQuestionsBeforeSettlement(view, withoutLinkedRooms, proceed);
             },
         .execute = createSettlementDialogOpener("settle_room", withoutLinkedRooms)},
        {.caption = "folio_post",
         // Has no `shortcut` here: the screen around the folio has one, which works in all of its steps.
         .isEnabled = canPostCharges,
         .permission = "act!posting",
         .execute = createFolioOperationDialogOpener(FolioOperationDialog::PostCharge)},
        {.caption = "folio_article",
         .shortcut = 'W',
         .isEnabled = &ShownFolio::isOpen,
         .permission = "act!postingarticle",
         .execute = createFolioOperationDialogOpener(FolioOperationDialog::PostArticle)},
        {.caption = "folio_reverse",
         .shortcut = 'R',
         .isEnabled = &ShownFolio::canReverseSelectedLine,
         .permission = "act!cancelaccount",
         .refusalReason =
             [](const ShownFolio &view) {
                 const auto &line = view.selectedLines[0]; // canReverseSelectedLine() was true
                 return CardPayment::isTerminalPayment(line) ? "card_reverse_refused" : "";
             },
         .execute = createFolioOperationDialogOpener(FolioOperationDialog::Reverse)},
        {.caption = "print_bills",
         .shortcut = 'F',
         .isEnabled = isSavedStay,
         .isEnabledIfArchived = true,
         .permission = "act!bill",
         .execute = promptAndPrintStayBill},
        {.caption = "settle_lines",
         .shortcut = 'K',
         .isEnabled = hasSelectedOpenLines,
         .permission = "act!partout",
         .prepare = ensureNoPendingChangesOfSelectedLines,
         .execute = openLineSettlement},
        {.caption = "folio_transfer",
         .shortcut = 'T',
         .isEnabled = hasSelectedOpenLines,
         .permission = "act!transfer",
         .execute = createFolioOperationDialogOpener(FolioOperationDialog::Transfer)},
        {.caption = "invoice",
         .isEnabled = isSavedStay,
         .isEnabledIfArchived = true,
         .prepare = refuseIfNothingSettled,
         .execute = openInvoiceRequest},
        {.caption = "settle_linked",
         .shortcut = 'G',
         .isEnabled =
             [](const ShownFolio &view) {
                 return hasLinkedStays(view) && createSettleActionCondition(withLinkedRooms)(view);
             },
         .permission = checkOutPermissionKey,
         .refusalReason = linkedRoomsNotShownErrorKey,
         .prepare =
             [](const ShownFolio &view, const CompletionHandler &proceed) {
                 askQuestionsBeforeSettlement(view, withLinkedRooms, proceed);
             },
         .execute = createSettlementDialogOpener("settle_linked", withLinkedRooms)},
        {.caption = "settle_rooms",
         .shortcut = 'M',
         .isShown = hasLinkedStays,
         .isEnabled = createSettleActionCondition(withLinkedRooms),
         .permission = checkOutPermissionKey,
         .refusalReason = linkedRoomsNotShownErrorKey,
         .prepare =
             [](const ShownFolio &view, const CompletionHandler &proceed) {
                 askQuestionsBeforeSettlement(view, withLinkedRooms, proceed, userSelectsRooms);
             },
         .execute = createSettlementDialogOpener("settle_rooms", withLinkedRooms, userSelectsRooms),
         .isInMoreMenu = true},
        {.caption = "scan_pay",
         .shortcut = 'Q',
         .isEnabled =
             [](const ShownFolio &view) {
                 const bool mayIncludeSettledLines = !view.onlyOpenLines && !view.selectedLines.isEmpty();
                 return view.isOpen() && !mayIncludeSettledLines &&
                        view.needsSettlementOrCheckOut(areLinkedRoomsShown(view));
             },
         .permission =
             [](const ShownFolio &view) {
                 return hasManuallySelectedLines(view) ? "act!partout" : checkOutPermissionKey(view);
             },
         .prepare =
             [](const ShownFolio &view, const CompletionHandler &proceed) {
                 if (hasManuallySelectedLines(view))
                     ensureNoPendingChangesOfSelectedLines(view, proceed);
                 else
                     askQuestionsBeforeSettlement(view, areLinkedRoomsShown(view), proceed);
             },
         .execute = openSettlementByPhonePayment,
         .isInMoreMenu = true},
        {.caption = "marketplace_settle",
         .isShown = isStayPaidByMarketplace,
         .isEnabled =
             [](const ShownFolio &view) {
                 return view.isOpen() && view.onlyOpenLines && view.needsSettlementOrCheckOut(withoutLinkedRooms);
             },
         .permission = checkOutPermissionKey,
         .prepare =
             [](const ShownFolio &view, const CompletionHandler &proceed) {
                 CardEntry::ensureNoPaymentOfAnyKindPending(
                     view.accountsInRooms({view.stay.masterBase.id}),
                     {sessionContext(), [=] { askQuestionsBeforeSettlement(view, withoutLinkedRooms, proceed); }});
             },
         .execute = checkOutWithMarketplacePayment,
         .isInMoreMenu = true},
        {.caption = "suspend",
         .shortcut = 'U',
         .isShown = belongsToSingleStay,
         .isEnabled =
             [](const ShownFolio &view) {
                 return view.isOpen() && view.canSettleInProgram() && view.stay.masterBase.sta == StaySta::IN_HOUSE;
             },
         .permission = "act!suspend",
         .refusalReason = checkOutWithoutSettlementErrorKey,
         .prepare =
             [](const ShownFolio &view, const CompletionHandler &proceed) {
                 askIfRentalsWereReturned(
                     view, withoutLinkedRooms,
                     {sessionContext(), [=] { confirmCheckOut(view, withoutLinkedRooms, proceed); }});
             },
         .question = "suspend_sure",
         .execute = checkOutWithoutSettlement,
         .isInMoreMenu = true},
        {.caption = "settle_back",
         .shortcut = 'V',
         .isEnabled =
             [](const ShownFolio &view) {
                 const auto lines = view.selectedSettledLines();
                 const auto isInSameSettlement = [&](const auto &line) { return line.closeId == lines[0].closeId; };
                 const bool hasSettlement = view.hasSettlements || !lines.isEmpty();
                 return view.isOpen() && hasSettlement && std::ranges::all_of(lines, isInSameSettlement);
             },
         .permission = "act!cancelcheckout",
         .execute = reverseSettlement,
         .isInMoreMenu = true},
        {.caption = "folio_adjust",
         .shortcut = 'J',
         .isEnabled = canPostCharges,
         .permission = "act!adjust",
         .allowsSupervisorOverride = true,
         .affectedRecords =
             [](const ShownFolio &view) {
                 return CheckUserAuth::AffectedRecords{QStringList{view.stay.masterBase.id.toString()},
                                                       QStringList{view.stay.masterGuest.name}};
             },
         .execute = createFolioOperationDialogOpener(FolioOperationDialog::PostAdjustment),
         .isInMoreMenu = true},
        {.caption = "folio_split",
         .shortcut = 'D',
         .isEnabled =
             [](const ShownFolio &view) { return hasSelectedOpenLines(view) && view.selectedLines.size() == 1; },
         .permission = "act!split",
         .execute = createFolioOperationDialogOpener(FolioOperationDialog::Split),
         .isInMoreMenu = true},
        {.caption = "folio_room_charge",
         .shortcut = 'H',
         .isShown =
             [](const ShownFolio &view) {
                 const auto &kind = view.stay.masterBase.rsvClass;
                 return belongsToSingleStay(view) && kind != StayClass::DAY_USE && kind != StayClass::HOUSE_ACCOUNT;
             },
         .isEnabled =
             [](const ShownFolio &view) {
                 // Guests who cancel or don't come may have to pay for the room, too.
                 const QStringList chargeableStatuses{StaySta::IN_HOUSE, StaySta::RESERVED, StaySta::CANCELLED,
                                                      StaySta::NO_SHOW};
                 return view.isOpen() && chargeableStatuses.contains(view.stay.masterBase.sta);
             },
         .permission = "act!rmpost",
         .execute = addRoomCharge,
         .isInMoreMenu = true},
        {.caption = "daily_roomrate",
         .shortcut = 'Y',
         .isEnabled =
             [](const ShownFolio &view) {
                 const auto &base = view.stay.masterBase;
                 const bool hasSeveralBlocks = view.stay.rsvSrcList.size() > 1;
                 return isSavedStay(view) && !hasSeveralBlocks && base.rsvClass == StayClass::ORDINARY &&
                        (base.sta == StaySta::IN_HOUSE || base.sta == StaySta::RESERVED);
             },
         .execute = openDailyRatesDialog,
         .isInMoreMenu = true},
        {.caption = "card_release",
         .shortcut = 'X',
         .isEnabled = &ShownFolio::isOpen,
         .permission = "act!accredit",
         .execute =
             [](const ShownFolio &view, const CompletionHandler &done) {
                 const auto rooms = accountsOfRoomsToSettle(view, areLinkedRoomsShown(view));
                 CardHolds::confirmAndReleaseHolds(view, view.accountsInRooms(rooms),
                                                   done.withReplyHandler(refreshStayScreens));
             },
         .isInMoreMenu = true},
        {.caption = "folio_slip",
         .isEnabled =
             [](const ShownFolio &view) {
                 if (view.selectedLines.size() != 1)
                     return false;
                 const auto &line = view.selectedLines[0];
                 const bool hasTerminalCode = PosUtil::posCodeTransaction(line.taCode);
                 return line.isPayment() && hasTerminalCode;
             },
         .execute = openCardSlipNumberForm,
         .isInMoreMenu = true},
        {.caption = "offline_stay_credit",
         .isShown = isStayPaidByMarketplace,
         .isEnabled = isSavedStay,
         .execute = showMarketplaceGuaranteeOfStay,
         .isInMoreMenu = true},
        // Returns to the previous step: the folio's screen does this after the action.
        {.caption = "folio_back",
         .shortcut = 'Z',
         .isEnabledIfArchived = true,
         .execute = [](const CompletionHandler &done) { done(); },
         .isInMoreMenu = true},
    };
    return table;
}
