#pragma once

#include "hotel/room/room.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"

// Functions for the list of a reservation's rooms, which has a row for each room. The server only creates a record for
// a room when the room gets a guest or a room number. Before that, the server only stores in the block how many such
// rooms there are. Their rows have no id, or a negative one by which a list identifies them.

// The rooms of a reservation that the user has selected.
struct SelectedRooms
{
    std::shared_ptr<const FMasterDto> reservation;
    QList<ResrvListDto> rooms;
    QStringList numbersToAssign; // numbers of free rooms to assign
    bool hasUnsavedReservationEdits = false;
    bool isArchived = false;
    bool areAllRoomsSelectedAndReserved = false; // all rooms are selected, and none has checked in
    int cancelledRoomCountInReservation = 0;     // also counts cancelled rooms that aren't selected

    QStringList names() const { return {reservation->roomAndGuestName()}; } // to show in a question
    // Whether the selected rooms that will be sent still have the same number and status in `currentRooms`, the
    // server's rooms of the reservation. Rooms that will be cancelled must also have the same guests and, if these are
    // all rooms, no colleague may have added one.
    bool areUnchangedIn(QList<ResrvListDto> currentRooms, const QList<ResrvListDto> &roomsToSend,
                        bool isCancellation) const;
    // Returns the selected rooms whose stays have this status.
    QList<ResrvListDto> roomsWithStayStatus(QLatin1String sta) const;
    // Whether one of the selected rooms is reserved, but has no room number.
    bool hasRoomWithoutNumber() const;
    // Assigns `numbersToAssign` to the selected rooms, in this order, and returns these rooms. The numbers are free for
    // the first room, so rooms of another type or for other days are omitted. A single room that already has a number
    // is moved to the new one. If several rooms are selected, those with a number are omitted.
    QList<ResrvListDto> copyRoomsAndAssignNumbers() const;
    // Returns the selected rooms that have a number, with this number removed.
    QList<ResrvListDto> copyRoomsAndClearNumbers() const;
    // Returns the reservation without the selected rooms that have no record yet. Returns nothing if no such room is
    // selected.
    std::optional<FMasterDto> reservationMinusRoomsWithoutStay() const;
    // Returns the reserved rooms with a number.
    QList<ResrvListDto> reservedRoomsWithNumber() const;
    // Returns the reserved rooms with a number and a guest.
    QList<ResrvListDto> roomsReadyForCheckIn() const;
};

// Returns the criteria to search the numbers that can be assigned to a reserved room: those of rooms of the same type
// that are free on all nights.
RoomQueryDto freeRoomsQuery(const ResrvListDto &room);

// Removes the negative ids, which the server doesn't know.
QList<ResrvListDto> removeTemporaryRoomIds(QList<ResrvListDto> rooms);

// A line of the list in which the user types room numbers and guests.
struct RoomLine : ResrvListDto
{
    Q_GADGET
    FIELD(int, line)     // number of the line, which stays the same if the room's `id` changes
    FIELD(bool, isNamed) // whether the room has a guest of its own; otherwise, `name` is empty or the booker's name
    FIELD(bool, isNumberPending)        // whether the server has assigned a number that the line doesn't show yet
    FIELD(QStringList, assignedNumbers) // the pending number is one of these; empty if the server has chosen it
};
// Updates the lines with the server's current `rooms`. Each room stays in its line, so that the user can type on
// without looking. New rooms are added at the end, in the order in which they got a number or a guest.
QList<RoomLine> mergeServerRoomsIntoLines(const QList<RoomLine> &lines, QList<ResrvListDto> rooms,
                                          const QString &booker);

// Returns the names that are entered for several rooms of the same reservation. These are the names of bookers, because
// a guest can only stay in one room. If a room has no name, the name of the `booker` counts.
QStringList guestNamesWithSeveralRooms(const QList<ResrvListDto> &rooms, const QString &booker = {});

// The number of rooms without the cancelled ones, and how many of them have a room number.
struct RoomNumberAssignmentCounts
{
    int uncancelledRooms = 0, withNumber = 0;
};
RoomNumberAssignmentCounts countUncancelledRooms(const QList<ResrvListDto> &rooms);
