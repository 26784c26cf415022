#pragma once

#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"

// The user can select several rooms in the room overview, and check guests in or reserve the rooms in one step. All
// rooms have the same guest data, dates and rate code. Each room type has its own price.
namespace QuickStays {

constexpr int maxRmtypes = 5;

struct Room
{
    QString rmno, rmtype;
    bool operator==(const Room &) const = default;
};
struct Rate
{
    Money rack, real;
};

// Returns a stay with the hotel's default values. `guestKind` is StaticConst::GUEST_VIP, GUEST_COMPANY or GUEST_SOURCE,
// or empty for other guests.
FMasterDto newStay(const QString &guestKind = {}, bool byHour = false);

// Returns an error text if the hotel doesn't allow the same identity document for several rooms. Otherwise returns an
// empty string.
QString duplicateIdError(const FMasterDto &sale, qsizetype rooms);

// Returns a stay for each room that begins now. `length` is the number of nights, or of hours if `sale` is a stay by
// the hour.
QList<FMasterDto> createStays(FMasterDto sale, int length, const QList<Room> &rooms, const QHash<QString, Rate> &rates);

// Returns a reservation for the rooms. Depending on `guestKind`, it is for the `member` or for the `company`, which is
// a row from the search for companies. `ratecode` is the row of the rate code that the user has selected, and `rates`
// are the prices that the user has entered for each room type.
FMasterDto createReservation(const QString &guestKind, const QList<Room> &rooms, int days,
                             const VipGuestInfoDto &member, const QVariant &company, const QVariant &ratecode,
                             const QHash<QString, Money> &rates = {});

} // namespace QuickStays
