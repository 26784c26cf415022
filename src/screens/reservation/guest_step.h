#pragma once

#include "screens/stay/record/stay_step.h"

class BookerNameFields;
class FieldTable;
class QLabel;
class TimeField;

// The fields for the booker and the guest of a reservation, and for the time until which the rooms are held.
class BookerAndGuestStep : public StayStep
{
    Q_OBJECT

public:
    BookerAndGuestStep(ShownStay &stay, BookerNameFields *booker);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override;
    bool validate() override;

    BookerNameFields *const bookerNameFields;

private:
    void updateHoldDaysLabel();

    FieldTable *fields;
    TimeField *arrTime, *keepTime;
    QLabel *keepTimeDay;
};
