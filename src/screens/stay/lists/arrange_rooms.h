#pragma once

#include "hotel/stay/stay_query.h"
#include "remote/fault.h"
#include "ui/panels/dialog.h"

class Grid;

// Creates a cell editor for the room number in a list of reserved rooms. It offers the rooms of the same type that are
// free on all nights.
QWidget *createAvailableRoomNumberEditor(QWidget *parent, const QVariant &room);

// Assigns rooms to the selected reservations. The user enters the room numbers, or lets the server choose them.
class ArrangeRooms : public AbstractWnd
{
    Q_OBJECT

public:
    // `rows` come from a list of reservations. `proceed` is called when the window is closed.
    static void openForReservations(const QVariantList &rows, const Callback<> &proceed);

private:
    ArrangeRooms(const QVariantList &rows, const QList<ResrvListDto> &rooms);
    void showRooms(const QList<ResrvListDto> &rooms);
    // Shows the server's current rooms if a number has changed. Otherwise, keeps the numbers that the user has entered.
    void showRoomsIfChanged(const QList<ResrvListDto> &roomsOfBlocks);
    // Returns a failure callback that shows the fault. The numbers may have been saved, so it also loads them again.
    Callback<Fault> createReloadingFaultHandler();
    // Returns the rooms to which the user has given another number.
    QList<ResrvListDto> roomsWithEnteredNumber() const;
    // Loads the rooms again and runs `action` if those that it will send still have the same number. Otherwise, a
    // colleague has changed it, and the window shows the current rooms with a message.
    void runIfRoomsAreUnchanged(const QList<ResrvListDto> &roomsToSend, const std::function<void()> &action);
    void saveRoomNumbers();
    void assignRemainingRooms();
    void letServerChooseNumbers(const QList<ResrvListDto> &rooms);
    void reportUnassignedCountAndClose();

    const QVariantList reservationRows;
    QList<ResrvListDto> loadedRooms;
    Grid *reservedRoomGrid;
};
