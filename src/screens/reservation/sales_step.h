#pragma once

#include "screens/stay/record/stay_step.h"

class RateFields;

// Where a reservation comes from, and who earns by it.
class ResrvStep3 : public StayStep
{
    Q_OBJECT

public:
    ResrvStep3(ShownStay &stay, RateFields *fields);

    void opened() override;
    void getPageValues() override;
    bool validate() override;
    bool canLeave() override;
    // Whether the rooms may take part in the market activity.
    void confirm(const Callback<> &allowed) override;

Q_SIGNALS:
    // The user goes on, and everything that a reservation needs is there.
    void completed();

private:
    void confirmBlocksFrom(int block, const Callback<> &allowed);

    RateFields *const fields;
};
