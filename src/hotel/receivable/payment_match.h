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

    // In the next functions, `payment` and `charge` are indexes in these lists.

    // Selects or deselects a payment. If the selected payments are no longer enough for the amounts that were assigned
    // to charges, reduces these amounts, beginning with the latest charge.
    void setPaymentSelected(int payment, bool isSelected);
    bool isPaymentSelected(int payment) const { return selectedPaymentFlags[payment]; }
    // Assigns an amount to a charge. Assigns less if the open amount of the charge is lower, or if the rest of the
    // selected payments isn't enough.
    void setCoveredAmount(int charge, Money amount);
    Money coveredAmount(int charge) const { return coveredAmounts[charge]; }
    void coverOldestCharges(); // assigns the selected payments to the oldest charges

    Money selectedPaymentTotal() const { return selectedPaymentSum; }
    Money coveredTotal() const { return coveredSum; }
    Money remainingPaymentTotal() const { return selectedPaymentTotal() - coveredTotal(); }
    // Returns the result: for each charge, the payments that were assigned to it. The oldest payments are used first.
    QList<ArApplyDetailDto> paymentAssignments() const;

private:
    QList<bool> selectedPaymentFlags;
    QList<Money> coveredAmounts;
    Money selectedPaymentSum = 0, coveredSum = 0;
};
