#pragma once

#include "base/value.h"

#include <QDate>
#include <QVariant>

struct FMasterDto;
struct MasterBase;

// The lists of the day's work at the front desk. Their rows come from the server; what belongs on a list changes with
// the day, also while nobody asks the server.
namespace FrontDesk {

enum List { DueToArrive, DueToLeave, Arrived, Departed };
inline constexpr int listCount = 4;

// The list that the home screen shows; the screen of all lists follows it and changes it.
extern List currentList;

// After midnight and before the night audit there are two.
struct Days
{
    QDate today, businessDate;
    static Days now();
};

// Arrivals of the business date are left out on request.
QVariantList filterRows(List list, const QVariantList &rows, const Days &days, bool withLastDay = true);
// Rooms for arrivals, stays for the others.
int countEntries(List list, const QVariantList &rows);
// How many rooms were expected on a business date that lies behind us.
int previousDayRoomCount(const QVariantList &arrivals, const Days &days);
// The others.
QVariantList withoutPreviousDay(QVariantList arrivals, const Days &days);
// The latest of them.
QDateTime latestArrival(const QVariantList &rows);
// The question before guests come in who are due on a later day; nothing when they aren't.
QString earlyCheckInQuestion(const QDate &arrival, const Days &days);
// What is told of somebody whom a colleague has checked in or cancelled since the list was read.
QString notExpectedMessage(const QString &who, const QString &sta);
// The question before a guest comes in who has been told yesterday's departure and price, as the form was begun before
// the new day; nothing when they are the same and no night has ended.
QString changedQuoteQuestion(const MasterBase &quoted, const MasterBase &now);
// Of the reserved stays those that may be of a walk-in's guests: by the number, and where that doesn't decide by the
// name. Whoever was booked by a part of it is meant only where nobody has the whole one.
QVariantList matchingReservations(const FMasterDto &walkIn, const QVariantList &reserved);
// Whether the guest's arrival day has passed.
bool isOverdue(const QVariant &row, const Days &days);

// What the columns show of a row.
QString arrivalAndDeparture(const QVariant &row); // "12-23/12-25"
QString stayTypeText(const QVariant &row);
QVariant stayStatusText(const QVariant &row); // also of a whole stay
QString roomType(const QVariant &row);
QString contact(const QVariant &row);
Money balance(const QVariant &row);

// What the quick search shows: the guests who share a room in one stay are one row, their names parted by ";".
QVariantList mergeRoomSharers(const QVariantList &found);

} // namespace FrontDesk
