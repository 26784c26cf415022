#pragma once

#include "hotel/price/rate_adjustment.h"
#include "screens/prices/days/price_screen_view.h"

class FieldTable;
class QPushButton;
class WeekdayForm;

// Requests other prices for a period, such as a trade fair. The prices apply as soon as the hotel group approves them.
class EditRatecodeAdjustWnd : public PriceScreenView
{
    Q_OBJECT

public:
    EditRatecodeAdjustWnd();
    void opened() override;
    void setRoomType(const QString &rmtype); // proposes the room type that is selected in the price screen

Q_SIGNALS:
    void adjustmentSent();

private:
    void createFields();
    void openAdditionalPeriodsForm();
    void submitAdjustment(CodeRatecodeDetailAdjust adjustment);
    void showAdditionalPeriodCount();
    void updateEnabledWeekdays();

    QDateTime entryStartedAt;                   // identifies the adjustment if it is sent again
    QList<CodeRatecodeDetailAdjustSub> subList; // additional periods in which prices change in the same way
    FieldTable *fields;
    QPushButton *dataAdd; // opens the form for additional periods
    WeekdayForm *weekdayPriceForm;
};
