#include "hotel/price/price_chart_data.h"

#include "base/date_utils.h"
#include "base/record.h"

PriceChartData PriceChartData::fromRows(QVariantList rows)
{
    const auto rowDate = [](const QVariant &row) { return DateUtils::parseDateString(value(row, "date").toString()); };
    std::stable_sort(rows.begin(), rows.end(),
                     [&](const QVariant &a, const QVariant &b) { return rowDate(a).date() < rowDate(b).date(); });
    PriceChartData chart{rows, {}};
    for (const auto &row : rows)
        for (const auto &name : row.toMap().keys())
            if (name != u"date" && !name.contains(QLatin1String("Rem")) && !chart.seriesNames.contains(name))
                chart.seriesNames += name;
    return chart;
}

QString PriceChartData::tooltip(const QVariant &row, const QString &series)
{
    const auto values = row.toMap();
    const auto valueText = [&](const QString &name) {
        const auto figure = values.value(name);
        return figure.typeId() == QMetaType::Double ? Num(figure.toDouble()).toString() : figure.toString();
    };
    const auto secondKey = series + "Rem";
    return valueText("date") + series + ':' + valueText(series) +
           (values.contains(secondKey) ? '/' + valueText(secondKey) : QString());
}
