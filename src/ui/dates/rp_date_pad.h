#pragma once

#include "hotel/price/price_setting.h"
#include "ui/dates/date_pads.h"

// A calendar that shows whole weeks, with a short text below each day, such as the price of the room.
class RPDatePad : public RangeDatePad
{
    Q_OBJECT

public:
    explicit RPDatePad(QWidget *parent = nullptr)
        : RangeDatePad(parent)
    {}

    // Shows the prices below their days. Prices that aren't saved yet (isPreview) are highlighted.
    void addPriceToDatePad(const QList<RPVo> &texts);
    // Returns the number of days from the start to the end of the last week that is shown.
    int actualDays() const { return days + 6 - endDate().dayOfWeek() % 7; }
    QDate lastDisplayedDay() const { return start.addDays(actualDays() - 1); }

protected:
    QList<CalendarOrClockCell> makeCells() const override;
};
