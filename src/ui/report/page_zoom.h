#pragma once

#include <QLocale>
#include <QSizeF>
#include <QString>

#include <cmath>

// How large a page is shown: 1 is its actual size.
struct PageZoom
{
    enum Fit { None = -1, ActualSize, WholePage, PageWidth } fit = ActualSize;
    double factor = 1;

    static constexpr double steps[] = {0.5, 0.75, 1, 1.25, 1.5, 1.75, 2, 3, 4, 6, 8};

    // What the hotel wants to begin with; the actual size without a number.
    static PageZoom fromOption(const QString &option);
    // To the next larger or smaller step.
    void step(bool larger);
    // What was typed: "150" or "150%".
    void setFromText(QString text);
    // Follows the room that there is, where it is to fit.
    void fitTo(const QSizeF &page, const QSizeF &room);
    QString text() const
    {
        return QString::number(std::round(factor * 1000) / 10, 'f', QLocale::FloatingPointShortest) + u'%';
    }
};
