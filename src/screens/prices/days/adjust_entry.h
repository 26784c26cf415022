#pragma once

#include "hotel/price/rate_adjustment.h"
#include "screens/prices/days/rate_view.h"

class FieldTable;
class QPushButton;
class WeekdayRows;

// Asks for other prices in a period, such as a fair. They hold once somebody has passed them.
class EditRatecodeAdjustWnd : public RateView
{
    Q_OBJECT

public:
    EditRatecodeAdjustWnd();
    void opened() override;
    void setRoomType(const QString &rmtype);

Q_SIGNALS:
    void adjustmentSent();

private:
    void saveData(CodeRatecodeDetailAdjust adjustment);
    void showPeriods();
    void enableWeekdays();

    QDateTime startedAt;
    QList<CodeRatecodeDetailAdjustSub> subList; // further periods
    FieldTable *fields;
    QPushButton *dataAdd;
    WeekdayRows *weekdays;
};
