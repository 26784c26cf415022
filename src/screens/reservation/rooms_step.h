#pragma once

#include "hotel/reservation/rooms.h"
#include "screens/stay/record/stay_step.h"

class ActionBoard;
class ActionList;
class ButtonBar;
class Grid;
class QLabel;

// The rooms of a reservation: which are arranged, who comes into them, and what can be done with them. Beside them
// stand the free rooms of their type. The user types room numbers and guests into the lines of their rooms.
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
    void reservationChanged();
    // A charge for the whole group
    void feeRequested();

private:
    enum View { Blocks, Rooms, WholeReservation };
    void load();
    void showRooms();
    void selectFirstCell();
    void showRows();
    void updateSelection();
    void focusView();
    void fetchFreeRooms();
    void saveTypedValue(int row, const QByteArray &field);
    void saveName(const RoomLine &room, const QString &before);
    ChosenRooms selectedRooms() const;

    ButtonBar *allBtnBar;
    Grid *dgSumery, *dgDetail, *freeRooms;
    QLabel *count;
    ActionList *actions, *wholeActions;
    ActionBoard *board;
    QWidget *lists;
    QList<ResrvListDto> rooms;
    RoomCount requestedArrangement; // by those that were to get their numbers, and by all before
    Num shownReservationId;         // the reservation
    QString freeRoomsKey;           // type and days
    QString typedNumber;            // set while it is passed to the action that assigns it
    // The cell that the user has just filled, until the lines are loaded again. If it is still empty then, they can
    // type the value again. The cell where they type now may be filled by a colleague meanwhile.
    struct
    {
        int line = 0, column = 0;
    } typedCell;
    StaleReplyFilter latest, latestBlocks, latestFree;
};
