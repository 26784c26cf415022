#include "hotel/housekeeping/breakfast.h"

#include "moc_breakfast.cpp"

RECORDS(PosBfStation, PackageBfDetail, BreakFastNumDto, BreakFastGuestInfoDto, PosBfCost)

static double parseQuantity(const QString &text)
{
    bool isNumber = true;
    const double number = text.trimmed().isEmpty() ? 0 : text.toDouble(&isNumber);
    return isNumber ? number : std::nan("");
}

static double difference(const QString &all, const QString &used)
{
    return std::round((parseQuantity(all) - parseQuantity(used)) * 1e6) / 1e6;
}

double PackageBfDetail::remainingPortions() const { return difference(quantity, quantityUsed); }

QString remainingMeals(const QString &all, const QString &used)
{
    const double left = difference(all, used);
    return std::isnan(left) ? QStringLiteral("NaN") : QString::number(left, 'g', 15);
}
