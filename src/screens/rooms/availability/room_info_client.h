#pragma once

#include "app/window/module_area.h"

class DateField;
class Grid;
class QCheckBox;
class QPushButton;

// The rooms that can be sold, by type and day.
class RoomInfoClient : public HistroyClient
{
    Q_OBJECT

public:
    RoomInfoClient();
    void opened() override;
    void refresh() override;
    void dayBegun() override;

private:
    void choose(const QDate &start);
    void rebuild();

    DateField *startDate;
    QPushButton *back;
    QCheckBox *minSal;
    Grid *rooms;
    Latest latest;
};
