#pragma once

#include "screens/stay/record/stay_screen_step.h"

class Pricing;
class RateFields;

// The price of a night, the payer, and the origin of the booking.
class MasterStepContainer3 : public StayScreenStep
{
    Q_OBJECT

public:
    MasterStepContainer3(ShownStay &stay, Pricing &pricing);

    void opened() override;
    void setPageValues() override; // fills the fields from the record
    void getPageValues() override; // writes the fields into the record
    bool validate() override;
    bool validateBeforeLeaving() override;
    bool isAwaitingReply() const override;
    // Checks whether the user may grant this price. This may need a request to the server.
    void runSaveChecks(const Callback<> &allowed) override;

Q_SIGNALS:
    // The user has filled in all required fields, and leaves the step.
    void stepCompleted();

private:
    Pricing &pricing;
    RateFields *const rateFields;
};
