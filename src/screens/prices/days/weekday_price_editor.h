#pragma once

#include "screens/prices/days/price_screen_view.h"

class DateField;
class FieldTable;
class WeekdayForm;

// Edits the prices of a rate code for each weekday. The user sees them in the calendar before saving them.
class WeekdayPriceEditor : public PriceScreenView
{
    Q_OBJECT

public:
    explicit WeekdayPriceEditor(SelectedRatecodePrices &selection);
    // Starts with `selectedDay`, the day that is selected in the calendar. If none is selected, starts with all future
    // days.
    void startEditing(const QDate &selectedDay);
    void save(); // called from the preview in the calendar

Q_SIGNALS:
    void previewRequested(const WeekdayPriceChange &prices);

private:
    WeekdayPriceChange enteredPrices() const;
    void showPreviewIfValid();
    void sendPrices(const CodeRatecodeDetailDtoS &request);

    SelectedRatecodePrices &selectedRateAndRoomType;
    FieldTable *fields;
    DateField *endDate;
    WeekdayForm *weekdayPriceForm;
};
