#pragma once

#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"

// In the room overview, the user can select several rooms, and then check in their guests or reserve the rooms in one
// step. All rooms get the same guest data, dates and rate code, but each room type has a separate price.
namespace QuickStays {

constexpr int maxRmtypes = 5; // number of rows for room types in the form

struct SelectedRoom
{
    QString rmno, rmtype;
    bool operator==(const SelectedRoom &) const = default;
};
struct RoomTypeRate
{
    Money priceOfRatecode, priceToPay;
};

// Returns a stay with the hotel's default values. `guestKind` is StaticConst::GUEST_VIP (a member), GUEST_COMPANY or
// GUEST_SOURCE (booked through a booking centre), or empty for other guests.
FMasterDto createDefaultStay(const QString &guestKind = {}, bool byHour = false);

// Returns an error text if the guest has a Chinese ID card and the hotel requires another one for each room. Otherwise
// returns an empty string.
QString documentInSeveralRoomsError(const FMasterDto &stay, qsizetype roomCount);

// Whether the form was opened for an arrival before midnight, and the night of that arrival hasn't ended yet. For a
// guest who arrives now, the rest of that night counts as the first of the entered nights.
bool isNightOfPlannedArrivalEnding(const QDateTime &plannedArrival);

// Returns a copy of `stay` for each room, for a guest who arrives now without a reservation. `nightsOrHours` are hours
// if `stay` is by the hour.
QList<FMasterDto> createWalkInStays(FMasterDto stay, int nightsOrHours, const QList<SelectedRoom> &rooms,
                                    const QHash<QString, RoomTypeRate> &rates);

// Returns a reservation for the rooms. Depending on `guestKind`, it is for the `member` or for the `company`, which is
// a row from the search for companies. `ratecode` is the row of the rate code that the user has selected, and `rates`
// are the prices that the user has entered for each room type.
FMasterDto createUnsavedReservation(const QString &guestKind, const QList<SelectedRoom> &rooms, int days,
                                    const VipGuestInfoDto &member, const QVariant &company, const QVariant &ratecode,
                                    const QHash<QString, Money> &rates = {});

} // namespace QuickStays
