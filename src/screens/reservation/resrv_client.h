#pragma once

#include "hotel/rate/pricing.h"
#include "screens/reservation/reservation_screen.h"

class ResrvStep1;
class ResrvStep3;

// Takes a reservation step by step.
class ResrvClient : public ReservationScreen
{
    Q_OBJECT

public:
    ResrvClient();

protected:
    QString firstStep() const override;
    void confirmPrices(const Callback<> &allowed) override;
    void showSaved(const FMasterDto &answer, bool goingOn) override;

private:
    // The first night of each block that costs nothing though it should.
    void warnOfUnpricedNights(const FMasterDto &answer);
    void setBooker(const QString &name);

    Pricing pricing;
    QString company; // that has booked
    ResrvStep1 *blocksStep;
    ResrvStep3 *salesStep;
};
