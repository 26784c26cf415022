#pragma once

#include "screens/stay/record/stay_screen_step.h"

class RateFields;

// The fields for the market, source and commission of a reservation.
class SalesStep : public StayScreenStep
{
    Q_OBJECT

public:
    SalesStep(ShownStay &stay, RateFields *rateFields);

    void opened() override;
    void getPageValues() override; // writes the fields into the record
    bool validate() override;
    bool validateBeforeLeaving() override;
    // If a market activity (a promotion) is selected, asks the server whether each block qualifies for it. Then calls
    // `allowed`.
    void runSaveChecks(const Callback<> &allowed) override;

Q_SIGNALS:
    // Emitted when the user leaves the step of a new reservation, and all required fields are valid.
    void completed();

private:
    void checkPromotionFromBlockOnwards(int index, const Callback<> &allowed);
    void showThisStep();

    RateFields *const rateFields;
};
