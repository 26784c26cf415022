#pragma once

#include "base/callback.h"
#include "base/value.h"
#include "remote/fault.h"

#include <QVariantMap>

struct FMasterDto;

// The invoices that were issued for a stay and for the stays linked with it, and the total amount that they may have.
struct StayInvoices
{
    Num accnt; // id of the stay
    QVariantList invoicesOfStayAndLinked;
    Money maxSumOfInvoices = 0; // of all invoices together

    static void load(const FMasterDto &stay, const Callback<StayInvoices> &loaded, const Callback<Fault> &failed);
    // Saves a new or changed invoice. `entry` has the same keys as the rows of `invoicesOfStayAndLinked`. If the reply
    // gets lost and the user tries again, a new invoice isn't saved twice. `startedAt` is the time at which the user
    // started the entry.
    static void save(const FMasterDto &stay, const QVariantMap &entry, const QDateTime &startedAt,
                     const Callback<> &saved, const Callback<Fault> &failed);

    QVariantList invoicesOfStay() const; // without those for linked stays
    // Returns the sum of all valid invoices except `excluded`.
    Money invoicedAmount(const QVariantMap &excluded = {}) const;
    // Returns the amount for which invoices can still be issued. Returns 0 if more was invoiced than allowed, for
    // example because a settlement was reversed later.
    Money remainingAmount() const;
    // Whether the sum of all invoices doesn't exceed `maxSumOfInvoices` if `entry` is saved. Always true in hotels
    // without a limit.
    bool isTotalWithinLimit(const QVariantMap &entry) const;

    static QVariantList invoiceTypes();
};
