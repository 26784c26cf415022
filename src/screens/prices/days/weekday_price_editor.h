#pragma once

#include "screens/prices/days/rate_view.h"

class DateField;
class FieldTable;
class WeekdayRows;

// Sets a rate code's prices by weekday, after a preview in the calendar.
class WeekdayPriceEditor : public RateView
{
    Q_OBJECT

public:
    explicit WeekdayPriceEditor(RateSelection &chosen);
    // Starts with the day that is selected in the calendar (`marked`), or with all future days if none is
    // selected.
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
