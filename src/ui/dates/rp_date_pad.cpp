#include "ui/dates/rp_date_pad.h"

#include "base/text/string_utils.h"
#include "ui/theme/theme.h"

void RPDatePad::addPriceToDatePad(const QList<RPVo> &prices)
{
    QHash<QDate, DayText> texts;
    for (const auto &price : prices) {
        const auto rgb = StringUtils::parseColour(price.priceColor);
        const auto colourOfPrice = rgb ? QColor::fromRgb(*rgb) : QColor();
        texts[price.date.date()] = {price.price, price.isPreview ? Theme::colour(Theme::Error) : colourOfPrice};
    }
    setDayTexts(texts);
}

QList<CalendarOrClockCell> RPDatePad::makeCells() const
{
    const int daysSinceSunday = start.dayOfWeek() % 7;
    auto cells = makeDayRangeCells(start.addDays(-daysSinceSunday), daysSinceSunday + actualDays(), selectedDay);
    for (int i = 0; i < daysSinceSunday; ++i)
        cells[i].enabled = false;
    return cells;
}
