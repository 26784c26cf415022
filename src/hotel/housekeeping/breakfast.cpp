#include "hotel/housekeeping/breakfast.h"

#include "moc_breakfast.cpp"

RECORDS(PosBfStation, PackageBfDetail, BreakFastNumDto, BreakFastGuestInfoDto, PosBfCost)

static double parseQuantity(const QString &text)
{
    bool isNumber = true;
    const double number = text.trimmed().isEmpty() ? 0 : text.toDouble(&isNumber);
    return isNumber ? number : std::nan(""); // shown as "NaN"
}

static double parseAndSubtractQuantities(const QString &all, const QString &used)
{
    const double difference = parseQuantity(all) - parseQuantity(used);
    return std::round(difference * 1e6) / 1e6; // without rounding errors such as 0.30000000000000004
}

double PackageBfDetail::remainingPortions() const { return parseAndSubtractQuantities(quantity, quantityUsed); }

QString remainingQuantityText(const QString &all, const QString &used)
{
    const double remaining = parseAndSubtractQuantities(all, used);
    return std::isnan(remaining) ? QStringLiteral("NaN") : QString::number(remaining, 'g', 15);
}
