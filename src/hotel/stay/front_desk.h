#pragma once

#include "base/value.h"

#include <QDate>
#include <QVariant>

struct FMasterDto;
struct MasterBase;

// The front desk's lists of guests who arrive or leave today. selectRowsForDailyList() filters the rows from the server
// by the current date. So the lists change at midnight, even if the server hasn't sent new rows.
namespace FrontDesk {

enum DailyList { DueToArrive, DueToLeave, Arrived, Departed }; // the server's numbers for them begin with 1
inline constexpr int dailyListCount = 4;

// The list that is selected on the home screen. It can also change when the user selects a list on the screen with all
// lists.
extern DailyList dailyListShownOnHomeScreen;

// The calendar day and the business date, which differ between midnight and the night audit.
struct CalendarAndBusinessDate
{
    QDate today, businessDate;
    static CalendarAndBusinessDate current();
};

// Returns the rows that belong to the list. `withPreviousDay`: between midnight and the night audit, also returns
// yesterday's arrivals, because yesterday is still the business date.
QVariantList selectRowsForDailyList(DailyList list, const QVariantList &rows, const CalendarAndBusinessDate &days,
                                    bool withPreviousDay = true);
// Counts the stays in the list. In DueToArrive, a row can stand for several rooms, which are counted instead.
int countRoomsOrStaysInList(DailyList list, const QVariantList &rows);
// Between midnight and the night audit, counts the rooms that were expected yesterday. Returns 0 at other times.
int countRoomsExpectedYesterday(const QVariantList &arrivals, const CalendarAndBusinessDate &days);
QVariantList removeArrivalsExpectedYesterday(QVariantList arrivals, const CalendarAndBusinessDate &days);
QDateTime latestArrivalInRows(const QVariantList &rows);
// Returns a question for the user if the guest wants to check in before the day of arrival; empty otherwise.
QString checkInBeforeArrivalDateQuestion(const QDate &arrival, const CalendarAndBusinessDate &days);
// Returns a message that a colleague has checked in or cancelled the stay since the list was loaded. `sta` is its
// status now.
QString noLongerExpectedMessage(const QString &guestName, const QString &sta);
// If the form was opened before midnight, the departure or the price may no longer be the one that the guest was told,
// which is in `quoted`. Then returns a question for the user; otherwise an empty string.
QString changedDepartureOrPriceQuestion(const MasterBase &quoted, const MasterBase &current);
// Returns the reserved stays that may belong to guests who came without a reservation. Partial names only count if no
// guest has the same document or the same whole name.
QVariantList findReservationsForWalkIn(const FMasterDto &walkIn, const QVariantList &reserved);
bool isArrivalOverdue(const QVariant &row, const CalendarAndBusinessDate &days);
// Whether the row is a reservation itself, not one of its rooms.
bool isWholeReservationRow(const QVariant &row);

// Texts for the columns of the lists.
QString stayPeriodText(const QVariant &row); // such as "12-23/12-25"
QString stayTypeText(const QVariant &row);
// Accepts a row or a whole stay. Returns a QVariant, because some tables need a function of this type.
QVariant stayStatusText(const QVariant &row);
QString roomTypeText(const QVariant &row);
QString phoneAndCompanyText(const QVariant &row);
Money balance(const QVariant &row); // what the guest still has to pay; negative after a deposit

// Merges the rows of guests who share a room into one row, with the names separated by ";".
QVariantList mergeRowsOfRoomSharers(const QVariantList &guests);

} // namespace FrontDesk
