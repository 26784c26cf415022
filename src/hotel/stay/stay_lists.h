#pragma once

#include "hotel/stay/front_desk.h"
#include "hotel/stay/linked_stays.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"

// The front desk's lists of all stays and reservations.
namespace StayLists {

enum List {
    ArrivesToday,
    ArrivesTomorrow,
    LeavesToday,
    InHouse,
    DepartedWithOpenAccount,
    Groups,
    Reservations,
    InHouseAndDeparted,
    History
};
inline constexpr int listCount = 9;

// Returns the number for listReserve1(), which counts from 1. The first four numbers are the lists of the home screen.
constexpr int serverListNumber(List list) { return FrontDesk::dailyListCount + 1 + list; }
// Returns the list that opens for a number: a FrontDesk::DailyList from the home screen, 6 for F2 or 7 for F3. Returns
// nothing for other numbers.
std::optional<List> listForShortcutNumber(int number);
// Returns the list that the home screen has to show after the user has selected `list`, or nothing if the home screen
// keeps its list.
std::optional<FrontDesk::DailyList> homeScreenListForSelectedList(List list);
// Returns the search criteria of the list, combined with those that the user has entered. Returns nothing if there are
// no criteria.
std::optional<MasterQueryDto> buildQuery(List list, const QVariantMap &criteria, const QDate &businessDate);

// Sorts by status, arrival and room, and then newer reservations first.
QVariantList sortByStatus(const QVariantList &rows);
// Returns the total balance of the rows. A reservation can have several rows without a room number, and each of them
// has the balance of the whole reservation. It is only added once.
Money totalBalance(List list, const QVariantList &rows);

// Whether the stay is reserved and has a real room number. Placeholders contain "#".
bool canCheckInStay(const QVariant &row);
// Whether the row is a reservation for which some rooms were already assigned. The assigned rooms are separate rows.
bool isReservationWithAssignedRooms(const QVariant &row);
bool canAssignRoomsToStay(const QVariant &row);
// Returns the id of the reservation block that a row belongs to.
QString reservationBlockId(const QVariant &row);
struct SelectedReservedRooms
{
    QList<ResrvListDto> rooms;
    bool hasUnsupportedRow = false; // true if a row is neither a reservation's nor a guest's
};
// Returns the rooms that belong to the selected rows: one for a guest's row, and as many as `rmnum` says for a
// reservation's row.
SelectedReservedRooms findSelectedReservedRooms(const QVariantList &selectedRows, const QList<ResrvListDto> &rooms);
// Returns the stays that can be changed together. Day uses and reservations are excluded.
QList<BatchModifyDto> batchEditableStays(const QVariantList &rows);
// Returns the stays that can take over a reservation's deposit. There are none until its first guest has arrived.
QList<FMasterDto> depositTransferTargets(const FMasterDto &reservation);

} // namespace StayLists
