#include "screens/stay/folio/deposit_step.h"

#include "hotel/cashier/card_payments.h"
#include "hotel/shared/event_types.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/payments/payment_form.h"
#include "ui/forms/field_table.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>

AdvanceReceipt::AdvanceReceipt(ShownStay &stay)
    : StayScreenStep(stay)
    , paymentForm(new PaymentForm)
    , takeDepositButton(new QPushButton)
    , failureLabel(new QLabel)
{
    setStyleClass(failureLabel, "error");
    failureLabel->setWordWrap(true);
    Column{Row{paymentForm->createHoldOrDepositModeButtons(), stretch}, paymentForm,
           Row{{failureLabel, 1}, takeDepositButton}, stretch}
        .attachTo(this);
    setDefaultButton(takeDepositButton);
    connect(paymentForm, &PaymentForm::holdOrDepositModeChanged, this, [this](bool isHold) {
        setText(takeDepositButton, isHold ? "preauth_take" : "deposit_take");
        failureLabel->clear();
        const bool isThisStepOpen = openFlag();
        if (isThisStepOpen)
            paymentForm->focusAmountOrPhoneCode();
    });
    connect(&stay, &ShownStay::depositRequested, this, [this](ShownStay::DepositKind kind) {
        const bool isHold = kind == ShownStay::HoldOnCard;
        if (isHold != isHoldSelected()) // setHoldOrDepositMode() would reset the chosen payment method
            paymentForm->setHoldOrDepositMode(isHold ? PaymentForm::Hold : PaymentForm::Deposit);
    });
    connect(&stay, &ShownStay::folioChanged, this, [this] {
        if (isUnansweredPaymentPosted())
            clearForm(); // so that the user doesn't send it again
    });
    connect(takeDepositButton, &QPushButton::clicked, this, &AdvanceReceipt::confirmAndSendPayment);
    connect(CardPayments::instance(), &CardPayments::pendingPaymentResolved, this,
            &AdvanceReceipt::handleLateCardPayment);
}

bool AdvanceReceipt::isHoldSelected() const { return paymentForm->inAuth(); }

// Whether the server has posted the deposit although its reply was lost. Another request may have found this out later,
// for example when the user posted a charge.
bool AdvanceReceipt::isUnansweredPaymentPosted() const
{
    return paymentForm->isOutcomeUnknown() && Deposits::isLastPaymentPosted(stay->masterBase.id);
}

// If a card payment succeeds late, clears its amount, so that the user doesn't send it again.
void AdvanceReceipt::handleLateCardPayment(const CardPayment &latePayment, bool isPosted)
{
    const bool isForShownStay = latePayment.accnt() == stay->masterBase.id;
    // `st` is the terminal's record of the payment.
    const bool isEnteredPayment = isForShownStay && paymentForm->amount() == Money(latePayment.st->amount.toDouble());
    if (!isPosted || !isEnteredPayment)
        return;
    failureLabel->clear();
    // Doesn't move the focus, because the user may be typing in another field.
    const auto selectedMode = isHoldSelected() ? PaymentForm::Hold : PaymentForm::Deposit;
    paymentForm->resetForNewPayment(selectedMode);
}

void AdvanceReceipt::setPageValues()
{
    paymentForm->setIsBeforeArrival(stay->masterBase.sta == StaySta::RESERVED);
    // Keeps the user's input while the same stay is saved or reloaded.
    const auto stayId = stay->isNew() ? Num() : stay->masterBase.id;
    if (stayId != shownStayId) {
        shownStayId = stayId;
        clearForm();
    }
    // The check-in passes a payment that has failed on to this step.
    const auto failedPayment = value(stay->value, "deposit").toMap();
    if (!failedPayment.isEmpty()) {
        // `value` is the input from one other screen, so it contains nothing but this payment.
        const auto removePayment = [](FMasterDto &record) { record.value = {}; };
        stay.applyServerChange(removePayment);
        paymentForm->restoreFailedPaymentFields(failedPayment);
        failedDepositAmount = paymentForm->amount();
    }
}

void AdvanceReceipt::clearForm()
{
    failedDepositAmount = 0;
    pendingPaymentText.clear();
    paymentForm->resetForNewPayment(PaymentForm::Deposit);
    paymentForm->setHoldOrDepositMode(PaymentForm::Deposit); // also selects the button
}

QString AdvanceReceipt::enteredDepositNotTakenWarning() const
{
    if (isUnansweredPaymentPosted())
        return {};
    const auto amount = paymentForm->amount();
    const bool isEntered = amount.hasValue() && amount != Money(0);
    const bool isUserAlreadyTold = amount == failedDepositAmount;
    if (!isEntered || isUserAlreadyTold)
        return {};
    const bool mayStillSucceed = paymentForm->isOutcomeUnknown() || !pendingPaymentText.isEmpty() ||
                                 CardPayments::instance()->hasPendingPayment(stay->masterBase.id, amount);
    if (!mayStillSucceed)
        return Language::text("deposit_not_taken", amount);
    return Language::text(wasHoldSent ? "hold_unknown" : "deposit_unknown", amount);
}

void AdvanceReceipt::opened()
{
    openRecordOnThisStepNextTime();
    failureLabel->clear();
    const auto &sta = stay->masterBase.sta;
    const bool acceptsDeposits =
        !stay->isNew() && !stay->isHistory() && sta != StaySta::CHECKED_OUT && sta != StaySta::CANCELLED;
    const QString anyName;
    for (auto *partOfForm : findChildren<QWidget *>(anyName, Qt::FindDirectChildrenOnly))
        setLocked(partOfForm, "closed", !acceptsDeposits);
    focusPreferredInitialField();
}

bool AdvanceReceipt::focusPreferredInitialField()
{
    paymentForm->focusAmountOrPhoneCode();
    return true;
}

void AdvanceReceipt::confirmAndSendPayment()
{
    if (!pendingPaymentText.isEmpty()) // shows a message instead of paying twice
        return TypeAhead::ignoreKeysUntilPause(Language::text("taking_open", pendingPaymentText));
    paymentForm->validateAndConfirm(*stay, {contextWhileOpen(), [this] { sendPayment(); }});
}

void AdvanceReceipt::sendPayment()
{
    // When the result arrives, the screen may show another stay.
    const auto account = stay->masterBase.id;
    const bool isHold = isHoldSelected(); // the user may select the other mode before the result arrives
    const auto handlePaid = [this, account, isHold](const QList<Num> &lines) {
        if (stay->masterBase.id == account)
            handlePaymentPosted(lines, isHold);
    };
    const auto handleFailed = [this, account](const QString &reason) { handlePaymentFailed(account, reason); };
    const bool isValid = paymentForm->submitPayment(*stay, {{this, handlePaid}, {this, handleFailed}});
    if (!isValid)
        return;
    paymentForm->focusAmountOrPhoneCode();
    wasHoldSent = isHold;
    pendingPaymentText =
        Language::text(isHold ? "hold_of" : "payment_of", paymentForm->lastSubmittedAmountWithSign().toString());
    Q_EMIT stay.statusMessageRequested(Language::text("settle_taking")); // the server or a card terminal may take long
}

void AdvanceReceipt::handlePaymentFailed(Num account, const QString &reason)
{
    if (stay->masterBase.id == account) {
        pendingPaymentText.clear();
        failureLabel->setText(reason); // also shown in the form, in case a second Enter closes the dialog unread
        const QString noMessage;
        Q_EMIT stay.statusMessageRequested(noMessage);
    }
    if (!reason.isEmpty())
        TheAlert::show(reason);
    Q_EMIT stay.folioChanged(); // the payment may have been posted, although its reply was lost
}

void AdvanceReceipt::handlePaymentPosted(const QList<Num> &lines, bool isHeld)
{
    if (!isHeld && !lines.isEmpty()) // if several cards have paid, each has a line; the receipt is for the last one
        printDepositReceipt(stay->masterBase.id, lines.last());
    clearForm();
    const bool hasUserWaited = UserActionId::current().isLatest(); // without a key press or click since the payment
    const bool isThisStepOpen = openFlag();
    if (isThisStepOpen && hasUserWaited) {
        paymentForm->focusAmountOrPhoneCode();
        focusAfterAction(focusWidget()); // ignores a second Enter, which would open the next step
    }
    Q_EMIT stay.statusMessageRequested(Language::text(isHeld ? "preauth_taken" : "deposit_taken",
                                                      paymentForm->lastSubmittedAmountWithSign().toString()));
    Q_EMIT stay.depositTaken(paymentForm->lastSubmittedAmountWithSign(), isHeld);
    EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lines);
}
