#pragma once

#include "ui/panels/callout_panel.h"

class Grid;

// Day-use guests who have to leave soon. A click on one opens the stay.
class DayUsePanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit DayUsePanel(QWidget *owner = nullptr);
    void opened() override;

private:
    void showGuests();

    Grid *list;
    QLabel *emptyLabel;
};
