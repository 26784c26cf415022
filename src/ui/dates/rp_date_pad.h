#pragma once

#include "hotel/price/price_setting.h"
#include "ui/dates/date_pads.h"

// A calendar for room prices. It shows whole weeks, with a short text below each day, such as the price.
class RPDatePad : public RangeDatePad
{
    Q_OBJECT

public:
    explicit RPDatePad(QWidget *parent = nullptr)
        : RangeDatePad(parent)
    {}

    // Shows these prices below their days, instead of the previous ones. Prices that aren't saved yet (isPreview) are
    // highlighted.
    void addPriceToDatePad(const QList<RPVo> &prices);
    // Returns the number of days from the start to the end of the last week that is shown. Weeks end on Saturday.
    int actualDays() const
    {
        const int weekdayOfLastDay = endDate().dayOfWeek() % 7; // 0 is Sunday
        const int daysUntilSaturday = 6 - weekdayOfLastDay;
        return days + daysUntilSaturday;
    }
    QDate lastDisplayedDay() const { return start.addDays(actualDays() - 1); }

protected:
    QList<CalendarOrClockCell> makeCells() const override;
};
