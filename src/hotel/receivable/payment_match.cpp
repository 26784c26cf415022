#include "hotel/receivable/payment_match.h"

// Returns the open charges or payments, the oldest first.
static QList<ArAccount> filterOpenEntries(QList<ArAccount> entries, bool isCharge)
{
    entries.removeIf([=](const ArAccount &entry) {
        return entry.entryOpenAmount() == Money(0) || (entry.entryOpenAmount() > Money(0)) != isCharge;
    });
    std::ranges::stable_sort(entries, {}, &ArAccount::bizDate);
    return entries;
}

PaymentMatch::PaymentMatch(const QList<ArAccount> &entries)
    : charges(filterOpenEntries(entries, true))
    , payments(filterOpenEntries(entries, false))
    , selectedPaymentFlags(payments.size())
    , coveredAmounts(charges.size(), 0)
{}

void PaymentMatch::setPaymentSelected(int payment, bool isUsed)
{
    if (selectedPaymentFlags[payment] == isUsed)
        return;
    selectedPaymentFlags[payment] = isUsed;
    selectedPaymentSum += isUsed ? -payments[payment].entryOpenAmount() : payments[payment].entryOpenAmount();
    for (int charge = int(charges.size()) - 1; remainingPaymentTotal() < Money(0); --charge)
        setCoveredAmount(charge, std::max(Money(0), coveredAmounts[charge] + remainingPaymentTotal()));
}

void PaymentMatch::setCoveredAmount(int charge, Money amount)
{
    coveredSum -= coveredAmounts[charge];
    coveredAmounts[charge] =
        std::max(Money(0), std::min({amount, charges[charge].entryOpenAmount(), remainingPaymentTotal()}));
    coveredSum += coveredAmounts[charge];
}

void PaymentMatch::coverOldestCharges()
{
    for (int charge = 0; charge < charges.size(); ++charge)
        setCoveredAmount(charge, 0);
    for (int charge = 0; charge < charges.size() && remainingPaymentTotal() > Money(0); ++charge)
        setCoveredAmount(charge, charges[charge].entryOpenAmount());
}

QList<ArApplyDetailDto> PaymentMatch::paymentAssignments() const
{
    QList<ArApplyDetailDto> pairs;
    int payment = 0;
    Money remainingPayment = 0;
    for (int charge = 0; charge < charges.size(); ++charge)
        for (auto uncoveredAmount = coveredAmounts[charge]; uncoveredAmount > Money(0);) {
            while (remainingPayment == Money(0)) {
                while (!selectedPaymentFlags[payment])
                    ++payment;
                remainingPayment = -payments[payment++].entryOpenAmount();
            }
            const auto part = std::min(uncoveredAmount, remainingPayment);
            ArApplyDetailDto pair;
            pair.accnt = charges[charge].accnt.toDouble();
            pair.number = charges[charge].number.toDouble();
            pair.inumber = payments[payment - 1].number.toDouble();
            pair.charge = pair.pay = part.toDouble();
            pairs << pair;
            uncoveredAmount -= part;
            remainingPayment -= part;
        }
    return pairs;
}
