#include "hotel/price/price_chart_data.h"

#include "base/date_utils.h"
#include "base/record.h"

static const QLatin1String tooltipValueSuffix("Rem");

PriceChartData PriceChartData::fromRows(QVariantList rows)
{
    const auto rowDate = [](const QVariant &row) { return DateUtils::parseDateString(value(row, "date").toString()); };
    std::stable_sort(rows.begin(), rows.end(),
                     [&](const QVariant &a, const QVariant &b) { return rowDate(a).date() < rowDate(b).date(); });
    PriceChartData chart{rows, {}};
    for (const auto &row : rows)
        for (const auto &key : row.toMap().keys()) {
            const bool isSeries = key != u"date" && !key.contains(tooltipValueSuffix);
            if (isSeries && !chart.seriesNames.contains(key))
                chart.seriesNames += key;
        }
    return chart;
}

QString PriceChartData::tooltip(const QVariant &row, const QString &series)
{
    const auto values = row.toMap();
    const auto valueText = [&](const QString &name) {
        const auto value = values.value(name);
        return value.typeId() == QMetaType::Double ? Num(value.toDouble()).toString() : value.toString();
    };
    const auto secondName = series + tooltipValueSuffix;
    const auto secondValue = values.contains(secondName) ? '/' + valueText(secondName) : QString();
    return valueText("date") + series + ':' + valueText(series) + secondValue; // "2024-05-01Standard:380/12"
}
