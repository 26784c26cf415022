#include "screens/cashier/payments/payment_form.h"

#include "app/rights.h"
#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/cashier/article_sale.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/folio/cashier_shift.h"
#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/folio_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/system/system_service.h"
#include "local/codes/pay_ways.h"
#include "local/codes/payment_kind.h"
#include "local/language_util.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "screens/cards/card_holder_check.h"
#include "screens/cards/member_card_input.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/cashier/payments/check_out_accredit_online_wnd.h"
#include "screens/cashier/receivables/receivable_field.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"

#include <QTimer>

PaymentForm::PaymentForm(const FormLayout::Measures &measures, FieldLayout style)
    : hasVoucherFields(style == WithVoucher)
    , isAtCheckIn(style != TwoColumnsWithRemark)
    , codeTransactionInput(new SuggestDataInput(SuggestAdvancedPayMent,
                                                [this](const QString &typed) { return availablePayWays(typed); }))
    , monTI(new NumericTextinput)
    , phoneCode(new QLineEdit)
    , memberCardInput(new MemberCardInput)
    , cardCaption(new ElidedLabel)
    , payer(createReceivableAccountField())
{
    codeTransactionInput->holdsFocusUntilLoaded = true; // otherwise, the previous payment method would be used
    auto *cardNo = new QLineEdit;
    for (auto *field : {cardNo, phoneCode})
        field->setInputMethodHints(Qt::ImhLatinOnly);
    // The user enters a card number and a bank only for card payments without a terminal, because a terminal reads the
    // card itself.
    const auto hasCardNumberField = [this] {
        const auto code = paymentCode();
        if (code.code.isEmpty() || isMemberPayment() || paymentKind() == PaymentKind::CardTerminal)
            return false;
        if (purpose == Hold)
            return true;
        if (purpose == Sale)
            return ArticleSale::paymentNeedsBankCardNumber(code);
        return code.catDept == u"T";
    };
    const auto isPostedToAccountImmediately = [this] { return purpose != Hold && purpose != Sale; };
    const auto hasBankField = [=] { return isPostedToAccountImmediately() && hasCardNumberField(); };
    const auto hasAuthNoField = [=, this] { return purpose == Hold && hasCardNumberField(); };
    const auto isPhoneCodeFieldShown = [=, this] {
        return isPostedToAccountImmediately() && paymentKind() == PaymentKind::MobilePayment;
    };
    const auto isMemberCardFieldShown = [this] { return isMemberPayment(); };
    const auto hasPayerField = [this] {
        return purpose == Settlement && paymentKind() == PaymentKind::ReceivableAccount;
    };
    const auto isVoucherFieldShown = [this] { return hasVoucherFields; };
    const auto isReceiptCountFieldShown = [this] { return hasVoucherFields && purpose == Deposit; };
    const auto isRemarkFieldShown = [=, this] {
        return purpose != Sale && style == TwoColumnsWithRemark &&
               (!isPhoneCodeFieldShown() || ScanPayUtils::isScanPayRemarkEditable());
    };
    const auto validatePayWay = [=, this](const QVariant &) {
        if (!paymentCode().code.isEmpty()) {
            const bool isProviderUnknown =
                isPhoneCodeFieldShown() && ScanPayUtils::providerForTransactionCode(paymentCode().code).isEmpty();
            return isProviderUnknown ? QStringLiteral("phone_pay_no_provider") : QString();
        }
        const auto selected = toRecord<PayWay>(codeTransactionInput->selectedItem());
        if (!selected.children.isEmpty())
            return QStringLiteral("pay_choose_entry");
        if (selected.code.isEmpty())
            return QStringLiteral("select_pay_type");
        return LanguageUtil::localizedName(selected.descript, selected.descriptEn) +
               Language::text("de_revi_method_no_set");
    };
    const auto validateMemberCard = [this](const QVariant &) {
        const auto &card = memberCardInput->member().cardInfoDto.cardBase.cardNo;
        if (card.isEmpty())
            return QStringLiteral("vip_no_not_null");
        // Points can only be refunded to the payer's own card.
        if (isRefund && paymentKind() == PaymentKind::Points && !cardsForPointRefunds.contains(card))
            return QStringLiteral("points_own_card");
        return QString();
    };
    // The server refuses payments while the books are closed. The form checks this before the guest pays.
    const auto validateAmount = [this](const QVariant &) {
        if (!(amount() > Money(0) || areAllArticlesFree))
            return QStringLiteral("above_zero");
        if (!areCashierBooksClosed || purpose == Hold)
            return QString();
        fetchCashierBooksStatus(); // they may be open at the next attempt
        return QStringLiteral("books_are_closed");
    };
    QList<FormField> definitions{
        {"way", "payment_colon", codeTransactionInput, {.check = validatePayWay}},
        {"amount", "money_colon", monTI, {.check = validateAmount}},
        {"payer",
         "ar_account",
         payer,
         {.check = required("ar_no_account"), .takesWholeRow = !hasVoucherFields, .isShown = hasPayerField}},
        {"taNo", "simple_m_taNo", new QLineEdit, {.possibleLockReasons = {"numbered"}, .isShown = isVoucherFieldShown}},
        {"copies", "sale_prints", new CusNumericStepper, {.isShown = isReceiptCountFieldShown}},
        {"cardNo", "", cardNo, {.isShown = hasCardNumberField, .captionWidget = cardCaption}},
        {"",
         "",
         memberCardInput,
         {.check = validateMemberCard, .isShown = isMemberCardFieldShown, .isBesidePreviousField = true}},
        {"bank", "khh_colon", new CodeBaseInput("bank"), {.isShown = hasBankField}},
        {"authNo", "simple_m_creditNo", new QLineEdit, {.takesWholeRow = !hasVoucherFields, .isShown = hasAuthNoField}},
        {"remark", "remark", new QLineEdit, {.takesWholeRow = true, .isShown = isRemarkFieldShown}},
        // This has to be the last field, because a scanner presses Enter after the code.
        {"phoneCode",
         "phone_code",
         phoneCode,
         {.check = required("phone_code_missing"),
          .takesWholeRow = !hasVoucherFields,
          .isShown = isPhoneCodeFieldShown}}};
    if (hasVoucherFields)
        definitions.prepend({"", "", createHoldOrDepositModeButtons()});
    fields = new FieldTable(this, definitions);
    const auto form = fields->form(style == TwoColumnsWithRemark ? 2 : 3);
    form->measures = measures;
    form.attachTo(this);
    fields->updateVisibility(); // also before the server has returned the due amount
    setFocusProxy(codeTransactionInput);
    for (auto *fieldBeforePhoneCode : {static_cast<QWidget *>(codeTransactionInput), fields->control("copies")})
        TypeAhead::registerScannedCodeField(phoneCode, fieldBeforePhoneCode);
    connect(codeTransactionInput, &SuggestDataInput::selectedItemChanged, this,
            &PaymentForm::updateFieldsForPaymentMethod);
    // After an edit, this is a new payment, even if the amount is the same: another guest may be paying.
    connect(monTI, &QLineEdit::textEdited, this, [this] {
        paymentStartedAt = {};
        mayStillSucceed = false;
    });
    connect(CardPayments::instance(), &CardPayments::pendingPaymentResolved, this,
            [this](const CardPayment &card, bool isPosted) {
                if (!isPosted || !card.line)
                    return;
                lateCardPaymentFolioLine = *card.line;
                lateCardPaymentFolioLine.createUser = card.user;
            });
}

SingleChoiceButtonBar *PaymentForm::createHoldOrDepositModeButtons()
{
    payGroup = new SingleChoiceButtonBar({"simple_m_prePay", "pre_auth"});
    connect(payGroup, &SingleChoiceButtonBar::changedByUser, this,
            [this](int kind) { setHoldOrDepositMode(kind == 1); });
    // The user types the amount next, also after a click on the button that is already selected.
    connect(payGroup, &SingleChoiceButtonBar::selectionFinished, this, &PaymentForm::focusAmountOrPhoneCode);
    return payGroup;
}

void PaymentForm::setHoldOrDepositMode(bool inAuth)
{
    inAuth = inAuth && UserManager::checkAuthAndAlert("act!accredit");
    payGroup->setSelectedIndex(inAuth);
    resetForNewPayment(inAuth ? Hold : Deposit, std::max(amount(), Money(0))); // a negative amount would start a refund
    Q_EMIT holdOrDepositModeChanged(inAuth);
}

// Returns 1 if the option isn't a number.
static int defaultReceiptCount()
{
    if (optionValue("account", "print_deposit_in") == u"F")
        return 0;
    bool isNumber = false;
    const auto copies = optionValue("account", "deposit_print_num").trimmed();
    const int count = copies.toInt(&isNumber);
    return isNumber || copies.isEmpty() ? count : 1;
}

void PaymentForm::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    fetchCashierBooksStatus();
}

void PaymentForm::fetchCashierBooksStatus()
{
    checkCashierBooksAreOpen({this, [this] { areCashierBooksClosed = false; }},
                             {this, [this](const QString &) { areCashierBooksClosed = true; }});
}

void PaymentForm::resetForNewPayment(Purpose newPurpose, Money amount, const QString &way)
{
    this->purpose = newPurpose;
    paymentStartedAt = {};
    isRefund = amount < Money(0); // offers the codes for refunds
    fields->show(QVariantMap{{"copies", defaultReceiptCount()}});
    setDueAndEnteredAmount(amount);
    codeTransactionInput->setSuggestedRecords(availablePayWays());
    const bool canUseWay = !way.isEmpty() && !(isRefund && ScanPayUtils::isScanPay(way));
    codeTransactionInput->setText(canUseWay ? way : defaultPayWay());
    if (paymentCode().code.isEmpty()) // not available in this form
        codeTransactionInput->setText({});
    updateFieldsForPaymentMethod();
}

QString PaymentForm::defaultPayWay() const
{
    if (purpose == Hold)
        return LocalDBUtil::getCreditWayItem();
    if (isPaidBeforeArrival())
        return LocalDBUtil::getRMBWayItem("Pre");
    return LocalDBUtil::getRMBWayItem(reducesDueAmount() ? "Out" : "In");
}

void PaymentForm::setIsBeforeArrival(bool beforeArrival)
{
    const bool isDefaultWay = codeTransactionInput->text() == defaultPayWay();
    isBeforeArrival = beforeArrival;
    if (isDefaultWay && codeTransactionInput->text() != defaultPayWay()) {
        codeTransactionInput->setText(defaultPayWay());
        updateFieldsForPaymentMethod();
    }
}

// The scope is "F" for payments of guests, and "A" for those to receivable accounts.
static LocalDBUtil::PaymentFilter payWayFilterForPurpose(PaymentForm::Purpose purpose, bool isAtCheckIn)
{
    switch (purpose) {
    case PaymentForm::Deposit:
        return {.includesPreAuthorisations = false,
                .includesMemberPayments = isAtCheckIn,
                .excludesCheckoutOnlyPayments = isAtCheckIn,
                .scope = "F"};
    case PaymentForm::Hold:
        return {.includesMemberPayments = isAtCheckIn, .includesOrdinaryPayments = false, .scope = "F"};
    case PaymentForm::Settlement:
        return {.includesPreAuthorisations = false,
                .includesMemberPayments = true,
                .includesReceivables = true,
                .scope = "F"};
    case PaymentForm::Sale:
        return {
            .includesPreAuthorisations = false, .includesMemberPayments = true, .scope = "F", .includesAlipay = false};
    case PaymentForm::Receivable:
        break;
    }
    return {.includesPreAuthorisations = false, .scope = "A"};
}

// Returns all payment methods, or those that match the typed text.
QList<PayWay> PaymentForm::availablePayWays(const QString &typed) const
{
    const bool listsAllPayWays = SysOptionUtil::getSysOptionByCatalogItem("account", "is_ta_code_filter") == u"F";
    auto ways =
        LocalDBUtil::suggestPayWays(listsAllPayWays ? QString() : typed, payWayFilterForPurpose(purpose, isAtCheckIn));
    const auto isUnavailable = [this](const PayWay &way) {
        // Phone payments that need a scanned code can't be used for refunds.
        if (ScanPayUtils::isScanPay(way.code))
            return isRefund;
        if (!way.children.isEmpty())
            return false;
        return onlyPhonePayments || codeForPayWay(QVariant::fromValue(way)).code.isEmpty();
    };
    for (auto &group : ways)
        group.children.removeIf(isUnavailable);
    ways.removeIf(isUnavailable);
    return ways;
}

void PaymentForm::setDueAmountKeepingInput(Money amount)
{
    isRefund = amount < Money(0);
    areAllArticlesFree = purpose == Sale && amount == Money(0);
    dueAmount = Money::ofCents(std::abs(amount.cents()));
}

void PaymentForm::setDueAndEnteredAmount(Money amount)
{
    setDueAmountKeepingInput(amount);
    fields->set("amount", dueAmount.toDouble());
}

void PaymentForm::setDueAmount(Money amount)
{
    const bool isFullAmountEntered = this->amount() == dueAmount;
    setDueAmountKeepingInput(amount);
    if (isFullAmountEntered)
        fields->set("amount", dueAmount.toDouble());
}

void PaymentForm::resetForRetry(Money amount)
{
    paymentStartedAt = {};
    fields->set("phoneCode", {}); // valid for one payment only
    setDueAndEnteredAmount(amount);
}

void PaymentForm::setMemberCardIfAccepted(const QVariant &card)
{
    if (acceptsMemberCard())
        memberCardInput->loadCardIfUsable(card);
}

bool PaymentForm::acceptsMemberCard() const { return memberCardInput->isVisible(); }

Money PaymentForm::amount() const { return monTI->value(); }

void PaymentForm::rejectAmount(const QString &reason) { rejectField(monTI, reason); }

void PaymentForm::focusAmountOrPhoneCode()
{
    QLineEdit *field = monTI;
    if (!phoneCode->isHidden())
        field = phoneCode;
    field->setFocus(Qt::TabFocusReason);
    field->selectAll(); // necessary if the field already had the focus
}

void PaymentForm::focusUnreadAmount()
{
    focusAmountOrPhoneCode();
    TypeAhead::requireReading(this);
}

// submitPayment() validates the fields again, because they may have changed while the user answered a question.
bool PaymentForm::validate() const
{
    const bool isValid = fields->isValid();
    if (!isValid)
        FieldTable::submit({fields}, Callback<>()); // shows the errors
    return isValid;
}

CodeTransaction PaymentForm::paymentCode() const { return codeForPayWay(codeTransactionInput->selectedItem()); }

// A payment method can have different codes before the arrival, during the stay and at the departure. The code for the
// departure may be for refunds only.
CodeTransaction PaymentForm::codeForPayWay(const QVariant &way) const
{
    const auto codeAt = [&](const char *stage) { return toRecord<CodeTransaction>(value(way, stage)); };
    if (purpose == Hold || isPaidBeforeArrival())
        return codeAt("preTa");
    if (isRefund)
        return codeAt(purpose == Sale ? "inTa" : "outTa");
    const auto departureCode = isCheckOut ? codeAt("outTa") : CodeTransaction();
    if (departureCode.code.isEmpty() || paymentKindOf(departureCode) == PaymentKind::Refund)
        return codeAt("inTa");
    return departureCode;
}

PaymentKind PaymentForm::paymentKind() const { return paymentKindOf(paymentCode()); }

bool PaymentForm::isMemberPayment() const
{
    return ::isMemberPayment(paymentKind()) &&
           (purpose != Sale || paymentKind() != PaymentKind::OtherVendorStoredValue);
}

void PaymentForm::updateFieldsForPaymentMethod()
{
    memberCardInput->clear();
    memberCardInput->purpose = paymentKind() == PaymentKind::Points ? "point" : "account";
    setCaption(cardCaption, isMemberPayment() ? "vip_no_colon" : "card_no_colon");
    fields->updateVisibility();
    const auto link = CodeBankLinkUtil::getCodeBankLinkByTaCode(paymentCode().code);
    fields->set("bank", link ? link->bankCode : QString());
    if (hasVoucherFields)
        showNextVoucherNumber();
    suggestCompanyAsPayer();
    Q_EMIT payWayChanged();
}

// Suggests the account of the guest's company.
void PaymentForm::suggestCompanyAsPayer()
{
    latestPayerRequest.discardPending();
    if (payer->isHidden() || !(company > 0))
        return;
    const IgnoreFailuresScope backgroundCallScope;
    FCommonFacadeService::listBySyslistMeta(
        "findMasterAr_f",
        bindSqlValues(u"t.sta = 'I' AND t.profile_type = 'COMPANY' AND t.profile_id = ?", {company.toString()}),
        {this, latestPayerRequest([this](const QVariantList &accounts) {
             if (accounts.size() != 1 || !payer->text().isEmpty())
                 return;
             payer->setSuggestedRecords(accounts);
             fields->set("payer", valueToText(::value(accounts[0], "id")));
         })});
}

// Shows the number that the voucher will probably get. The server only assigns it when the payment is posted.
void PaymentForm::showNextVoucherNumber()
{
    const bool isNumberAssignedByServer = purpose == Deposit && Deposits::usesServerVoucherNumbers(paymentCode());
    fields->lock("numbered", isNumberAssignedByServer);
    fields->set("taNo", QString());
    latestVoucherNumberRequest.discardPending();
    const IgnoreFailuresScope backgroundCallScope;
    if (isNumberAssignedByServer)
        SystemFacadeService::findSysExtraId(
            "TANO", {this, latestVoucherNumberRequest([this](const std::optional<SysExtraId> &counter) {
                         if (counter)
                             fields->set("taNo", SystemFacadeService::formatNextNumber(*counter));
                     })});
}

Deposits::EnteredPayment PaymentForm::enteredPayment() const
{
    const auto card =
        purpose != Sale && isMemberPayment() ? memberCardInput->member().cardInfoDto.cardBase : CardBase();
    return {
        .code = paymentCode(),
        .amount = amount(),
        .cardNo = fields->text("cardNo"),
        .authNo = fields->text("authNo"),
        .bank = fields->text("bank"),
        .remark = fields->text("remark"),
        .taNo = isLocked(fields->control("taNo")) ? QString() : fields->text("taNo"),
        .entryStartedAt = paymentStartedAt.isValid() ? paymentStartedAt : createUniqueTimestamp(),
        .memberCardNumber = card.cardNo,
        .memberCardId = card.id,
        .payingCompanyAccountNumber = fields->text("payer"),
    };
}

void PaymentForm::validateAndConfirm(const FMasterDto &stay, const Callback<> &proceed)
{
    const bool omitsDeposit = isAtCheckIn && amount().cents() == 0 && monTI->fault().isEmpty();
    if (omitsDeposit)
        return proceed();
    FieldTable::submit({fields}, {this, [=, this] { confirmAmountAndCardHolder(stay, proceed); }});
}

bool PaymentForm::isUnusualAmount(const FMasterDto &stay) const
{
    if (!reducesDueAmount())
        return Deposits::isUnusualAmount(stay, amount());
    if (isRefund) // a refund must not exceed the due amount
        return amount() > dueAmount;
    return Deposits::isUnusualAmount(dueAmount, amount());
}

void PaymentForm::confirmAmountAndCardHolder(const FMasterDto &stay, const Callback<> &proceed)
{
    const Callback<> verifyMember{this, [this, proceed] { verifyMemberCardHolder(amount(), proceed); }};
    const bool givesMoneyBack = isRefund || paymentKind() == PaymentKind::Refund;
    const auto duplicateQuestion = CardPayments::instance()->takeDuplicatePaymentWarning(
        stay.masterBase.id, givesMoneyBack ? -amount() : amount());
    QStringList questions;
    // For a bill, the question isn't necessary: the earlier payment has already reduced the due amount.
    if (!reducesDueAmount() && !duplicateQuestion.isEmpty())
        questions << duplicateQuestion;
    if (isUnusualAmount(stay))
        questions << Language::text(reducesDueAmount() ? "settle_unusual" : "deposit_unusual", amount(), dueAmount);
    if (questions.isEmpty())
        return verifyMember();
    TheAlert::show(questions.join(u'\n'), Language::infoAlert(), TheAlert::YES | TheAlert::NO, nullptr,
                   {this,
                    [this, verifyMember](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            verifyMember();
                        else
                            focusAmountOrPhoneCode();
                    }},
                   {.defaultButtonFlag = TheAlert::NO});
}

void PaymentForm::verifyMemberCardHolder(Money amount, const Callback<> &proceed)
{
    if (isMemberPayment())
        verifyCardHolder(memberCardInput->member(), paymentKind(), amount, proceed);
    else
        proceed();
}

void PaymentForm::submitCheckInDeposit(const FMasterDto &stay, const Callback<bool, QList<Num>> &done)
{
    if (!(amount() > Money(0)))
        return done(true, {});
    const auto id = stay.masterBase.id;
    // The user may already be entering the next guest.
    const auto guestName = stay.roomAndGuestName();
    const auto notifyUser = [id, guestName, sum = amount()](const QString &error) {
        NoticeBar::showNotice(CardEntry::failedDepositNoticeId(id),
                              Language::text("deposit_failed", guestName, sum, error), {},
                              NoticeBar::MoneyOrBusinessDay);
    };
    const std::optional<int> copies = hasVoucherFields ? std::optional(fields->value("copies").toInt()) : std::nullopt;
    const ResultCallbacks answers{{this,
                                   [=](const QList<Num> &lines) {
                                       if (!lines.isEmpty())
                                           printDepositReceipt(id, lines.last(), copies);
                                       // The open folio may not contain the payment yet.
                                       EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lines);
                                       done(true, lines);
                                   }},
                                  {this, [=, this, sum = amount()](const QString &error) {
                                       mayStillSucceed |= CardPayments::instance()->hasPendingPayment(id, sum);
                                       done(false, {});
                                       if (!error.isEmpty())
                                           notifyUser(error);
                                   }}};
    if (submitPayment(stay, answers, guestName))
        return;
    done(false, {});
    notifyUser(Language::text("police_deposit_failed"));
}

QVariant PaymentForm::failedPaymentFieldValues() const
{
    if (mayStillSucceed)
        return {};
    QVariantMap values{{"isHold", purpose == Hold}};
    for (const auto *name : {"way", "amount", "cardNo", "bank", "authNo", "remark"})
        values[name] = fields->value(name);
    return QVariantMap{{"deposit", values}};
}

void PaymentForm::restoreFailedPaymentFields(const QVariantMap &values)
{
    setHoldOrDepositMode(values["isHold"].toBool());
    resetForNewPayment(purpose, values["amount"].toDouble(), values["way"].toString());
    for (const auto *name : {"cardNo", "bank", "authNo", "remark"})
        fields->set(name, values[name]);
}

bool PaymentForm::submitPayment(const FMasterDto &stay, const ResultCallbacks &answers, const QString &guestName)
{
    const auto payment = this->enteredPayment();
    mayStillSucceed = false;
    lateCardPaymentFolioLine = {};
    if (!validate())
        return false;
    paymentStartedAt = payment.entryStartedAt;
    lastSubmittedAmount = payment.amount;
    const bool isByCard = purpose != Hold && paymentKind() == PaymentKind::CardTerminal;
    // If a card payment was posted since the form was submitted, reports it instead of the error. If it is the same
    // payment, it counts as paid.
    const auto reportFailure = [=, this, sum = lastSentAmount()](const QString &error) {
        if (!lateCardPaymentFolioLine.id.hasValue())
            return answers.onFailed(error);
        auto fault = Fault::createLocalBusinessFault(error);
        const bool isSamePayment =
            isByCard && lateCardPaymentFolioLine.accnt == stay.masterBase.id && lateCardPaymentFolioLine.pay == sum &&
            lateCardPaymentFolioLine.createUser == UserManager::getUserCode(); // the payment isn't a colleague's
        fault.requestState = {
            .isDuplicate = isSamePayment, .isAlreadyProcessed = true, .createdRecordId = lateCardPaymentFolioLine.id};
        handleUnresolvedEarlierPayment(fault, answers, guestName);
    };
    // Delayed, because the caller must first receive the result of this function.
    const Callback<QString> handleFailure{this, [=, this](const QString &error) {
                                              paymentStartedAt = {};
                                              QTimer::singleShot(0, this, [=] { reportFailure(error); });
                                          }};
    if (purpose == Hold) {
        const auto hold = Deposits::toHoldRecord(stay, payment);
        auto terminalRequest = CardPayment::makeHold(hold);
        terminalRequest.room = stay.roomAndGuestName();
        if (paymentKind() == PaymentKind::CardTerminal)
            sendToTerminal(terminalRequest, {this, [answers](const CardPayment &) { answers.onPaid({}); }},
                           handleFailure);
        else
            sendPayment(
                [=, this](const Callback<Fault> &failed) {
                    Deposits::saveHoldOnServer(hold, {this, [answers] { answers.onPaid({}); }}, failed);
                },
                {{this, [answers](const QList<Num> &) { answers.onPaid({}); }}, answers.onFailed}, guestName);
        return true;
    }
    auto line = Deposits::toFolioLine(stay, payment);
    if (purpose == Receivable)
        line.moduCode = Account::receivableModuleCode;
    if (isRefund && line.pay > Money(0))
        line.pay = Money(0) - line.pay;
    if (paymentKind() == PaymentKind::Points)
        line.quantity = line.pay.toDouble();
    const Callback<QList<CardPayment>> paid{this, [answers](const QList<CardPayment> &payments) {
                                                QList<Num> lines;
                                                for (const auto &payment : payments)
                                                    lines.append(payment.line->id);
                                                answers.onPaid(lines);
                                            }};
    const auto postPayment = [=, this, code = fields->text("phoneCode")](const Callback<Fault> &failed) {
        Deposits::postPaymentOrCharge(line, {this, [answers](Num id) { answers.onPaid({id}); }}, failed, code,
                                      purpose == Settlement ? lineIdsToSettle : QList<Num>());
    };
    phoneCode->clear(); // the guest's code is valid for one payment only
    const Callback<> sendOrPayByCard{this, [=, this] {
                                         if (isByCard)
                                             payOrRefundByCard(line, stay.roomAndGuestName(), paid, answers.onFailed);
                                         else
                                             sendPayment(postPayment, answers, guestName);
                                     }};
    CardEntry::ensureNoCardPaymentPending(holdAccounts + QList{line.accnt}, sendOrPayByCard, handleFailure);
    return true;
}

// Shows the error in a message. With `guestName`, shows it in the notice bar instead, because the user may already be
// entering the next guest.
static void showPaymentFault(const Fault &fault, const QString &guestName)
{
    if (guestName.isEmpty()) {
        MivoUtil::showFaultMessage(fault);
        return;
    }
    auto actions = MivoUtil::recoveryActions(fault);
    if (actions.size() > 1 && !PendingRequest::isPhonePaymentFault(fault) &&
        !PendingRequest::isFaultAboutEarlierRequest(fault))
        actions.removeFirst(); // the form shows another guest by now
    QList<NoticeBar::Answer> answers;
    for (const auto &[name, action] : actions)
        answers << NoticeBar::Answer{name, action};
    NoticeBar::showNotice("lost " + PendingRequest::subjectsOfFault(fault).value(0, guestName),
                          guestName + ": " + fault.faultString, answers << NoticeBar::Answer{"close_label"},
                          NoticeBar::MoneyOrBusinessDay);
}

QString PaymentForm::insufficientCardBalanceText() const
{
    const auto available = memberCardInput->member().cardInfoDto.cardBase.availableAmount();
    return paymentKind() == PaymentKind::StoredValue && available < lastSentAmount()
               ? QStringLiteral(" · ") + Language::text("card_availBalance") + u' ' + available.toString()
               : QString();
}

// A retry sends the same payment, even if the form has changed.
void PaymentForm::sendPayment(const std::function<void(const Callback<Fault> &failed)> &postPayment,
                              const ResultCallbacks &answers, const QString &guestName)
{
    const Callback<Fault> failed{
        this, [=, this, balanceText = insufficientCardBalanceText()](Fault fault) {
            // An earlier payment or refund of the same amount may have settled the bill. If two of them would exceed
            // the due amount, a second one can't be meant. But a company may have paid for other entries.
            if (purpose == Settlement && PendingRequest::isDuplicateOfEarlierRequest(fault) &&
                lastSubmittedAmount + lastSubmittedAmount > dueAmount)
                fault.resendEarlierRequestAndRetry = {};
            mayStillSucceed = PendingRequest::isPendingFault(fault);
            isBlockedByEarlierPayment = PendingRequest::isFaultAboutEarlierRequest(fault) &&
                                        !PendingRequest::isDuplicateOfEarlierRequest(fault);
            if (fault.kind == Fault::Business)
                paymentStartedAt = {}; // the next submit is a new payment
            // If the session was lost, the lock window already tells the user.
            if (!mayStillSucceed && !PendingRequest::isAlreadyProcessedFault(fault))
                return answers.onFailed(fault.kind == Fault::NoSession ? QString() : faultText(fault) + balanceText);
            handleUnresolvedEarlierPayment(fault, answers, guestName);
        }};
    postPayment(reducesDueAmount() ? PendingRequest::createFaultHandlerWithEarlierResend(failed) : failed);
}

// Called if an earlier payment is still unresolved. Shows the error. If the user has entered the same payment again and
// the server already has it, it counts as paid.
void PaymentForm::handleUnresolvedEarlierPayment(const Fault &earlier, const ResultCallbacks &answers,
                                                 const QString &guestName)
{
    showPaymentFault(earlier, guestName);
    if (PendingRequest::isDuplicateOfProcessedRequest(earlier))
        answers.onPaid({earlier.requestState.createdRecordId});
    else
        answers.onFailed(earlier.isUserInformed ? earlier.faultString : QString());
}

bool PaymentForm::collectSalePayment(Num account, const QString &remark, const Callback<QList<CardPayment>> &paid,
                                     const Callback<QString> &failed)
{
    auto payment = this->enteredPayment();
    if (!validate())
        return false;
    paymentStartedAt = payment.entryStartedAt;
    lastSubmittedAmount = payment.amount;
    payment.remark = remark;
    if (!payment.cardNo.isEmpty())
        payment.remark += Language::text("cardNo") + payment.cardNo;
    payment.cardNo.clear();
    FMasterDto buyer;
    buyer.masterBase.id = account;
    auto line = Deposits::toFolioLine(buyer, payment);
    line.pay = isRefund ? -payment.amount : payment.amount;
    line.acceptBank = "";
    line.cardNo = QString();
    const bool atTerminal = paymentKind() == PaymentKind::CardTerminal && line.pay != Money(0);
    if (isMemberPayment())
        addMemberCardToPayment(line, paymentKind(), memberCardInput->member().cardInfoDto.cardBase);
    CardPayment unpostedPayment;
    unpostedPayment.line = line;
    const auto hasCalledBack = std::make_shared<bool>(false);
    const Callback<> pay{this, [=, this] {
                             if (atTerminal)
                                 return payOrRefundByCard(line, {}, paid, failed);
                             *hasCalledBack = true;
                             failed({}); // stops the wait, because the member may not know the password
                             verifyMemberCardHolder(line.pay, {this, [=] { paid({unpostedPayment}); }});
                         }};
    const Callback<QString> handleFailure{this, [=](const QString &error) {
                                              *hasCalledBack = true;
                                              failed(error);
                                          }};
    CardEntry::ensureNoCardPaymentPending({account}, pay, handleFailure);
    return !*hasCalledBack;
}

// A payment also uses amounts held on the guest's cards. A refund is sent to the terminal immediately.
void PaymentForm::payOrRefundByCard(const Account &line, const QString &guestName,
                                    const Callback<QList<CardPayment>> &paid, const Callback<QString> &failed)
{
    const Callback<QString> handleFailure{this, [this, failed](const QString &error) {
                                              paymentStartedAt = {};
                                              failed(error);
                                          }};
    if (line.pay > Money(0))
        return CheckOutAccreditOnlineWnd::collectFromHoldsAndCards(
            {.line = line,
             .payerName = guestName,
             .holdAccounts = holdAccounts,
             .usesHoldsFirst = purpose == Settlement,
             .isForArticleSale = purpose == Sale,
             .lineIdsToSettle = FolioOperationParameters::joinIds(lineIdsToSettle)},
            paid, handleFailure);
    const auto refundToChargedCards = [=, this](const QList<Account> &folio) {
        auto payment = CardPayment::makeRefundFromFolio(line, folio, lineIdsToSettle);
        payment.isSale = purpose == Sale;
        payment.room = guestName;
        payment.settled = FolioOperationParameters::joinIds(lineIdsToSettle);
        sendToTerminal(payment, {this, [paid](const CardPayment &payment) { paid({payment}); }}, handleFailure);
    };
    // Usually, the folio shows which card has to get the refund. Here, there is no folio: the buyer of a sale is
    // unknown, and receivable accounts have none.
    if (purpose == Sale || line.isReceivableLine())
        return refundToChargedCards({});
    const bool onlyThisRoom = false, onlyOpenLines = false;
    AccountFacadeService::listAccountByAccnt(
        line.accnt, onlyThisRoom, onlyOpenLines, {this, refundToChargedCards},
        {this, [handleFailure](const Fault &fault) { handleFailure(faultText(fault)); }});
}

void PaymentForm::sendToTerminal(const CardPayment &payment, const Callback<CardPayment> &done,
                                 const Callback<QString> &failed)
{
    CardEntry::promptEntryModeAndProcessPayment(
        payment, done, {this, [failed](const CardPaymentError &fault) { failed(fault.text); }});
}
