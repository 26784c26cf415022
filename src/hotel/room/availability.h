#pragma once

#include <QDate>
#include <QVariant>

// A table with the number of rooms that can still be sold in the next days.
namespace Availability {

inline constexpr int dayCount = 10;

// Converts the server's reply, which has a row for each room type and day. Returns a row for each room type and one for
// the whole hotel. Their keys "day0", "day1" and so on contain the number of rooms for each day from `start` on. The
// children of a row explain the number: all rooms, sold rooms, rooms that are out of use, and the allowed overbooking.
QVariantList buildRows(const QVariantList &reply, const QDate &start);

// Returns the day that is `weeks` weeks after `start`, or before it if the number is negative. Never returns a day
// before `today`.
QDate shiftStartByWeeks(const QDate &start, int weeks, const QDate &today);

} // namespace Availability
