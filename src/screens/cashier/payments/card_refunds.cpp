/*
 * Gives card payments back at the terminal, either those of a settlement or those that were never
 * posted. Both paths work through a list one payment at a time: the next refund starts in the
 * success callback of the one before, so a failure ends the chain without calling `done`. For a
 * settlement, pending payments are resolved first. The server's list of its payments then decides
 * whether to refuse, to warn about manual refunds first, or just to ask for a confirmation.
 */
#include "screens/cashier/payments/card_refunds.h"

#include "base/text/language.h"
#include "hotel/cashier/card_slips.h"
#include "hotel/cashier/card_slips_service.h"
#include "hotel/staff/session.h"
#include "screens/cashier/payments/card_entry.h"
#include "ui/panels/the_alert.h"

namespace {

Callback<CardPaymentError> createCardErrorAlertHandler()
{
    const auto showError = [](const CardPaymentError &fault) {
        const bool isAlreadyShown = fault.text.isEmpty();
        if (isAlreadyShown)
            return;
        auto title = Language::infoAlert();
        // If the outcome is uncertain, the neutral title stays, because a title about a failed
        // trade would tell the user that no money has moved.
        const bool hasCertainlyFailed = !fault.mayHaveChangedAmountDue;
        if (hasCertainlyFailed)
            title = fault.titleWithCode(Language::text("vuz_trade_failure"));
        TheAlert::show(fault.text, title);
    };
    return {CardPayments::instance(), showError};
}

void refundCardPaymentsOneByOne(QVariantList transactions, Num settlementNumber, const Callback<> &done)
{
    if (transactions.isEmpty())
        return done();
    // The payment has to leave the list before the lambda below copies the list. Otherwise, the
    // next call would refund the same payment again. With A and B, the calls see [A, B], then [B],
    // then an empty list, which calls `done`.
    const auto refund = CardPayment::makeReversalOfTransaction(transactions.takeFirst(), settlementNumber);
    const auto refundNextCard = [=](const CardPayment &) {
        refundCardPaymentsOneByOne(transactions, settlementNumber, done);
    };
    CardEntry::makePayment(refund, {CardPayments::instance(), refundNextCard}, createCardErrorAlertHandler());
}

void confirmAndRefundTransactions(const RequiredCardReversals &cardReversal, Num settlementNumber,
                                  const Callback<> &done)
{
    const auto question = cardReversal.confirmationText();
    if (question.isEmpty()) // no payment has to be refunded at the terminal
        return done();
    const auto refund = [=] { refundCardPaymentsOneByOne(cardReversal.transactionsToReverse, settlementNumber, done); };
    TheAlert::confirm(question, {UserManager::sessionContext(), refund});
}

void refundTransactionsIfPossible(const RequiredCardReversals &cardReversal, Num settlementNumber,
                                  const Callback<> &done)
{
    // One irreversible payment blocks the whole settlement. This is checked before the first
    // refund, so that the settlement doesn't end up partly refunded, and `done` isn't called.
    if (cardReversal.hasIrreversiblePayment) {
        TheAlert::show(Language::text("cant_done_code"));
        return;
    }
    if (!cardReversal.needsManualReversal)
        return confirmAndRefundTransactions(cardReversal, settlementNumber, done);
    // The message says that the user has to refund some payments by hand.
    const auto refundOthers = [=](TheAlert::Button) {
        confirmAndRefundTransactions(cardReversal, settlementNumber, done);
    };
    QWidget *const noParent = nullptr;
    TheAlert::show(Language::text("cant_cancel_pos"), Language::warningAlert(), TheAlert::OK, noParent,
                   {UserManager::sessionContext(), refundOthers});
}

} // namespace

void refundCardPaymentsOfSettlement(const QString &settlementNumber, const Callback<> &done)
{
    auto *login = UserManager::sessionContext();
    const auto startRefunds = [=](const QVariantList &transactions) {
        refundTransactionsIfPossible(RequiredCardReversals::fromTransactions(transactions), settlementNumber.toDouble(),
                                     done);
    };
    const auto fetchPayments = [=] {
        FyFacadeService::listAcountPayByCloseId(settlementNumber, {login, startRefunds});
    };
    // While an earlier refund is pending, the server still lists its payment, which would be refunded twice.
    const Num accountOfRefunds; // unset, because refunds of a settlement are stored without an account
    CardEntry::ensureNoCardPaymentPending({accountOfRefunds}, {login, fetchPayments});
}

void refundUnpostedPayments(const QList<CardPayment> &payments, const Callback<CardPayment> &onPaymentRefunded,
                            const Callback<> &done)
{
    if (payments.isEmpty())
        return done();
    const auto payment = payments.first();
    const auto handleRefund = [=](const CardPayment &refund) {
        CardPayments::instance()->deleteStoredPayments({payment, refund}); // neither will be posted
        // Reported before the next refund starts, so the caller knows about this one even if a
        // later one fails and `done` is never called.
        onPaymentRefunded(payment);
        refundUnpostedPayments(payments.mid(1), onPaymentRefunded, done);
    };
    CardEntry::makePayment(CardPayment::makeRefundOfUnposted(payment), {CardPayments::instance(), handleRefund},
                           createCardErrorAlertHandler());
}
