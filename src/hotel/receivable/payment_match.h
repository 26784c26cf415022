#pragma once

#include "hotel/receivable/receivable_entry.h"

// Lets the user assign payments to charges, so that both are settled. Every entry with a negative amount counts as a
// payment, for example a reversed charge.
class PaymentMatch
{
public:
    explicit PaymentMatch(const QList<ArAccount> &entries);

    // The open entries, the oldest first.
    const QList<ArAccount> charges, payments;

    // Selects whether a payment is used. If the remaining payments are no longer enough, the latest charges lose their
    // payments first.
    void setPaymentSelected(int payment, bool used);
    bool isUsed(int payment) const { return selectedPaymentFlags[payment]; }
    // Assigns an amount to a charge. It is limited to the charge's open amount, and to the rest of the used payments.
    void setCoveredAmount(int charge, Money amount);
    Money coveredAmount(int charge) const { return coveredAmounts[charge]; }
    void coverOldestCharges(); // assigns the used payments to the oldest charges

    Money selectedPaymentTotal() const { return selectedPaymentSum; }
    Money coveredAmount() const { return coveredSum; }
    Money remainingPaymentTotal() const { return selectedPaymentTotal() - coveredAmount(); }
    // Returns the result: for each charge, the payments that were assigned to it. The oldest payments are used first.
    QList<ArApplyDetailDto> paymentAssignments() const;

private:
    QList<bool> selectedPaymentFlags;
    QList<Money> coveredAmounts;
    Money selectedPaymentSum = 0, coveredSum = 0;
};
