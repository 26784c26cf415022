#include "hotel/cashier/card_slips.h"

#include "base/text/language.h"

#include "moc_card_slips.cpp"

RECORDS(SignRequisitions, FuiouCheckBill)

RequiredCardReversals RequiredCardReversals::fromTransactions(const QVariantList &transactions)
{
    RequiredCardReversals reversal;
    for (const auto &row : transactions) {
        const auto type = value(row, "type").toString();
        const bool payment = type == u'A', preAuth = type == u"C";
        reversal.paymentCount += payment;
        reversal.preAuthCount += preAuth;
        reversal.needsManualReversal |= type == u'Z';
        reversal.hasIrreversiblePayment |= payment && value(row, "channel").toString() == u'D';
        if (payment || preAuth)
            reversal.transactionsToReverse += row;
    }
    return reversal;
}

QString RequiredCardReversals::confirmationText() const
{
    if (paymentCount && preAuthCount)
        return Language::text("revoCheck_info3", paymentCount, preAuthCount);
    if (paymentCount)
        return Language::text("revoCheck_info1", paymentCount);
    return preAuthCount ? Language::text("revoCheck_info2", preAuthCount) : QString();
}
