#include "hotel/receivable/payment_match.h"

static QList<ArAccount> sortOldestFirst(QList<ArAccount> entries)
{
    std::ranges::stable_sort(entries, {}, &ArAccount::bizDate);
    return entries;
}

static QList<ArAccount> openCharges(QList<ArAccount> entries)
{
    entries.removeIf([](const ArAccount &entry) { return entry.entryOpenAmount() <= Money(0); });
    return sortOldestFirst(entries);
}

static QList<ArAccount> openPayments(QList<ArAccount> entries)
{
    entries.removeIf([](const ArAccount &entry) { return entry.entryOpenAmount() >= Money(0); });
    return sortOldestFirst(entries);
}

PaymentMatch::PaymentMatch(const QList<ArAccount> &entries)
    : charges(openCharges(entries))
    , payments(openPayments(entries))
    , selectedPaymentFlags(payments.size())
    , coveredAmounts(charges.size(), 0)
{}

void PaymentMatch::setPaymentSelected(int payment, bool isSelected)
{
    if (selectedPaymentFlags[payment] == isSelected)
        return;
    selectedPaymentFlags[payment] = isSelected;
    const auto amount = -payments[payment].entryOpenAmount(); // the open amount of a payment is negative
    selectedPaymentSum += isSelected ? amount : -amount;
    // If more is covered than the selected payments allow, reduces the latest charges until the payments are enough.
    for (int charge = int(charges.size()) - 1; charge >= 0 && remainingPaymentTotal() < Money(0); --charge) {
        const auto missingAmount = -remainingPaymentTotal();
        setCoveredAmount(charge, std::max(Money(0), coveredAmounts[charge] - missingAmount));
    }
}

void PaymentMatch::setCoveredAmount(int charge, Money amount)
{
    coveredSum -= coveredAmounts[charge]; // so that remainingPaymentTotal() contains what this charge has used
    const auto maxAmount = std::min(charges[charge].entryOpenAmount(), remainingPaymentTotal());
    coveredAmounts[charge] = std::max(Money(0), std::min(amount, maxAmount));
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
    int payment = -1;           // the selected payment that is being assigned
    Money remainingPayment = 0; // the part of it that isn't assigned yet
    for (int charge = 0; charge < charges.size(); ++charge) {
        auto unassignedAmount = coveredAmounts[charge];
        while (unassignedAmount > Money(0)) {
            if (remainingPayment == Money(0)) {
                // Takes the next selected payment. There is one, because coveredTotal() never exceeds their sum.
                payment = int(selectedPaymentFlags.indexOf(true, payment + 1));
                remainingPayment = -payments[payment].entryOpenAmount();
            }
            const auto part = std::min(unassignedAmount, remainingPayment);
            ArApplyDetailDto pair;
            pair.accnt = charges[charge].accnt.toDouble();
            pair.number = charges[charge].number.toDouble();
            pair.inumber = payments[payment].number.toDouble(); // here, `inumber` is the number of the payment
            pair.charge = pair.pay = part.toDouble();
            pairs << pair;
            unassignedAmount -= part;
            remainingPayment -= part;
        }
    }
    return pairs;
}
