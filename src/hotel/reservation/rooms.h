#pragma once

#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"

// Functions for the list of a reservation's rooms, which has a row for each room. As long as a room has neither a guest
// nor a room number, the server has no record of it, but only its block with the number of such rooms. The row then has
// no id.

// The rooms of a reservation that the user has selected.
struct ChosenRooms
{
    std::shared_ptr<const FMasterDto> reservation;
    QList<ResrvListDto> rooms;
    QStringList numbers; // numbers of free rooms to assign
    bool isChanged = false;
    bool history = false;
    bool isWholeReservation = false; // all rooms are selected, and none has checked in
    int cancelledCount = 0;          // cancelled rooms of the whole reservation

    QStringList names() const { return {reservation->displayName()}; }
    // Returns the selected rooms whose stays have this status.
    QList<ResrvListDto> withStatus(QLatin1String sta) const;
    // Whether one of the selected rooms is reserved, but has no room number.
    bool hasUnarranged() const;
    // Returns the selected rooms with `numbers` assigned in this order. Rooms of another type or for other days than
    // the first one are omitted. Rooms that already have a number are omitted, too, unless only one room is selected.
    QList<ResrvListDto> withChosenNumbers() const;
    // Returns the selected rooms that have a number, with this number removed.
    QList<ResrvListDto> withoutNumbers() const;
    // Cancels the selected rooms that have no record yet: returns the reservation with fewer rooms in its blocks.
    // Returns nothing if no such room is selected.
    std::optional<FMasterDto> reservationWithoutUnarranged() const;
    // Returns the reserved rooms with a number.
    QList<ResrvListDto> arranged() const;
    // Returns the reserved rooms with a number and a guest.
    QList<ResrvListDto> readyForCheckIn() const;
};

// Whether both rows need a room of the same type for the same days, so that the same free rooms are suitable.
bool hasSameTypeAndDates(const ResrvListDto &a, const ResrvListDto &b);

// Sets a negative id for each room without an id, because lists select their rows by id. toServerFormat() removes these
// ids.
void assignTemporaryIds(QList<ResrvListDto> &rooms);
QList<ResrvListDto> toServerFormat(QList<ResrvListDto> rooms);

// Returns the names of guests who are entered for several rooms of the same reservation, although they can only stay in
// one. If a room has no name, the name of the `booker` counts.
QStringList multiRoomBookers(const QList<ResrvListDto> &rooms, const QString &booker = {});

// The number of rooms without the cancelled ones, and how many of them have a room number.
struct RoomCount
{
    int all = 0, arranged = 0;
};
RoomCount countRooms(const QList<ResrvListDto> &rooms);
