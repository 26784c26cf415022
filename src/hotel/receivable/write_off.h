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
    void setUsed(int payment, bool used);
    bool isUsed(int payment) const { return used[payment]; }
    // Assigns an amount to a charge. It is limited to the charge's open amount, and to the rest of the used payments.
    void cover(int charge, Money amount);
    Money covered(int charge) const { return coveredAmounts[charge]; }
    void coverOldest(); // assigns the used payments to the oldest charges

    Money usedPaymentTotal() const { return usedPaymentSum; }
    Money covered() const { return coveredSum; }
    Money remaining() const { return usedPaymentTotal() - covered(); }
    // Returns the result: for each charge, the payments that were assigned to it. The oldest payments are used first.
    QList<ArApplyDetailDto> pairs() const;

private:
    QList<bool> used;
    QList<Money> coveredAmounts;
    Money usedPaymentSum = 0, coveredSum = 0;
};
