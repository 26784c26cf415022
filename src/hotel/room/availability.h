#pragma once

#include <QDate>
#include <QVariant>

// How many rooms of each type can be sold on each day. The hotel answers a row for each type and day.
namespace Availability {

inline constexpr int dayCount = 10;

// A line for each room type and one for the house, with its days as "day0", "day1" ... What makes up the free rooms
// stands in the children: all, sold, out of use and allowed beyond.
QVariantList buildRows(const QVariantList &answer, const QDate &start);

// Where seven days more or less lead to; never before today.
QDate shiftWeeks(const QDate &start, int weeks, const QDate &today);

} // namespace Availability
