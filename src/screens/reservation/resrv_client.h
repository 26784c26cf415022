#pragma once

#include "hotel/rate/pricing.h"
#include "screens/reservation/reservation_screen.h"

class BlocksStep;
class CheckinInfo;
class RateFields;
class ResrvList;
class SalesStep;

// The screen on which users create or edit a reservation step by step.
class ResrvClient : public ReservationScreen
{
    Q_OBJECT

public:
    ResrvClient();

protected:
    QString initialStepName() const override;
    void checkPricesBeforeSave(const Callback<> &allowed) override;
    void handleSaved(const FMasterDto &answer, SaveTrigger trigger) override;

private:
    void createSteps();
    void connectSteps();
    void connectRateFields();
    // Opens another view of the reservation, which also shows the edits that the user hasn't saved yet.
    void openOtherView();
    void openChargeForm();
    void applySelectedCompany();
    void removeUnselectedCompanyFromBooker();
    // Call after a save. Warns if the server has no price for a night, unless the rate is free or for a group. Shows
    // the first such night of each block.
    void warnOfUnpricedNights(const FMasterDto &answer);
    void useCompanyNameAsBooker(const QString &name);

    Pricing pricing;
    QString bookingCompanyName; // the selected company, which is the booker until the user enters another one
    RateFields *rateFields;     // shown in the steps for the blocks and the sales data
    BlocksStep *blocksStep;
    SalesStep *salesStep;
    ResrvList *roomsStep;
    CheckinInfo *folioStep; // the folio is the reservation's account, with charges and payments
};
