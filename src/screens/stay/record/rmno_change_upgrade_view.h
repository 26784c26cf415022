#pragma once

#include "base/value.h"
#include "ui/panels/callout_panel.h"

class Pricing;
class QLabel;
class QPushButton;

struct RoomTypeAndNumber
{
    QString rmtype, rmno;
};

// Asks whether a move to another room type is a free upgrade, or whether the guest pays the new price. The result is
// true for a free upgrade. Open this dialog before you change the stay, because the user can also cancel the move.
class RmnoChangeUpgradeView : public DialogWithResult<bool>
{
public:
    // `pricing` must still contain the stay as it was before the move.
    RmnoChangeUpgradeView(const RoomTypeAndNumber &before, const RoomTypeAndNumber &after, Pricing &pricing);

private:
    // Shows the price of the new room, and selects the most likely answer.
    void showNewRate(Money newRate);

    const Money oldRate;
    QLabel *newRateLabel;
    QPushButton *freeButton, *paidButton;
};
