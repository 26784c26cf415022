#pragma once

#include "app/window/module_area.h"

class DateField;
class Grid;
class QCheckBox;
class QPushButton;

// Shows how many rooms of each type are free on each day. Hotels can allow overbooking: more rooms are reserved than
// exist.
class RoomInfoClient : public HistroyClient
{
    Q_OBJECT

public:
    RoomInfoClient();
    void opened() override;
    void refresh() override;
    void handleNewBusinessDay() override;

private:
    void shiftStartDateByWeeks(int weeks);
    void setStartDate(const QDate &start);
    void showAvailability(const QVariantList &roomsByTypeAndDay, const QDate &start);
    void confirmAndRebuildAvailability();
    void rebuildAvailability(); // makes the server calculate the free rooms again

    DateField *startDate;
    QPushButton *previousWeekButton;
    QCheckBox *excludeOverbookingCheckBox;
    Grid *availabilityGrid;
    StaleReplyFilter latestAvailabilityRequest;
};
