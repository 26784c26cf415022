#pragma once

#include "hotel/receivable/receivable_entry.h"

// Which payments cover which charges of an account. Whatever stands against what is owed counts as a payment, as a
// charge that was taken back does.
class WriteOff
{
public:
    // The open entries.
    explicit WriteOff(const QList<ArAccount> &entries);

    const QList<ArAccount> charges, payments; // in the order in which they are covered

    // One that is given up leaves the last charges uncovered.
    void setUsed(int payment, bool used);
    bool isUsed(int payment) const { return used[payment]; }
    // As much as there is left of the payments, at most.
    void cover(int charge, Money amount);
    Money covered(int charge) const { return coveredAmounts[charge]; }
    void coverOldest();

    Money usedPaymentTotal() const { return usedPaymentSum; } // by the payments in use
    Money covered() const { return coveredSum; }
    Money remaining() const { return usedPaymentTotal() - covered(); }
    // A charge with the payment that covers it, each with its part; the oldest payment first.
    QList<ArApplyDetailDto> pairs() const;

private:
    QList<bool> used;
    QList<Money> coveredAmounts;
    Money usedPaymentSum = 0, coveredSum = 0;
};
