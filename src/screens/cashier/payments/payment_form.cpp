#include "screens/cashier/payments/payment_form.h"

#include "app/rights.h"
#include "app/window/notice_bar.h"
#include "base/constants.h"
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

static constexpr int depositButtonIndex = 0, holdButtonIndex = 1; // in PaymentForm::payGroup
static constexpr auto noFieldName = "", noFieldCaption = "";
static constexpr auto numberedByServerLock = "numbered"; // the reason for which the voucher number is locked
static constexpr QLatin1String booksAreClosedError{"books_are_closed"};

PaymentForm::PaymentForm(const FormLayout::Measures &measures, FieldLayout layout)
    : hasVoucherFields(layout == WithVoucher)
    , isAtCheckIn(layout != TwoColumnsWithRemark)
    , codeTransactionInput(new SuggestDataInput( // the payment method
          SuggestAdvancedPayMent, [this](const QString &typed) { return availablePayWays(typed); }))
    , monTI(new NumericTextinput) // the amount
    , phoneCode(new QLineEdit)
    , memberCardInput(new MemberCardInput)
    , cardCaption(new ElidedLabel)
    , payer(createReceivableAccountField())
{
    codeTransactionInput->holdsFocusUntilLoaded = true; // until then, the field still has the previous method
    auto fieldDefinitions = createFieldDefinitions();
    if (hasVoucherFields)
        fieldDefinitions.prepend({noFieldName, noFieldCaption, createHoldOrDepositModeButtons()});
    fields = new FieldTable(this, fieldDefinitions);
    const int columnCount = layout == TwoColumnsWithRemark ? 2 : 3;
    const auto form = fields->form(columnCount);
    form->measures = measures;
    form.attachTo(this);
    fields->updateVisibility(); // the form may be visible before resetForNewPayment() is called
    setFocusProxy(codeTransactionInput);
    // If a code is scanned while one of these two fields has the focus, it is entered in `phoneCode`.
    TypeAhead::registerScannedCodeField(phoneCode, codeTransactionInput);
    TypeAhead::registerScannedCodeField(phoneCode, fields->control("copies"));
    connect(codeTransactionInput, &SuggestDataInput::selectedItemChanged, this,
            &PaymentForm::updateFieldsForPaymentMethod);
    // An edit starts a new payment, even if the amount is the same again: another guest may be paying.
    connect(monTI, &QLineEdit::textEdited, this, [this] {
        paymentStartedAt = {};
        mayStillSucceed = false;
    });
    connect(CardPayments::instance(), &CardPayments::pendingPaymentResolved, this,
            [this](const CardPayment &card, bool isPosted) {
                const bool isPostedToFolio = isPosted && card.line; // a held amount has no line
                if (!isPostedToFolio)
                    return;
                lateCardPaymentFolioLine = *card.line;
                lateCardPaymentFolioLine.createUser = card.user; // tells the user's own payment from a colleague's
            });
}

QList<FormField> PaymentForm::createFieldDefinitions()
{
    auto *cardNo = new QLineEdit;
    for (auto *field : {cardNo, phoneCode})
        field->setInputMethodHints(Qt::ImhLatinOnly);
    const auto validatePayWay = [this](const QVariant &) { return payWayError(); };
    const auto validateAmount = [this](const QVariant &) {
        const auto error = amountError();
        if (error == booksAreClosedError)
            fetchCashierBooksStatus(); // they may be open at the next attempt
        return error;
    };
    const auto validateMemberCard = [this](const QVariant &) { return memberCardError(); };
    const auto isPayerShown = [this] {
        return purpose == Settlement && paymentKind() == PaymentKind::ReceivableAccount;
    };
    const auto isVoucherNumberShown = [this] { return hasVoucherFields; };
    const auto isReceiptCountShown = [this] { return hasVoucherFields && purpose == Deposit; };
    const auto isCardNumberShown = [this] { return needsCardNumber(); };
    const auto isMemberCardShown = [this] { return isMemberPayment(); };
    const auto isBankShown = [this] { return isPostedToAccountImmediately() && needsCardNumber(); };
    const auto isAuthNoShown = [this] { return purpose == Hold && needsCardNumber(); };
    const auto isRemarkShown = [this] {
        const bool isRemarkEditable = !needsPhoneCode() || ScanPayUtils::isScanPayRemarkEditable();
        return purpose != Sale && !isAtCheckIn && isRemarkEditable;
    };
    const auto isPhoneCodeShown = [this] { return needsPhoneCode(); };
    return {
        {"way", "payment_colon", codeTransactionInput, {.check = validatePayWay}},
        {"amount", "money_colon", monTI, {.check = validateAmount}},
        {"payer",
         "ar_account",
         payer,
         {.check = required("ar_no_account"), .takesWholeRow = !hasVoucherFields, .isShown = isPayerShown}},
        {"taNo",
         "simple_m_taNo",
         new QLineEdit,
         {.possibleLockReasons = {numberedByServerLock}, .isShown = isVoucherNumberShown}},
        {"copies", "sale_prints", new CusNumericStepper, {.isShown = isReceiptCountShown}},
        {"cardNo", noFieldCaption, cardNo, {.isShown = isCardNumberShown, .captionWidget = cardCaption}},
        {noFieldName,
         noFieldCaption,
         memberCardInput,
         {.check = validateMemberCard, .isShown = isMemberCardShown, .isBesidePreviousField = true}},
        {"bank", "khh_colon" /* "Bank:" */, new CodeBaseInput("bank"), {.isShown = isBankShown}},
        {"authNo", "simple_m_creditNo", new QLineEdit, {.takesWholeRow = !hasVoucherFields, .isShown = isAuthNoShown}},
        {"remark", "remark", new QLineEdit, {.takesWholeRow = true, .isShown = isRemarkShown}},
        // This has to be the last field, because a scanner presses Enter after the code.
        {"phoneCode",
         "phone_code",
         phoneCode,
         {.check = required("phone_code_missing"), .takesWholeRow = !hasVoucherFields, .isShown = isPhoneCodeShown}}};
}

// The user enters a card number and a bank only for card payments without a terminal, because a terminal reads the card
// itself.
bool PaymentForm::needsCardNumber() const
{
    const auto code = paymentCode();
    if (code.code.isEmpty() || isMemberPayment() || paymentKind() == PaymentKind::CardTerminal)
        return false;
    if (purpose == Hold)
        return true;
    if (purpose == Sale)
        return ArticleSale::paymentNeedsBankCardNumber(code);
    return code.catDept == u"T"; // paid with a bank card
}

bool PaymentForm::needsPhoneCode() const
{
    return isPostedToAccountImmediately() && paymentKind() == PaymentKind::MobilePayment;
}

QString PaymentForm::payWayError() const
{
    const auto code = paymentCode().code;
    if (!code.isEmpty()) {
        const bool isProviderMissing = needsPhoneCode() && ScanPayUtils::providerForTransactionCode(code).isEmpty();
        return isProviderMissing ? QStringLiteral("phone_pay_no_provider") : QString();
    }
    const auto selected = toRecord<PayWay>(codeTransactionInput->selectedItem());
    if (!selected.children.isEmpty()) // a category, such as all bank cards
        return "pay_choose_entry";
    if (selected.code.isEmpty())
        return "select_pay_type";
    return LanguageUtil::localizedName(selected.descript, selected.descriptEn) +
           Language::text("de_revi_method_no_set"); // "Cheque has no payment code."
}

QString PaymentForm::memberCardError() const
{
    const auto &card = memberCardInput->member().cardInfoDto.cardBase.cardNo;
    if (card.isEmpty())
        return "vip_no_not_null";
    // Points can only be refunded to the payer's own card.
    if (isRefund && paymentKind() == PaymentKind::Points && !cardsForPointRefunds.contains(card))
        return "points_own_card";
    return {};
}

QString PaymentForm::amountError() const
{
    const bool isPositive = amount() > Money(0);
    if (!isPositive && !areAllArticlesFree)
        return "above_zero";
    // The server posts no payments while the books are closed. So the guest must not pay yet.
    const bool isPostingRefused = areCashierBooksClosed && purpose != Hold;
    return isPostingRefused ? QString(booksAreClosedError) : QString();
}

SingleChoiceButtonBar *PaymentForm::createHoldOrDepositModeButtons()
{
    payGroup = new SingleChoiceButtonBar({"simple_m_prePay", "pre_auth"});
    connect(payGroup, &SingleChoiceButtonBar::changedByUser, this,
            [this](int index) { setHoldOrDepositMode(index == holdButtonIndex ? Hold : Deposit); });
    // The user types the amount next, also after a click on the button that is already selected.
    connect(payGroup, &SingleChoiceButtonBar::selectionFinished, this, &PaymentForm::focusAmountOrPhoneCode);
    return payGroup;
}

void PaymentForm::setHoldOrDepositMode(Purpose holdOrDeposit)
{
    const bool holdsAmount = holdOrDeposit == Hold && UserManager::checkAuthAndAlert("act!accredit");
    payGroup->setSelectedIndex(holdsAmount ? holdButtonIndex : depositButtonIndex);
    const auto keptAmount = std::max(amount(), Money(0)); // a negative amount would start a refund
    resetForNewPayment(holdsAmount ? Hold : Deposit, keptAmount);
    Q_EMIT holdOrDepositModeChanged(holdsAmount);
}

static int initialReceiptCount()
{
    const bool printsReceipts = optionValue("account", "print_deposit_in") != u"F";
    const auto copies = optionValue("account", "deposit_print_num").trimmed();
    if (!printsReceipts || copies.isEmpty())
        return 0;
    bool isNumber = false;
    const int count = copies.toInt(&isNumber);
    return isNumber ? count : 1; // one receipt if the option is another text
}

void PaymentForm::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    fetchCashierBooksStatus();
}

void PaymentForm::fetchCashierBooksStatus()
{
    const auto handleOpen = [this] {
        const bool wereClosed = std::exchange(areCashierBooksClosed, false);
        if (wereClosed && amountError().isEmpty())
            clearErrorFromSaving(monTI); // it said that the books are closed
    };
    checkCashierBooksAreOpen({this, handleOpen}, {this, [this](const QString &) { areCashierBooksClosed = true; }});
}

void PaymentForm::resetForNewPayment(Purpose newPurpose, Money amount, const QString &payWay)
{
    purpose = newPurpose;
    paymentStartedAt = {};
    isRefund = amount < Money(0); // fields->show() depends on it
    fields->show(QVariantMap{{"copies", initialReceiptCount()}});
    setDueAndEnteredAmount(amount);
    codeTransactionInput->setSuggestedRecords(availablePayWays());
    const bool isRefundToPhone = isRefund && ScanPayUtils::isScanPay(payWay);
    const bool canUseRequestedWay = !payWay.isEmpty() && !isRefundToPhone; // phone payments have no refunds
    codeTransactionInput->setText(canUseRequestedWay ? payWay : defaultPayWay());
    const bool isSelectedWayAvailable = !paymentCode().code.isEmpty();
    if (!isSelectedWayAvailable)
        codeTransactionInput->setText({});
    updateFieldsForPaymentMethod();
}

// Returns the hotel's code for cash. Cash can't be held, so a held amount gets the default code for card holds.
QString PaymentForm::defaultPayWay() const
{
    if (purpose == Hold)
        return LocalDBUtil::getCreditWayItem();
    constexpr auto beforeArrival = "Pre", duringStay = "In", atDeparture = "Out"; // cash has a code for each stage
    if (isPaidBeforeArrival())
        return LocalDBUtil::getRMBWayItem(beforeArrival);
    return LocalDBUtil::getRMBWayItem(reducesDueAmount() ? atDeparture : duringStay);
}

void PaymentForm::setIsBeforeArrival(bool beforeArrival)
{
    const bool hadDefaultWay = codeTransactionInput->text() == defaultPayWay();
    isBeforeArrival = beforeArrival;
    const bool hasDefaultChanged = codeTransactionInput->text() != defaultPayWay();
    if (hadDefaultWay && hasDefaultChanged) {
        codeTransactionInput->setText(defaultPayWay());
        updateFieldsForPaymentMethod();
    }
}

static LocalDBUtil::PaymentFilter payWayFilterForPurpose(PaymentForm::Purpose purpose, bool isAtCheckIn)
{
    switch (purpose) {
    case PaymentForm::Deposit:
        return {.includesPreAuthorisations = false,
                .includesMemberPayments = isAtCheckIn,
                .excludesCheckoutOnlyPayments = isAtCheckIn,
                .scope = StaticConst::APP_SCOPE_FRONT};
    case PaymentForm::Hold:
        return {.includesPreAuthorisations = true,
                .includesMemberPayments = isAtCheckIn,
                .includesOrdinaryPayments = false,
                .scope = StaticConst::APP_SCOPE_FRONT};
    case PaymentForm::Settlement:
        return {.includesPreAuthorisations = false,
                .includesMemberPayments = true,
                .includesReceivables = true,
                .scope = StaticConst::APP_SCOPE_FRONT};
    case PaymentForm::Sale:
        return {.includesPreAuthorisations = false,
                .includesMemberPayments = true,
                .scope = StaticConst::APP_SCOPE_FRONT,
                .includesAlipay = false};
    case PaymentForm::Receivable:
        break;
    }
    return {.includesPreAuthorisations = false, .scope = StaticConst::APP_SCOPE_AR};
}

// Returns all payment methods, or those that match the typed text.
QList<PayWay> PaymentForm::availablePayWays(const QString &typed) const
{
    const bool listsAllPayWays = SysOptionUtil::getSysOptionByCatalogItem("account", "is_ta_code_filter") == u"F";
    const auto searchText = listsAllPayWays ? QString() : typed;
    auto ways = LocalDBUtil::suggestPayWays(searchText, payWayFilterForPurpose(purpose, isAtCheckIn));
    const auto isUnavailable = [this](const PayWay &way) {
        if (ScanPayUtils::isScanPay(way.code))
            return isRefund; // phone payments have no refunds
        const bool isCategory = !way.children.isEmpty();
        if (isCategory)
            return false;
        const bool hasPaymentCode = !codeForPayWay(QVariant::fromValue(way)).code.isEmpty();
        return onlyPhonePayments || !hasPaymentCode;
    };
    for (auto &category : ways)
        category.children.removeIf(isUnavailable);
    ways.removeIf(isUnavailable); // also removes categories that have become empty
    return ways;
}

void PaymentForm::storeDueAmount(Money amount)
{
    isRefund = amount < Money(0);
    areAllArticlesFree = purpose == Sale && amount == Money(0);
    dueAmount = Money::ofCents(std::abs(amount.cents()));
}

void PaymentForm::setDueAndEnteredAmount(Money amount)
{
    storeDueAmount(amount);
    fields->set("amount", dueAmount.toDouble());
}

void PaymentForm::setDueAmount(Money amount)
{
    const bool isFullAmountEntered = this->amount() == dueAmount;
    storeDueAmount(amount);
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

bool PaymentForm::validate() const
{
    const bool isValid = fields->isValid();
    const Callback<> neverCalled;
    if (!isValid)
        FieldTable::submit({fields}, neverCalled); // only shows the errors
    return isValid;
}

CodeTransaction PaymentForm::paymentCode() const { return codeForPayWay(codeTransactionInput->selectedItem()); }

// A payment method can have different codes before the arrival, during the stay and at the departure.
CodeTransaction PaymentForm::codeForPayWay(const QVariant &way) const
{
    constexpr auto beforeArrival = "preTa", duringStay = "inTa", atDeparture = "outTa";
    const auto codeAt = [&](const char *stage) { return toRecord<CodeTransaction>(value(way, stage)); };
    if (purpose == Hold) // the code for `duringStay` later charges the held amount
        return codeAt(beforeArrival);
    if (isPaidBeforeArrival())
        return codeAt(beforeArrival);
    // The code for the departure can also pay money back to the guest.
    if (isRefund)
        return codeAt(purpose == Sale ? duringStay : atDeparture);
    if (!isCheckOut)
        return codeAt(duringStay);
    const auto departureCode = codeAt(atDeparture);
    const bool isOnlyForRefunds = paymentKindOf(departureCode) == PaymentKind::Refund;
    const bool acceptsPayments = !departureCode.code.isEmpty() && !isOnlyForRefunds;
    return acceptsPayments ? departureCode : codeAt(duringStay);
}

PaymentKind PaymentForm::paymentKind() const { return paymentKindOf(paymentCode()); }

// In a sale, the card of another vendor is treated like an ordinary way of payment: its holder isn't verified.
bool PaymentForm::isMemberPayment() const
{
    const bool isOtherVendorInSale = purpose == Sale && paymentKind() == PaymentKind::OtherVendorStoredValue;
    return ::isMemberPayment(paymentKind()) && !isOtherVendorInSale;
}

void PaymentForm::updateFieldsForPaymentMethod()
{
    memberCardInput->clear();
    const bool paysWithPoints = paymentKind() == PaymentKind::Points;
    memberCardInput->purpose = paysWithPoints ? MemberSearchPurpose::PayWithPoints : MemberSearchPurpose::PayWithMoney;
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
    const bool hasCompany = company > 0;
    if (payer->isHidden() || !hasCompany)
        return;
    const auto activeAccountsOfCompany =
        bindSqlValues(u"t.sta = 'I' AND t.profile_type = 'COMPANY' AND t.profile_id = ?", {company.toString()});
    const auto suggestOnlyAccount = [this](const QVariantList &accounts) {
        if (accounts.size() != 1 || !payer->text().isEmpty())
            return;
        payer->setSuggestedRecords(accounts);
        fields->set("payer", valueToText(value(accounts[0], "id")));
    };
    const IgnoreFailuresScope backgroundCallScope;
    FCommonFacadeService::listBySyslistMeta("findMasterAr_f", activeAccountsOfCompany,
                                            {this, latestPayerRequest(suggestOnlyAccount)});
}

// Shows the number that the voucher will probably get. The server only assigns it when the payment is posted.
void PaymentForm::showNextVoucherNumber()
{
    const bool isNumberAssignedByServer = purpose == Deposit && Deposits::usesServerVoucherNumbers(paymentCode());
    fields->lock(numberedByServerLock, isNumberAssignedByServer);
    fields->set("taNo", QString());
    latestVoucherNumberRequest.discardPending();
    if (!isNumberAssignedByServer)
        return;
    const auto showNextNumber = [this](const std::optional<SysExtraId> &sequence) {
        if (sequence)
            fields->set("taNo", SystemFacadeService::formatNextNumber(*sequence));
    };
    const IgnoreFailuresScope backgroundCallScope;
    SystemFacadeService::findSysExtraId(SystemFacadeService::voucherNumberSequence,
                                        {this, latestVoucherNumberRequest(showNextNumber)});
}

Deposits::EnteredPayment PaymentForm::enteredPayment() const
{
    const bool includesMemberCard = purpose != Sale && isMemberPayment(); // a sale adds the card to its folio line
    const auto card = includesMemberCard ? memberCardInput->member().cardInfoDto.cardBase : CardBase();
    const bool isVoucherNumberPreview = isLocked(fields->control("taNo")); // the server assigns the real number
    return {
        .code = paymentCode(),
        .amount = amount(),
        .cardNo = fields->text("cardNo"),
        .authNo = fields->text("authNo"),
        .bank = fields->text("bank"),
        .remark = fields->text("remark"),
        .taNo = isVoucherNumberPreview ? QString() : fields->text("taNo"),
        .entryStartedAt = paymentStartedAt.isValid() ? paymentStartedAt : createUniqueTimestamp(),
        .memberCardNumber = card.cardNo,
        .memberCardId = card.id,
        .payingCompanyAccountNumber = fields->text("payer"),
    };
}

void PaymentForm::validateAndConfirm(const FMasterDto &stay, const Callback<> &proceed)
{
    const bool isAmountValid = monTI->fault().isEmpty(); // an invalid text also counts as 0
    const bool omitsDeposit = isAtCheckIn && isAmountValid && amount().cents() == 0;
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
    return Deposits::isAtLeastTenTimesAmountDue(dueAmount, amount());
}

void PaymentForm::confirmAmountAndCardHolder(const FMasterDto &stay, const Callback<> &proceed)
{
    const bool givesMoneyBack = isRefund || paymentKind() == PaymentKind::Refund;
    const auto signedAmount = givesMoneyBack ? -amount() : amount();
    const auto duplicateQuestion =
        CardPayments::instance()->takeDuplicatePaymentWarning(stay.masterBase.id, signedAmount);
    QStringList questions;
    // For a bill, the question isn't necessary: the earlier payment has already reduced the due amount.
    if (!reducesDueAmount() && !duplicateQuestion.isEmpty())
        questions << duplicateQuestion;
    if (isUnusualAmount(stay)) {
        const auto *depositQuestion = purpose == Hold ? "hold_unusual" : "deposit_unusual";
        questions << Language::text(reducesDueAmount() ? "settle_unusual" : depositQuestion, amount(), dueAmount);
    }
    if (questions.isEmpty())
        return verifyMemberCardHolder(amount(), proceed);
    const auto handleAnswer = [this, proceed](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            verifyMemberCardHolder(amount(), proceed);
        else
            focusAmountOrPhoneCode();
    };
    TheAlert::ask(questions.join(u'\n'), TheAlert::YES | TheAlert::NO, {this, handleAnswer},
                  {.defaultButtonFlag = TheAlert::NO});
}

void PaymentForm::verifyMemberCardHolder(Money amount, const Callback<> &proceed)
{
    if (isMemberPayment())
        verifyCardHolder(memberCardInput->member(), paymentKind(), amount, proceed);
    else
        proceed();
}

static void showFailedDepositNotice(Num account, const char *textKey, const QString &guestName, Money amount,
                                    const QString &error)
{
    const auto text = Language::text(textKey, guestName, amount, error);
    const QList<NoticeBar::Answer> noAnswers;
    NoticeBar::showNotice(CardEntry::failedDepositNoticeId(account), text, noAnswers, NoticeBar::MoneyOrBusinessDay);
}

void PaymentForm::submitCheckInDeposit(const FMasterDto &stay, const Callback<bool, QList<Num>> &done)
{
    constexpr bool hasSucceeded = true, hasFailed = false; // values for `done`
    const bool isDepositEntered = amount() > Money(0);
    if (!isDepositEntered)
        return done(hasSucceeded, {});
    const auto id = stay.masterBase.id;
    // Messages name the guest, because the user may already be entering the next one.
    const auto guestName = stay.roomAndGuestName();
    const auto sum = amount();
    const auto *failureKey = purpose == Hold ? "hold_failed" : "deposit_failed";
    std::optional<int> copies; // unset: the hotel's options decide
    if (hasVoucherFields)
        copies = fields->value("copies").toInt();
    const auto handlePaid = [=](const QList<Num> &lines) {
        if (!lines.isEmpty())
            printDepositReceipt(id, lines.last(), copies);
        // The open folio may not contain the payment yet.
        EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lines);
        done(hasSucceeded, lines);
    };
    const auto handleFailure = [=, this](const QString &error) {
        mayStillSucceed |= CardPayments::instance()->hasPendingPayment(id, sum); // the card may still be charged
        done(hasFailed, {}); // the check-in goes on, so the error below is only a notice
        if (!error.isEmpty())
            showFailedDepositNotice(id, failureKey, guestName, sum, error);
    };
    const bool areFieldsValid = submitPayment(stay, {{this, handlePaid}, {this, handleFailure}}, guestName);
    if (areFieldsValid)
        return;
    done(hasFailed, {});
    showFailedDepositNotice(id, failureKey, guestName, sum,
                            Language::text("police_deposit_failed")); // "Check its payment code"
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
    setHoldOrDepositMode(values["isHold"].toBool() ? Hold : Deposit);
    resetForNewPayment(purpose, values["amount"].toDouble(), values["way"].toString());
    for (const auto *name : {"cardNo", "bank", "authNo", "remark"})
        fields->set(name, values[name]);
}

// Called if a payment has failed, but a card payment was posted meanwhile. If that is the same payment, the returned
// fault says that it is already paid.
static Fault createLatePaymentFault(const QString &error, Num latePaymentId, bool isSamePayment)
{
    auto fault = Fault::createLocalBusinessFault(error);
    fault.requestState = {.isDuplicate = isSamePayment, .isAlreadyProcessed = true, .createdRecordId = latePaymentId};
    return fault;
}

// Whether the current user, and not a colleague, has posted this amount to the account.
static bool isPostedByCurrentUser(const Account &line, Num accnt, Money amount)
{
    return line.accnt == accnt && line.pay == amount && line.createUser == UserManager::getUserCode();
}

bool PaymentForm::submitPayment(const FMasterDto &stay, const ResultCallbacks &answers, const QString &guestInNotices)
{
    mayStillSucceed = false;
    isLostPaymentPostedToo = false;
    lateCardPaymentFolioLine = {};
    if (!validate()) // the fields may have changed while the user answered a question
        return false;
    const auto payment = enteredPayment();
    paymentStartedAt = payment.entryStartedAt;
    lastSubmittedAmount = payment.amount;
    const bool isByCard = purpose != Hold && paymentKind() == PaymentKind::CardTerminal;
    const auto accnt = stay.masterBase.id;
    const auto submittedAmount = lastSubmittedAmountWithSign();
    // Since the submit, a late card payment may have been posted: this one, or an earlier one of the guest.
    const auto reportFailure = [=, this](const QString &error) {
        const auto &latePayment = lateCardPaymentFolioLine;
        const bool hasLatePayment = latePayment.id.hasValue();
        if (!hasLatePayment)
            return answers.onFailed(error);
        const bool isSubmittedPayment = isByCard && isPostedByCurrentUser(latePayment, accnt, submittedAmount);
        const auto fault = createLatePaymentFault(error, latePayment.id, isSubmittedPayment);
        reportPendingOrProcessedPayment(fault, answers, guestInNotices);
    };
    // Only for an amount that the terminal can't hold, and for an earlier card payment that is still pending. All other
    // failures are reported to `answers` directly.
    const auto handleHoldOrEarlierPaymentFailure = [=, this](const QString &error) {
        paymentStartedAt = {};
        // Delayed, because the caller must first receive the result of this function.
        QTimer::singleShot(0, this, [=] { reportFailure(error); });
    };
    if (purpose == Hold)
        submitHold(stay, payment, answers, {this, handleHoldOrEarlierPaymentFailure}, guestInNotices);
    else
        submitFolioPayment(stay, payment, answers, {this, handleHoldOrEarlierPaymentFailure}, guestInNotices);
    return true;
}

// Holds an amount on a card. No folio line is created for it.
void PaymentForm::submitHold(const FMasterDto &stay, const Deposits::EnteredPayment &payment,
                             const ResultCallbacks &answers, const Callback<QString> &terminalFailed,
                             const QString &guestInNotices)
{
    const auto hold = Deposits::toHoldRecord(stay, payment);
    const auto reportHeld = [answers](const auto &...) { // ignores the reply
        const QList<Num> noFolioLines;
        answers.onPaid(noFolioLines);
    };
    if (paymentKind() == PaymentKind::CardTerminal) {
        auto terminalRequest = CardPayment::makeHold(hold);
        terminalRequest.room = stay.roomAndGuestName(); // names the payer in notices
        sendToTerminal(terminalRequest, {this, reportHeld}, terminalFailed);
        return;
    }
    const auto saveHold = [=, this](const Callback<Fault> &failed) {
        Deposits::saveHoldOnServer(hold, {this, reportHeld}, failed);
    };
    // If the server already has the hold, reportHeld() ignores its id, which isn't that of a folio line.
    sendPayment(saveHold, {{this, reportHeld}, answers.onFailed}, guestInNotices);
}

Account PaymentForm::createFolioLine(const FMasterDto &stay, const Deposits::EnteredPayment &payment) const
{
    auto line = Deposits::toFolioLine(stay, payment);
    if (purpose == Receivable)
        line.moduCode = Account::receivableModuleCode;
    if (isRefund && line.pay > Money(0)) // with a code for refunds, it is negative already
        line.pay = -line.pay;
    if (paymentKind() == PaymentKind::Points)
        line.quantity = line.pay.toDouble(); // the number of points
    return line;
}

void PaymentForm::submitFolioPayment(const FMasterDto &stay, const Deposits::EnteredPayment &payment,
                                     const ResultCallbacks &answers, const Callback<QString> &earlierPaymentPending,
                                     const QString &guestInNotices)
{
    const auto line = createFolioLine(stay, payment);
    const auto scannedCode = fields->text("phoneCode");
    phoneCode->clear(); // the guest's code is valid for one payment only
    const auto reportPostedLine = [answers](Num lineId) { answers.onPaid({lineId}); };
    const auto postPayment = [=, this](const Callback<Fault> &failed) {
        const auto settledLineIds = purpose == Settlement ? lineIdsToSettle : QList<Num>();
        Deposits::postPaymentOrCharge(line, {this, reportPostedLine}, failed, scannedCode, settledLineIds);
    };
    const auto reportCardPayments = [answers](const QList<CardPayment> &payments) {
        QList<Num> lineIds;
        for (const auto &payment : payments)
            lineIds.append(payment.line->id);
        answers.onPaid(lineIds);
    };
    const bool isByCard = paymentKind() == PaymentKind::CardTerminal;
    const auto pay = [=, this] {
        if (isByCard)
            payOrRefundByCard(line, stay.roomAndGuestName(), {this, reportCardPayments}, answers.onFailed);
        else
            sendPayment(postPayment, answers, guestInNotices);
    };
    const auto accountsOfBill = holdAccounts + QList{line.accnt};
    CardEntry::ensureNoCardPaymentPending(accountsOfBill, {this, pay}, earlierPaymentPending);
}

// Shows the error in a message. With `guestInNotices`, shows it in the notice bar instead, because the user may already
// be entering the next guest.
static void showPaymentFault(const Fault &fault, const QString &guestInNotices)
{
    if (guestInNotices.isEmpty()) {
        MivoUtil::showFaultMessage(fault);
        return;
    }
    auto actions = MivoUtil::recoveryActions(fault);
    const bool hasCheckAndSendAgain = actions.size() > 1 && !PendingRequest::isPhonePaymentFault(fault) &&
                                      !PendingRequest::isFaultAboutEarlierRequest(fault);
    if (hasCheckAndSendAgain)
        actions.removeFirst(); // omits "Check again", because the form shows another guest by now
    QList<NoticeBar::Answer> answers;
    for (const auto &[name, action] : actions)
        answers << NoticeBar::Answer{name, action};
    answers << NoticeBar::Answer{"close_label"};
    const auto noticeId = "lost " + PendingRequest::subjectsOfFault(fault).value(0, guestInNotices);
    NoticeBar::showNotice(noticeId, guestInNotices + ": " + fault.faultString, answers, NoticeBar::MoneyOrBusinessDay);
}

Money PaymentForm::lastSubmittedAmountWithSign() const
{
    const auto amount = isLostPaymentPostedToo ? lastSubmittedAmount + lastSubmittedAmount : lastSubmittedAmount;
    return isRefund ? -amount : amount;
}

QString PaymentForm::insufficientCardBalanceText() const
{
    const auto available = memberCardInput->member().cardInfoDto.cardBase.availableAmount();
    const bool isInsufficient = paymentKind() == PaymentKind::StoredValue && available < lastSubmittedAmountWithSign();
    if (!isInsufficient)
        return {};
    return QStringLiteral(" · ") + Language::text("card_availBalance") + u' ' + available.toString();
}

// Posts a payment without a terminal. If it is sent again after a failure, `postPayment` sends the same payment, even
// if the form has changed.
void PaymentForm::sendPayment(const std::function<void(const Callback<Fault> &failed)> &postPayment,
                              const ResultCallbacks &answers, const QString &guestInNotices)
{
    const auto handleFault = [=, this, balanceText = insufficientCardBalanceText()](const Fault &fault) {
        handlePostingFault(fault, balanceText, answers, guestInNotices);
    };
    Callback<Fault> failed{this, handleFault};
    if (reducesDueAmount()) // a lost earlier payment may have paid the amount already
        failed = PendingRequest::createFaultHandlerWithEarlierResend(failed);
    postPayment(failed);
}

void PaymentForm::handlePostingFault(Fault fault, const QString &balanceText, const ResultCallbacks &answers,
                                     const QString &guestInNotices)
{
    const bool hasSameAmountAsLostPayment = PendingRequest::isDuplicateOfEarlierRequest(fault);
    const bool wouldTwoPaymentsExceedDueAmount = lastSubmittedAmount + lastSubmittedAmount > dueAmount;
    // A guest doesn't pay more than the bill. But a company may pay the same amount twice, for different entries.
    const bool canGuestMeanBothPayments = purpose != Settlement || !wouldTwoPaymentsExceedDueAmount;
    if (hasSameAmountAsLostPayment && !canGuestMeanBothPayments)
        fault.resendEarlierRequestAndRetry = {}; // the message no longer offers to send both
    isLostPaymentPostedToo = false;
    if (hasSameAmountAsLostPayment && fault.resendEarlierRequestAndRetry) {
        const auto postBoth = fault.resendEarlierRequestAndRetry;
        // The user may answer after this form was closed.
        const auto rememberAndPostBoth = [form = QPointer(this), postBoth] {
            if (form)
                form->isLostPaymentPostedToo = true;
            postBoth();
        };
        fault.resendEarlierRequestAndRetry = {postBoth, rememberAndPostBoth};
    }
    mayStillSucceed = PendingRequest::isPendingFault(fault);
    isBlockedByEarlierPayment = PendingRequest::isFaultAboutEarlierRequest(fault) && !hasSameAmountAsLostPayment;
    if (fault.kind == Fault::Business)
        paymentStartedAt = {}; // the next submit is a new payment
    if (mayStillSucceed || PendingRequest::isAlreadyProcessedFault(fault))
        reportPendingOrProcessedPayment(fault, answers, guestInNotices);
    else if (fault.kind == Fault::NoSession)
        answers.onFailed({}); // the lock window already tells the user
    else
        answers.onFailed(faultText(fault) + balanceText);
}

// Called if this payment or an earlier one is pending, or was processed meanwhile. Shows the error. If the user has
// entered a payment again that the server already has, it counts as paid.
void PaymentForm::reportPendingOrProcessedPayment(const Fault &fault, const ResultCallbacks &answers,
                                                  const QString &guestInNotices)
{
    showPaymentFault(fault, guestInNotices);
    const bool isMessageBoxOmitted = fault.isUserInformed; // see MivoUtil::showFaultMessage()
    const QString errorAlreadyShown;
    if (PendingRequest::isDuplicateOfProcessedRequest(fault))
        answers.onPaid({fault.requestState.createdRecordId});
    else
        answers.onFailed(isMessageBoxOmitted ? fault.faultString : errorAlreadyShown);
}

Account PaymentForm::createSalePaymentLine(Num account, Deposits::EnteredPayment payment) const
{
    if (!payment.cardNo.isEmpty()) // a sale stores the card number in the remark
        payment.remark += Language::text("cardNo") + payment.cardNo;
    payment.cardNo.clear();
    FMasterDto buyer;
    buyer.masterBase.id = account;
    auto line = Deposits::toFolioLine(buyer, payment);
    line.pay = isRefund ? -payment.amount : payment.amount;
    // Unlike a deposit, the payment of a sale isn't linked with a bank and its account.
    line.acceptBank = "";
    line.cardNo = QString();
    if (isMemberPayment())
        addMemberCardToPayment(line, paymentKind(), memberCardInput->member().cardInfoDto.cardBase);
    return line;
}

bool PaymentForm::collectSalePayment(Num account, const QString &remark, const Callback<QList<CardPayment>> &paid,
                                     const Callback<QString> &stopWaiting)
{
    if (!validate())
        return false;
    auto payment = enteredPayment();
    paymentStartedAt = payment.entryStartedAt;
    lastSubmittedAmount = payment.amount;
    payment.remark = remark;
    const auto line = createSalePaymentLine(account, payment);
    const bool isPaidAtTerminal = paymentKind() == PaymentKind::CardTerminal && line.pay != Money(0);
    CardPayment unpostedPayment;
    unpostedPayment.line = line;
    // Shared, because the lambdas that set it may run after this function.
    const auto hasCalledBack = std::make_shared<bool>(false);
    const auto pay = [=, this] {
        if (isPaidAtTerminal)
            return payOrRefundByCard(line, {}, paid, stopWaiting);
        // A member may have to enter the card's password before `paid` is called, and may not know it.
        *hasCalledBack = true;
        const QString noError;
        stopWaiting(noError);
        verifyMemberCardHolder(line.pay, {this, [=] { paid({unpostedPayment}); }});
    };
    const auto handlePendingPayment = [=](const QString &error) {
        *hasCalledBack = true;
        stopWaiting(error);
    };
    CardEntry::ensureNoCardPaymentPending({account}, {this, pay}, {this, handlePendingPayment});
    return !*hasCalledBack;
}

void PaymentForm::payOrRefundByCard(const Account &line, const QString &roomAndGuest,
                                    const Callback<QList<CardPayment>> &paid, const Callback<QString> &failed)
{
    const auto handleFailure = [this, failed](const QString &error) {
        paymentStartedAt = {};
        failed(error);
    };
    const bool isPayment = line.pay > Money(0);
    if (!isPayment)
        return refundByCard(line, roomAndGuest, paid, {this, handleFailure});
    // The user can cancel the payment after a part of the amount was paid, for example with a held amount.
    const auto storePaidAmountAndReport = [this, paid](const QList<CardPayment> &payments) {
        lastSubmittedAmount = 0;
        for (const auto &payment : payments)
            lastSubmittedAmount += payment.line->pay;
        paid(payments);
    };
    CheckOutAccreditOnlineWnd::collectFromHoldsAndCards(
        {.line = line,
         .roomAndGuest = roomAndGuest,
         .holdAccounts = holdAccounts,
         .usesHoldsFirst = purpose == Settlement,
         .isForArticleSale = purpose == Sale,
         .lineIdsToSettle = FolioOperationParameters::joinIds(lineIdsToSettle)},
        {this, storePaidAmountAndReport}, {this, handleFailure});
}

// The folio shows which card was charged and has to get the refund.
void PaymentForm::refundByCard(const Account &line, const QString &roomAndGuest,
                               const Callback<QList<CardPayment>> &paid, const Callback<QString> &failed)
{
    const auto refundToChargedCard = [=, this](const QList<Account> &folio) {
        auto refund = CardPayment::makeRefundFromFolio(line, folio, lineIdsToSettle);
        refund.isSale = purpose == Sale;
        refund.room = roomAndGuest; // names the payer in notices
        refund.settled = FolioOperationParameters::joinIds(lineIdsToSettle);
        sendToTerminal(refund, {this, [paid](const CardPayment &refunded) { paid({refunded}); }}, failed);
    };
    const bool hasFolio = purpose != Sale && !line.isReceivableLine();
    if (!hasFolio)
        return refundToChargedCard({});
    const auto reportFault = [failed](const Fault &fault) { failed(faultText(fault)); };
    const bool onlyThisRoom = false, onlyOpenLines = false;
    AccountFacadeService::listAccountByAccnt(line.accnt, onlyThisRoom, onlyOpenLines, {this, refundToChargedCard},
                                             {this, reportFault});
}

void PaymentForm::sendToTerminal(const CardPayment &payment, const Callback<CardPayment> &done,
                                 const Callback<QString> &failed)
{
    CardEntry::makePayment(payment, done, {this, [failed](const CardPaymentError &fault) { failed(fault.text); }});
}
