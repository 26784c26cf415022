#pragma once

#include "hotel/housekeeping/room_check.h"

#include <array>

namespace RoomCheckQueue {

// The numbers are also the values of a hotel setting, which selects the kind that is shown first.
enum Kind { Departure, Arrival, GuestWaitingForRoom };
constexpr int checkKindCount = 3;
enum GuestClass { Anybody, Individual, Group, Member };

// Returns nothing if `checkType` is unknown.
std::optional<Kind> kindOf(const RoomCheckReportInfoDto &request);
bool isDone(const RoomCheckReportInfoDto &request);
bool matchesGuestClass(const RoomCheckReportInfoDto &request, GuestClass guests);

struct RoomCounts
{
    int waiting = 0, all = 0;
};
// Counts the rooms for each kind of check. A room with several requests is counted once. With `withoutAnswered`, a room
// is no longer counted as waiting after a housekeeper has answered.
std::array<RoomCounts, checkKindCount> countRoomsByKind(const QList<RoomCheckReportInfoDto> &requests,
                                                        GuestClass guests, bool withoutAnswered = false);

// Returns the time since the request, or until its answer if there is one, such as "00:12:30".
QString waitingTimeText(const RoomCheckReportInfoDto &request, const QDateTime &now);

} // namespace RoomCheckQueue
