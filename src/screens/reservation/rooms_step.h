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
    void load();
    bool isUnnamed(const ResrvListDto &room) const;
    QList<ResrvListDto> roomsWithoutGuest() const;
    QList<ResrvListDto> roomsWithoutNumber() const;
    QList<ResrvListDto> findRooms(const std::function<bool(const ResrvListDto &room)> &matches,
                                  const QList<Num> &queue = {}) const;
    void showRows();
    void updateSelection();
    void focusView();
    void fetchFreeRooms();
    void applyTypedValue(int row);
    void nameGuest(ResrvListDto room, const QString &typed, bool isChosen);
    void saveName(const ResrvListDto &room, const QString &before, bool isOnlyBooked);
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
    // IDs of rooms, in the order in which they got a number or a guest. The next name goes to the first numbered room
    // without a guest, and the next number to the first named room without a number. So the first name belongs to the
    // first number, whichever is typed first. An unset ID marks each time the list was opened: what was left incomplete
    // before comes last.
    QList<Num> numberedRooms, namedRooms;
    QString typedRoomNumber;  // until a room gets it; the next name is for no other room
    bool selectsNext = false; // whether reading the list again selects the line for the next name
    StaleReplyFilter latest, latestBlocks, latestFree;
};
