#pragma once

#include "hotel/housekeeping/room_check.h"

#include <array>

// The rooms that housekeeping is asked to look after, as one queue.
namespace RoomCheckQueue {

// In the order of the option that says which are shown first.
enum Kind { Departure, Arrival, Quick };
constexpr int kindCount = 3;
enum GuestClass { Anybody, Individual, Group, Vip };

// None for a type that the program doesn't know.
std::optional<Kind> kindOf(const RoomCheckReportInfoDto &request);
bool isDone(const RoomCheckReportInfoDto &request);
bool matchesGuestClass(const RoomCheckReportInfoDto &request, GuestClass guests);

struct Count
{
    int waiting = 0, all = 0;
};
// A room counts once for each kind, by its first request. Those that somebody is on the way to may count as done.
std::array<Count, kindCount> count(const QList<RoomCheckReportInfoDto> &requests, GuestClass guests,
                                   bool withoutAnswered = false);

// How long the room waits by this workstation's clock, or waited for its answer: "00:12:30".
QString waitingTimeText(const RoomCheckReportInfoDto &request, const QDateTime &now);

} // namespace RoomCheckQueue
