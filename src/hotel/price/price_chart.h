#pragma once

#include <QStringList>
#include <QVariant>

// Daily figures in a line for each series. A row has its `date` and a figure for each series; a second one, whose name
// ends in "Rem", shows in the tip only.
struct PriceChart
{
    QVariantList rows; // by date
    QStringList series;

    static PriceChart of(QVariantList rows);
    static QString tooltip(const QVariant &row, const QString &series);
};
