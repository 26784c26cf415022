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
    return {CardPayments::instance(), [](const CardPaymentError &fault) {
                if (!fault.text.isEmpty())
                    TheAlert::show(fault.text, fault.isPending
                                                   ? Language::infoAlert()
                                                   : fault.titleWithCode(Language::text("vuz_trade_failure")));
            }};
}

void refundCardPaymentsOneByOne(QVariantList rows, Num closeId, const Callback<> &done)
{
    if (rows.isEmpty())
        return done();
    const auto payment = CardPayment::makeReversalOfTransaction(rows.takeFirst(), closeId);
    const auto refundNextCard = [=](const CardPayment &) { refundCardPaymentsOneByOne(rows, closeId, done); };
    CardEntry::promptEntryModeAndProcessPayment(payment, {CardPayments::instance(), refundNextCard},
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
        const Callback<> refund{
            login, [=] { refundCardPaymentsOneByOne(cardReversal.transactionsToReverse, closeId.toDouble(), done); }};
        const Callback<> confirmAndRefund{login, [=] {
                                              const auto question = cardReversal.confirmationText();
                                              if (question.isEmpty())
                                                  refund();
                                              else
                                                  TheAlert::confirm(question, refund);
                                          }};
        if (!cardReversal.needsManualReversal)
            return confirmAndRefund();
        TheAlert::show(Language::text("cant_cancel_pos"), Language::warningAlert(), TheAlert::OK, nullptr,
                       {login, [confirmAndRefund](TheAlert::Button) { confirmAndRefund(); }});
    };
    // The server's list omits payments that were already refunded. If a refund were still pending, its payment would be
    // listed and refunded again. These refunds are stored without an account.
    CardEntry::ensureNoCardPaymentPending({Num()},
                                          {login, [=] {
                                               FyFacadeService::listAcountPayByCloseId(closeId, {login, startRefunds});
                                           }});
}

void refundUnpostedPayments(const QList<CardPayment> &payments, const Callback<CardPayment> &onRefund,
                            const Callback<> &done)
{
    if (payments.isEmpty())
        return done();
    const auto payment = payments.first();
    CardEntry::promptEntryModeAndProcessPayment(CardPayment::makeRefundOfUnposted(payment),
                                                {CardPayments::instance(),
                                                 [=](const CardPayment &refund) {
                                                     CardPayments::instance()->deleteStoredPayments({payment, refund});
                                                     onRefund(payment);
                                                     refundUnpostedPayments(payments.mid(1), onRefund, done);
                                                 }},
                                                createCardErrorAlertHandler());
}
