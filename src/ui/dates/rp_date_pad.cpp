#include "ui/dates/rp_date_pad.h"

#include "base/string_utils.h"
#include "ui/theme/theme.h"

void RPDatePad::addPriceToDatePad(const QList<RPVo> &newTexts)
{
    texts.clear();
    for (const auto &text : newTexts)
        texts.insert(text.date.date(), text);
    refresh();
}

QList<DayCell> RPDatePad::makeCells() const
{
    auto cells = windowCells(start, actualDays(), selected);
    QDate before = start;
    for (auto cell = cells.rend() - (start.dayOfWeek() % 7); cell != cells.rend(); ++cell) {
        cell->date = before = before.addDays(-1);
        cell->text = QString::number(before.day());
    }
    for (auto &cell : cells) {
        const auto text = cell.enabled ? texts.value(cell.date) : RPVo();
        cell.price = text.price;
        if (text.isPreview)
            cell.priceColour = Theme::colour(Theme::Error);
        else if (const auto rgb = StringUtils::colour(text.priceColor))
            cell.priceColour = QColor::fromRgb(*rgb);
    }
    return cells;
}
