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
#include "ui/forms/form.h"
#include "ui/forms/layout.h"
#include "ui/forms/typed_ahead.h"
#include "ui/panels/the_alert.h"

PaymentForm::PaymentForm(QWidget *parent)
    : QWidget(parent)
    , codeTransactionInput(new SuggestDataInput(SuggestAdvancedPayMent))
    , monTI(new NumericTextinput)
    , bank(new CodeBaseInput("bank"))
    , cardNumText(new QLineEdit)
    , authNumText(new QLineEdit)
    , phoneCode(new QLineEdit)
    , remarkText(new QLineEdit)
{
    TypedAhead::guard(monTI);
    for (auto *field : {cardNumText, phoneCode})
        field->setInputMethodHints(Qt::ImhLatinOnly);
    WideForm{"payment_colon",
             codeTransactionInput,
             "money_colon",
             monTI,
             br,
             "card_no_colon",
             cardNumText,
             "khh_colon",
             bank,
             br,
             "simple_m_creditNo",
             authNumText,
             br,
             "phone_code",
             phoneCode,
             br,
             "remark",
             remarkText}
        .attachTo(this);
    connect(codeTransactionInput, &SuggestDataInput::selectedItemChanged, this, &PaymentForm::showWay);
}

void PaymentForm::begin(Use use, Money amount, const QString &way)
{
    this->use = use;
    givesBack = amount < Money(0);
    begun = {};
    monTI->setValue(std::abs(amount.cents()) / 100.);
    bank->setText({});
    for (auto *field : {cardNumText, authNumText, phoneCode, remarkText})
        field->clear();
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
    monTI->setFocus(Qt::TabFocusReason);
    monTI->selectAll(); // after a question it has the focus already
}

CodeTransaction PaymentForm::code() const
{
    return toRecord<CodeTransaction>(value(codeTransactionInput->selectedItem(), use == Hold ? "preTa"
                                                                                 : givesBack ? "outTa"
                                                                                             : "inTa"));
}

// Only payments by card name a card and a bank; a terminal reads the card itself.
void PaymentForm::showWay()
{
    const auto way = code();
    const bool byCard = (use == Hold || way.catDept == u"T") && !PosUtil::posCodeTransaction(way.code);
    cardNumText->setVisible(byCard);
    bank->setVisible(byCard && use != Hold);
    authNumText->setVisible(byCard && use == Hold);
    phoneCode->setVisible(use != Hold && ScanPayUtils::isScanPay(way.code));
    const auto link = CodeBankLinkUtil::getCodeBankLinkByTaCode(way.code);
    bank->setText(byCard && link ? link->bankCode : QString());
}

bool PaymentForm::take(const FMasterDto &stay, const Answers &answers)
{
    const Deposits::Payment payment{
        .code = code(),
        .amount = amount(),
        .cardNo = cardNumText->isHidden() ? QString() : cardNumText->text().trimmed(),
        .authNo = authNumText->isHidden() ? QString() : authNumText->text().trimmed(),
        .bank = bank->isHidden() ? QString() : bank->text(),
        .remark = remarkText->text().trimmed(),
        .begun = begun.isValid() ? begun : std::max(DateUtils::serverTime(), lastBegun.addSecs(1)),
    };
    if (!checkFields({{codeTransactionInput, !payment.code.code.isEmpty(), "select_pay_type"},
                      {monTI, payment.amount > Money(0), "enter_amount"},
                      {phoneCode, phoneCode->isHidden() || !phoneCode->text().trimmed().isEmpty(), "phone_code_missing"}}))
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
        Deposits::post(line, {this, [answers](Num id) { answers.taken({id}); }}, failed,
                       phoneCode->isHidden() ? QString() : phoneCode->text().trimmed());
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
        return (new CheckOutAccreditOnlineWnd({.line = line, .heldFirst = use == Settlement}, taken, failed))->open();
    atTerminal(CardPayment::of(line), {this, [taken](const CardPayment &payment) { taken({payment}); }}, failed);
}

void PaymentForm::atTerminal(const CardPayment &payment, const Reply<CardPayment> &done, const Reply<QString> &failed)
{
    const Reply<CardFault> refused{this, [failed](const CardFault &fault) { failed(fault.text); }};
    CardEntry::ask(
        {this, [=](const CardEntered &entry) { CardPayments::desk()->take(payment, done, refused, entry); }},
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
