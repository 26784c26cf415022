#pragma once

#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"

// Rooms that are picked on the board and sold together. One record says who comes, for how long and at which rate code;
// each room type has its price.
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

// What a guest begins with: an ordinary one, or StaticConst::GUEST_VIP, GUEST_COMPANY or GUEST_SOURCE.
FMasterDto newStay(const QString &guestKind = {}, bool byHour = false);

// Why the member's document can't stand for all these rooms; empty when it can.
QString duplicateIdError(const FMasterDto &sale, qsizetype rooms);

// A stay for each room from now on, for so many nights or hours.
QList<FMasterDto> createStays(FMasterDto sale, int length, const QList<Room> &rooms, const QHash<QString, Rate> &rates);

// A new reservation with what the reservation screen makes its blocks of. The member or the row of the company search
// is for a guest of that kind, the row of the rate code for one that the user chose, and the rates are those that were
// typed.
FMasterDto createReservation(const QString &guestKind, const QList<Room> &rooms, int days,
                             const VipGuestInfoDto &member, const QVariant &company, const QVariant &ratecode,
                             const QHash<QString, Money> &rates = {});

} // namespace QuickStays
