#include "screens/stay/folio/deposit_step.h"

#include "hotel/cashier/card_payments.h"
#include "hotel/shared/event_types.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/payments/payment_form.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>

AdvanceReceipt::AdvanceReceipt(ShownStay &stay)
    : StayStep(stay)
    , payment(new PaymentForm)
    , takeBtn(new QPushButton)
    , failure(new QLabel)
{
    setStyleClass(failure, "error");
    failure->setWordWrap(true);
    Column{Row{payment->createPurposeButtons(), stretch}, payment, Row{{failure, 1}, takeBtn}, stretch}.attachTo(this);
    setDefaultButton(takeBtn);
    connect(payment, &PaymentForm::inAuthChanged, this, [this](bool inAuth) {
        setText(takeBtn, inAuth ? "preauth_take" : "deposit_take");
        failure->clear();
        if (openFlag())
            payment->focusAmount();
    });
    connect(&stay, &ShownStay::depositRequested, this, [this](bool inAuth) {
        if (inAuth != payment->inAuth()) // setInAuth() would reset the chosen payment method
            payment->setInAuth(inAuth);
    });
    connect(&stay, &ShownStay::folioChanged, this, [this] {
        if (isPostedLate())
            clear(); // so that the user doesn't send it again
    });
    connect(takeBtn, &QPushButton::clicked, this, &AdvanceReceipt::confirmPayment);
    connect(CardPayments::instance(), &CardPayments::resolved, this, &AdvanceReceipt::handleLatePayment);
}

// Whether the reply to the deposit was lost, and the deposit has been found on the server since. For example, the user
// was told so when they posted a charge.
bool AdvanceReceipt::isPostedLate() const
{
    return payment->isOutcomeUnknown() && Deposits::isLastPosted(stay->masterBase.id);
}

// If a card payment succeeds late, clears its amount, so that the user doesn't send it again.
void AdvanceReceipt::handleLatePayment(const CardPayment &latePayment, bool isPosted)
{
    if (!isPosted || latePayment.accnt() != stay->masterBase.id ||
        payment->amount() != Money(latePayment.st->amount.toDouble()))
        return;
    failure->clear();
    // Doesn't move the focus, because the user may be typing in another field.
    payment->startPayment(payment->inAuth() ? PaymentForm::Hold : PaymentForm::Deposit);
}

void AdvanceReceipt::setPageValues()
{
    payment->setBeforeArrival(stay->masterBase.sta == StaySta::RESERVED);
    // Keeps the user's input while the same stay is saved or reloaded.
    if (const auto id = stay->isNew() ? Num() : stay->masterBase.id; id != shownStayId) {
        shownStayId = id;
        clear();
    }
    if (const auto failedPayment = value(stay->value, "deposit").toMap(); !failedPayment.isEmpty()) {
        stay.applyServerChange([](FMasterDto &stay) { stay.value = {}; });
        payment->restoreFailedPayment(failedPayment);
        refusedAmount = payment->amount();
    }
}

void AdvanceReceipt::clear()
{
    refusedAmount = 0;
    pendingPaymentText.clear();
    payment->startPayment(PaymentForm::Deposit);
    payment->setInAuth(false);
}

QString AdvanceReceipt::unfinishedInputText() const
{
    if (isPostedLate())
        return {};
    const auto amount = payment->amount();
    const bool mayStillSucceed = payment->isOutcomeUnknown() || !pendingPaymentText.isEmpty() ||
                                 CardPayments::instance()->hasPendingPayment(stay->masterBase.id, amount);
    return !amount.isSet() || amount == Money(0) || amount == refusedAmount
               ? QString()
               : LanguageUtil::getMessage(Language::text(mayStillSucceed ? "deposit_unknown" : "deposit_not_taken"),
                                          amount.toString());
}

void AdvanceReceipt::opened()
{
    stay->selectedStepName = stepName;
    failure->clear();
    const auto &sta = stay->masterBase.sta;
    const bool acceptsDeposits =
        !stay->isNew() && !stay->isHistory() && sta != StaySta::CHECKED_OUT && sta != StaySta::CANCELLED;
    for (auto *field : findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly))
        setLocked(field, "closed", !acceptsDeposits);
    setInitialFocus();
}

bool AdvanceReceipt::setInitialFocus()
{
    stopIgnoringEnter(); // the user opened this step on purpose, so the next key press counts
    payment->focusAmount();
    return true;
}

void AdvanceReceipt::confirmPayment()
{
    if (!pendingPaymentText.isEmpty())
        return TypeAhead::ignoreKeysUntilPause(
            LanguageUtil::getMessage(Language::text("taking_open"), pendingPaymentText));
    payment->confirm(*stay, {openContext(), [this] { sendPayment(); }});
}

void AdvanceReceipt::sendPayment()
{
    const auto account = stay->masterBase.id;
    const PaymentForm::Callbacks callbacks{
        {this,
         [this, account](const QList<Num> &lines) {
             if (stay->masterBase.id == account)
                 handlePaymentTaken(lines);
         }},
        {this, [this, account](const QString &reason) {
             if (stay->masterBase.id == account) {
                 pendingPaymentText.clear();
                 failure->setText(reason); // also shown in the form, in case a second Enter closes the dialog unread
                 Q_EMIT this->stay.messageRequested({});
             }
             if (!reason.isEmpty())
                 TheAlert::show(reason);
             Q_EMIT this->stay.folioChanged();
         }}};
    if (!payment->submitPayment(*stay, callbacks))
        return;
    payment->focusAmountIgnoringEnter(); // a second Enter must neither send another payment nor open the next step
    pendingPaymentText = LanguageUtil::getMessage(Language::text(payment->inAuth() ? "hold_of" : "payment_of"),
                                                  payment->lastSentAmount().toString());
    Q_EMIT stay.messageRequested(Language::text("settle_taking")); // the server or a card terminal may take long
}

void AdvanceReceipt::handlePaymentTaken(const QList<Num> &lines)
{
    const bool isHeld = payment->inAuth();
    if (!isHeld && !lines.isEmpty())
        printDepositReceipt(stay->masterBase.id, lines.last());
    clear();
    if (openFlag() && UserAction::current().isLast())
        payment->focusAmountIgnoringEnter();
    Q_EMIT stay.messageRequested(LanguageUtil::getMessage(Language::text(isHeld ? "preauth_taken" : "deposit_taken"),
                                                          payment->lastSentAmount().toString()));
    Q_EMIT stay.depositTaken(payment->lastSentAmount(), isHeld);
    EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lines);
}
