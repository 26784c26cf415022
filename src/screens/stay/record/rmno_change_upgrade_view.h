#pragma once

#include "ui/panels/callout_panel.h"

class Pricing;

struct StayRoom
{
    QString rmtype, rmno;
};

// Asks whether a move to another room type is a free upgrade, or whether the guest pays the new price. Ask before
// changing anything, because the user can also cancel the move.
class RmnoChangeUpgradeView : public ResultPanel<bool>
{
public:
    // `pricing` must still contain the stay as it was before the move.
    RmnoChangeUpgradeView(const StayRoom &before, const StayRoom &after, Pricing &pricing);
};
