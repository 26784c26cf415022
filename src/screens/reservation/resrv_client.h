#pragma once

#include "hotel/rate/pricing.h"
#include "screens/reservation/reservation_screen.h"

class ResrvStep1;
class ResrvStep3;

class ResrvClient : public ReservationScreen
{
    Q_OBJECT

public:
    ResrvClient();

protected:
    QString firstStep() const override;
    void confirmPrices(const Callback<> &allowed) override;
    void showSaved(const FMasterDto &answer, bool isAutomatic) override;

private:
    // After a save: warns if nights have no price although they should. Shows the first such night of each block.
    void warnOfUnpricedNights(const FMasterDto &answer);
    void setBooker(const QString &name);

    Pricing pricing;
    QString company; // the company that has made the booking
    ResrvStep1 *blocksStep;
    ResrvStep3 *salesStep;
};
