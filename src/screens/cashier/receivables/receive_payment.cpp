#include "screens/cashier/receivables/receive_payment.h"

#include "base/text/language.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "local/codes/payment_kind.h"
#include "screens/cashier/payments/payment_form.h"
#include "ui/forms/layout.h"
#include "ui/panels/dialog.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

namespace {

enum OfferedPayments { AllPayments, OnlyPhonePayments };

// Receives a payment for a receivable account. Fetches the due amount again before each payment and when an earlier
// card payment arrives, because a colleague may have accepted the same payment.
class ReceivePaymentWnd : public AbstractWnd
{
public:
    // Suggests `selectedAmount`, the total of the selected entries. If it is 0, suggests the amount due.
    ReceivePaymentWnd(const ArAccountDto &account, Money selectedAmount, OfferedPayments offeredPayments,
                      const CompletionHandler &done)
        : AbstractWnd("ar_pay")
        , initialPaymentCode(offeredPayments == OnlyPhonePayments ? ScanPayUtils::getScanPayCodes().value(0)
                                                                  : account.payCode)
        , onPaymentReceived(done)
        , paymentForm(new PaymentForm)
        , amountOwed(account.amountOwed())
        , selectedEntriesAmount(selectedAmount)
        , unselectedEntriesAmount(std::max(Money(0), amountOwed - selectedAmount))
        , owedLabel(new TextLabel("ar_owed"))
        , resultLabel(new QLabel)
    {
        payer.masterBase.id = account.id.toDouble(); // PaymentForm expects a stay, but needs only its id
        setStyleClass(owedLabel->value, "title");
        setStyleClass(resultLabel, "muted");
        resultLabel->setWordWrap(true);
        paymentForm->setMinimumWidth(Theme::size(680));
        paymentForm->onlyPhonePayments = offeredPayments == OnlyPhonePayments;
        const auto submitIfBalanceUnchanged = [this] { fetchBalance(PayIfUnchanged); };
        const auto buttons = createOkCancelButtons([=, this] {
            paymentForm->validateAndConfirm(payer, {this, submitIfBalanceUnchanged});
        });
        Column{owedLabel, paymentForm, resultLabel, buttons}.attachTo(content());
        owedLabel->setText(amountOwed.toString());
        paymentForm->resetForNewPayment(PaymentForm::Receivable, suggestedAmount(), initialPaymentCode);
        connect(CardPayments::instance(), &CardPayments::pendingPaymentResolved, this,
                &ReceivePaymentWnd::handlePendingPaymentResolved);
    }
    void setInitialFocus() override
    {
        // The phone code is the code that the payment app on the guest's phone shows.
        paymentForm->focusAmountOrPhoneCode();
    }

private:
    // Called when the terminal has reported the result of an earlier card payment.
    void handlePendingPaymentResolved(const CardPayment &cardPayment, bool isPosted)
    {
        const bool isPaymentInProgress = !paymentForm->isEnabled();
        if (cardPayment.accnt() != payer.masterBase.id || isPaymentInProgress)
            return;
        resultLabel->clear(); // removes the message that the result is unknown
        if (isPosted)
            paymentForm->resetForNewPayment(PaymentForm::Receivable, suggestedAmount(), initialPaymentCode);
        fetchBalance();
    }

    // Returns the amount due for the selected entries, or the whole amount owed if none are selected.
    Money suggestedAmount() const
    {
        const bool areEntriesSelected = selectedEntriesAmount > Money(0);
        if (!areEntriesSelected)
            return std::max(Money(0), amountOwed);
        // If another payment has arrived meanwhile, it may have been for the selected entries. So it reduces their
        // amount: if 300 of 500 are selected and 100 are paid, 200 are suggested. A new charge doesn't increase it.
        const auto owedForSelectedEntries = std::max(Money(0), amountOwed - unselectedEntriesAmount);
        return std::min(selectedEntriesAmount, owedForSelectedEntries);
    }

    enum BalanceUse { OnlyShow, PayIfUnchanged };
    // Fetches the amount owed, and shows it if it has changed. If it hasn't, PayIfUnchanged submits the payment.
    void fetchBalance(BalanceUse use = OnlyShow)
    {
        const auto handleReply = [=, this](const QList<ArAccountDto> &found) {
            const auto newBalance = found.value(0).amountOwed(); // 0 if the account isn't found
            if (amountOwed == newBalance) {
                if (use == PayIfUnchanged)
                    submitPayment();
                return;
            }
            amountOwed = newBalance;
            owedLabel->setText(amountOwed.toString());
            EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH); // also updates the screen behind this window
            paymentForm->setDueAmount(suggestedAmount());
            if (use == PayIfUnchanged) {
                const bool isStillDue = suggestedAmount() > Money(0);
                constexpr auto newAmountNotPaidYet = "settle_changed";
                resultLabel->setText(isStillDue ? Language::text(newAmountNotPaidYet) : QString());
            }
            paymentForm->focusUnreadAmount(); // the user hasn't read the new amount yet
        };
        ArAccountFacade::findArByArid(payer.masterBase.id.toString(), ArAccountFacade::noLink,
                                      {this, latestBalanceRequest(handleReply)},
                                      {this, [this](const Fault &fault) { resultLabel->setText(faultText(fault)); }});
    }

    void submitPayment()
    {
        const auto handlePosted = [this](const QList<Num> &) {
            dismiss();
            onPaymentReceived();
        };
        const auto handleError = [this](const QString &error) {
            if (!isOpen()) { // a part of the amount was posted, so handlePosted() has closed the window
                TheAlert::show(error);
                return;
            }
            setPaymentInProgress(false);
            resultLabel->setText(error);
            paymentForm->focusUnreadAmount();
            fetchBalance(); // the payment may have arrived despite the error
        };
        // False if a field is invalid. The form then shows the error.
        const bool isSent = paymentForm->submitPayment(payer, {{this, handlePosted}, {this, handleError}});
        setPaymentInProgress(isSent);
    }

    void setPaymentInProgress(bool isInProgress)
    {
        paymentForm->setEnabled(!isInProgress);
        defaultButton()->setEnabled(!isInProgress);
    }

    const QString initialPaymentCode;
    const CompletionHandler onPaymentReceived;
    PaymentForm *const paymentForm;
    Money amountOwed;
    const Money selectedEntriesAmount; // 0 if no entries are selected
    const Money unselectedEntriesAmount;
    TextLabel *const owedLabel;
    QLabel *const resultLabel;
    FMasterDto payer; // only its id is set, to that of the account
    StaleReplyFilter latestBalanceRequest;
};

void openReceivablePaymentWindow(const ShownReceivable &shown, OfferedPayments offeredPayments,
                                 const CompletionHandler &done)
{
    const auto openWindow = [=](const QList<ArAccountDto> &found) {
        const auto currentAccount = found.value(0, shown.account);
        const auto selectedAmount = ReceivableTotals::sumOfEntries(shown.selectedEntries).openAmount;
        (new ReceivePaymentWnd(currentAccount, selectedAmount, offeredPayments, done))->open();
    };
    // Fetches the account again, because the amount owed may have changed since it was shown.
    ArAccountFacade::findArByArid(shown.account.id, ArAccountFacade::noLink,
                                  {UserManager::sessionContext(), openWindow}, done.failureCallback());
}

} // namespace

void openReceivablePayment(const ShownReceivable &account, const CompletionHandler &done)
{
    openReceivablePaymentWindow(account, AllPayments, done);
}

void openReceivablePhonePayment(const ShownReceivable &account, const CompletionHandler &done)
{
    openReceivablePaymentWindow(account, OnlyPhonePayments, done);
}
