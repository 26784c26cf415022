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
    void reservationChanged();
    // A charge for the whole group
    void feeRequested();

private:
    enum View { Blocks, Rooms, WholeReservation };
    void load(bool isChosen = false);
    void selectNextLine(Num room);
    void showRows();
    void updateSelection();
    void focusView();
    void fetchFreeRooms();
    void applyTypedValue(int row);
    void nameGuest(int row, const QString &typed, bool isChosen);
    void saveName(const ResrvListDto &room, const QString &before, bool isOnlyBooked);
    int findLine(int from, const std::function<bool(const ResrvListDto &room)> &isMeant) const;
    int findUnnamedLine(int from, const QString &number = {}) const;
    ChosenRooms selectedRooms() const;

    ButtonBar *allBtnBar;
    Grid *dgSumery, *dgDetail, *freeRooms;
    QLabel *count;
    ActionList *actions, *wholeActions;
    ActionBoard *board;
    QWidget *lists;
    QList<ResrvListDto> rooms;
    RoomCount requestedArrangement;     // by those that were to get their numbers, and by all before
    Num shownReservationId;             // the reservation
    QString freeRoomsKey;               // type and days
    QString typedRoomNumber;            // whose guest is typed next
    QList<Num> newlyNumberedRooms;      // the rooms, which have who booked as their guest only therefore
    bool isNamedAfterNumbering = false; // somebody was named after the room got its number
    Num lastNamedRoom;                  // the last room that got its guest here
    std::optional<Num> nextRoom; // once somebody was named, until the list is read again: the room whose turn it is
    StaleReplyFilter latest, latestBlocks, latestFree;
};
