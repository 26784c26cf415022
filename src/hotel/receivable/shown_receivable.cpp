/*
 * Sums up entries, decides which operations the shown account allows, and filters entry lists. The
 * checks only read the account, its open entries and the selection, so these must be up to date
 * before a check is called. Transfers look at the selection alone, while matching falls back to
 * all open entries if nothing is selected. The filter works on any list passed to it and leaves
 * that list unchanged.
 */
#include "hotel/receivable/shown_receivable.h"

#include "local/codes/payment_kind.h"

#include "moc_shown_receivable.cpp"

RECORDS(ReceivableEntryFilter)

ReceivableTotals ReceivableTotals::sumOfEntries(const QList<ArAccount> &entries)
{
    ReceivableTotals sum;
    for (const auto &entry : entries) {
        const auto &matchedCharge = entry.charge9, &matchedPayment = entry.pay9;
        sum.charge += entry.entryChargeAmount();
        sum.matchedChargeAmount += matchedCharge.toDouble();
        sum.pay += entry.entryPaymentAmount();
        sum.matchedPaymentAmount += matchedPayment.toDouble();
        // Open payments are negative, so this is a net sum: a charge with 70 open and a payment
        // with 30 left give 40.
        sum.openAmount += entry.entryOpenAmount();
    }
    return sum;
}

QString ShownReceivable::transferError() const
{
    // The first entry that fails decides the message. An empty selection passes the loop and is
    // reported after it.
    for (const auto &entry : selectedEntries) {
        if (!entry.isEntryAudited())
            return "unShenHe_select"; // "Some of the selected lines aren't approved."
        if (ScanPayUtils::isScanPay(entry.taCode))
            return "ar_scan_stays"; // "Payments by phone can't be transferred."
    }
    return selectedEntries.isEmpty() ? "select_effect_account" : ""; // "Select a valid folio line."
}

QString ShownReceivable::paymentMatchError() const
{
    // Entries without an audit tag pass here, although transferError() rejects them.
    const bool isAuditPending = std::ranges::any_of(entriesToMatch(), &ArAccount::isEntryAuditPending);
    return isAuditPending ? "is_hander_shenhe" : ""; // "Entries that aren't approved can't be matched. ..."
}

bool ShownReceivable::canCloseAccount() const
{
    bool isNumber = false;
    const Money balance = account.balance.toDouble(&isNumber);
    const bool isSettled = account.balance.isEmpty() || (isNumber && balance == Money(0));
    // Before loading, an empty list doesn't prove that nothing is open.
    const bool mayHaveOpenEntries = !areEntriesLoaded || !entries.isEmpty(); // `entries` only contains open ones
    return isActive() && isSettled && !mayHaveOpenEntries;
}

QList<ArAccount> ShownReceivable::selectedUnauditedEntries() const
{
    auto remainingEntries = selectedEntries;
    remainingEntries.removeIf([](const ArAccount &entry) { return entry.isEntryAudited(); });
    return remainingEntries;
}

QDate ShownReceivable::oldestDebtDate() const
{
    QDate oldestDay;
    for (const auto &entry : entries) {
        const auto day = entry.bizDate.date();
        const bool isOpenCharge = entry.entryOpenAmount() > Money(0);
        // An invalid QDate sorts before all real days, so without the isValid() check no day would
        // ever be taken. If no charge is open, the result stays invalid.
        if (isOpenCharge && (!oldestDay.isValid() || day < oldestDay))
            oldestDay = day;
    }
    return oldestDay;
}

QList<ArAccount> ReceivableEntryFilter::filterEntries(const QList<ArAccount> &entries) const
{
    if (!dateBegin.isValid() || !dateEnd.isValid())
        return {};
    const std::pair<QString, QString ArAccount::*> textCriteria[] = {{user, &ArAccount::createUser},
                                                                     {cashier, &ArAccount::cashier},
                                                                     {rmno, &ArAccount::rmno},
                                                                     {guestName, &ArAccount::guestName},
                                                                     {taNo, &ArAccount::taNo}};
    // The text of a field that isn't set can also be "null".
    const auto isCriterionSet = [](const QString &text) { return !text.trimmed().isEmpty() && text != u"null"; };
    // The user has selected whether the period is for the business date, the day of creation or the day of posting.
    const auto dayOfEntry = [this](const ArAccount &entry) {
        // An unknown `dateType` gives an invalid day, which excludes the entry.
        if (dateType == u"bizDateT")
            return entry.bizDate.date();
        if (dateType == u"creDateT")
            return entry.createDatetime.date();
        return dateType == u"genDateT" ? entry.genDate.date() : QDate();
    };
    const auto &amountText = mon;
    const Money amount = amountText.toDouble();
    auto found = entries;
    found.removeIf([&](const ArAccount &entry) {
        const auto day = dayOfEntry(entry);
        // Only the days are compared, so an entry made at 18:00 on the last day is still included.
        const bool isInPeriod = day.isValid() && day >= dateBegin.date() && day <= dateEnd.date();
        const bool matchesTexts = std::ranges::all_of(textCriteria, [&](const auto &criterion) {
            const auto &[text, field] = criterion;
            // The comparison is exact, including case and surrounding spaces; trimming only serves
            // to detect a blank criterion.
            return !isCriterionSet(text) || entry.*field == text;
        });
        // The totals are compared: a `charge` of 80 with a `charge0` of 20 is found by 100, not by
        // 80.
        const bool hasAmount =
            !isCriterionSet(amountText) || entry.entryChargeAmount() == amount || entry.entryPaymentAmount() == amount;
        return !isInPeriod || !matchesTexts || !hasAmount;
    });
    return found;
}
