#pragma once

#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"

// Each room of a reservation is a row in these lists. A room without a guest and a room number has no record on the
// server yet: the block only counts it, and the row has no id.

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
    QList<ResrvListDto> withStatus(QLatin1String sta) const;
    bool hasUnarranged() const;
    // Returns the selected rooms with `numbers` assigned in this order. Rooms of another type or for other days than
    // the first one are omitted. Rooms that already have a number are omitted, too, unless only one room is selected.
    QList<ResrvListDto> withChosenNumbers() const;
    QList<ResrvListDto> withoutNumbers() const;
    // To cancel the selected rooms that have no record yet, returns the reservation with fewer rooms in its blocks.
    // Empty if no such room is selected.
    std::optional<FMasterDto> reservationWithoutUnarranged() const;
    QList<ResrvListDto> arranged() const;
    // Returns the rooms with a number and a guest.
    QList<ResrvListDto> readyForCheckIn() const;
};

// Whether the same free rooms are suitable for both.
bool hasSameTypeAndDates(const ResrvListDto &a, const ResrvListDto &b);

// Gives temporary ids to rooms without one, so that lists can select them. toServerFormat() removes these ids.
void assignTemporaryIds(QList<ResrvListDto> &rooms);
QList<ResrvListDto> toServerFormat(QList<ResrvListDto> rooms);

// Returns the guests who have booked several rooms of one reservation, and can only stay in one. Rooms without a name
// are the `booker`'s.
QStringList multiRoomBookers(const QList<ResrvListDto> &rooms, const QString &booker = {});

// Cancelled rooms aren't counted.
struct RoomCount
{
    int all = 0, arranged = 0;
};
RoomCount countRooms(const QList<ResrvListDto> &rooms);
