#pragma once

#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"

// What some entries come to, with the parts that are written off.
struct ReceivableTotals
{
    Money charge = 0, chargeWrittenOff = 0, pay = 0, payWrittenOff = 0, openAmount = 0;

    static ReceivableTotals of(const QList<ArAccount> &entries);
};

// The account that is shown, as its actions go by it. What was chosen belongs to this account and to no other.
struct ReceivableView
{
    ArAccountDto account;
    QList<ArAccount> entries; // that are open, whatever is listed
    QList<ArAccount> selectedEntries;
    bool onlyOpenEntries = true; // with all entries listed only some things can be done
    bool isLoaded = false;       // the hotel has answered

    bool isActive() const { return !account.isNew() && !account.isStopped(); }
    // Why not, or nothing.
    QString transferError() const;
    QString writeOffError() const;
    // Nothing is owed, and no entry is open.
    bool canClose() const;
    // Those to write off: the chosen ones, or all.
    const QList<ArAccount> &entriesToWriteOff() const { return selectedEntries.isEmpty() ? entries : selectedEntries; }
    QList<ArAccount> unaudited() const;
    // The first day of which something is owed.
    QDate oldestDebtDate() const;
};

// Chooses entries: all days count from the first to the last one, and whatever else is given must be the same.
struct EntryFilter : Record
{
    Q_GADGET
    FIELD(QString, dateType, "bizDateT") // "creDateT" when it was entered, "genDateT" when it was posted
    FIELDS(QDateTime, , dateBegin, dateEnd)
    FIELDS(QString, , user, cashier, rmno, guestName, taNo)
    FIELD(QString, mon) // charged or paid

    QList<ArAccount> apply(const QList<ArAccount> &entries) const;
};
