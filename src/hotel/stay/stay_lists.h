#pragma once

#include "hotel/stay/front_desk.h"
#include "hotel/stay/linked_stays.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"

// The lists of all stays and reservations, as the front desk looks through them.
namespace StayLists {

enum List {
    ArrivesToday,
    ArrivesTomorrow,
    LeavesToday,
    InHouse,
    OpenAccounts,
    Groups,
    Reservations,
    Registered,
    History
};
inline constexpr int listCount = 9;

// The number under which the server knows it.
constexpr int serverListNumber(int list) { return list + 5; }
// The list for a number of the home screen's lists or of a short key; none for others.
std::optional<List> listForNumber(int number);
// What the home screen shows after somebody has chosen a list; none where it stays as it is.
std::optional<FrontDesk::List> homeListFor(List list);
// What a list is asked for: its own condition, and what somebody looks for.
std::optional<MasterQueryDto> buildQuery(List list, const QVariantMap &asked, const QDate &businessDate);

// By how far the stays have come, then by arrival, room and the latest reservation.
QVariantList sortByStatus(const QVariantList &rows);
// A reservation's lines without a room each carry its whole balance, which counts once.
Money balance(List list, const QVariantList &rows);

// A reserved stay with a real room.
bool canCheckIn(const QVariant &row);
// A reservation's line, some of whose rooms are given already and have lines of their own.
bool hasArrangedRooms(const QVariant &row);
// A reserved line, which may still get its rooms.
bool canArrange(const QVariant &row);
// The reservation's line that a row belongs to.
QString reservationBlockId(const QVariant &row);
struct RoomsToArrange
{
    QList<ResrvListDto> rooms;
    bool hasUnknown = false; // a line that is neither a reservation's nor a guest's
};
// The rooms that the chosen lines mean, of those that the hotel has for them: a reservation's line as many as it
// counts, a guest's the one room.
RoomsToArrange roomsToArrange(const QVariantList &lines, const QList<ResrvListDto> &rooms);
// Stays of the list as they are changed together; day uses and reservations as such aren't.
QList<BatchModifyDto> batchEditableStays(const QVariantList &rows);
// Who can take over the deposit of a reservation whose guests have come; nobody when there is none.
QList<FMasterDto> depositRecipients(const FMasterDto &reservation);

} // namespace StayLists
