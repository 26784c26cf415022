#include "screens/cashier/receivables/receivable_actions.h"

#include "app/main_window_dependencies.h"
#include "app/records/selected_row_actions.h"
#include "base/constants.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "local/codes/pay_ways.h"
#include "local/codes/payment_kind.h"
#include "local/options.h"
#include "screens/cashier/bills/print_bills.h"
#include "screens/cashier/invoices/invoice_request.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/cashier/payments/card_holds.h"
#include "screens/cashier/receivables/entry_wnd.h"
#include "screens/cashier/receivables/payment_match_wnd.h"
#include "screens/cashier/receivables/receivable_field.h"
#include "screens/cashier/receivables/receive_payment.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/choice_box.h"
#include "ui/forms/form_dialog.h"
#include "ui/lists/change_log.h"
#include "ui/panels/fault_message.h"

namespace {

constexpr QLatin1String allChargeCodes{"*"}; // a value of ArAccountSub::taCodes

bool isAccountActive(const ShownReceivable &shown) { return shown.isActive(); }
// Entries can't be changed while the list also contains settled entries.
bool canChangeShownEntries(const ShownReceivable &shown) { return shown.isActive() && shown.onlyOpenEntries; }
// While the list is loading, the selected entries may be outdated.
bool canChangeLoadedEntries(const ShownReceivable &shown)
{
    return canChangeShownEntries(shown) && shown.areEntriesLoaded;
}
bool hasSelectedEntries(const ShownReceivable &shown) { return !shown.selectedEntries.isEmpty(); }

QList<CodeTransaction> availableChargeCodes()
{
    return LocalDBUtil::getCodeTransactionCharge({.scope = StaticConst::APP_SCOPE_AR});
}

QList<CodeTransaction> availableChargeAndPaymentCodes()
{
    auto payments = LocalDBUtil::getCodeTransactionPay({.scope = StaticConst::APP_SCOPE_AR});
    // A corrected payment is refunded, but phone payments can't be refunded here.
    payments.removeIf([](const CodeTransaction &code) { return paymentKindOf(code) == PaymentKind::MobilePayment; });
    return availableChargeCodes() + payments;
}

SuggestDataInput *createPostingCodeField(const CodeListDefinition &list, QList<CodeTransaction> (*availableCodes)())
{
    auto *field = new SuggestDataInput(list, [availableCodes] { return availableCodes(); });
    field->holdsFocusUntilLoaded = true; // the form needs the record of the typed code
    return field;
}

// Charges or refunds a card at the terminal. A refund goes to the card that has paid. If the user has selected
// payments, these are refunded first. The terminal's functions expect lines of a folio, which is the account of a
// guest, so the entries are converted.
void chargeOrRefundAtTerminal(const ShownReceivable &shown, const ArAccount &entry, const CompletionHandler &posted)
{
    QList<Account> folioLines;
    for (const auto &openEntry : shown.entries)
        folioLines << ReceivableChanges::toFolioLine(openEntry);
    QList<Num> selectedIds;
    for (const auto &selectedEntry : shown.selectedEntries)
        selectedIds << selectedEntry.id;
    auto line = ReceivableChanges::toFolioLine(entry);
    line.taRemark = (entry.guestName + u' ' + entry.taRemark).trimmed(); // folio lines have no field for the name
    const bool isRefund = line.pay < Money(0);
    const auto payment = isRefund ? CardPayment::makeRefundFromFolio(line, folioLines, selectedIds)
                                  : CardPayment::fromUnpostedFolioLine(line);
    const auto handleError = [posted](const CardPaymentError &fault) {
        if (!fault.mayHaveChangedAmountDue) {
            posted.failureCallback()(Fault::createLocalBusinessFault(fault.text));
            return;
        }
        // Either an earlier payment was posted meanwhile, or the result of a payment is still unknown. If that one has
        // succeeded, it will be posted automatically.
        posted(); // closes the form, so that the user can't refund the amount twice
        CardEntry::createErrorAlertHandler()(fault.text);
    };
    CardEntry::makePayment(payment, {UserManager::sessionContext(), [posted](const CardPayment &) { posted(); }},
                           {UserManager::sessionContext(), handleError});
}

void postTypedEntry(const ShownReceivable &shown, ArAccount entry, const QVariantMap &typed,
                    const CompletionHandler &posted)
{
    entry.guestName = typed["guestName"].toString();
    entry.rmno = typed["rmno"].toString();
    entry.taNo = typed["taNo"].toString();
    entry.reason = typed["reason"].toString();
    entry.taRemark = typed["taRemark"].toString();
    if (paymentKindOf(entry.taCode) == PaymentKind::CardTerminal) {
        chargeOrRefundAtTerminal(shown, entry, posted);
    } else {
        const QString noPhoneCode;
        ReceivableChanges::postEntry(entry, noPhoneCode, posted, posted.failureCallback());
    }
}

// What the user posts, that is, enters in the account. Corrections may be negative and need a reason. They can also be
// payments.
enum class ReceivablePosting { Charge, Correction };

void openReceivablePostingForm(ReceivablePosting posting, const ShownReceivable &shown, const CompletionHandler &done)
{
    const bool isCorrection = posting == ReceivablePosting::Correction;
    auto *codeInput = createPostingCodeField(transactionCodeListDefinition,
                                             isCorrection ? availableChargeAndPaymentCodes : availableChargeCodes);
    auto *amountInput = new NumericTextinput;
    if (isCorrection)
        setPlaceholder(amountInput, "adjust_example");
    const auto isAmountValid = [=] { return isCorrection ? amountInput->value() != 0 : amountInput->value() > 0; };
    const auto isReasonShown = [isCorrection] { return isCorrection; };
    // `startedAt` identifies the entry if it is sent again.
    const auto sendPosting = [=, startedAt = createUniqueTimestamp()](const QVariantMap &typed,
                                                                      const CompletionHandler &posted) {
        const auto entry = ReceivableChanges::createUnpostedEntry(
            shown.account.id, codeInput->selectedItem<CodeTransaction>(), amountInput->value(), startedAt);
        postTypedEntry(shown, entry, typed, posted);
    };
    auto *dialog =
        new FormDialog(isCorrection ? "folio_adjust" : "ar_step4_title" /* "Posting" */, QVariantMap(),
                       {{"code", isCorrection ? "code" : "charge_code_colon", codeInput,
                         FieldRules{.check = required("fee_code_not_null"), .unknownCodeError = "fee_code_not_null"}},
                        {"amount", "money_colon", amountInput,
                         FieldRules{.check = errorUnless(isCorrection ? "enter_amount" : "above_zero", isAmountValid)}},
                        {"reason", "folio_reason", new QLineEdit,
                         FieldRules{.check = required("folio_reason_missing"), .isShown = isReasonShown}},
                        {"guestName", "guest_name", new QLineEdit},
                        {"rmno", "room_no", new QLineEdit},
                        {"taNo", "taNo" /* "Voucher no." */, new QLineEdit},
                        {"taRemark", "remark", new QLineEdit}},
                       sendPosting);
    dialog->open(done);
}

void openReceivableChargeForm(const ShownReceivable &shown, const CompletionHandler &done)
{
    openReceivablePostingForm(ReceivablePosting::Charge, shown, done);
}

void openReceivableCorrectionForm(const ShownReceivable &shown, const CompletionHandler &done)
{
    openReceivablePostingForm(ReceivablePosting::Correction, shown, done);
}

// Returns a warning if the entries to transfer have invoices, because these remain in the name of the previous company.
QString invoicedEntriesWarning(const ShownReceivable &shown)
{
    Money sum = 0;
    for (const auto &entry : shown.selectedEntries) {
        const bool hasInvoice = !entry.invoiceCode.isEmpty() || Money(entry.invoiceAmt.toDouble()) > Money(0);
        if (hasInvoice)
            sum += entry.entryChargeAmount() + entry.entryPaymentAmount();
    }
    const bool isSumZero = sum == Money(0); // nothing is invoiced, or a correction cancels it out
    return isSumZero ? QString() : Language::text("ar_transfer_invoiced", sum);
}

void openReceivableTransferForm(const ShownReceivable &shown, const CompletionHandler &done)
{
    const auto transferEntries = [entries = shown.selectedEntries](const QVariantMap &typed,
                                                                   const CompletionHandler &moved) {
        ReceivableChanges::transferEntries(entries, typed["account"].toString(), typed["remark"].toString(), moved,
                                           moved.failureCallback());
    };
    auto *targetAccountInput = createReceivableAccountField(shown.account.id);
    auto *dialog =
        new FormDialog("trans_ar_account_info", QVariantMap(),
                       {{"account", "ar_account", targetAccountInput, FieldRules{.check = required("ar_no_account")}},
                        {"remark", "remark", new QLineEdit}},
                       transferEntries);
    dialog->open(done);
}

// Marks the entries as audited, one after the other. This means that a user has checked them, so that they can be
// matched with payments. The user has to confirm each bill of an outlet, such as the restaurant. Calls `done` even
// after an error, to load the entries again.
void auditEntriesOneByOne(QList<ArAccount> remaining, const CompletionHandler &done)
{
    if (remaining.isEmpty()) {
        done();
        return;
    }
    const auto entry = remaining.takeFirst();
    const Callback<> auditNext{UserManager::sessionContext(), [=] { auditEntriesOneByOne(remaining, done); }};
    const Callback<Fault> stopAuditing{UserManager::sessionContext(), [done](const Fault &fault) {
                                           MivoUtil::showFaultMessage(fault);
                                           done();
                                       }};
    if (!entry.isEntryFromOutlet()) {
        constexpr auto unchangedRemark = ""; // the server keeps the entry's remark
        const auto shift = QString::number(UserManager::getCashier());
        ArAccountFacade::auditArAccount(entry.id.toString(), entry.transAccnt, entry.closeId,
                                        UserManager::getUserCode(), shift, unchangedRemark, auditNext, stopAuditing);
        return;
    }
    const auto auditBillIfConfirmed = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            ArFacadeService::updateShenhePos(entry.id.toString(), auditNext, stopAuditing); // "shenhe": audit
        else
            done(); // "No" also ends the audit of the remaining entries
    };
    constexpr auto approveThisEntry = "is_sure_shenhe";
    const auto question = Language::text(approveThisEntry) + '\n' + entry.entryChargeAmount().toString() + ' ' +
                          lineReasonAndRemarkText(QVariant::fromValue(entry));
    TheAlert::ask(question, TheAlert::YES | TheAlert::NO, {UserManager::sessionContext(), auditBillIfConfirmed});
}

// A single entry needs no question here, because the user confirms it in the next step.
QString auditSeveralEntriesQuestion(const ShownReceivable &shown)
{
    if (shown.selectedEntries.size() < 2)
        return {};
    const auto entries = shown.selectedUnauditedEntries();
    return Language::text("ar_audit_sure", entries.size(), ReceivableTotals::sumOfEntries(entries).openAmount);
}

void auditSelectedEntries(const ShownReceivable &shown, const CompletionHandler &done)
{
    const auto entries = shown.selectedUnauditedEntries(); // not empty, because the action would be disabled
    if (shown.selectedEntries.size() == 1 && !entries[0].isEntryFromOutlet())
        promptToAuditReceivableEntry(entries[0], done);
    else
        auditEntriesOneByOne(entries, done);
}

void openEntrySelectionCriteriaForm(const ShownReceivable &shown)
{
    ReceivableEntryFilter filter;
    filter.dateEnd = DateUtils::bizDate;
    filter.dateBegin = shown.entries.isEmpty() ? filter.dateEnd : shown.entries.first().bizDate; // sorted by date
    const auto selectEntries = [](const ReceivableEntryFilter &typed, const CompletionHandler &done) {
        done();
        EventLocator::dispatchEvent(EventTypes::SELECT_AR_ENTRIES, typed); // the account's screen selects them
    };
    auto *dialog = new FormDialog(
        "ar_select", filter,
        {{"dateBegin", "begin_date", new DateField, FieldRules{.check = required("begin_date_not_null")}},
         {"dateEnd", "end_date", new DateField,
          FieldRules{.check = required("end_date_not_null"), .rangeStartField = {"dateBegin"}}},
         {"dateType", "ar_which_date",
          new ChoiceBox({{"bizDateT", "biz_date"}, {"creDateT", "ar_entered_at"}, {"genDateT", "ar_posted_at"}})},
         {"guestName", "guest_name", new QLineEdit},
         {"rmno", "room_no", new QLineEdit},
         {"mon", "amount", new OptionalAmountInput},
         {"taNo", "taNo" /* "Voucher no." */, new QLineEdit},
         {"user", "user", new QLineEdit},
         {"cashier", "cashier" /* "Shift" */, new QLineEdit}},
        selectEntries, TwoFieldsPerLine);
    dialog->open();
}

void printSelectedEntriesStatement(const ShownReceivable &shown)
{
    QVariantList entryNumbers;
    QStringList entryNumberTexts;
    for (const auto &entry : shown.selectedEntries) {
        entryNumbers << entry.number.toLongLong();
        entryNumberTexts << entry.number;
    }
    const auto &account = shown.account;
    BillPrintWndPM::printBill(
        {.sceneCode = BillScene::ReceivableAccount,
         .billDataId = "1", // the same for every statement: `filterSql` selects the entries
         // Under these names, the template of the bill uses the values.
         .parameters = {{"AR_NAME", account.name},
                        {"AR_NO", account.id},
                        {"ARR", account.arr},
                        {"DEP", account.dep},
                        {"AR_LINK_MEN", account.linkman},
                        {"AR_PHONE", account.phone},
                        {"CURRENT_USER", UserManager::getUserCode()},
                        {"VARO_AR_BILL_KEY", entryNumberTexts.join(u',')}},
         .listMetaCode = "arCheckoutBill",
         .filterSql = bindSqlValues(u"a.hotel_id = ? and a.hotel_group_id = ? and a.ar_accnt = ? and a.ar_inumber "
                                    u"in (?)",
                                    {UserManager::getHotelId().toId(), UserManager::getHotelGroupId().toId(),
                                     account.id, QVariant(entryNumbers)})});
}

// Lists the amounts held on cards for this account.
QWidget *createCardHoldList(const ArAccountDto &account)
{
    const auto fetchCardHolds = [id = Num(account.id.toDouble())](const ListCallback &show) {
        const Callback<Fault> showDefaultError;
        Deposits::fetchHolds({id}, show, showDefaultError, Accredit::ReceivableAccount);
    };
    const auto releaseCardHold = [name = account.name](const QVariant &row, const CompletionHandler &done) {
        const auto handleReleased = done.withReplyHandler(
            [] { EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH); }); // updates the balance
        CardHolds::releaseHold(toRecord<Accredit>(row), name, handleReleased, handleReleased.failureCallback());
    };
    const auto isReleasable = [](const QVariant &row) {
        const bool isRowSelected = row.isValid();
        return isRowSelected && !CardHolds::isPhonePaymentHold(toRecord<Accredit>(row)); // those can't be released here
    };
    const auto releaseQuestion = [](const QVariant &row) {
        return Language::text("ar_release_sure", toRecord<Accredit>(row).description());
    };
    const auto maskedCardNumber = [](const QVariant &row) {
        return maskCardAndIdNumbers(value(row, "cardNo").toString());
    };
    auto *list = new ListView(
        {.source = fetchCardHolds,
         .columns = {{"createDatetime", "datetime", 110, GridColumn::Text, DateUtils::shortDateAndTimeMask},
                     {.field = "cardNo", .title = "card_no", .width = 150, .text = maskedCardNumber},
                     createAmountColumn("amount", "amount", 90),
                     {"remark", "remark", 110}},
         .loadsWhenOpened = true,
         .emptyText = "ar_hold_none"});
    auto *actions = new SelectedRowActions(list, {{.caption = "ar_release",
                                                   .icon = "undo",
                                                   .isEnabled = isReleasable,
                                                   .question = releaseQuestion,
                                                   .execute = releaseCardHold}});
    list->setMinimumSize(Theme::size(480), Theme::size(130));
    auto *panel = new QWidget;
    Column{noMargin, list, Row{noMargin, stretch, new ActionBar(actions)}}.attachTo(panel);
    return panel;
}

// Holds an amount on a card. This increases the credit limit of the account.
void openCardHoldForm(const ShownReceivable &shown, const CompletionHandler &done)
{
    const auto cardPaymentMethods = [] { return LocalDBUtil::getPayWay2({.includesOrdinaryPayments = false}); };
    auto *paymentCodeInput = new SuggestDataInput(SuggestAdvancedPayMent, cardPaymentMethods);
    auto *amountInput = new NumericTextinput;
    const auto selectedPaymentCode = [paymentCodeInput] {
        constexpr auto codeForHold = "preTa"; // "inTa" is the code that later charges the held amount
        return toRecord<CodeTransaction>(value(paymentCodeInput->selectedItem(), codeForHold));
    };
    const auto isPaymentCodeSelected = [=] { return !selectedPaymentCode().code.isEmpty(); };
    const auto isAmountPositive = [=] { return amountInput->value() > 0; };
    // `startedAt` identifies the hold if it is sent again.
    const auto sendHold = [=, account = shown.account.id, startedAt = createUniqueTimestamp()](
                              const QVariantMap &typed, const CompletionHandler &held) {
        FMasterDto payer; // toHoldRecord() expects a stay: only its id is set, to that of the account
        payer.masterBase.id = account.toDouble();
        auto hold = Deposits::toHoldRecord(payer, {.code = selectedPaymentCode(),
                                                   .amount = amountInput->value(),
                                                   .cardNo = typed["cardNo"].toString(),
                                                   .authNo = typed["authNo"].toString(),
                                                   .remark = typed["remark"].toString(),
                                                   .entryStartedAt = startedAt});
        hold.accntType = Accredit::ReceivableAccount;
        Deposits::saveHoldOnServer(hold, held, held.failureCallback());
    };
    const auto defaultPaymentMethod = LocalDBUtil::getCreditWayItem();
    auto *dialog = new FormDialog(
        "ar_hold", QVariantMap{{"way", defaultPaymentMethod}},
        {{"way", "payment_colon", paymentCodeInput,
          FieldRules{.check = errorUnless("select_pay_type", isPaymentCodeSelected)}},
         {"amount", "money_colon", amountInput, FieldRules{.check = errorUnless("above_zero", isAmountPositive)}},
         {"cardNo", "card_no_colon", new QLineEdit},
         {"authNo", "simple_m_creditNo", new QLineEdit},
         {"remark", "remark", new QLineEdit}},
        sendHold);
    dialog->insertAboveFields(createCardHoldList(shown.account));
    dialog->open(done);
    paymentCodeInput->setFocus(Qt::PopupFocusReason);
}

// Loads and saves which charges can be posted to the account. In the form, an empty `taCodes` means that all are
// allowed.
RecordStore<ArAccountSub> createAllowedChargesStore(const QString &account)
{
    const auto fetchAllowedCharges = [account](const ArAccountSub &,
                                               const Callback<std::optional<ArAccountSub>> &fetched) {
        const auto passFirst = [fetched](const QList<ArAccountSub> &found) {
            auto allowedCharges = found.value(0);
            if (allowedCharges.taCodes == allChargeCodes)
                allowedCharges.taCodes.clear();
            fetched(allowedCharges);
        };
        ArAccountFacade::findAraccountSubByAccntId(account, {UserManager::sessionContext(), passFirst});
    };
    const auto saveAllowedCharges = [account](const ArAccountSub &edited, const auto &saved) {
        const auto codes = edited.taCodes.isEmpty() ? QString(allChargeCodes) : edited.taCodes;
        ArAccountFacade::updateSubPosting(account, codes, saved);
    };
    return {.find = fetchAllowedCharges, .add = saveAllowedCharges, .update = saveAllowedCharges};
}

void openAllowedChargesForm(const ShownReceivable &shown, const CompletionHandler &done)
{
    const auto store = createAllowedChargesStore(shown.account.id);
    const auto openForm = [store, done](const ArAccountSub &allowedCharges) {
        auto *emptyListHint = new QLabel;
        setText(emptyListHint, "ar_allow_hint");
        setStyleClass(emptyListHint, "muted");
        auto *dialog = new FormDialog(
            "ar_allow", allowedCharges,
            {{"taCodes", "ar_allow", createPostingCodeField(SuggestMultCodeDescript, availableChargeCodes),
              FieldRules{.takesWholeRow = true}},
             {"", noCaption, emptyListHint, FieldRules{.takesWholeRow = true}}},
            store);
        dialog->open(done);
    };
    store.fetchCurrent(ArAccountSub(), openForm);
}

} // namespace

const QList<Action<ShownReceivable>> &receivableActions()
{
    static const QList<Action<ShownReceivable>> table{
        {.caption = "ar_pay",
         .shortcut = 'O',
         .isEnabled = isAccountActive,
         .permission = "ar!posting",
         .execute = openReceivablePayment},
        {.caption = "hexiao_lable", // "Match payments"
         .shortcut = 'W',
         .isEnabled = canChangeLoadedEntries,
         .permission = "ar!apply",
         .refusalReason = &ShownReceivable::paymentMatchError,
         .execute = openPaymentMatchWindow},
        {.caption = "shenhe_lable", // "Approve"
         .shortcut = 'H',
         .isEnabled = [](const ShownReceivable &shown) { return !shown.selectedUnauditedEntries().isEmpty(); },
         .permission = "ar!audit",
         .question = auditSeveralEntriesQuestion,
         .execute = auditSelectedEntries},
        {.caption = "ar_statement",
         .shortcut = 'F',
         .isEnabled = hasSelectedEntries,
         .execute = printSelectedEntriesStatement},
        {.caption = "ar_select",
         .shortcut = 'K',
         .isEnabled = &ShownReceivable::onlyOpenEntries,
         .execute = openEntrySelectionCriteriaForm},
        {.caption = "ar_post",
         .shortcut = 'E',
         .isEnabled = isAccountActive,
         .permission = "ar!posting",
         .execute = openReceivableChargeForm},
        {.caption = "hexiao_history_lable", // "Matching history"
         .shortcut = 'Y',
         // After each change in this window, `done` reloads the entries.
         .execute = [](const ShownReceivable &shown,
                       const CompletionHandler &done) { showEarlierPaymentMatches(shown.account.id, done); }},
        {.caption = "folio_transfer",
         .shortcut = 'T',
         .isEnabled = canChangeLoadedEntries,
         .permission = "ar!transfer",
         .refusalReason = &ShownReceivable::transferError,
         .question = invoicedEntriesWarning,
         .execute = openReceivableTransferForm},
        {.caption = "ar_behind_entry",
         .shortcut = 'D',
         .isEnabled =
             [](const ShownReceivable &shown) {
                 return shown.selectedEntries.size() == 1 && shown.selectedEntries[0].isEntryAudited();
             },
         .execute = [](const ShownReceivable &shown) { showReceivableEntryDetails(shown.selectedEntries[0]); }},
        {.caption = "scan_pay",
         .shortcut = 'Q',
         .isEnabled = isAccountActive, // needs no permission, unlike "ar_pay"
         .execute = openReceivablePhonePayment,
         .isInMoreMenu = true},
        {.caption = "folio_adjust",
         .shortcut = 'J',
         .isEnabled = canChangeShownEntries,
         .permission = "ar!adjust",
         .execute = openReceivableCorrectionForm,
         .isInMoreMenu = true},
        {.caption = "invoice",
         .execute =
             [](const ShownReceivable &shown) {
                 openInvoiceRequestForm(
                     {.accntType = AccntType::Receivable, .accnt = shown.account.id, .filterSql = {}});
             },
         .isInMoreMenu = true},
        {.caption = "ar_hold",
         .permission = "ar!credit!handle",
         .refusalReason = [](const ShownReceivable &shown) { return shown.isActive() ? "" : "ar_hold_stopped"; },
         .execute = openCardHoldForm,
         .isInMoreMenu = true},
        {.caption = "ar_allow",
         .isEnabled = isAccountActive,
         .permission = "ar!lock!query", // despite its name, also for changes
         .execute = openAllowedChargesForm,
         .isInMoreMenu = true},
        {.caption = "ar_link",
         .isEnabled = isAccountActive,
         .execute = [](const ShownReceivable &shown,
                       const CompletionHandler &done) { openLinkedAccountsEditor(shown.account, done); },
         .isInMoreMenu = true},
        // Lets the server calculate again which amounts are covered by payments.
        {.caption = "ar_rebuild",
         .isEnabled = isAccountActive,
         .permission = "ar!rebuild",
         .execute = [](const ShownReceivable &shown,
                       const CompletionHandler &done) { ArFacadeService::updateRebuildAr(shown.account.id, done); },
         .successMessage = "reconstruction", // "Rebuilt."
         .isInMoreMenu = true},
        {.caption = "log",
         .execute = [](const ShownReceivable &shown) { ChangeLog::open("AR_MASTER", shown.account.id); },
         .isInMoreMenu = true},
        {.caption = "ar_close",
         .isEnabled = [](const ShownReceivable &shown) { return shown.isActive() && shown.areEntriesLoaded; },
         // Everything must be paid and matched first.
         .refusalReason = [](const ShownReceivable &shown) { return shown.canCloseAccount() ? "" : "cant_check_out"; },
         .question =
             [](const ShownReceivable &shown) { return Language::text("ar_account_close", shown.account.name); },
         .execute = [](const ShownReceivable &shown,
                       const CompletionHandler &done) { ArFacadeService::updateClearAr(shown.account.id, done); },
         .successMessage = "check_out_success", // "AR account closed."
         .isInMoreMenu = true},
    };
    return table;
}
