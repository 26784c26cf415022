#pragma once

#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"

struct ReceivableTotals
{
    Money charge = 0, matchedChargeAmount = 0, pay = 0, matchedPaymentAmount = 0, openAmount = 0;

    static ReceivableTotals sumOfEntries(const QList<ArAccount> &entries);
};

// The receivable account that is shown on the screen, with its entries and those that the user has selected.
struct ShownReceivable
{
    ArAccountDto account;
    QList<ArAccount> entries; // all open entries, even if the screen shows a filtered list
    QList<ArAccount> selectedEntries;
    bool onlyOpenEntries = true;   // the screen shows only open entries, which some operations require
    bool areEntriesLoaded = false; // the entries were fetched from the server

    bool isActive() const { return !account.isNew() && !account.isClosed(); }
    // Return the key of an error text if the operation isn't possible, otherwise an empty string.
    QString transferError() const;
    QString paymentMatchError() const;
    // Whether the account can be closed, because nothing is owed and no entry is open.
    bool canCloseAccount() const;
    const QList<ArAccount> &entriesToMatch() const { return selectedEntries.isEmpty() ? entries : selectedEntries; }
    QList<ArAccount> selectedUnauditedEntries() const;
    // Returns the date of the oldest charge that isn't paid yet.
    QDate oldestDebtDate() const;
};

// The user's search criteria for entries. Without both dates, no entry is found; these days are included. A text that
// isn't set matches all entries.
struct ReceivableEntryFilter : Record
{
    Q_GADGET
    FIELD(QString, dateType, "bizDateT") // "creDateT" for the day of creation, "genDateT" for the day of posting
    FIELDS(QDateTime, dateBegin, dateEnd)
    FIELDS(QString, user, cashier, rmno, guestName, taNo)
    FIELD(QString, mon) // amount of the charge or payment

    QList<ArAccount> filterEntries(const QList<ArAccount> &entries) const;
};
