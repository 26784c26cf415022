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

// Values of `includesLinkedRooms` and `canSelectRooms`.
constexpr bool withLinkedRooms = true, withoutLinkedRooms = false, userSelectsRooms = true;

QString checkOutPermissionKey(const ShownFolio &view)
{
    return view.stay.masterBase.rsvClass == StayClass::HOUSE_ACCOUNT ? "act!h!checkout" : "act!checkout";
}

QObject *sessionContext() { return UserManager::sessionContext(); }

void refreshFolioLines(const QList<Num> &lines) { EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lines); }

// Reloads the open screens that show a stay or a reservation, after a check-out or its reversal.
void refreshStayScreens()
{
    for (const auto &event : {EventTypes::MASTER_REFRESH, EventTypes::RESRV_REFRESH_RESRV})
        EventLocator::dispatchEvent(event, {});
}

// Reminds the user of items that the guest has borrowed. The guest can still check out without returning them.
void askIfRentalsWereReturned(const ShownFolio &view, bool includesLinkedRooms, const CompletionHandler &proceed)
{
    const auto openRentals = Rental::unreturnedItemsCriteria(view.stay.masterBase.id);
    const Callback<Fault> ignoreError{sessionContext(), [proceed](const Fault &) { proceed(); }};
    RentalFacadeService::countRental(
        includesLinkedRooms, openRentals,
        {sessionContext(),
         [=](Num count) {
             if (count.orZero() < 1)
                 return proceed();
             TheAlert::show(
                 Language::text("return_leave_item"), Language::infoAlert(), TheAlert::YES | TheAlert::CANCEL, nullptr,
                 {sessionContext(),
                  [=](TheAlert::Button pressed) {
                      if (pressed == TheAlert::YES)
                          RentalFacadeService::returnRentals(includesLinkedRooms, openRentals, proceed, ignoreError);
                      else
                          proceed();
                  }},
                 // The cancel button is labelled "No": the items aren't returned yet, and the check-out continues.
                 {.defaultButtonFlag = TheAlert::CANCEL, .cancelLabel = Language::text("noLabel")});
         }},
        ignoreError);
}

void confirmCheckOut(const ShownFolio &view, bool includesLinkedRooms, const CompletionHandler &proceed)
{
    QList<Num> accounts;
    for (const auto &room : view.roomsToSettle(includesLinkedRooms))
        accounts.append(room.accnt);
    SettlementDialog::confirmCheckOut(view, accounts, proceed);
}

// Asks the questions before a settlement. First shows the stay's remark, if the hotel's options say so. If the user can
// still select the rooms to check out, the questions about the check-out follow in the SettlementDialog, after the
// selection.
void askQuestionsBeforeSettlement(const ShownFolio &view, bool includesLinkedRooms, const CompletionHandler &proceed,
                                  bool canSelectRooms = false)
{
    const CompletionHandler askAboutCheckOut(sessionContext(), [=] {
        if (canSelectRooms)
            proceed();
        else
            confirmCheckOut(view, includesLinkedRooms, proceed);
    });
    const CompletionHandler askAboutRentals(sessionContext(), [=] {
        askIfRentalsWereReturned(view, includesLinkedRooms && !canSelectRooms, askAboutCheckOut);
    });
    const auto &remark = view.stay.masterBase.remark;
    if (!isOptionOn("account", "isShowRemark") || remark.isEmpty())
        return askAboutRentals();
    TheAlert::show(remark, Language::text("remark"), TheAlert::OK | TheAlert::CANCEL, nullptr,
                   {sessionContext(), [=](TheAlert::Button pressed) {
                        if (pressed == TheAlert::OK)
                            askAboutRentals();
                    }});
}

// Calls `proceed` unless a pending request may still reverse, split or transfer one of the selected lines.
void ensureNoPendingLineChanges(const ShownFolio &view, const CompletionHandler &proceed)
{
    QList<Num> lines;
    for (const auto &line : view.selectedLines)
        lines << line.id;
    FolioChanges::ensureNoPendingLineChanges(lines, {sessionContext(), [proceed] { proceed(); }},
                                             createFaultMessageCallback(sessionContext()));
}

void updateNoticesAfterCheckOut(const ShownFolio &view, const QList<Num> &guests)
{
    OutdatedCards::dismissNoticesOfGuests(guests);
    CardHolds::showOpenHoldNotices(view, guests);
}

void openSettlementDialog(const SettlementDialog::Bill &bill, const CompletionHandler &done)
{
    const bool settlesWholeBill = bill.selectedLines.isEmpty();
    // The folio may have been opened for a guest who shares the room with others. `bill.stay` then contains only this
    // guest. If the selected lines belong to another guest, that guest's stay is added.
    if (const auto payer = bill.selectedLines.value(0).accnt;
        !settlesWholeBill && !ShownFolio{bill.stay}.findGuestByAccount(payer)) {
        const auto addPayer = [=](const std::optional<FMasterDto> &payerStay) {
            if (!payerStay) {
                TheAlert::show(Language::text("stay_gone"));
                return;
            }
            auto extendedBill = bill;
            extendedBill.stay.masterLinkList.append(*payerStay);
            openSettlementDialog(extendedBill, done);
        };
        return FMasterFacadeService::findByMasterId(payer, {sessionContext(), addPayer});
    }
    (new SettlementDialog(bill,
                          {sessionContext(),
                           [=](const QList<Num> &departed) {
                               if (settlesWholeBill)
                                   refreshStayScreens();
                               else
                                   refreshFolioLines({});
                               done();
                               updateNoticesAfterCheckOut({bill.stay}, departed);
                           }},
                          {sessionContext(), refreshFolioLines}))
        ->open();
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

// Returns the payment code for refunding these lines at the card terminal. Returns nothing unless all lines were paid
// at the terminal with the same code. If an amount was held on the card first, its line has a code that can't be used
// for payments. The first payment code of the terminal then replaces it.
QString terminalRefundCode(const QList<AccountTransRmDto> &lines)
{
    auto ways = LocalDBUtil::getCodeTransactionFilterPay({.includesPreAuthorisations = false});
    ways.removeIf([](const CodeTransaction &code) { return paymentKindOf(code) != PaymentKind::CardTerminal; });
    const auto terminalWay = [&](const AccountTransRmDto &line) {
        if (!CardPayment::isTerminalPayment(line))
            return QString();
        const auto found = std::ranges::find(ways, line.taCode, &CodeTransaction::code);
        return (found == ways.end() ? ways.value(0) : *found).code;
    };
    const auto way = terminalWay(lines.value(0));
    return std::ranges::all_of(lines, [&](const auto &line) { return terminalWay(line) == way; }) ? way : QString();
}

void openLineSettlement(const ShownFolio &view, const CompletionHandler &done)
{
    openSettlementDialog({.title = "settle_lines",
                          .stay = view.stay,
                          .rooms = view.roomsToSettle(withoutLinkedRooms),
                          .selectedLines = view.selectedLines,
                          .defaultPayWay = terminalRefundCode(view.selectedLines)},
                         done);
}

bool hasManuallySelectedLines(const ShownFolio &view)
{
    return !view.selectedLines.isEmpty() && !view.areLinesAutoSelected;
}

// Settles the selected lines or the whole balance with a phone payment.
void openSettlementByPhonePayment(const ShownFolio &view, const CompletionHandler &done)
{
    const auto codes = ScanPayUtils::getScanPayCodes();
    const bool includesLinkedRooms = !view.onlyThisRoom || view.stay.isWholeReservation();
    SettlementDialog::Bill bill{"scan_pay", view.stay, view.roomsToSettle(includesLinkedRooms)};
    bill.defaultPayWay = codes.value(0);
    if (hasManuallySelectedLines(view))
        bill.selectedLines = view.selectedLines;
    if (bill.isCheckOut())
        bill.title = "scan_pay_leave";
    openSettlementDialog(bill, done);
}

// Checks the guests out. The online marketplace pays the balance.
void checkOutWithMarketplacePayment(const ShownFolio &view, const CompletionHandler &done)
{
    const auto accnt = view.stay.masterBase.id;
    // These values are used where the server's reply contains none.
    const QVariantMap defaults{{"balance", view.roomBalance().toDouble()},
                               {"accounts", FolioOperationParameters::joinIds(view.accountsInRooms({accnt}))}};
    FAccountSubFacadeService::findTaoBaoFaceResrvListAndBalance(
        accnt, {sessionContext(), [=](const QVariantMap &reply) {
                    auto bill = defaults;
                    bill.insert(reply);
                    const Num balance = bill["balance"].toDouble();
                    if (const Money credit = -balance.orZero(); credit > Money(0)) {
                        TheAlert::show(Language::text("marketplace_not_owed", credit));
                        return;
                    }
                    const auto handleCheckOut = [=] {
                        refreshStayScreens();
                        updateNoticesAfterCheckOut(view, view.accountsInRooms({accnt}));
                    };
                    const auto sendCheckOut = [=] {
                        FAccountSubFacadeService::updateCheckOutTaoBaoFace(accnt, bill["accounts"].toString(), balance,
                                                                           "", done.withReplyHandler(handleCheckOut));
                    };
                    TheAlert::confirm(Language::text("marketplace_pays", Money(balance.toDouble())),
                                      {sessionContext(), sendCheckOut});
                }});
}

ActionFunction<ShownFolio> createFolioOperationDialogOpener(FolioOperationDialog::Kind kind)
{
    return [kind](const ShownFolio &view, const CompletionHandler &done) {
        const bool changesLines = kind == FolioOperationDialog::Reverse || kind == FolioOperationDialog::Split ||
                                  kind == FolioOperationDialog::Transfer;
        (new FolioOperationDialog(kind, view.stay, changesLines ? view.selectedLines : QList<AccountTransRmDto>(),
                                  {sessionContext(),
                                   [done](const QList<Num> &lines) {
                                       refreshFolioLines(lines);
                                       done();
                                   }}))
            ->open();
    };
}

QString checkOutWithoutSettlementErrorKey(const ShownFolio &view)
{
    if (view.stay.masterBase.isPermanent == u"T")
        return "suspend_permanent";
    const bool mustPayFirst = optionValue("account", "account_losses_f") == u"F" && !view.isPaidByMarketplace();
    return mustPayFirst && view.roomBalance() > Money(0) ? "account_losses_info" : "";
}

void checkOutWithoutSettlement(const ShownFolio &view, const CompletionHandler &done)
{
    const QList<Num> account{view.stay.masterBase.id};
    const auto handleCheckOut = [=] {
        refreshStayScreens();
        OutdatedCards::dismissNoticesOfGuests(view.accountsInRooms(account));
    };
    AccountSubFacadeService::addRoomChargeAndsuspend(FolioOperationParameters{account}.toAccountDto(),
                                                     done.withReplyHandler(handleCheckOut));
}

// Reverses the settlement of the selected lines. If no settled lines are selected, reverses the latest settlement. The
// user has to confirm this; the question contains the settlement's number, time and amount.
void reverseSettlement(const ShownFolio &view, const CompletionHandler &done)
{
    const auto lines = view.selectedSettledLines();
    const auto account = lines.isEmpty() ? view.stay.masterBase.id : lines[0].accnt;
    const auto confirmReversal = [=](const QVariantList &settlements) {
        const auto settlement = std::ranges::find_if(settlements, [&](const QVariant &row) {
            return lines.isEmpty() || Num(value(row, "closeId").toDouble()) == lines[0].closeId;
        });
        if (settlement == settlements.end())
            return refreshStayScreens(); // a colleague has already reversed it
        const Num number = value(*settlement, "closeId").toDouble();
        QStringList questionLines{Language::text("settle_back_sure", number, settlementTimeAndAmount(*settlement))};
        const auto settledAt = value(*settlement, "genDate").toDateTime(); // invalid if the bill was empty
        const int guestCount = value(*settlement, "guests").toInt();
        if (guestCount > 0) {
            const auto &stay = view.stay.masterBase;
            questionLines << Language::text("settle_back_guests", guestCount)
                          << unchargedNightsNotice(stay, settledAt.isValid() ? settledAt : stay.dep);
        }
        if (settledAt.isValid())
            questionLines << Language::text("settle_back_money");
        questionLines.removeAll(QString());
        const auto refreshAfterReversal = [=] {
            refreshStayScreens();
            if (guestCount > 0)
                CardHolds::dismissNotices(view.stay);
        };
        const Callback<> reverseConfirmedSettlement{sessionContext(), [=] {
                                                        FolioChanges::reverseSettlement(
                                                            account, number, createUniqueTimestamp(),
                                                            done.withReplyHandler(refreshAfterReversal), done);
                                                    }};
        // The reversal checks in all guests again who left with this settlement. If guests of other rooms are among
        // them, the default answer is No. Some servers don't return the number of guests. Then any linked room counts
        // as affected.
        const bool affectsOtherGuests = value(*settlement, "guests").isValid()
                                            ? guestCount > view.accountsInRooms({view.stay.masterBase.id}).size()
                                            : !view.stay.masterLinkList.isEmpty();
        if (affectsOtherGuests)
            TheAlert::confirmDefaultNo(questionLines.join(u'\n'), reverseConfirmedSettlement);
        else
            TheAlert::confirm(questionLines.join(u'\n'), reverseConfirmedSettlement);
    };
    FolioChanges::fetchSettlements(account, {sessionContext(), confirmReversal});
}

// Charges a whole or half a day for the room or for all linked rooms.
void addRoomCharge(const ShownFolio &view, const CompletionHandler &done)
{
    const auto postRoomCharge = [=](const AccountDto &request) {
        const auto days = request.fixedCharge->amount;
        if (days != Money(PreviewRoomCharge::HalfDay) && days != Money(PreviewRoomCharge::WholeDay)) {
            TheAlert::show(Language::text("room_charge_wrong"));
            return;
        }
        FolioChanges::addRoomCharge(request, view.stay.masterBase.rmno, createUniqueTimestamp(),
                                    done.withReplyHandler([] { refreshFolioLines({}); }), done);
    };
    const auto previewOrPostCharge = [=](const QString &kind, const QString &accounts, PreviewRoomCharge::Days days) {
        AccountDto request;
        request.fixedCharge = FixedCharge();
        request.fixedCharge->taCode = kind;
        request.fixedCharge->arrangeCode = accounts;
        request.fixedCharge->amount = days;
        if (days == PreviewRoomCharge::SelectedInPreview)
            PreviewRoomCharge::open(request, {sessionContext(), postRoomCharge});
        else
            postRoomCharge(request);
    };
    TheAlert::show(
        Language::text("choise_add_way"), Language::infoAlert(),
        TheAlert::YES | TheAlert::NO | TheAlert::OK | TheAlert::CANCEL, nullptr,
        {sessionContext(),
         [=](TheAlert::Button pressed) {
             if (pressed == TheAlert::CANCEL)
                 return;
             auto days = PreviewRoomCharge::SelectedInPreview;
             if (pressed == TheAlert::YES)
                 days = PreviewRoomCharge::WholeDay;
             else if (pressed == TheAlert::NO)
                 days = PreviewRoomCharge::HalfDay;
             const auto mainAccount =
                 view.stay.masterBase.masterId.orZero() > 0 ? view.stay.masterBase.masterId : view.stay.masterBase.id;
             if (view.onlyThisRoom)
                 return previewOrPostCharge("accnt", mainAccount.toString(), days);
             AccountFacadeService::listGroupAccnts(view.stay.masterBase.id,
                                                   {sessionContext(), [=](const QString &accounts) {
                                                        const auto groupAccounts = accounts.section(u'|', 1);
                                                        if (groupAccounts.isEmpty())
                                                            previewOrPostCharge("accnt", mainAccount.toString(), days);
                                                        else
                                                            previewOrPostCharge("group", groupAccounts, days);
                                                    }});
         }},
        {.defaultButtonFlag = TheAlert::CANCEL,
         .okLabel = Language::text("preview"),
         .yesLabel = Language::text("promt_day"),
         .noLabel = Language::text("promt_half_day")});
}

// Adds the slip number to a card payment that was signed later.
void openCardSlipNumberForm(const ShownFolio &view, const CompletionHandler &done)
{
    const auto attachSlip = [line = view.selectedLines[0]](const QVariantMap &entered,
                                                           const CompletionHandler &attached) {
        const auto slip = entered["slip"].toString().trimmed();
        if (slip.isEmpty())
            return;
        CardPayments::instance()->attachSignedSlip(
            line, slip, attached,
            {sessionContext(), [](const CardPaymentError &fault) { TheAlert::show(fault.text); }});
    };
    (new FormDialog("folio_slip", QVariantMap{{"slip", ""}}, {{"slip", "card_slip", new QLineEdit}}, attachSlip))
        ->open(done);
}

bool hasLinkedStays(const ShownFolio &view) { return !view.stay.masterLinkList.isEmpty(); }

void promptAndPrintStayBill(const ShownFolio &view)
{
    const auto id = view.stay.masterBase.id;
    if (view.isHistory)
        return printArchivedStayBill(id);
    QList<Num> sharers;
    for (const auto &sharer : view.stay.masterLiveList)
        sharers.append(sharer.masterBase.id);
    // A reservation doesn't get the status CHECKED_OUT while other guests are still expected. So its guests also count
    // as checked out if nothing is left to settle.
    const bool hasLeft =
        view.stay.masterBase.sta == StaySta::CHECKED_OUT || !view.needsSettlementOrCheckOut(withoutLinkedRooms);
    auto checkOutStatus = CheckOutStatus::InHouse;
    if (hasLeft)
        checkOutStatus = hasLinkedStays(view) || !sharers.isEmpty() ? CheckOutStatus::CheckedOutTogether
                                                                    : CheckOutStatus::CheckedOutAlone;
    const auto printWithLinkedAccounts = [=](const QString &linkedAccounts) {
        printStayBill(id, linkedAccounts, FolioOperationParameters::joinIds(sharers), checkOutStatus);
    };
    if (view.onlyThisRoom)
        return printWithLinkedAccounts("");
    AccountFacadeService::listGroupAccnts(id, {sessionContext(), [printWithLinkedAccounts](const QString &accounts) {
                                                   printWithLinkedAccounts(accounts.section(u'|', 0, 0));
                                               }});
}

void refuseIfNothingSettled(const ShownFolio &view, const CompletionHandler &proceed)
{
    const auto checkNotEmpty = [proceed](const QVariantList &settlements) {
        if (settlements.isEmpty())
            TheAlert::show(Language::text("invoice_nothing_settled"));
        else
            proceed();
    };
    FCommonFacadeService::listBySyslistMeta("list_close_id_f", view.invoiceableLineCondition(),
                                            {sessionContext(), checkNotEmpty});
}

void openInvoiceRequest(const ShownFolio &view)
{
    openInvoiceRequestForm({AccntType::Folio, view.stay.masterBase.id.toString(), view.invoiceableLineCondition()});
}

void showMarketplaceGuaranteeOfStay(const ShownFolio &view) { openMarketplaceGuaranteeDetails(view.stay); }

void openDailyRatesDialog(const ShownFolio &view, const CompletionHandler &done)
{
    const auto *right = view.stay.isWholeReservation() ? "resrv!ratechange" : "recept!chgrate";
    DailyRates::open(blockAsStay(view.stay, 0), UserManager::hasRights(right), done);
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

// Lines can be changed only if the folio shows nothing but open lines.
bool hasSelectedOpenLines(const ShownFolio &view)
{
    return view.isOpen() && view.onlyOpenLines && !view.selectedLines.isEmpty();
}
bool canPostCharges(const ShownFolio &view) { return view.isOpen() && view.onlyThisRoom; }
bool isSavedStay(const ShownFolio &view) { return !view.stay.isNew(); }
bool belongsToSingleStay(const ShownFolio &view) { return !view.stay.isWholeReservation(); }
bool isStayPaidByMarketplace(const ShownFolio &view) { return view.isPaidByMarketplace(); }

} // namespace

const QList<Action<ShownFolio>> &allFolioActions()
{
    static const QList<Action<ShownFolio>> table{
        {.caption = "settle_room",
         .shortcut = 'O',
         .isEnabled = createSettleActionCondition(withoutLinkedRooms),
         .permission = checkOutPermissionKey,
         .refusalReason = [](const ShownFolio &view) { return view.onlyThisRoom ? "" : "settle_this_room"; },
         .prepare =
             [](const ShownFolio &view, const CompletionHandler &proceed) {
                 askQuestionsBeforeSettlement(view, withoutLinkedRooms, proceed);
             },
         .execute = createSettlementDialogOpener("settle_room", withoutLinkedRooms)},
        {.caption = "folio_post",
         // Has no `shortcut`, because the screen has its own shortcut for this action, which works in every step.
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
                 return CardPayment::isTerminalPayment(view.selectedLines[0]) ? "card_reverse_refused" : "";
             },
         .execute = createFolioOperationDialogOpener(FolioOperationDialog::Reverse)},
        {.caption = "print_bills",
         .shortcut = 'F',
         .isEnabled = isSavedStay,
         .isEnabledInHistory = true,
         .permission = "act!bill",
         .execute = promptAndPrintStayBill},
        {.caption = "settle_lines",
         .shortcut = 'K',
         .isEnabled = hasSelectedOpenLines,
         .permission = "act!partout",
         .prepare = ensureNoPendingLineChanges,
         .execute = openLineSettlement},
        {.caption = "folio_transfer",
         .shortcut = 'T',
         .isEnabled = hasSelectedOpenLines,
         .permission = "act!transfer",
         .execute = createFolioOperationDialogOpener(FolioOperationDialog::Transfer)},
        {.caption = "invoice",
         .isEnabled = isSavedStay,
         .isEnabledInHistory = true,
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
                 return view.isOpen() && (view.onlyOpenLines || view.selectedLines.isEmpty()) &&
                        view.needsSettlementOrCheckOut(!view.onlyThisRoom);
             },
         .permission =
             [](const ShownFolio &view) {
                 return hasManuallySelectedLines(view) ? "act!partout" : checkOutPermissionKey(view);
             },
         .prepare =
             [](const ShownFolio &view, const CompletionHandler &proceed) {
                 if (hasManuallySelectedLines(view))
                     ensureNoPendingLineChanges(view, proceed);
                 else
                     askQuestionsBeforeSettlement(view, !view.onlyThisRoom, proceed);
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
                 return view.isOpen() && (view.hasSettlements || !lines.isEmpty()) &&
                        std::ranges::all_of(lines, isInSameSettlement);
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
                 // In house, reserved, cancelled or no-show.
                 return view.isOpen() && QStringLiteral("IRXN").contains(view.stay.masterBase.sta);
             },
         .permission = "act!rmpost",
         .execute = addRoomCharge,
         .isInMoreMenu = true},
        {.caption = "daily_roomrate",
         .shortcut = 'Y',
         .isEnabled =
             [](const ShownFolio &view) {
                 const auto &base = view.stay.masterBase;
                 return isSavedStay(view) && view.stay.rsvSrcList.size() < 2 && base.rsvClass == StayClass::ORDINARY &&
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
                 QList<Num> accounts;
                 for (const auto &room : view.roomsToSettle(!view.onlyThisRoom))
                     accounts.append(room.accnt);
                 CardHolds::release(view, view.accountsInRooms(accounts), done.withReplyHandler(refreshStayScreens));
             },
         .isInMoreMenu = true},
        {.caption = "folio_slip",
         .isEnabled =
             [](const ShownFolio &view) {
                 return view.selectedLines.size() == 1 && view.selectedLines[0].isPayment() &&
                        PosUtil::posCodeTransaction(view.selectedLines[0].taCode);
             },
         .execute = openCardSlipNumberForm,
         .isInMoreMenu = true},
        {.caption = "offline_stay_credit",
         .isShown = isStayPaidByMarketplace,
         .isEnabled = isSavedStay,
         .execute = showMarketplaceGuaranteeOfStay,
         .isInMoreMenu = true},
        // The folio step handles this action.
        {.caption = "folio_back",
         .shortcut = 'Z',
         .isEnabledInHistory = true,
         .execute = [](const CompletionHandler &done) { done(); },
         .isInMoreMenu = true},
    };
    return table;
}
