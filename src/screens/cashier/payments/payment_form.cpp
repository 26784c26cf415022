#include "screens/cashier/payments/payment_form.h"

#include "app/rights.h"
#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/calls/underway.h"
#include "hotel/cashier/article_sale.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/folio/cashier_shift.h"
#include "hotel/folio/folio_request.h"
#include "hotel/folio/folio_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/system/system_service.h"
#include "local/codes/pay_kind.h"
#include "local/codes/pay_ways.h"
#include "local/language_util.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/cards/card_holder_check.h"
#include "screens/cards/member_card_input.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/cashier/payments/check_out_accredit_online_wnd.h"
#include "screens/cashier/receivables/receivable_field.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"

#include <QTimer>

PaymentForm::PaymentForm(const FormLayout::Measures &measures, Room room)
    : isShared(room == Shared)
    , isAtCheckIn(room != Own)
    , codeTransactionInput(
          new SuggestDataInput(SuggestAdvancedPayMent, [this](const QString &typed) { return ways(typed); }))
    , monTI(new NumericTextinput)
    , phoneCode(new QLineEdit)
    , memberCard(new MemberCardInput)
    , cardCaption(new ElidedLabel)
    , payer(receivableField())
{
    codeTransactionInput->holdsKeys = true; // the way before isn't how it is paid
    auto *cardNo = new QLineEdit;
    for (auto *field : {cardNo, phoneCode})
        field->setInputMethodHints(Qt::ImhLatinOnly);
    // Only payments by card name a card and a bank; a terminal reads the card itself.
    const auto byCard = [this] {
        return isByMember() || kind() == PayKind::Terminal ? false
               : use == Hold                               ? true
               : use == Sale                               ? ArticleSale::namesCard(code())
                                                           : code().catDept == u"T";
    };
    const auto byBank = [=, this] { return use != Hold && use != Sale && byCard(); };
    const auto isHeld = [=, this] { return use == Hold && byCard(); };
    const auto byPhone = [this] { return use != Hold && use != Sale && kind() == PayKind::Phone; };
    const auto byMember = [this] { return isByMember(); };
    // Points are no way to hand money to somebody else.
    const auto cardFault = [this](const QVariant &) {
        const auto &card = memberCard->member().cardInfoDto.cardBase.cardNo;
        return card.isEmpty() ? QStringLiteral("vip_no_not_null")
               : givesBack && kind() == PayKind::Points && !guestCards.contains(card)
                   ? QStringLiteral("points_own_card")
                   : QString();
    };
    const auto whyNot = [this](const QVariant &) {
        const auto chosen = toRecord<PayWay>(codeTransactionInput->selectedItem());
        return !code().code.isEmpty()       ? QString()
               : !chosen.children.isEmpty() ? QStringLiteral("pay_choose_entry")
               : chosen.code.isEmpty()      ? QStringLiteral("select_pay_type")
                                            : LanguageUtil::localName(chosen.descript, chosen.descriptEn) +
                                             Language::text("de_revi_method_no_set");
    };
    const auto isLater = [this] { return use == Settlement && kind() == PayKind::Account; };
    const auto hasVoucher = [this] { return isShared; };
    const auto hasReceipt = [this] { return isShared && use == Deposit; };
    const auto hasRemark = [=, this] {
        return use != Sale && room == Own && (!byPhone() || ScanPayUtils::isScanPayRemarkEditable());
    };
    // The hotel refuses what is posted on closed books; by then the guest would have paid.
    const auto whyNotAmount = [this](const QVariant &) {
        if (!(amount() > Money(0) || isFree))
            return QStringLiteral("above_zero");
        if (!areBooksClosed || use == Hold)
            return QString();
        askBooks(); // for the next time
        return QStringLiteral("books_are_closed");
    };
    QList<FormField> all{
        {"way", "payment_colon", codeTransactionInput, {.check = whyNot}},
        {"amount", "money_colon", monTI, {.check = whyNotAmount}},
        {"payer", "ar_account", payer, {.check = required("ar_no_account"), .wide = !isShared, .shows = isLater}},
        {"taNo", "simple_m_taNo", new QLineEdit, {.locks = {"numbered"}, .shows = hasVoucher}},
        {"copies", "sale_prints", new CusNumericStepper, {.shows = hasReceipt}},
        {"cardNo", "", cardNo, {.shows = byCard, .header = cardCaption}},
        {"", "", memberCard, {.check = cardFault, .shows = byMember, .beside = true}},
        {"bank", "khh_colon", new CodeBaseInput("bank"), {.shows = byBank}},
        {"authNo", "simple_m_creditNo", new QLineEdit, {.wide = !isShared, .shows = isHeld}},
        {"remark", "remark", new QLineEdit, {.wide = true, .shows = hasRemark}},
        // Last, as a scanner ends with Enter.
        {"phoneCode",
         "phone_code",
         phoneCode,
         {.check = required("phone_code_missing"), .wide = !isShared, .shows = byPhone}}};
    if (isShared)
        all.prepend({"", "", offerKinds()});
    fields = new FieldTable(this, all);
    const auto form = fields->form(room == Own ? 2 : 3);
    form->measures = measures;
    form.attachTo(this);
    fields->refresh(); // the hotel may take its time to say what is owed
    setFocusProxy(codeTransactionInput);
    for (auto *before : {static_cast<QWidget *>(codeTransactionInput), fields->control("copies")})
        TypedAhead::takesCodes(phoneCode, before);
    connect(codeTransactionInput, &SuggestDataInput::selectedItemChanged, this, &PaymentForm::showWay);
    connect(monTI, &QLineEdit::textEdited, this, [this] { begun = {}; }); // another guest may pay the same
    connect(CardPayments::desk(), &CardPayments::settled, this, [this](const CardPayment &card, bool isPosted) {
        if (!isPosted || !card.line)
            return;
        late = *card.line;
        late.createUser = card.user;
    });
}

ButtonBar *PaymentForm::offerKinds()
{
    payGroup = new ButtonBar({"simple_m_prePay", "pre_auth"});
    connect(payGroup, &ButtonBar::changed, this, [this](int kind) { enter(kind == 1); });
    return payGroup;
}

void PaymentForm::enter(bool inAuth)
{
    inAuth = inAuth && UserManager::checkAuthAndAlert("act!accredit");
    payGroup->setSelectedIndex(inAuth);
    begin(inAuth ? Hold : Deposit, std::max(amount(), Money(0))); // less than nothing would begin a refund
    Q_EMIT entered(inAuth);
}

// A number that can't be read prints one.
static int usualReceipts()
{
    bool isNumber = false;
    const auto copies = option("account", "deposit_print_num").trimmed();
    const int wanted = copies.toInt(&isNumber);
    return option("account", "print_deposit_in") == u"F" ? 0 : isNumber || copies.isEmpty() ? wanted : 1;
}

void PaymentForm::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    askBooks();
}

void PaymentForm::askBooks()
{
    whileBooksAreOpen({this, [this] { areBooksClosed = false; }},
                      {this, [this](const QString &) { areBooksClosed = true; }});
}

void PaymentForm::begin(Use use, Money amount, const QString &way)
{
    this->use = use;
    begun = {};
    givesBack = amount < Money(0); // codes of the other direction are offered
    fields->show(QVariantMap{{"copies", usualReceipts()}});
    setAmount(amount);
    codeTransactionInput->setSuggestDatas(ways());
    codeTransactionInput->setText(!way.isEmpty() && !(givesBack && ScanPayUtils::isScanPay(way)) ? way : usualWay());
    if (code().code.isEmpty()) // this form has other ways
        codeTransactionInput->setText({});
    showWay();
}

QString PaymentForm::usualWay() const
{
    return use == Hold ? LocalDBUtil::getCreditWayItem()
                       : LocalDBUtil::getRMBWayItem(isPaidFirst()                   ? "Pre"
                                                    : use == Deposit || use == Sale ? "In"
                                                                                    : "Out");
}

void PaymentForm::setReserved(bool reserved)
{
    const bool isUsual = codeTransactionInput->text() == usualWay();
    isReserved = reserved;
    if (isUsual && codeTransactionInput->text() != usualWay()) {
        codeTransactionInput->setText(usualWay());
        showWay();
    }
}

// All ways to pay, or those that go with what is being typed.
QList<PayWay> PaymentForm::ways(const QString &typed) const
{
    using Filter = LocalDBUtil::PaymentFilter;
    const auto filter = use == Sale ? Filter{.preAuth = false, .members = true, .scope = "F", .scanPay = false}
                        : use == Settlement
                            ? Filter{.preAuth = false, .members = true, .receivables = true, .scope = "F"}
                        : use == Receivable ? Filter{.preAuth = false, .scope = "A"}
                        : isAtCheckIn       ? Filter{.preAuth = use == Hold,
                                                     .members = true,
                                                     .normal = use != Hold,
                                                     .balance = use != Hold,
                                                     .scope = "F"}
                                            : Filter{.preAuth = use == Hold, .normal = use != Hold, .scope = "F"};
    const bool all = SysOptionUtil::getSysOptionByCatalogItem("account", "is_ta_code_filter") == u"F";
    auto ways = LocalDBUtil::payWaysFor(all ? QString() : typed, filter);
    // Nothing goes back to a phone that shows a code.
    const auto isOut = [this](const PayWay &way) {
        return ScanPayUtils::isScanPay(way.code)
                   ? givesBack
                   : way.children.isEmpty() && (byPhoneAlone || codeOf(QVariant::fromValue(way)).code.isEmpty());
    };
    for (auto &group : ways)
        group.children.removeIf(isOut);
    ways.removeIf(isOut);
    return ways;
}

void PaymentForm::owe(Money amount)
{
    givesBack = amount < Money(0);
    isFree = use == Sale && amount == Money(0);
    due = Money::ofCents(std::abs(amount.cents()));
}

void PaymentForm::setAmount(Money amount)
{
    owe(amount);
    fields->set("amount", due.toDouble());
}

void PaymentForm::setDue(Money amount)
{
    const bool isWhole = this->amount() == due;
    owe(amount);
    if (isWhole)
        fields->set("amount", due.toDouble());
}

void PaymentForm::askRest(Money amount)
{
    begun = {};
    fields->set("phoneCode", {}); // it was for one payment
    setAmount(amount);
}

void PaymentForm::payWith(const QVariant &card)
{
    if (takesCard())
        memberCard->take(card);
}

bool PaymentForm::takesCard() const { return memberCard->isVisible(); }

Money PaymentForm::amount() const { return monTI->value(); }

void PaymentForm::refuseAmount(const QString &reason) { refuseField(monTI, reason); }

void PaymentForm::focusAmount()
{
    QLineEdit *field = monTI;
    if (!phoneCode->isHidden())
        field = phoneCode;
    field->setFocus(Qt::TabFocusReason);
    field->selectAll(); // after a question it has the focus already
}

void PaymentForm::focusRest()
{
    focusAmount();
    OCContainer::around(this)->restOn(focusWidget());
}

// The payment may have changed while the guest was asked.
bool PaymentForm::isRight() const
{
    const bool isRight = fields->isRight();
    if (!isRight)
        FieldTable::submit({fields}, Reply<>());
    return isRight;
}

CodeTransaction PaymentForm::code() const { return codeOf(codeTransactionInput->selectedItem()); }

// Each stage of a stay may have its own; that of the departure may only give money back.
CodeTransaction PaymentForm::codeOf(const QVariant &way) const
{
    const auto at = [&](const char *stage) { return toRecord<CodeTransaction>(value(way, stage)); };
    if (use == Hold || isPaidFirst())
        return at("preTa");
    const auto last = givesBack || guestsLeave ? at("outTa") : CodeTransaction();
    const bool takesLast = givesBack ? use != Sale : !last.code.isEmpty() && kindOf(last) != PayKind::Refund;
    return takesLast ? last : at("inTa");
}

PayKind PaymentForm::kind() const { return kindOf(code()); }

bool PaymentForm::isByMember() const { return ::isByMember(kind()) && (use != Sale || kind() != PayKind::CardValue); }

void PaymentForm::showWay()
{
    memberCard->clear();
    memberCard->use = kind() == PayKind::Points ? "point" : "account";
    setCaption(cardCaption, isByMember() ? "vip_no_colon" : "card_no_colon");
    fields->refresh();
    const auto link = CodeBankLinkUtil::getCodeBankLinkByTaCode(code().code);
    fields->set("bank", link ? link->bankCode : QString());
    if (isShared)
        showNumber();
    offerPayer();
    Q_EMIT wayChanged();
}

// That of the company which the guest stays for.
void PaymentForm::offerPayer()
{
    latestPayer.forget();
    if (payer->isHidden() || !(company > 0))
        return;
    const Unheard quiet;
    FCommonFacadeService::listBySyslistMeta(
        {}, "findMasterAr_f",
        sqlText(u"t.sta = 'I' AND t.profile_type = 'COMPANY' AND t.profile_id = ?", {company.toString()}),
        {this, latestPayer([this](const QVariantList &accounts) {
             if (accounts.size() != 1 || !payer->text().isEmpty())
                 return;
             payer->setSuggestDatas(accounts);
             fields->set("payer", plainText(::value(accounts[0], "id")));
         })});
}

// That of the next voucher; the hotel gives it when the money is posted.
void PaymentForm::showNumber()
{
    const bool isNumbered = use == Deposit && Deposits::isNumbered(code());
    fields->lock("numbered", isNumbered);
    fields->set("taNo", QString());
    latestNumber.forget();
    const Unheard quiet;
    if (isNumbered)
        SystemFacadeService::findSysExtraId({}, "TANO",
                                            {this, latestNumber([this](const std::optional<SysExtraId> &counter) {
                                                 if (counter)
                                                     fields->set("taNo", SystemFacadeService::nextNumber(*counter));
                                             })});
}

Deposits::Payment PaymentForm::payment() const
{
    const auto card = use != Sale && isByMember() ? memberCard->member().cardInfoDto.cardBase : CardBase();
    return {
        .code = code(),
        .amount = amount(),
        .cardNo = fields->text("cardNo"),
        .authNo = fields->text("authNo"),
        .bank = fields->text("bank"),
        .remark = fields->text("remark"),
        .taNo = isLocked(fields->control("taNo")) ? QString() : fields->text("taNo"),
        .begun = begun.isValid() ? begun : newMoment(),
        .memberCard = card.cardNo,
        .memberCardId = card.id,
        .payer = fields->text("payer"),
    };
}

void PaymentForm::confirm(const FMasterDto &stay, const Reply<> &sure)
{
    if (isAtCheckIn && amount().cents() == 0 && monTI->fault().isEmpty())
        return sure();
    FieldTable::submit({fields}, {this, [=, this] { askAmount(stay, sure); }});
}

void PaymentForm::askAmount(const FMasterDto &stay, const Reply<> &sure)
{
    const Reply<> isMeant{this, [this, sure] { askHolder(amount(), sure); }};
    // Nobody is owed more than that back.
    const bool isUnusual = !isBill()   ? Deposits::isUnusual(stay, amount())
                           : givesBack ? amount() > due
                                       : Deposits::isUnusual(due, amount());
    const bool isRefund = givesBack || kind() == PayKind::Refund;
    const auto alike = CardPayments::desk()->askOfLike(stay.masterBase.id, isRefund ? -amount() : amount());
    QStringList questions;
    if (!isBill() && !alike.isEmpty()) // what a bill still asks for has been reckoned with it
        questions << alike;
    if (isUnusual)
        questions << LanguageUtil::getMessage(Language::text(isBill() ? "settle_unusual" : "deposit_unusual"),
                                              amount().toString(), due.toString());
    if (questions.isEmpty())
        return isMeant();
    TheAlert::show(questions.join(u'\n'), Language::infoAlert(), TheAlert::YES | TheAlert::NO, nullptr,
                   {this,
                    [this, isMeant](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            isMeant();
                        else
                            focusAmount();
                    }},
                   {.defaultButtonFlag = TheAlert::NO});
}

// Whose card it is may have to show it.
void PaymentForm::askHolder(Money amount, const Reply<> &passed)
{
    isByMember() ? askCardHolder(memberCard->member(), kind(), amount, passed) : passed();
}

void PaymentForm::takeAtCheckIn(const FMasterDto &stay, const Reply<bool, QList<Num>> &done)
{
    if (!(amount() > Money(0)))
        return done(true, {});
    const auto id = stay.masterBase.id;
    // The next guest may be typed by then.
    const auto who = stay.called();
    const auto tell = [id, who, sum = amount()](const QString &why) {
        NoticeBar::say(CardEntry::depositNotice(id),
                       LanguageUtil::getMessage(Language::text("deposit_failed"), who, sum.toString(), why), {},
                       NoticeBar::MoneyOrDay);
    };
    const std::optional<int> copies = isShared ? std::optional(fields->value("copies").toInt()) : std::nullopt;
    const Answers answers{{this,
                           [=](const QList<Num> &lines) {
                               if (!lines.isEmpty())
                                   printDepositReceipt(id, lines.last(), copies);
                               // The payment may have been looked for beside what is shown by now.
                               EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lines);
                               done(true, lines);
                           }},
                          {this, [=, this, sum = amount()](const QString &why) {
                               mayArrive |= CardPayments::desk()->mayTake(id, sum);
                               done(false, {});
                               if (!why.isEmpty())
                                   tell(why);
                           }}};
    if (take(stay, answers, who))
        return;
    done(false, {});
    tell(Language::text("police_deposit_failed"));
}

QVariant PaymentForm::refused() const
{
    if (mayArrive)
        return {};
    QVariantMap typed{{"isHold", use == Hold}};
    for (const auto *name : {"way", "amount", "cardNo", "bank", "authNo", "remark"})
        typed[name] = fields->value(name);
    return QVariantMap{{"deposit", typed}};
}

void PaymentForm::askAgain(const QVariantMap &refused)
{
    enter(refused["isHold"].toBool());
    begin(use, refused["amount"].toDouble(), refused["way"].toString());
    for (const auto *name : {"cardNo", "bank", "authNo", "remark"})
        fields->set(name, refused[name]);
}

bool PaymentForm::take(const FMasterDto &stay, const Answers &answers, const QString &who)
{
    const auto payment = this->payment();
    mayArrive = false;
    late = {};
    if (!isRight())
        return false;
    begun = payment.begun;
    last = payment.amount;
    const bool isByCard = use != Hold && kind() == PayKind::Terminal;
    const auto judge = [=, this, sum = taken()](const QString &why) {
        if (!late.id.isSet())
            return answers.failed(why);
        auto arrived = Fault::business(why);
        const bool isThis = isByCard && late.accnt == stay.masterBase.id && late.pay == sum &&
                            late.createUser == UserManager::getUserCode(); // a colleague's is another one
        arrived.extendedData = {{"arrived", late.id.toDouble()}, {"isTypedAgain", isThis}};
        tellEarlier(arrived, answers, who);
    };
    // The caller hears of it when it has heard that the payment is on its way.
    const Reply<QString> refused{this, [=, this](const QString &why) {
                                     begun = {};
                                     QTimer::singleShot(0, this, [=] { judge(why); });
                                 }};
    if (use == Hold) {
        const auto amount = Deposits::holdOf(stay, payment);
        auto hold = CardPayment::holding(amount);
        hold.room = stay.called();
        if (kind() == PayKind::Terminal)
            atTerminal(hold, {this, [answers](const CardPayment &) { answers.taken({}); }}, refused);
        else
            send(
                [=, this](const Reply<Fault> &failed) {
                    Deposits::hold(amount, {this, [answers] { answers.taken({}); }}, failed);
                },
                {{this, [answers](const QList<Num> &) { answers.taken({}); }}, answers.failed}, who);
        return true;
    }
    auto line = Deposits::lineOf(stay, payment);
    if (use == Receivable)
        line.moduCode = Account::receivables;
    if (givesBack && line.pay > Money(0))
        line.pay = Money(0) - line.pay;
    if (kind() == PayKind::Points)
        line.quantity = line.pay.toDouble();
    const Reply<QList<CardPayment>> taken{this, [answers](const QList<CardPayment> &payments) {
                                              QList<Num> lines;
                                              for (const auto &payment : payments)
                                                  lines.append(payment.line->id);
                                              answers.taken(lines);
                                          }};
    const auto post = [=, this, code = fields->text("phoneCode")](const Reply<Fault> &failed) {
        Deposits::post(line, {this, [answers](Num id) { answers.taken({id}); }}, failed, code,
                       use == Settlement ? lines : QList<Num>());
    };
    phoneCode->clear(); // it is good for once
    const Reply<> pay{this, [=, this] {
                          isByCard ? askTerminal(line, stay.called(), taken, answers.failed) : send(post, answers, who);
                      }};
    CardEntry::afterEarlier(heldFor + QList{line.accnt}, pay, refused);
    return true;
}

// With somebody's name it is said in the notice bar, where the next guest isn't kept waiting.
static void tell(const Fault &fault, const QString &who)
{
    if (who.isEmpty())
        return void(MivoUtil::showFaultMessage(fault));
    auto ways = MivoUtil::waysOut(fault);
    if (ways.size() > 1 && !Underway::isOnPhone(fault) && !Underway::isEarlier(fault))
        ways.removeFirst(); // there is nothing to be seen any more
    QList<NoticeBar::Answer> answers;
    for (const auto &[name, way] : ways)
        answers << NoticeBar::Answer{name, way};
    NoticeBar::say("lost " + Underway::subjectsOf(fault).value(0, who), who + ": " + fault.faultString,
                   answers << NoticeBar::Answer{"close_label"}, NoticeBar::MoneyOrDay);
}

// What is sent again is the same payment, also when the form has that of another guest by then.
void PaymentForm::send(const std::function<void(const Reply<Fault> &failed)> &post, const Answers &answers,
                       const QString &who)
{
    // Whose card doesn't hold it all may pay a part.
    const auto onCard = kind() == PayKind::StoredValue
                            ? QStringLiteral(" · ") + Language::text("card_availBalance") + u' ' +
                                  memberCard->member().cardInfoDto.cardBase.usable().toString()
                            : QString();
    const Reply<Fault> failed{this, [=, this](const Fault &fault) {
                                  mayArrive = Underway::isOpen(fault);
                                  isBehind = Underway::isEarlier(fault) && !Underway::isTypedAgain(fault);
                                  if (fault.kind == Fault::Business)
                                      begun = {}; // what is sent next is another payment
                                  // The lock window says it already.
                                  if (!mayArrive && !Underway::isThere(fault))
                                      return answers.failed(fault.kind == Fault::Refused ? QString()
                                                                                         : faultText(fault) + onCard);
                                  tellEarlier(fault, answers, who);
                              }};
    post(isBill() ? Underway::earlierAlone(failed) : failed);
}

// Typed again, what arrived is the payment that was to be taken.
void PaymentForm::tellEarlier(const Fault &earlier, const Answers &answers, const QString &who)
{
    tell(earlier, who);
    if (Underway::isThisThere(earlier))
        answers.taken({earlier.extendedData["arrived"].toDouble()});
    else
        answers.failed(earlier.isTold ? earlier.faultString : QString());
}

bool PaymentForm::takeForSale(Num account, const QString &remark, const Reply<QList<CardPayment>> &taken,
                              const Reply<QString> &failed)
{
    auto payment = this->payment();
    if (!isRight())
        return false;
    begun = payment.begun;
    payment.remark = remark;
    if (const auto card = std::exchange(payment.cardNo, QString()); !card.isEmpty())
        payment.remark += Language::text("cardNo") + card;
    FMasterDto buyer;
    buyer.masterBase.id = account;
    auto line = Deposits::lineOf(buyer, payment);
    line.pay = givesBack ? -payment.amount : payment.amount;
    line.acceptBank = "";
    line.cardNo = QString();
    const bool atTerminal = kind() == PayKind::Terminal && line.pay != Money(0);
    if (isByMember())
        payByMember(line, kind(), memberCard->member().cardInfoDto.cardBase);
    CardPayment byHand;
    byHand.line = line;
    const auto answered = std::make_shared<bool>(false);
    const Reply<> free{this, [=, this] {
                           if (atTerminal)
                               return askTerminal(line, {}, taken, failed);
                           *answered = true;
                           failed({}); // the member may not know the password
                           askHolder(line.pay, {this, [=] { taken({byHand}); }});
                       }};
    const Reply<QString> refused{this, [=](const QString &why) {
                                     *answered = true;
                                     failed(why);
                                 }};
    CardEntry::afterEarlier({account}, free, refused);
    return !*answered;
}

// An amount is taken from what the guest's cards hold, too; what is given back goes to the terminal at once.
void PaymentForm::askTerminal(const Account &line, const QString &who, const Reply<QList<CardPayment>> &taken,
                              const Reply<QString> &failed)
{
    const Reply<QString> refused{this, [this, failed](const QString &why) {
                                     begun = {};
                                     failed(why);
                                 }};
    if (line.pay > Money(0))
        return CheckOutAccreditOnlineWnd::take({.line = line,
                                                .who = who,
                                                .heldFor = heldFor,
                                                .heldFirst = use == Settlement,
                                                .isSale = use == Sale,
                                                .settled = FolioRequest::listed(lines)},
                                               taken, refused);
    const auto giveBack = [=, this](const QList<Account> &folio) {
        auto payment = CardPayment::refund(line, folio, lines);
        payment.isSale = use == Sale;
        payment.room = who;
        payment.settled = FolioRequest::listed(lines);
        atTerminal(payment, {this, [taken](const CardPayment &payment) { taken({payment}); }}, refused);
    };
    if (use == Sale || line.isReceivable()) // to whom it was sold isn't known; the other accounts have no folio
        return giveBack({});
    AccountFacadeService::listAccountByAccnt(line.accnt, false, false, {this, giveBack},
                                             {this, [refused](const Fault &fault) { refused(faultText(fault)); }});
}

void PaymentForm::atTerminal(const CardPayment &payment, const Reply<CardPayment> &done, const Reply<QString> &failed)
{
    CardEntry::take(payment, done, {this, [failed](const CardFault &fault) { failed(fault.text); }});
}
