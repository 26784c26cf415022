#pragma once

#include "screens/prices/days/rate_view.h"

class DateField;
class FieldTable;
class WeekdayRows;

// New prices for a rate code by weekday. They are looked at in the calendar before they are saved.
class WeekdayPriceEditor : public RateView
{
    Q_OBJECT

public:
    explicit WeekdayPriceEditor(RateSelection &chosen);
    // For a day that is marked in the calendar, or all days to come.
    void startEditing(const QDate &marked);
    void save();

Q_SIGNALS:
    void previewed(const WeekdayPrices &prices);

private:
    WeekdayPrices enteredPrices() const;
    void preview();

    RateSelection &rateSelection;
    FieldTable *fields;
    DateField *endDate;
    WeekdayRows *weekdays;
};
