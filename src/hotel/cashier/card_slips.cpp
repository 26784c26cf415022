#include "hotel/cashier/card_slips.h"

#include "base/text/language.h"

#include "moc_card_slips.cpp"

RECORDS(SignRequisitions, FuiouCheckBill)

static constexpr QLatin1String irreversiblePaymentChannel{"D"}; // a value of `channel`, see PosSt

RequiredCardReversals RequiredCardReversals::fromTransactions(const QVariantList &transactions)
{
    RequiredCardReversals reversal;
    for (const auto &row : transactions) {
        const auto type = value(row, "type").toString();
        if (type == Payment) {
            ++reversal.paymentCount;
            reversal.transactionsToReverse += row;
            if (value(row, "channel").toString() == irreversiblePaymentChannel)
                reversal.hasIrreversiblePayment = true;
        } else if (type == CapturedHold) {
            ++reversal.capturedHoldCount;
            reversal.transactionsToReverse += row;
        } else if (type == OtherPayment) {
            reversal.needsManualReversal = true;
        }
    }
    return reversal;
}

QString RequiredCardReversals::confirmationText() const
{
    // "Card payments to cancel on the terminal: 2. Continue?"
    if (paymentCount && capturedHoldCount)
        return Language::text("revoCheck_info3", paymentCount, capturedHoldCount);
    if (paymentCount)
        return Language::text("revoCheck_info1", paymentCount);
    return capturedHoldCount ? Language::text("revoCheck_info2", capturedHoldCount) : QString();
}
