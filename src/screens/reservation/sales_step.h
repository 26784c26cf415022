#pragma once

#include "screens/stay/record/stay_step.h"

class RateFields;

// The fields for the origin of a reservation, and the commission.
class ResrvStep3 : public StayStep
{
    Q_OBJECT

public:
    ResrvStep3(ShownStay &stay, RateFields *fields);

    void opened() override;
    void getPageValues() override;
    bool validate() override;
    bool canLeave() override;
    // If a market activity (a promotion) is selected, asks the server whether the rooms qualify for it.
    void confirm(const Callback<> &allowed) override;

Q_SIGNALS:
    // The user has filled in all required fields, and leaves the step.
    void completed();

private:
    void confirmBlocksFrom(int block, const Callback<> &allowed);

    RateFields *const fields;
};
