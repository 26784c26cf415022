#include "screens/cashier/receivables/receivable_actions.h"

#include "app/records/list_actions.h"
#include "app/windows.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/sql.h"
#include "hotel/calls/underway.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "local/codes/pay_kind.h"
#include "local/codes/pay_ways.h"
#include "local/options.h"
#include "screens/cashier/bills/print_bills.h"
#include "screens/cashier/invoices/invoice_request.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/cashier/payments/held_cards.h"
#include "screens/cashier/receivables/entry_wnd.h"
#include "screens/cashier/receivables/receivable_field.h"
#include "screens/cashier/receivables/receive_payment.h"
#include "screens/cashier/receivables/write_off_wnd.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/choice_box.h"
#include "ui/forms/form_dialog.h"
#include "ui/lists/change_log.h"
#include "ui/panels/fault_message.h"

namespace {

using View = ReceivableView;

QObject *login() { return UserManager::whileLoggedIn(); }

bool isActive(const View &view) { return view.isActive(); }
// The list of all entries is for looking.
bool isWorkable(const View &view) { return view.isActive() && view.openOnly; }
// What was selected may have gone until the hotel has answered.
bool isListed(const View &view) { return isWorkable(view) && view.isListed; }
bool hasChosen(const View &view) { return !view.chosen.isEmpty(); }

// A payment that was typed wrongly is corrected, too; nothing goes back to a phone.
QList<CodeTransaction> codes(bool withPayments)
{
    auto payments = withPayments ? LocalDBUtil::getCodeTransactionPay(true, false, "A") : QList<CodeTransaction>();
    payments.removeIf([](const CodeTransaction &code) { return kindOf(code) == PayKind::Phone; });
    return LocalDBUtil::getCodeTransactionCharge(true, "A") + payments;
}

SuggestDataInput *codeField(const CodeList &list, bool withPayments = false)
{
    auto *field = new SuggestDataInput(list, [withPayments] { return codes(withPayments); });
    field->holdsKeys = true;
    return field;
}

// The terminal gives back to the card that has paid; first comes the payment that was chosen.
void postAtTerminal(const View &view, const ArAccount &entry, const Done &posted)
{
    QList<Account> paid;
    QList<Num> chosen;
    std::ranges::transform(view.entries, std::back_inserter(paid), ReceivableChanges::lineOf);
    std::ranges::transform(view.chosen, std::back_inserter(chosen), &ArAccount::id);
    auto line = ReceivableChanges::lineOf(entry);
    line.taRemark = (entry.guestName + u' ' + entry.taRemark).trimmed(); // it has no other place for the name
    CardEntry::take(line.pay < Money(0) ? CardPayment::refund(line, paid, chosen) : CardPayment::of(line),
                    {login(), [posted](const CardPayment &) { posted(); }},
                    {login(), [posted](const CardFault &fault) {
                         if (!fault.isOpen)
                             return posted.failed()(Fault::business(fault.text));
                         posted(); // what went through is posted by itself, and nothing is given back twice
                         CardEntry::tell()(fault.text);
                     }});
}

// A charge, or an adjustment of one or of a payment, which may be below zero and says why.
std::function<void(const View &, const Done &)> postForm(bool adjusts)
{
    return [adjusts](const View &view, const Done &done) {
        auto *code = codeField(SuggestTransaction, adjusts);
        auto *amount = new NumericTextinput;
        if (adjusts)
            setPlaceholder(amount, "adjust_example");
        const auto isAdjustment = [adjusts] { return adjusts; };
        const auto send = [=, begun = newMoment()](const QVariantMap &typed, const Done &posted) {
            auto entry = ReceivableChanges::entryOf(view.account.id, code->selectedItem<CodeTransaction>(),
                                                    amount->value(), begun);
            for (const auto &[field, name] : {std::pair(&ArAccount::guestName, "guestName"),
                                              {&ArAccount::rmno, "rmno"},
                                              {&ArAccount::taNo, "taNo"},
                                              {&ArAccount::reason, "reason"},
                                              {&ArAccount::taRemark, "taRemark"}})
                entry.*field = typed[name].toString();
            if (kindOf(entry.taCode) == PayKind::Terminal)
                postAtTerminal(view, entry, posted);
            else
                ReceivableChanges::post(entry, {}, posted, posted);
        };
        (new FormDialog(
             adjusts ? "folio_adjust" : "ar_step4_title", QVariantMap(),
             {{"code", adjusts ? "code" : "charge_code_colon", code,
               FieldRules{.check = required("fee_code_not_null"), .unknown = "fee_code_not_null"}},
              {"amount", "money_colon", amount,
               FieldRules{.check = required(adjusts ? "enter_amount" : "above_zero",
                                            [=] { return adjusts ? amount->value() != 0 : amount->value() > 0; })}},
              {"reason", "folio_reason", new QLineEdit,
               FieldRules{.check = required("folio_reason_missing"), .shows = isAdjustment}},
              {"guestName", "guest_name", new QLineEdit},
              {"rmno", "room_no", new QLineEdit},
              {"taNo", "taNo", new QLineEdit},
              {"taRemark", "remark", new QLineEdit}},
             send))
            ->open(done);
    };
}

// The entries' invoice is the company's that it was written for.
QString invoiced(const View &view)
{
    Money sum = 0;
    for (const auto &entry : view.chosen)
        if (!entry.invoiceCode.isEmpty() || Money(entry.invoiceAmt.toDouble()) > Money(0))
            sum += entry.charged() + entry.paid();
    return sum == Money(0) ? QString()
                           : LanguageUtil::getMessage(Language::text("ar_transfer_invoiced"), sum.toString());
}

void transfer(const View &view, const Done &done)
{
    QVariantList ids;
    for (const auto &entry : view.chosen)
        ids << entry.id.toString();
    auto *other = receivableField(view.account.id);
    (new FormDialog("trans_ar_account_info", QVariantMap(),
                    {{"account", "ar_account", other, FieldRules{.check = required("ar_no_account")}},
                     {"remark", "remark", new QLineEdit}},
                    [ids](const QVariantMap &typed, const Done &moved) {
                        ArAccountFacade::updateArDetailById(ids, typed["account"].toString(),
                                                            typed["remark"].toString(), moved);
                    }))
        ->open(done);
}

// One after the other; each bill of an outlet is asked about. However it ends, the entries are read again.
void auditAll(QList<ArAccount> left, const Done &done)
{
    if (left.isEmpty())
        return done();
    const auto entry = left.takeFirst();
    const Reply<> next{login(), [=] { auditAll(left, done); }};
    const Reply<Fault> stop{login(), [done](const Fault &fault) {
                                MivoUtil::showFaultMessage(fault);
                                done();
                            }};
    if (!entry.isFromOutlet())
        return ArAccountFacade::auditArAccount(entry.id.toString(), entry.transAccnt, entry.closeId,
                                               UserManager::getUserCode(), QString::number(UserManager::getCashier()),
                                               "", next, stop);
    TheAlert::show(Language::text("is_sure_shenhe") + '\n' + entry.charged().toString() + ' ' +
                       shownRemark(QVariant::fromValue(entry)),
                   Language::infoAlert(), TheAlert::YES | TheAlert::NO, nullptr,
                   {login(), [=](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            ArFacadeService::updateShenhePos(entry.id.toString(), next, stop);
                        else
                            done();
                    }});
}

void audit(const View &view, const Done &done)
{
    const auto entries = view.unaudited();
    if (view.chosen.size() == 1 && !entries[0].isFromOutlet())
        auditEntry(entries[0], done);
    else
        auditAll(entries, done);
}

void chooseEntries(const View &view, const Done &)
{
    EntryFilter filter;
    filter.dateEnd = DateUtils::bizDate;
    filter.dateBegin = view.entries.isEmpty() ? filter.dateEnd : view.entries.first().bizDate;
    (new FormDialog(
         "ar_select", filter,
         {{"dateBegin", "begin_date", new DateField, FieldRules{.check = required("begin_date_not_null")}},
          {"dateEnd", "end_date", new DateField,
           FieldRules{.check = required("end_date_not_null"), .from = {"dateBegin"}}},
          {"dateType", "ar_which_date",
           new ChoiceBox({{"bizDateT", "biz_date"}, {"creDateT", "ar_entered_at"}, {"genDateT", "ar_posted_at"}})},
          {"guestName", "guest_name", new QLineEdit},
          {"rmno", "room_no", new QLineEdit},
          {"mon", "amount", new AmountLimit},
          {"taNo", "taNo", new QLineEdit},
          {"user", "user", new QLineEdit},
          {"cashier", "cashier", new QLineEdit}},
         [](const EntryFilter &typed, const Done &done) {
             done();
             EventLocator::dispatchEvent(EventTypes::AR_ACCOUNT_SEL, typed);
         },
         2))
        ->open();
}

void printStatement(const View &view, const Done &)
{
    QVariantList numbers;
    QStringList listed;
    for (const auto &entry : view.chosen) {
        numbers << entry.number.toLongLong();
        listed << entry.number;
    }
    const auto &account = view.account;
    BillPrintWndPM::printBill({"AR_BILL",
                               "1",
                               {{"AR_NAME", account.name},
                                {"AR_NO", account.id},
                                {"ARR", account.arr},
                                {"DEP", account.dep},
                                {"AR_LINK_MEN", account.linkman},
                                {"AR_PHONE", account.phone},
                                {"CURRENT_USER", UserManager::getUserCode()},
                                {"VARO_AR_BILL_KEY", listed.join(u',')}},
                               "arCheckoutBill",
                               sqlText(u"a.hotel_id = ? and a.hotel_group_id = ? and a.ar_accnt = ? and a.ar_inumber "
                                       u"in (?)",
                                       {UserManager::getHotelId().toId(), UserManager::getHotelGroupId().toId(),
                                        account.id, QVariant(numbers)})});
}

// What cards hold for the account now, each with its way back.
QWidget *holdsOf(const ArAccountDto &account)
{
    const auto ask = [id = Num(account.id.toDouble())](const ListQuery &, const ListAnswer &show) {
        Deposits::held({id}, show, {}, "A");
    };
    const auto release = [name = account.name](const QVariant &row, const Done &done) {
        const auto released =
            done.after([] { EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH); }); // it may owe less now
        HeldCards::release(toRecord<Accredit>(row), name, released, released.failed());
    };
    const auto cardNo = [](const QVariant &row) { return maskedNumbers(value(row, "cardNo").toString()); };
    auto *list = new ListView({.source = ask,
                               .columns = {{"createDatetime", "datetime", 110, GridColumn::Text, "YY-MM-DD JJ:NN"},
                                           {.field = "cardNo", .title = "card_no", .width = 150, .text = cardNo},
                                           amountColumn("amount", "amount", 90),
                                           {"remark", "remark", 110}},
                               .opensLoaded = true,
                               .nothingFound = "ar_hold_none"});
    auto *actions = new ListActions(
        list,
        {{.caption = "ar_release",
          .icon = "undo",
          .works = [](const QVariant &row) { return row.isValid() && !HeldCards::isOnPhone(toRecord<Accredit>(row)); },
          .question =
              [](const QVariant &row) {
                  return LanguageUtil::getMessage(Language::text("ar_release_sure"), toRecord<Accredit>(row).text());
              },
          .call = release}});
    list->setMinimumSize(Theme::size(480), Theme::size(130));
    auto *both = new QWidget;
    Column{noMargin, list, Row{noMargin, stretch, new ActionBar(actions)}}.attachTo(both);
    return both;
}

// A card holds an amount, and the account may owe as much more.
void hold(const View &view, const Done &done)
{
    auto *way = new SuggestDataInput(SuggestAdvancedPayMent, [] { return LocalDBUtil::getPayWay2({.normal = false}); });
    auto *amount = new NumericTextinput;
    const auto code = [way] { return toRecord<CodeTransaction>(value(way->selectedItem(), "preTa")); };
    const auto send = [=, account = view.account.id, begun = newMoment()](const QVariantMap &typed, const Done &held) {
        FMasterDto payer;
        payer.masterBase.id = account.toDouble();
        auto sum = Deposits::holdOf(payer, {.code = code(),
                                            .amount = amount->value(),
                                            .cardNo = typed["cardNo"].toString(),
                                            .authNo = typed["authNo"].toString(),
                                            .remark = typed["remark"].toString(),
                                            .begun = begun});
        sum.accntType = "A";
        Deposits::hold(sum, held, held);
    };
    auto *dialog =
        new FormDialog("ar_hold", QVariantMap{{"way", LocalDBUtil::getCreditWayItem()}},
                       {{"way", "payment_colon", way,
                         FieldRules{.check = required("select_pay_type", [=] { return !code().code.isEmpty(); })}},
                        {"amount", "money_colon", amount,
                         FieldRules{.check = required("above_zero", [=] { return amount->value() > 0; })}},
                        {"cardNo", "card_no_colon", new QLineEdit},
                        {"authNo", "simple_m_creditNo", new QLineEdit},
                        {"remark", "remark", new QLineEdit}},
                       send);
    dialog->putAbove(holdsOf(view.account));
    dialog->open(done);
    way->setFocus(Qt::PopupFocusReason);
}

void allowCharges(const View &view, const Done &done)
{
    const auto account = view.account.id;
    const auto edit = [=](const QList<ArAccountSub> &known) {
        const auto codes = known.isEmpty() || known[0].taCodes == u'*' ? QString() : known[0].taCodes;
        auto *hint = new QLabel;
        setText(hint, "ar_allow_hint");
        setLook(hint, "muted");
        (new FormDialog("ar_allow", QVariantMap{{"codes", codes}},
                        {{"codes", "ar_allow", codeField(SuggestMultCodeDescript), FieldRules{.wide = true}},
                         {"", nullptr, hint, FieldRules{.wide = true}}},
                        [account](const QVariantMap &typed, const Done &saved) {
                            const auto codes = typed["codes"].toString();
                            ArAccountFacade::updateSubPosting(account, codes.isEmpty() ? "*" : codes, saved);
                        }))
            ->open(done);
    };
    ArAccountFacade::findAraccountSubByAccntId(account, {login(), edit});
}

} // namespace

const QList<Action<ReceivableView>> &receivableActions()
{
    static const QList<Action<View>> table{
        {.caption = "ar_pay", .keys = 'O', .works = isActive, .right = "ar!posting", .call = receivePayment},
        {.caption = "hexiao_lable",
         .keys = 'W',
         .works = isListed,
         .right = "ar!apply",
         .refusal = [](const View &view) { return view.whyNotWrittenOff(); },
         .call = writeOffEntries},
        {.caption = "shenhe_lable",
         .keys = 'H',
         .works = [](const View &view) { return !view.unaudited().isEmpty(); },
         .right = "ar!audit",
         .question =
             [](const View &view) {
                 const auto entries = view.unaudited();
                 return view.chosen.size() < 2
                            ? QString()
                            : LanguageUtil::getMessage(Language::text("ar_audit_sure"), int(entries.size()),
                                                       ReceivableTotals::of(entries).owed.toString());
             },
         .call = audit},
        {.caption = "ar_statement", .keys = 'F', .works = hasChosen, .call = printStatement},
        {.caption = "ar_select",
         .keys = 'K',
         .works = [](const View &view) { return view.openOnly; },
         .call = chooseEntries},
        {.caption = "ar_post", .keys = 'E', .works = isActive, .right = "ar!posting", .call = postForm(false)},
        {.caption = "hexiao_history_lable",
         .keys = 'Y',
         .call = [](const View &view, const Done &done) { showWriteOffs(view.account.id, done); }},
        {.caption = "folio_transfer",
         .keys = 'T',
         .works = isListed,
         .right = "ar!transfer",
         .refusal = [](const View &view) { return view.whyNotTransferred(); },
         .question = invoiced,
         .call = transfer},
        {.caption = "ar_behind_entry",
         .keys = 'D',
         .works = [](const View &view) { return view.chosen.size() == 1 && view.chosen[0].isAudited(); },
         .call = [](const View &view, const Done &) { showEntry(view.chosen[0]); }},
        // The rest.
        {.caption = "scan_pay", .keys = 'Q', .works = isActive, .call = receiveByPhone, .rare = true},
        {.caption = "folio_adjust",
         .keys = 'J',
         .works = isWorkable,
         .right = "ar!adjust",
         .call = postForm(true),
         .rare = true},
        {.caption = "invoice",
         .call =
             [](const View &view, const Done &) {
                 requestInvoice({"AR", view.account.id, {}});
             },
         .rare = true},
        {.caption = "ar_hold",
         .right = "ar!credit!handle",
         .refusal = [](const View &view) { return view.isActive() ? "" : "ar_hold_stopped"; },
         .call = hold,
         .rare = true},
        {.caption = "ar_allow", .works = isActive, .right = "ar!lock!query", .call = allowCharges, .rare = true},
        {.caption = "ar_link",
         .works = isActive,
         .call = [](const View &view, const Done &done) { showLinks(view.account, done); },
         .rare = true},
        {.caption = "ar_rebuild",
         .works = isActive,
         .right = "ar!rebuild",
         .call = [](const View &view, const Done &done) { ArFacadeService::updateRebuildAr(view.account.id, done); },
         .success = "reconstruction",
         .rare = true},
        {.caption = "log",
         .call = [](const View &view, const Done &) { ChangeLog::open("AR_MASTER", view.account.id); },
         .rare = true},
        {.caption = "ar_close",
         .works = [](const View &view) { return view.isActive() && view.isListed; },
         .refusal = [](const View &view) { return view.mayClose() ? "" : "cant_check_out"; },
         .question =
             [](const View &view) {
                 return LanguageUtil::getMessage(Language::text("ar_account_close"), view.account.name);
             },
         .call = [](const View &view, const Done &done) { ArFacadeService::updateClearAr(view.account.id, done); },
         .success = "check_out_success",
         .rare = true},
    };
    return table;
}
