#include "ui/dates/rp_date_pad.h"

#include "base/text/string_utils.h"
#include "ui/theme/theme.h"

void RPDatePad::addPriceToDatePad(const QList<RPVo> &prices)
{
    QHash<QDate, DayText> texts;
    for (const auto &price : prices) {
        const auto rgb = StringUtils::parseColour(price.priceColor);
        texts[price.date.date()] = {price.price, price.isPreview ? Theme::colour(Theme::Error)
                                                 : rgb           ? QColor::fromRgb(*rgb)
                                                                 : QColor()};
    }
    setDayTexts(texts);
}

QList<CalendarOrClockCell> RPDatePad::makeCells() const
{
    const int daysBeforeStart = start.dayOfWeek() % 7;
    auto cells = makeDayRangeCells(start.addDays(-daysBeforeStart), daysBeforeStart + actualDays(), selectedDay);
    for (int i = 0; i < daysBeforeStart; ++i)
        cells[i].enabled = false;
    return cells;
}
