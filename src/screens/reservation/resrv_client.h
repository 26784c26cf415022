#pragma once

#include "hotel/rate/pricing.h"
#include "screens/reservation/reservation_screen.h"

class BlocksStep;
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
    void handleSaved(const FMasterDto &answer, bool isAutomatic) override;

private:
    // Call after a save. Warns if the server has no price for a night, unless the rate is free or for a group. Shows
    // the first such night of each block.
    void warnOfUnpricedNights(const FMasterDto &answer);
    void useCompanyNameAsBooker(const QString &name);

    Pricing pricing;
    QString bookingCompanyName; // the name of the company that has made the booking
    BlocksStep *blocksStep;
    SalesStep *salesStep;
};
