#pragma once

#include <QStringList>
#include <QVariant>

// The data of a line chart with a value for each day. Each row is a map with its `date` and a value for each series,
// whose key is the name of the series. The same key with the suffix "Rem" contains a second value, which is only shown
// in the tooltip.
struct PriceChartData
{
    QVariantList dailyRows; // sorted by date
    QStringList seriesNames;

    static PriceChartData fromRows(QVariantList rows);
    // Returns, for example, "2024-05-01Standard:380/12", with the second value after the "/".
    static QString tooltip(const QVariant &row, const QString &series);
};
