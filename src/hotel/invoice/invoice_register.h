#pragma once

#include "base/reply.h"
#include "hotel/invoice/receipt.h"
#include "remote/fault.h"

struct FMasterDto;

// What was invoiced of a stay's charges, and what still may be. Linked stays are counted together.
struct InvoiceRegister
{
    Num accnt;
    QVariantList rows; // of all their invoices, as the hotel lists them
    Money invoiceable = 0;

    static void load(const FMasterDto &stay, const Reply<InvoiceRegister> &loaded, const Reply<Fault> &failed);

    QVariantList own() const; // invoices of this stay
    Money invoiced(const QVariant &besides = {}) const;
    Money rest() const; // never below zero: a settlement may have been taken back since
    // Whether an invoice over the amount keeps within that, in place of an earlier one. Not every hotel minds.
    bool allows(Money amount, const QVariant &earlier = {}) const;
    // Whether the invoice arrived, though its answer didn't.
    bool has(const QVariantMap &entry) const;

    // Both records of an invoice, from an entry whose fields are named like those of a row.
    static Receipt receiptOf(Num accnt, const QVariantMap &entry);
    static ReceiptDto lineOf(const QVariantMap &entry);
    static QVariantList types();
};
