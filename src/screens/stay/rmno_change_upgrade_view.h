#pragma once

#include "ui/panels/callout_panel.h"

// A room that a stay has or gets.
struct StayRoom
{
    QString rmtype, rmno;
};

// A stay moves to a room of another type: does the guest pay for it? The answer is the room type that is paid for
// instead of the new one; empty when the new one is paid for.
class RmnoChangeUpgradeView : public ResultPanel<QString>
{
public:
    RmnoChangeUpgradeView(const StayRoom &before, const QString &rate, const StayRoom &after);
};
