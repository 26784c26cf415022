#pragma once

#include "screens/stay/record/stay_step.h"

class BookerNames;
class FieldTable;
class QLabel;
class TimeField;

// The fields for the booker and the guest of a reservation, and for the time until which the rooms are held.
class BookerStep : public StayStep
{
    Q_OBJECT

public:
    BookerStep(ShownStay &stay, BookerNames *booker);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override;
    bool validate() override;

    BookerNames *const bookerNames;

private:
    void showHoldDay();

    FieldTable *fields;
    TimeField *arrTime, *keepTime;
    QLabel *keepTimeDay;
};
