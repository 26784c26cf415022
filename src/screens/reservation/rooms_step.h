#pragma once

#include "hotel/reservation/rooms.h"
#include "screens/stay/record/stay_step.h"

class ActionBoard;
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
    void closed() override;
    void setPageValues() override;
    // Who changed what
    void openLog();

Q_SIGNALS:
    // The reservation is another one now, and has to be read again.
    void arranged();
    // A charge for the whole group
    void feeAsked();

private:
    enum View { Blocks, Rooms, Whole };
    void load(bool isChosen = false);
    void goOn(Num room);
    void showRows();
    void select();
    void focusView();
    void askFreeRooms();
    void take(int row);
    void nameGuest(int row, const QString &typed, bool isChosen);
    void saveName(const ResrvListDto &room, const QString &before, bool isOnlyBooked);
    int findLine(int from, const std::function<bool(const ResrvListDto &room)> &isMeant) const;
    int findOpen(int from, const QString &number = {}) const;
    ChosenRooms chosen() const;

    ButtonBar *allBtnBar;
    Grid *dgSumery, *dgDetail, *freeRooms;
    QLabel *count;
    ActionList *actions, *wholeActions;
    ActionBoard *board;
    QWidget *lists;
    QList<ResrvListDto> rooms;
    RoomCount wanted;           // by those that were to get their numbers, and by all before
    Num shownFor;               // the reservation
    QString freeFor;            // type and days
    QString typedNumber;        // whose guest is typed next
    QList<Num> justNumbered;    // the rooms, which have who booked as their guest only therefore
    bool isInTurn = false;      // somebody was named after the room got its number
    Num named;                  // the last room that got its guest here
    std::optional<Num> waiting; // once somebody was named, until the list is read again: the room whose turn it is
    Latest latest, latestBlocks, latestFree;
};
