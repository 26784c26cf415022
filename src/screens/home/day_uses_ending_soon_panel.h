#pragma once

#include "ui/panels/callout_panel.h"

class Grid;

// Lists the day-use guests who have to leave soon. They have booked a room only for some hours of the day. A click on a
// guest opens the stay.
class DayUsesEndingSoonPanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit DayUsesEndingSoonPanel(QWidget *owner = nullptr);
    void opened() override;

private:
    void showGuests();

    Grid *guestGrid;
    QLabel *emptyListLabel;
};
