#pragma once

#include "hotel/stay_time.h"
#include "screens/stay/stay_step.h"

class ButtonBar;
class CusNumericStepper;
class DateField;
class SuggestDataInput;
class TimeField;

// The days of a stay and its room.
class MasterStepContainer1 : public StayStep
{
    Q_OBJECT

public:
    explicit MasterStepContainer1(ShownStay &stay);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override;
    bool validate() override;

    // The member's hour of departure, or the stored one again.
    void setDepartureTime(QTime time);

private:
    bool byHour() const;
    bool isLong() const;
    StayTime time() const;
    void showTime(const StayTime &time);
    void showClass();
    void chooseClass();
    void arrivalChanged();
    void departureChanged();
    void rmtypeChanged();
    void rmnoChanged();
    void askRate();
    void lock();
    void showReason();

    ButtonBar *rbgRsvClass;
    CusNumericStepper *livedayNum, *dayuseHours;
    DateField *arrDf, *depDf;
    TimeField *arrTime, *depTime;
    SuggestDataInput *rmtypeInput, *rmnoInput, *upRmtypeInput, *roomChgReason;
    QString oldRmtype;
};
