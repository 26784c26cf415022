#include "ui/dates/rp_date_pad.h"

#include "base/text/string_utils.h"
#include "ui/theme/theme.h"

void RPDatePad::addPriceToDatePad(const QList<RPVo> &prices)
{
    QHash<QDate, DayText> texts;
    for (const auto &price : prices) {
        const auto rgb = StringUtils::colour(price.priceColor);
        texts[price.date.date()] = {price.price, price.isPreview ? Theme::colour(Theme::Error)
                                                 : rgb           ? QColor::fromRgb(*rgb)
                                                                 : QColor()};
    }
    setTexts(texts);
}

QList<DayCell> RPDatePad::makeCells() const
{
    auto cells = windowCells(start, actualDays(), selected);
    QDate before = start;
    for (auto cell = cells.rend() - (start.dayOfWeek() % 7); cell != cells.rend(); ++cell) {
        cell->date = before = before.addDays(-1);
        cell->text = QString::number(before.day());
    }
    return cells;
}
