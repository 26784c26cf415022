#pragma once

#include "hotel/receivable/receivable_entry.h"

// Lets the user assign payments to charges, so that both are settled ("written off"). Every entry with a negative
// amount counts as a payment, for example a reversed charge.
class WriteOff
{
public:
    explicit WriteOff(const QList<ArAccount> &entries);

    // The open entries, the oldest first.
    const QList<ArAccount> charges, payments;

    // Selects whether a payment is used. If the remaining payments are no longer enough, the latest charges lose their
    // payments first.
    void setPaymentUsed(int payment, bool used);
    bool isUsed(int payment) const { return usedPaymentFlags[payment]; }
    // Assigns an amount to a charge. It is limited to the charge's open amount, and to the rest of the used payments.
    void coverCharge(int charge, Money amount);
    Money coveredAmount(int charge) const { return coveredAmounts[charge]; }
    void coverOldestCharges(); // assigns the used payments to the oldest charges

    Money usedPaymentTotal() const { return usedPaymentSum; }
    Money coveredAmount() const { return coveredSum; }
    Money remainingPaymentAmount() const { return usedPaymentTotal() - coveredAmount(); }
    // Returns the result: for each charge, the payments that were assigned to it. The oldest payments are used first.
    QList<ArApplyDetailDto> paymentAssignments() const;

private:
    QList<bool> usedPaymentFlags;
    QList<Money> coveredAmounts;
    Money usedPaymentSum = 0, coveredSum = 0;
};
