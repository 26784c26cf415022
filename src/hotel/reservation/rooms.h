#pragma once

#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"

// The rooms of a reservation, each in a row. Those that have neither number nor guest yet exist only as the count of
// their block, and have no id.

// What the user has chosen of them.
struct ChosenRooms
{
    std::shared_ptr<const FMasterDto> reservation;
    QList<ResrvListDto> rooms;
    QStringList numbers; // of the free rooms
    bool isChanged = false;
    bool history = false;
    bool isWholeReservation = false; // the reservation has no others, and all of these are still to come
    int cancelledCount = 0;          // of all its rooms

    QStringList names() const { return {reservation->displayName()}; }
    QList<ResrvListDto> withStatus(QLatin1String sta) const;
    bool hasUnarranged() const;
    // With the chosen numbers, in their order; one alone may get another number. They aren't for rooms of another type
    // or other days than the first one.
    QList<ResrvListDto> withChosenNumbers() const;
    QList<ResrvListDto> withoutNumbers() const;
    // The reservation without those that are only a count of their block; nothing when there are none.
    std::optional<FMasterDto> reservationWithoutUnarranged() const;
    // Whose room has its number.
    QList<ResrvListDto> arranged() const;
    // Of those who can come in now.
    QList<ResrvListDto> readyForCheckIn() const;
};

// The same rooms are free for both.
bool hasSameTypeAndDates(const ResrvListDto &a, const ResrvListDto &b);

// Tells rows without an id apart, for a list that selects them; and back again.
void assignTemporaryIds(QList<ResrvListDto> &rooms);
QList<ResrvListDto> toServerFormat(QList<ResrvListDto> rooms);

// Who is named for several rooms of a reservation has booked them, and lives in one of them at most. Those that have no
// guest yet are the booker's, too.
QStringList multiRoomBookers(const QList<ResrvListDto> &rooms, const QString &booker = {});

// Without those that were cancelled.
struct RoomCount
{
    int all = 0, arranged = 0;
};
RoomCount countRooms(const QList<ResrvListDto> &rooms);
