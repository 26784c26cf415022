#pragma once

#include "hotel/price/rate_adjustment.h"
#include "screens/rates/rate_view.h"

class ButtonBar;
class Grid;

// The adjustments of prices in the whole hotel group, and who passes or refuses them.
class ListRatecodeAdjustAudit : public RateView
{
    Q_OBJECT

public:
    ListRatecodeAdjustAudit();
    void opened() override { load(); }

private:
    void load();
    void update(const QString &state);
    void decide(const CodeRatecodeDetailAdjust &adjustment);

    ButtonBar *statusRadioBtnGroup;
    Grid *dg;
    Latest latest;
};
