#include "ui/report/page_zoom.h"

#include <algorithm>

static double clampZoom(double factor) { return std::clamp(factor, PageZoom::steps[0], *std::rbegin(PageZoom::steps)); }

PageZoom PageZoom::fromHotelOption(const QString &option)
{
    const auto factor = option.toDouble();
    if (factor == 0 || !std::isfinite(factor))
        return {};
    return {None, std::round(clampZoom(factor) * 100) / 100};
}

void PageZoom::changeByOneStep(bool larger)
{
    const auto above = std::upper_bound(std::begin(steps), std::end(steps), factor);
    const auto below = std::lower_bound(std::begin(steps), std::end(steps), factor);
    fit = None;
    if (larger && above != std::end(steps))
        factor = *above;
    if (!larger && below != std::begin(steps))
        factor = *std::prev(below);
}

void PageZoom::setFromText(QString text)
{
    text = text.section(u'%', 0, 0).trimmed();
    fit = None;
    bool isNumber = false;
    if (const double percent = text.toDouble(&isNumber); isNumber)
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
