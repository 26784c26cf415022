#pragma once

#include "base/callback.h"
#include "base/value.h"
#include "remote/fault.h"

#include <QVariantMap>

struct FMasterDto;

// What was invoiced of a stay's charges, and what still may be. Linked stays are counted together.
struct InvoiceRegister
{
    Num accnt;
    QVariantList rows; // of all their invoices, as the hotel lists them
    Money invoiceable = 0;

    static void load(const FMasterDto &stay, const Callback<InvoiceRegister> &loaded, const Callback<Fault> &failed);
    // Issues or changes one, with fields that are named like those of a row. A new one is issued once, however often it
    // is sent; the moment when it was begun tells it from a later one with its number.
    static void save(const FMasterDto &stay, const QVariantMap &entry, const QDateTime &begun, const Callback<> &saved,
                     const Callback<Fault> &failed);

    QVariantList ownInvoices() const; // invoices of this stay
    Money invoicedAmount(const QVariantMap &besides = {}) const;
    Money remainingAmount() const; // never below zero: a settlement may have been taken back since
    // Whether all keep within that with this one, in place of what it was. Not every hotel minds.
    bool isWithinLimit(const QVariantMap &entry) const;

    static QVariantList types();
};
