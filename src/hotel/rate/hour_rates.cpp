#include "hotel/rate/hour_rates.h"

#include "moc_hour_rates.cpp"

RECORDS(DayUseCheckDto)

bool isOpen(const QString &openTime, const QTime &arrival)
{
    const auto windows = openTime.split(',', Qt::SkipEmptyParts);
    const auto time = [](const QString &text) { return QTime::fromString(text.trimmed(), "H:mm"); };
    return windows.isEmpty() || std::any_of(windows.begin(), windows.end(), [&](const QString &window) {
               return arrival >= time(window.section('-', 0, 0)) && arrival <= time(window.section('-', 1, 1));
           });
}
