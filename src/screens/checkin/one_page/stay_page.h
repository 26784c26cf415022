#pragma once

#include "screens/stay/record/stay_screen_step.h"

class ElidedLabel;
class FieldTable;
class RoomGuestsEditor;
class PaymentForm;
class Pricing;
class RateFields;
class RoomFields;

// All fields of a stay on one page. For a new stay, this includes the deposit.
class StayPage : public StayScreenStep
{
    Q_OBJECT

public:
    StayPage(ShownStay &stay, Pricing &pricing);

    void opened() override;
    void setPageValues() override; // fills the fields from the record
    void getPageValues() override; // writes the fields into the record
    bool validate() override;
    QString enteredDepositNotTakenWarning() const override;

    RoomGuestsEditor *const guests;
    PaymentForm *const payment;
    void focusRoomField();

private:
    void createLayout();
    QWidget *createFolioTotalsBar();
    void updateFolioTotalsBar();
    void openReservationOfStay();

    Pricing &pricing;
    RoomFields *roomFields;
    RateFields *rateFields;
    FieldTable *remarkFields;
    QList<ElidedLabel *> folioAmountLabels;
    QPushButton *rsvNoLink; // shows the reservation's number, and opens the reservation
    QWidget *payInfoBorder; // the bar with the totals of the folio, the guest's account
    Num depositStayKey;     // localId() of the new stay whose deposit the user is entering
};
