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
    // `rows` are those that the user has selected in a list of reservations. `proceed` is called when the window is
    // closed, but not if the user cancels with Esc, as in every dialog. If no room has to be assigned, only a message
    // is shown, and `proceed` isn't called.
    static void openForReservations(const QVariantList &rows, const Callback<> &proceed);

private:
    // Each ResrvListDto is one room of a reservation.
    ArrangeRooms(const QVariantList &rows, const QList<ResrvListDto> &rooms);
    static void openWithRooms(const QVariantList &rows, const QList<ResrvListDto> &rooms, const Callback<> &proceed);
    void showRooms(const QList<ResrvListDto> &rooms);
    // Shows the server's rooms if a number has changed. Otherwise, keeps the numbers that the user has entered.
    void showRoomsIfChanged(const QList<ResrvListDto> &serverRooms);
    // Shows the fault, and loads the rooms again if the shown numbers may be outdated.
    void showFaultAndReload(const Fault &fault);
    // Returns the rooms to which the user has given another number.
    QList<ResrvListDto> roomsWithEnteredNumber() const;
    // Runs `action` if no colleague has changed the numbers of `roomsToSend`. Otherwise, shows the current rooms and a
    // message.
    void runIfRoomsAreUnchanged(const QList<ResrvListDto> &roomsToSend, const std::function<void()> &action);
    void saveRoomNumbers();
    void sendRoomNumbers(const QList<ResrvListDto> &rooms, const std::function<void()> &proceed);
    void assignRemainingRooms();
    void letServerChooseNumbers(const QList<ResrvListDto> &rooms);
    void reportUnassignedCountAndClose();

    const QVariantList reservationRows;
    QList<ResrvListDto> loadedRooms;
    Grid *reservedRoomGrid;
};
