#include "ui/report/page_zoom.h"

#include <algorithm>

static double clampZoom(double factor)
{
    const double smallest = *std::begin(PageZoom::steps), largest = *std::rbegin(PageZoom::steps);
    return std::clamp(factor, smallest, largest);
}

PageZoom PageZoom::fromHotelOption(const QString &option)
{
    const auto factor = option.toDouble(); // 0 if the option isn't a number
    if (factor == 0 || !std::isfinite(factor))
        return {};
    return {None, std::round(clampZoom(factor) * 100) / 100}; // a whole percentage
}

void PageZoom::zoomIn()
{
    fit = None;
    const auto nextLarger = std::upper_bound(std::begin(steps), std::end(steps), factor);
    if (nextLarger != std::end(steps))
        factor = *nextLarger;
}

void PageZoom::zoomOut()
{
    fit = None;
    const auto sameOrLarger = std::lower_bound(std::begin(steps), std::end(steps), factor);
    if (sameOrLarger != std::begin(steps))
        factor = *std::prev(sameOrLarger);
}

void PageZoom::setFromText(QString text)
{
    text = text.section(u'%', 0, 0).trimmed();
    fit = None;
    bool isNumber = false;
    const double percent = text.toDouble(&isNumber);
    if (isNumber)
        factor = clampZoom(percent / 100);
}

void PageZoom::fitTo(const QSizeF &page, const QSizeF &availableSize)
{
    if (fit == ActualSize)
        factor = 1;
    constexpr double minFactor = 0.1; // if the window is very small
    if (fit == WholePage)
        factor = std::max(minFactor, availableSize.height() / page.height());
    if (fit == PageWidth)
        factor = std::max(minFactor, availableSize.width() / page.width());
}
