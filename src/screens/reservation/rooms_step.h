#pragma once

#include "hotel/reservation/rooms.h"
#include "screens/stay/stay_step.h"

class ActionList;
class ButtonBar;
class Grid;
class QLabel;

// The rooms of a reservation: which are arranged, who comes into them, and what can be done with them. Beside them
// stand the free rooms of their type.
class ResrvList : public StayStep
{
    Q_OBJECT

public:
    explicit ResrvList(ShownStay &stay);

    void opened() override;
    void setPageValues() override;

Q_SIGNALS:
    // The reservation is another one now, and has to be read again.
    void arranged();

private:
    enum View { Blocks, Rooms };
    void load();
    void showRows();
    void select();
    void askFreeRooms();
    void nameGuest(int row);
    ChosenRooms chosen() const;

    ButtonBar *allBtnBar;
    Grid *dgSumery, *dgDetail, *freeRooms;
    QLabel *count;
    ActionList *actions, *wholeActions;
    QList<ResrvListDto> rooms;
    QString freeFor; // type and days
    Latest latest, latestBlocks, latestFree;
};
