#pragma once

#include "ui/panels/callout_panel.h"

class Pricing;

// A room that a stay has or gets.
struct StayRoom
{
    QString rmtype, rmno;
};

// A stay moves to a room of another type: is it free, or does the guest pay what that one costs? Without an answer
// nobody moves, so ask before anything changes.
class RmnoChangeUpgradeView : public ResultPanel<bool>
{
public:
    // The stay that is priced is still as it was.
    RmnoChangeUpgradeView(const StayRoom &before, const StayRoom &after, Pricing &pricing);
};
