#pragma once

#include "screens/stay/record/stay_step.h"

class Pricing;
class RateFields;

// What a night costs, who pays for it, and where the guest comes from.
class MasterStepContainer3 : public StayStep
{
    Q_OBJECT

public:
    MasterStepContainer3(ShownStay &stay, Pricing &pricing);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override;
    bool validate() override;
    bool canLeave() override;
    bool isAwaitingReply() const override;
    // Whether the user may give this price; the answer may need the server.
    void confirm(const Callback<> &allowed) override;

Q_SIGNALS:
    // The user goes on, and everything that a stay needs is there.
    void completed();

private:
    Pricing &pricing;
    RateFields *const fields;
};
