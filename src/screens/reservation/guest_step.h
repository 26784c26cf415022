#pragma once

#include "screens/stay/record/stay_screen_step.h"

class BookerAndGuestNameFields;
class FieldTable;
class QLabel;
class TimeField;

// The fields for the booker and the guest of a reservation, and for the time until which the rooms are held.
class BookerAndGuestStep : public StayScreenStep
{
    Q_OBJECT

public:
    BookerAndGuestStep(ShownStay &stay, BookerAndGuestNameFields *nameFields);

    void opened() override;
    void setPageValues() override; // fills the fields from the record
    void getPageValues() override; // writes the fields into the record
    bool validate() override;

    BookerAndGuestNameFields *const bookerAndGuestNameFields;

private:
    void createFields();
    // These functions return an error text, or an empty text if the entered time is valid.
    QString holdTimeError() const;
    QString arrivalTimeError() const;
    void showChangesOfOtherSteps();
    void copyMobileIfGuestIsBooker(const QString &previousMobile);
    void applyEnteredArrivalTime();
    void moveHoldDeadline(const QDateTime &previousArrival, const QDateTime &previousDeadline);
    void updateHoldDaysLabel();

    FieldTable *fields;
    TimeField *arrTime, *keepTime; // the arrival, and the time until which the rooms are held
    QLabel *keepTimeDay;           // how many days after the arrival `keepTime` is
};
