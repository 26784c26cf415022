#pragma once

#include <QLocale>
#include <QSizeF>
#include <QString>

#include <cmath>

// The zoom factor of a page; 1 is its actual size.
struct PageZoom
{
    // Which size the page keeps when the window changes. The values are the positions of the buttons in the toolbar.
    // None: the page keeps the `factor` that the user has chosen.
    enum Fit { None = -1, ActualSize, WholePage, PageWidth } fit = ActualSize;
    double factor = 1;

    static constexpr double steps[] = {0.5, 0.75, 1, 1.25, 1.5, 1.75, 2, 3, 4, 6, 8};

    // Returns the zoom that the hotel's option defines, or the actual size if the option isn't a number.
    static PageZoom fromHotelOption(const QString &option);
    // Change the zoom to the next larger or smaller of the `steps`.
    void zoomIn();
    void zoomOut();
    // Sets the zoom to the percentage that the user has typed, such as "150" or "150%".
    void setFromText(QString text);
    // Computes the factor for `fit`, so that the page or its width fills the `availableSize`. Does nothing if
    // `fit` is None.
    void fitTo(const QSizeF &page, const QSizeF &availableSize);
    // Returns the percentage with at most one decimal, such as "112.5%".
    QString text() const
    {
        return QString::number(std::round(factor * 1000) / 10, 'f', QLocale::FloatingPointShortest) + u'%';
    }
};
