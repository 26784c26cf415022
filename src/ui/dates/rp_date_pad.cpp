#include "ui/dates/rp_date_pad.h"

#include "base/text/string_utils.h"
#include "ui/theme/theme.h"

void RPDatePad::addPriceToDatePad(const QList<RPVo> &prices)
{
    QHash<QDate, DayText> texts;
    for (const auto &price : prices) {
        const auto rgb = StringUtils::parseColour(price.priceColor);
        const auto colourOfPrice = rgb ? QColor::fromRgb(*rgb) : QColor();
        const bool isUnsaved = price.isPreview;
        texts[price.date.date()] = {price.price, isUnsaved ? Theme::colour(Theme::Error) : colourOfPrice};
    }
    setDayTexts(texts);
}

// Returns the cells of whole weeks, from Sunday to Saturday.
QList<CalendarOrClockCell> RPDatePad::makeCells() const
{
    const int daysSinceSunday = start.dayOfWeek() % 7;
    auto cells = makeDayRangeCells(start.addDays(-daysSinceSunday), daysSinceSunday + actualDays(), selectedDay);
    for (int i = 0; i < daysSinceSunday; ++i) // the days before the start
        cells[i].enabled = false;
    return cells;
}
