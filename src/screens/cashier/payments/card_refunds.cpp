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
        if (fault.text.isEmpty())
            return;
        auto title = Language::infoAlert();
        if (!fault.isPending)
            title = fault.titleWithCode(Language::text("vuz_trade_failure"));
        TheAlert::show(fault.text, title);
    };
    return {CardPayments::instance(), showError};
}

void refundCardPaymentsOneByOne(QVariantList transactions, Num closeId, const Callback<> &done)
{
    if (transactions.isEmpty())
        return done();
    const auto refund = CardPayment::makeReversalOfTransaction(transactions.takeFirst(), closeId);
    const auto refundNextCard = [=](const CardPayment &) { refundCardPaymentsOneByOne(transactions, closeId, done); };
    CardEntry::promptEntryModeAndProcessPayment(refund, {CardPayments::instance(), refundNextCard},
                                                createCardErrorAlertHandler());
}

} // namespace

void refundCardPaymentsOfSettlement(const QString &closeId, const Callback<> &done)
{
    auto *login = UserManager::sessionContext();
    const auto startRefunds = [=](const QVariantList &transactions) {
        const auto cardReversal = RequiredCardReversals::fromTransactions(transactions);
        if (cardReversal.hasIrreversiblePayment) {
            TheAlert::show(Language::text("cant_done_code"));
            return;
        }
        const auto refund = [=] {
            refundCardPaymentsOneByOne(cardReversal.transactionsToReverse, closeId.toDouble(), done);
        };
        const auto confirmAndRefund = [=] {
            const auto question = cardReversal.confirmationText();
            if (question.isEmpty())
                refund();
            else
                TheAlert::confirm(question, {login, refund});
        };
        if (!cardReversal.needsManualReversal)
            return confirmAndRefund();
        TheAlert::show(Language::text("cant_cancel_pos"), Language::warningAlert(), TheAlert::OK, nullptr,
                       {login, [confirmAndRefund](TheAlert::Button) { confirmAndRefund(); }});
    };
    // The server's list omits payments that were already refunded. If a refund were still pending, its payment would be
    // listed and refunded again. These refunds are stored without an account.
    const Num noAccount;
    const auto fetchPayments = [=] { FyFacadeService::listAcountPayByCloseId(closeId, {login, startRefunds}); };
    CardEntry::ensureNoCardPaymentPending({noAccount}, {login, fetchPayments});
}

void refundUnpostedPayments(const QList<CardPayment> &payments, const Callback<CardPayment> &onRefund,
                            const Callback<> &done)
{
    if (payments.isEmpty())
        return done();
    const auto payment = payments.first();
    const auto handleRefund = [=](const CardPayment &refund) {
        CardPayments::instance()->deleteStoredPayments({payment, refund});
        onRefund(payment);
        refundUnpostedPayments(payments.mid(1), onRefund, done);
    };
    CardEntry::promptEntryModeAndProcessPayment(CardPayment::makeRefundOfUnposted(payment),
                                                {CardPayments::instance(), handleRefund},
                                                createCardErrorAlertHandler());
}
