#pragma once

#include "hotel/price/price_setting.h"
#include "ui/dates/date_pads.h"

// A run of days with a short text below each, such as its price. Whole weeks are shown.
class RPDatePad : public RangeDatePad
{
    Q_OBJECT

public:
    explicit RPDatePad(QWidget *parent = nullptr)
        : RangeDatePad(parent)
    {}

    // Prices that are only looked at stand out.
    void addPriceToDatePad(const QList<RPVo> &texts);
    // With the rest of the last week.
    int actualDays() const { return days + 6 - endDate().dayOfWeek() % 7; }
    QDate lastDay() const { return start.addDays(actualDays() - 1); }

protected:
    QList<DayCell> makeCells() const override;
};
