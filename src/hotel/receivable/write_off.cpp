#include "hotel/receivable/write_off.h"

// The oldest first, however they were listed.
static QList<ArAccount> thoseOwed(QList<ArAccount> entries, bool byCompany)
{
    entries.removeIf(
        [=](const ArAccount &entry) { return entry.owed() == Money(0) || (entry.owed() > Money(0)) != byCompany; });
    std::ranges::stable_sort(entries, {}, &ArAccount::bizDate);
    return entries;
}

WriteOff::WriteOff(const QList<ArAccount> &entries)
    : charges(thoseOwed(entries, true))
    , payments(thoseOwed(entries, false))
    , used(payments.size())
    , amounts(charges.size(), 0)
{}

void WriteOff::use(int payment, bool isUsed)
{
    if (std::exchange(used[payment], isUsed) == isUsed)
        return;
    sumGiven += isUsed ? -payments[payment].owed() : payments[payment].owed();
    for (int charge = int(charges.size()) - 1; rest() < Money(0); --charge)
        cover(charge, std::max(Money(0), amounts[charge] + rest()));
}

void WriteOff::cover(int charge, Money amount)
{
    sumCovered -= std::exchange(amounts[charge], 0);
    amounts[charge] = std::max(Money(0), std::min({amount, charges[charge].owed(), rest()}));
    sumCovered += amounts[charge];
}

void WriteOff::coverOldest()
{
    for (int charge = 0; charge < charges.size(); ++charge)
        cover(charge, 0);
    for (int charge = 0; charge < charges.size() && rest() > Money(0); ++charge)
        cover(charge, charges[charge].owed());
}

QList<ArApplyDetailDto> WriteOff::pairs() const
{
    QList<ArApplyDetailDto> pairs;
    int payment = 0;
    Money left = 0;
    for (int charge = 0; charge < charges.size(); ++charge)
        for (auto open = amounts[charge]; open > Money(0);) {
            while (left == Money(0)) {
                while (!used[payment])
                    ++payment;
                left = -payments[payment++].owed();
            }
            const auto part = std::min(open, left);
            ArApplyDetailDto pair;
            pair.accnt = charges[charge].accnt.toDouble();
            pair.number = charges[charge].number.toDouble();
            pair.inumber = payments[payment - 1].number.toDouble();
            pair.charge = pair.pay = part.toDouble();
            pairs << pair;
            open -= part;
            left -= part;
        }
    return pairs;
}
