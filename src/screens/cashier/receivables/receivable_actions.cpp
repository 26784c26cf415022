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

QObject *sessionContext() { return UserManager::sessionContext(); }

bool isAccountActive(const ShownReceivable &view) { return view.isActive(); }
// Entries can't be changed while the list also contains settled entries.
bool canChangeShownEntries(const ShownReceivable &view) { return view.isActive() && view.onlyOpenEntries; }
// While the list is loading, the selected entries may be outdated.
bool canChangeLoadedEntries(const ShownReceivable &view)
{
    return canChangeShownEntries(view) && view.areEntriesLoaded;
}
bool hasSelectedEntries(const ShownReceivable &view) { return !view.selectedEntries.isEmpty(); }

// Returns the codes of charges. With `withPayments`, also returns the codes of payments, except phone payments, which
// can't be refunded here.
QList<CodeTransaction> availablePostingCodes(bool withPayments)
{
    const LocalDBUtil::TransactionCodeFilter filter{.scope = StaticConst::APP_SCOPE_AR};
    auto payments = withPayments ? LocalDBUtil::getCodeTransactionPay(filter) : QList<CodeTransaction>();
    payments.removeIf([](const CodeTransaction &code) { return paymentKindOf(code) == PaymentKind::MobilePayment; });
    return LocalDBUtil::getCodeTransactionCharge(filter) + payments;
}

SuggestDataInput *createPostingCodeField(const CodeListDefinition &list, bool withPayments = false)
{
    auto *field = new SuggestDataInput(list, [withPayments] { return availablePostingCodes(withPayments); });
    field->holdsFocusUntilLoaded = true;
    return field;
}

// Charges or refunds a card at the terminal. A refund goes to the card that has paid. If the user has selected
// payments, these are refunded first.
void chargeOrRefundAtTerminal(const ShownReceivable &view, const ArAccount &entry, const CompletionHandler &posted)
{
    QList<Account> folioLines;
    QList<Num> selectedIds;
    std::ranges::transform(view.entries, std::back_inserter(folioLines), ReceivableChanges::toFolioLine);
    std::ranges::transform(view.selectedEntries, std::back_inserter(selectedIds), &ArAccount::id);
    auto line = ReceivableChanges::toFolioLine(entry);
    line.taRemark = (entry.guestName + u' ' + entry.taRemark).trimmed(); // folio lines have no field for the name
    CardEntry::promptEntryModeAndProcessPayment(
        line.pay < Money(0) ? CardPayment::makeRefundFromFolio(line, folioLines, selectedIds)
                            : CardPayment::fromUnpostedFolioLine(line),
        {sessionContext(), [posted](const CardPayment &) { posted(); }},
        {sessionContext(), [posted](const CardPaymentError &fault) {
             if (!fault.isPending)
                 return posted.failureCallback()(Fault::createLocalBusinessFault(fault.text));
             // The result is unknown yet. If the payment has succeeded, it will be posted automatically. Closes the
             // form, so that the user can't refund the amount twice.
             posted();
             CardEntry::createErrorAlertHandler()(fault.text);
         }});
}

enum class ReceivablePosting { Charge, Correction };

// Returns the action that posts a charge or a correction. Corrections may be negative and need a reason.
ActionFunction<ShownReceivable> createOpenPostingFormCallback(ReceivablePosting posting)
{
    const bool isCorrection = posting == ReceivablePosting::Correction;
    return [isCorrection](const ShownReceivable &view, const CompletionHandler &done) {
        auto *codeInput = createPostingCodeField(transactionCodeListDefinition, isCorrection);
        auto *amountInput = new NumericTextinput;
        if (isCorrection)
            setPlaceholder(amountInput, "adjust_example");
        const auto isReasonShown = [isCorrection] { return isCorrection; };
        const auto sendPosting = [=, startedAt = createUniqueTimestamp()](const QVariantMap &typed,
                                                                          const CompletionHandler &posted) {
            auto entry = ReceivableChanges::createUnpostedEntry(
                view.account.id, codeInput->selectedItem<CodeTransaction>(), amountInput->value(), startedAt);
            for (const auto &[field, name] : {std::pair(&ArAccount::guestName, "guestName"),
                                              {&ArAccount::rmno, "rmno"},
                                              {&ArAccount::taNo, "taNo"},
                                              {&ArAccount::reason, "reason"},
                                              {&ArAccount::taRemark, "taRemark"}})
                entry.*field = typed[name].toString();
            if (paymentKindOf(entry.taCode) == PaymentKind::CardTerminal)
                chargeOrRefundAtTerminal(view, entry, posted);
            else
                ReceivableChanges::postEntry(entry, {}, posted, posted);
        };
        (new FormDialog(isCorrection ? "folio_adjust" : "ar_step4_title", QVariantMap(),
                        {{"code", isCorrection ? "code" : "charge_code_colon", codeInput,
                          FieldRules{.check = required("fee_code_not_null"), .unknownCodeError = "fee_code_not_null"}},
                         {"amount", "money_colon", amountInput,
                          FieldRules{.check = required(isCorrection ? "enter_amount" : "above_zero",
                                                       [=] {
                                                           return isCorrection ? amountInput->value() != 0
                                                                               : amountInput->value() > 0;
                                                       })}},
                         {"reason", "folio_reason", new QLineEdit,
                          FieldRules{.check = required("folio_reason_missing"), .isShown = isReasonShown}},
                         {"guestName", "guest_name", new QLineEdit},
                         {"rmno", "room_no", new QLineEdit},
                         {"taNo", "taNo", new QLineEdit},
                         {"taRemark", "remark", new QLineEdit}},
                        sendPosting))
            ->open(done);
    };
}

// Returns a warning if the entries to transfer have invoices, because these remain in the name of the previous company.
QString invoicedEntriesWarning(const ShownReceivable &view)
{
    Money sum = 0;
    for (const auto &entry : view.selectedEntries)
        if (!entry.invoiceCode.isEmpty() || Money(entry.invoiceAmt.toDouble()) > Money(0))
            sum += entry.entryChargeAmount() + entry.entryPaymentAmount();
    return sum == Money(0) ? QString() : Language::text("ar_transfer_invoiced", sum);
}

void openReceivableTransferForm(const ShownReceivable &view, const CompletionHandler &done)
{
    QVariantList ids;
    for (const auto &entry : view.selectedEntries)
        ids << entry.id.toString();
    auto *targetAccountInput = createReceivableAccountField(view.account.id);
    (new FormDialog("trans_ar_account_info", QVariantMap(),
                    {{"account", "ar_account", targetAccountInput, FieldRules{.check = required("ar_no_account")}},
                     {"remark", "remark", new QLineEdit}},
                    [ids](const QVariantMap &typed, const CompletionHandler &moved) {
                        ArAccountFacade::updateArDetailById(ids, typed["account"].toString(),
                                                            typed["remark"].toString(), moved);
                    }))
        ->open(done);
}

// Marks the entries as audited, one after the other. The user has to confirm each bill of an outlet, such as the
// restaurant. Calls `done` even after an error, to load the entries again.
void auditEntriesOneByOne(QList<ArAccount> remaining, const CompletionHandler &done)
{
    if (remaining.isEmpty())
        return done();
    const auto entry = remaining.takeFirst();
    const Callback<> auditNext{sessionContext(), [=] { auditEntriesOneByOne(remaining, done); }};
    const Callback<Fault> stopAuditing{sessionContext(), [done](const Fault &fault) {
                                           MivoUtil::showFaultMessage(fault);
                                           done();
                                       }};
    if (!entry.isEntryFromOutlet())
        return ArAccountFacade::auditArAccount(entry.id.toString(), entry.transAccnt, entry.closeId,
                                               UserManager::getUserCode(), QString::number(UserManager::getCashier()),
                                               "", auditNext, stopAuditing);
    TheAlert::show(Language::text("is_sure_shenhe") + '\n' + entry.entryChargeAmount().toString() + ' ' +
                       lineReasonAndRemarkText(QVariant::fromValue(entry)),
                   Language::infoAlert(), TheAlert::YES | TheAlert::NO, nullptr,
                   {sessionContext(), [=](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            ArFacadeService::updateShenhePos(entry.id.toString(), auditNext, stopAuditing);
                        else
                            done();
                    }});
}

void auditSelectedEntries(const ShownReceivable &view, const CompletionHandler &done)
{
    const auto entries = view.selectedUnauditedEntries();
    if (view.selectedEntries.size() == 1 && !entries[0].isEntryFromOutlet())
        promptToAuditReceivableEntry(entries[0], done);
    else
        auditEntriesOneByOne(entries, done);
}

void openEntrySelectionCriteriaForm(const ShownReceivable &view)
{
    ReceivableEntryFilter filter;
    filter.dateEnd = DateUtils::bizDate;
    filter.dateBegin = view.entries.isEmpty() ? filter.dateEnd : view.entries.first().bizDate;
    (new FormDialog(
         "ar_select", filter,
         {{"dateBegin", "begin_date", new DateField, FieldRules{.check = required("begin_date_not_null")}},
          {"dateEnd", "end_date", new DateField,
           FieldRules{.check = required("end_date_not_null"), .rangeStartField = {"dateBegin"}}},
          {"dateType", "ar_which_date",
           new ChoiceBox({{"bizDateT", "biz_date"}, {"creDateT", "ar_entered_at"}, {"genDateT", "ar_posted_at"}})},
          {"guestName", "guest_name", new QLineEdit},
          {"rmno", "room_no", new QLineEdit},
          {"mon", "amount", new OptionalAmountInput},
          {"taNo", "taNo", new QLineEdit},
          {"user", "user", new QLineEdit},
          {"cashier", "cashier", new QLineEdit}},
         [](const ReceivableEntryFilter &typed, const CompletionHandler &done) {
             done();
             EventLocator::dispatchEvent(EventTypes::SELECT_AR_ENTRIES, typed);
         },
         2))
        ->open();
}

void printSelectedEntriesStatement(const ShownReceivable &view)
{
    QVariantList entryNumbers;
    QStringList entryNumberTexts;
    for (const auto &entry : view.selectedEntries) {
        entryNumbers << entry.number.toLongLong();
        entryNumberTexts << entry.number;
    }
    const auto &account = view.account;
    BillPrintWndPM::printBill(
        {.sceneCode = "AR_BILL",
         .billDataId = "1",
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
        Deposits::fetchHolds({id}, show, {}, Accredit::ReceivableAccount);
    };
    const auto releaseCardHold = [name = account.name](const QVariant &row, const CompletionHandler &done) {
        const auto handleReleased = done.withReplyHandler(
            [] { EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH); }); // updates the balance
        CardHolds::release(toRecord<Accredit>(row), name, handleReleased, handleReleased.failureCallback());
    };
    const auto cardNo = [](const QVariant &row) { return maskCardAndIdNumbers(value(row, "cardNo").toString()); };
    auto *list = new ListView(
        {.source = fetchCardHolds,
         .columns = {{"createDatetime", "datetime", 110, GridColumn::Text, DateUtils::shortDateAndTimeMask},
                     {.field = "cardNo", .title = "card_no", .width = 150, .text = cardNo},
                     createAmountColumn("amount", "amount", 90),
                     {"remark", "remark", 110}},
         .loadsWhenOpened = true,
         .emptyText = "ar_hold_none"});
    auto *actions = new SelectedRowActions(
        list, {{.caption = "ar_release",
                .icon = "undo",
                .isEnabled =
                    [](const QVariant &row) {
                        return row.isValid() && !CardHolds::isPhonePaymentHold(toRecord<Accredit>(row));
                    },
                .question =
                    [](const QVariant &row) {
                        return Language::text("ar_release_sure", toRecord<Accredit>(row).description());
                    },
                .execute = releaseCardHold}});
    list->setMinimumSize(Theme::size(480), Theme::size(130));
    auto *panel = new QWidget;
    Column{noMargin, list, Row{noMargin, stretch, new ActionBar(actions)}}.attachTo(panel);
    return panel;
}

// Holds an amount on a card. This increases the credit limit of the account.
void openCardHoldForm(const ShownReceivable &view, const CompletionHandler &done)
{
    auto *paymentCodeInput = new SuggestDataInput(
        SuggestAdvancedPayMent, [] { return LocalDBUtil::getPayWay2({.includesOrdinaryPayments = false}); });
    auto *amountInput = new NumericTextinput;
    const auto selectedPaymentCode = [paymentCodeInput] {
        return toRecord<CodeTransaction>(value(paymentCodeInput->selectedItem(), "preTa"));
    };
    const auto sendHold = [=, account = view.account.id, startedAt = createUniqueTimestamp()](
                              const QVariantMap &typed, const CompletionHandler &held) {
        FMasterDto payer;
        payer.masterBase.id = account.toDouble();
        auto hold = Deposits::toHoldRecord(payer, {.code = selectedPaymentCode(),
                                                   .amount = amountInput->value(),
                                                   .cardNo = typed["cardNo"].toString(),
                                                   .authNo = typed["authNo"].toString(),
                                                   .remark = typed["remark"].toString(),
                                                   .entryStartedAt = startedAt});
        hold.accntType = Accredit::ReceivableAccount;
        Deposits::saveHoldOnServer(hold, held, held);
    };
    auto *dialog = new FormDialog(
        "ar_hold", QVariantMap{{"way", LocalDBUtil::getCreditWayItem()}},
        {{"way", "payment_colon", paymentCodeInput,
          FieldRules{.check = required("select_pay_type", [=] { return !selectedPaymentCode().code.isEmpty(); })}},
         {"amount", "money_colon", amountInput,
          FieldRules{.check = required("above_zero", [=] { return amountInput->value() > 0; })}},
         {"cardNo", "card_no_colon", new QLineEdit},
         {"authNo", "simple_m_creditNo", new QLineEdit},
         {"remark", "remark", new QLineEdit}},
        sendHold);
    dialog->insertAboveFields(createCardHoldList(view.account));
    dialog->open(done);
    paymentCodeInput->setFocus(Qt::PopupFocusReason);
}

void openAllowedChargesForm(const ShownReceivable &view, const CompletionHandler &done)
{
    const auto account = view.account.id;
    const auto openRestrictionsForm = [=](const QList<ArAccountSub> &restrictions) {
        const bool allowsAllCodes = restrictions.isEmpty() || restrictions[0].taCodes == u'*';
        const auto codes = allowsAllCodes ? QString() : restrictions[0].taCodes;
        auto *emptyListHint = new QLabel;
        setText(emptyListHint, "ar_allow_hint");
        setStyleClass(emptyListHint, "muted");
        (new FormDialog(
             "ar_allow", QVariantMap{{"codes", codes}},
             {{"codes", "ar_allow", createPostingCodeField(SuggestMultCodeDescript), FieldRules{.takesWholeRow = true}},
              {"", nullptr, emptyListHint, FieldRules{.takesWholeRow = true}}},
             [account](const QVariantMap &typed, const CompletionHandler &saved) {
                 const auto codes = typed["codes"].toString();
                 ArAccountFacade::updateSubPosting(account, codes.isEmpty() ? "*" : codes, saved);
             }))
            ->open(done);
    };
    ArAccountFacade::findAraccountSubByAccntId(account, {sessionContext(), openRestrictionsForm});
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
        {.caption = "hexiao_lable",
         .shortcut = 'W',
         .isEnabled = canChangeLoadedEntries,
         .permission = "ar!apply",
         .refusalReason = &ShownReceivable::paymentMatchError,
         .execute = openPaymentMatchWindow},
        {.caption = "shenhe_lable",
         .shortcut = 'H',
         .isEnabled = [](const ShownReceivable &view) { return !view.selectedUnauditedEntries().isEmpty(); },
         .permission = "ar!audit",
         .question =
             [](const ShownReceivable &view) {
                 const auto entries = view.selectedUnauditedEntries();
                 return view.selectedEntries.size() < 2
                            ? QString()
                            : Language::text("ar_audit_sure", entries.size(),
                                             ReceivableTotals::sumOfEntries(entries).openAmount);
             },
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
         .execute = createOpenPostingFormCallback(ReceivablePosting::Charge)},
        {.caption = "hexiao_history_lable",
         .shortcut = 'Y',
         .execute = [](const ShownReceivable &view,
                       const CompletionHandler &done) { showEarlierPaymentMatches(view.account.id, done); }},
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
             [](const ShownReceivable &view) {
                 return view.selectedEntries.size() == 1 && view.selectedEntries[0].isEntryAudited();
             },
         .execute = [](const ShownReceivable &view) { showReceivableEntryDetails(view.selectedEntries[0]); }},
        {.caption = "scan_pay",
         .shortcut = 'Q',
         .isEnabled = isAccountActive,
         .execute = openReceivablePhonePayment,
         .isInMoreMenu = true},
        {.caption = "folio_adjust",
         .shortcut = 'J',
         .isEnabled = canChangeShownEntries,
         .permission = "ar!adjust",
         .execute = createOpenPostingFormCallback(ReceivablePosting::Correction),
         .isInMoreMenu = true},
        {.caption = "invoice",
         .execute =
             [](const ShownReceivable &view) {
                 openInvoiceRequestForm({AccntType::Receivable, view.account.id, {}});
             },
         .isInMoreMenu = true},
        {.caption = "ar_hold",
         .permission = "ar!credit!handle",
         .refusalReason = [](const ShownReceivable &view) { return view.isActive() ? "" : "ar_hold_stopped"; },
         .execute = openCardHoldForm,
         .isInMoreMenu = true},
        {.caption = "ar_allow",
         .isEnabled = isAccountActive,
         .permission = "ar!lock!query",
         .execute = openAllowedChargesForm,
         .isInMoreMenu = true},
        {.caption = "ar_link",
         .isEnabled = isAccountActive,
         .execute = [](const ShownReceivable &view,
                       const CompletionHandler &done) { openLinkedAccountsEditor(view.account, done); },
         .isInMoreMenu = true},
        {.caption = "ar_rebuild",
         .isEnabled = isAccountActive,
         .permission = "ar!rebuild",
         .execute = [](const ShownReceivable &view,
                       const CompletionHandler &done) { ArFacadeService::updateRebuildAr(view.account.id, done); },
         .successMessage = "reconstruction",
         .isInMoreMenu = true},
        {.caption = "log",
         .execute = [](const ShownReceivable &view) { ChangeLog::open("AR_MASTER", view.account.id); },
         .isInMoreMenu = true},
        {.caption = "ar_close",
         .isEnabled = [](const ShownReceivable &view) { return view.isActive() && view.areEntriesLoaded; },
         .refusalReason = [](const ShownReceivable &view) { return view.canCloseAccount() ? "" : "cant_check_out"; },
         .question = [](const ShownReceivable &view) { return Language::text("ar_account_close", view.account.name); },
         .execute = [](const ShownReceivable &view,
                       const CompletionHandler &done) { ArFacadeService::updateClearAr(view.account.id, done); },
         .successMessage = "check_out_success",
         .isInMoreMenu = true},
    };
    return table;
}
