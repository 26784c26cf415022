#include "screens/cashier/payment_form.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/cashier/pos_util.h"
#include "hotel/system/event_types.h"
#include "local/options.h"
#include "local/pay_ways.h"
#include "screens/cashier/card_entry.h"
#include "screens/cashier/check_out_accredit_online_wnd.h"
#include "screens/stay/stay_save.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"
#include "ui/forms/typed_ahead.h"
#include "ui/panels/the_alert.h"

PaymentForm::PaymentForm(QWidget *parent)
    : QWidget(parent)
    , codeTransactionInput(new SuggestDataInput(SuggestAdvancedPayMent))
    , monTI(new NumericTextinput)
    , phoneCode(new QLineEdit)
{
    TypedAhead::guard(monTI);
    auto *cardNo = new QLineEdit;
    for (auto *field : {cardNo, phoneCode})
        field->setInputMethodHints(Qt::ImhLatinOnly);
    // Only payments by card name a card and a bank; a terminal reads the card itself.
    const auto byCard = [this] {
        return (use == Hold || code().catDept == u"T") && !PosUtil::posCodeTransaction(code().code);
    };
    const auto byBank = [=, this] { return use != Hold && byCard(); };
    const auto isHeld = [=, this] { return use == Hold && byCard(); };
    const auto byPhone = [this] { return use != Hold && ScanPayUtils::isScanPay(code().code); };
    const auto hasRemark = [=] { return !byPhone() || ScanPayUtils::isScanPayRemarkEditable(); };
    const auto hasWay = [this] { return !code().code.isEmpty(); };
    const auto hasAmount = [this] { return amount() > Money(0); };
    fields = new FieldTable(
        this, {{"way", "payment_colon", codeTransactionInput, {.check = required("select_pay_type", hasWay)}},
               {"amount", "money_colon", monTI, {.check = required("enter_amount", hasAmount)}},
               {"cardNo", "card_no_colon", cardNo, {.shows = byCard}},
               {"bank", "khh_colon", new CodeBaseInput("bank"), {.shows = byBank}},
               {"authNo", "simple_m_creditNo", new QLineEdit, {.wide = true, .shows = isHeld}},
               {"remark", "remark", new QLineEdit, {.wide = true, .shows = hasRemark}},
               // Last, as a scanner ends with Enter.
               {"phoneCode",
                "phone_code",
                phoneCode,
                {.check = required("phone_code_missing"), .wide = true, .shows = byPhone}}});
    fields->form(2).attachTo(this);
    connect(codeTransactionInput, &SuggestDataInput::selectedItemChanged, this, &PaymentForm::showWay);
}

void PaymentForm::begin(Use use, Money amount, const QString &way)
{
    this->use = use;
    givesBack = amount < Money(0);
    begun = {};
    fields->show(QVariantMap{{"amount", std::abs(amount.cents()) / 100.}});
    auto ways = LocalDBUtil::getPayWay2({.preAuth = use == Hold, .normal = use != Hold});
    // Nothing goes back to a phone that shows a code.
    for (auto &group : ways)
        if (givesBack)
            group.children.removeIf([](const PayWay &way) { return ScanPayUtils::isScanPay(way.code); });
    ways.removeIf([](const PayWay &group) { return !group.preTa && group.children.isEmpty(); });
    codeTransactionInput->setSuggestDatas(ways);
    codeTransactionInput->setText(!way.isEmpty() && !givesBack ? way
                                  : use == Hold                ? LocalDBUtil::getCreditWayItem()
                                                : LocalDBUtil::getRMBWayItem(use == Deposit ? "In" : "Out"));
    showWay();
}

Money PaymentForm::amount() const { return monTI->value(); }

void PaymentForm::focusAmount()
{
    QLineEdit *field = monTI;
    if (!phoneCode->isHidden())
        field = phoneCode;
    field->setFocus(Qt::TabFocusReason);
    field->selectAll(); // after a question it has the focus already
}

CodeTransaction PaymentForm::code() const
{
    return toRecord<CodeTransaction>(value(codeTransactionInput->selectedItem(), use == Hold ? "preTa"
                                                                                 : givesBack ? "outTa"
                                                                                             : "inTa"));
}

void PaymentForm::showWay()
{
    fields->refresh();
    const auto link = CodeBankLinkUtil::getCodeBankLinkByTaCode(code().code);
    fields->set("bank", link ? link->bankCode : QString());
}

bool PaymentForm::take(const FMasterDto &stay, const Answers &answers)
{
    const Deposits::Payment payment{
        .code = code(),
        .amount = amount(),
        .cardNo = fields->text("cardNo"),
        .authNo = fields->text("authNo"),
        .bank = fields->text("bank"),
        .remark = fields->text("remark"),
        .begun = begun.isValid() ? begun : std::max(DateUtils::serverTime(), lastBegun.addSecs(1)),
    };
    if (!fields->check())
        return false;
    begun = lastBegun = payment.begun;
    last = payment.amount;
    const Reply<Fault> failed{this, [this, stay, answers](const Fault &fault) {
                                  if (Underway::isOpen(fault)) {
                                      tellNotSaved(fault, {this, [this, stay, answers] { take(stay, answers); }});
                                      return answers.failed({});
                                  }
                                  if (fault.kind == Fault::Business)
                                      begun = {}; // what is sent next is another payment
                                  // The lock window says it already.
                                  answers.failed(fault.isSessionLost() ? QString() : faultText(fault));
                              }};
    if (use == Hold) {
        const auto amount = Deposits::holdOf(stay, payment);
        if (PosUtil::posCodeTransaction(amount.taCode))
            atTerminal(CardPayment::holding(amount), {this, [answers](const CardPayment &) { answers.taken({}); }},
                       {this, [this, answers](const QString &why) {
                            begun = {};
                            answers.failed(why);
                        }});
        else
            Deposits::hold(amount, {this, [answers] { answers.taken({}); }}, failed);
        return true;
    }
    auto line = Deposits::lineOf(stay, payment);
    if (givesBack && line.pay > Money(0))
        line.pay = Money(0) - line.pay;
    if (PosUtil::posCodeTransaction(line.taCode))
        askTerminal(line, answers);
    else
        Deposits::post(line, {this, [answers](Num id) { answers.taken({id}); }}, failed, fields->text("phoneCode"));
    return true;
}

// An amount is taken from what the guest's cards hold, too; what is given back goes to the terminal at once.
void PaymentForm::askTerminal(const Account &line, const Answers &answers)
{
    const Reply<QString> failed{this, [this, answers](const QString &why) {
                                    begun = {};
                                    answers.failed(why);
                                }};
    const Reply<QList<CardPayment>> taken{this, [answers](const QList<CardPayment> &payments) {
                                              QList<Num> lines;
                                              for (const auto &payment : payments)
                                                  lines.append(payment.line->id);
                                              answers.taken(lines);
                                          }};
    if (line.pay > Money(0))
        return CheckOutAccreditOnlineWnd::take({.line = line, .heldFirst = use == Settlement}, taken, failed);
    atTerminal(CardPayment::of(line), {this, [taken](const CardPayment &payment) { taken({payment}); }}, failed);
}

void PaymentForm::atTerminal(const CardPayment &payment, const Reply<CardPayment> &done, const Reply<QString> &failed)
{
    const Reply<CardFault> refused{this, [failed](const CardFault &fault) { failed(fault.text); }};
    CardEntry::ask({this, [=](const CardEntered &entry) { CardPayments::desk()->take(payment, done, refused, entry); }},
                   {this, [failed] { failed(Language::text("card_given_up")); }});
}

void connectCardPayments()
{
    auto *desk = CardPayments::desk();
    EventLocator::listen(EventTypes::SYNC_SUCCESS, desk, [desk] { desk->goOn(); });
    QObject::connect(desk, &CardPayments::settled, desk, [](const Account &line, bool posted) {
        TheAlert::show(LanguageUtil::getMessage(Language::text(posted ? "card_settled" : "card_never_charged"),
                                                line.pay.toString(), line.rmno));
        EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, {});
    });
}
