#include "hotel/stay/stay_lists.h"

namespace {

QString fieldText(const QVariant &row, const char *field) { return value(row, field).toString(); }

} // namespace

namespace StayLists {

std::optional<List> listForShortcutNumber(int number)
{
    // The home screen sends a FrontDesk::DailyList, 0 to 3. The shortcuts F2 and F3 send a List, 6 or 7.
    constexpr int numberForKeyF2 = Reservations, numberForKeyF3 = InHouseAndDeparted;
    static const QHash<int, List> lists{
        {FrontDesk::DueToArrive, ArrivesToday},   {FrontDesk::DueToLeave, LeavesToday},
        {FrontDesk::Arrived, InHouseAndDeparted}, {FrontDesk::Departed, InHouseAndDeparted},
        {numberForKeyF2, Reservations},           {numberForKeyF3, InHouseAndDeparted}};
    return lists.contains(number) ? std::optional(lists[number]) : std::nullopt;
}

std::optional<FrontDesk::DailyList> homeScreenListForSelectedList(List list)
{
    if (list == DepartedWithOpenAccount || list == Reservations || list == History)
        return {};
    // For a list that the home screen doesn't have, such as InHouse, it shows its first one.
    return list == LeavesToday ? FrontDesk::DueToLeave : FrontDesk::DueToArrive;
}

std::optional<MasterQueryDto> buildQuery(List list, const QVariantMap &criteria, const QDate &businessDate)
{
    const bool hasFixedCriteria = list == DepartedWithOpenAccount || list == Reservations;
    if (criteria.isEmpty() && !hasFixedCriteria)
        return {}; // the server then returns the whole list
    auto query = toRecord<MasterQueryDto>(criteria);
    if (list == DepartedWithOpenAccount)
        query.sta = StaySta::LEFT_ACCOUNT_OPEN;
    if (list == Reservations) {
        query.sta = StaySta::RESERVED;
        if (criteria.isEmpty()) { // lists the coming year
            query.arr = businessDate.startOfDay();
            query.arrEnd = businessDate.addDays(365).startOfDay();
        }
    }
    return query;
}

QVariantList sortByStatus(const QVariantList &rows)
{
    // Reserved, in house, checked out, left with an open account, cancelled, unused, no-show, deleted. See StaySta.
    static const auto statusOrder = QStringLiteral("RIOSXWND");
    struct SortKey
    {
        int statusIndex;
        QDateTime arrival;
        QString room;
        double reservationId;
        QVariant row;
    };
    std::vector<SortKey> keys;
    for (const auto &row : rows) {
        const auto sta = fieldText(row, "sta");
        const bool isStatusCode = sta.size() == 1; // indexOf() would find an empty text at 0
        // Other statuses get -1 and come first, such as StaySta::LEFT_ACCOUNT_OPEN_ALIAS.
        const int statusIndex = isStatusCode ? int(statusOrder.indexOf(sta)) : -1;
        keys.push_back(
            {statusIndex, value(row, "arr").toDateTime(), fieldText(row, "rmno"), value(row, "rsvId").toDouble(), row});
    }
    std::stable_sort(keys.begin(), keys.end(), [](const SortKey &a, const SortKey &b) {
        // The reservations are swapped, so that newer ones come first.
        return std::tie(a.statusIndex, a.arrival, a.room, b.reservationId) <
               std::tie(b.statusIndex, b.arrival, b.room, a.reservationId);
    });
    QVariantList sortedRows;
    sortedRows.reserve(rows.size());
    for (const auto &key : keys)
        sortedRows.append(key.row);
    return sortedRows;
}

Money totalBalance(List list, const QVariantList &rows)
{
    const bool containsReservations = list == ArrivesToday || list == ArrivesTomorrow || list == Reservations;
    QSet<QString> countedReservations;
    Money sum(0);
    for (const auto &row : rows) {
        const auto reservationNumber = fieldText(row, "rsvNo");
        const auto room = fieldText(row, "rmno");
        // The list of reservations has "0" for a room without a number.
        const bool hasNoRoomNumber = room.isEmpty() || (list == Reservations && room == u"0");
        const bool hasBalanceOfReservation = containsReservations && hasNoRoomNumber && !reservationNumber.isEmpty();
        if (hasBalanceOfReservation) { // all such rows of a reservation have the same balance
            if (countedReservations.contains(reservationNumber))
                continue;
            countedReservations.insert(reservationNumber);
        }
        sum += FrontDesk::balance(row);
    }
    return sum;
}

bool canCheckInStay(const QVariant &row)
{
    const auto room = fieldText(row, "rmno");
    const bool isReservedStay = fieldText(row, "sta") == StaySta::RESERVED && value(row, "accnt").toDouble() > 0;
    const bool isPlaceholder = room.contains(u'#');
    return isReservedStay && !room.isEmpty() && !isPlaceholder;
}

bool isReservationWithAssignedRooms(const QVariant &row)
{
    const int allRooms = value(row, "rooms").toInt();
    const int roomsWithoutNumber = value(row, "rmnum").toInt(); // a count, not a room number
    const auto roomRows = value(row, "children").toList();      // shown below the reservation's row
    const bool hasAssignedRooms = !roomRows.isEmpty() || allRooms > roomsWithoutNumber;
    return fieldText(row, "sta") == StaySta::RESERVED && FrontDesk::isWholeReservationRow(row) && hasAssignedRooms;
}

bool canAssignRoomsToStay(const QVariant &row) { return fieldText(row, "sta") == StaySta::RESERVED; }

QString reservationBlockId(const QVariant &row) { return Num(value(row, "rsvSrcId").toDouble()).toString(); }

SelectedReservedRooms findSelectedReservedRooms(const QVariantList &selectedRows, const QList<ResrvListDto> &rooms)
{
    SelectedReservedRooms result;
    // Rooms without a number come first, because the `rmnum` of a reservation's row only counts these.
    auto sortedRooms = rooms;
    std::stable_partition(sortedRooms.begin(), sortedRooms.end(),
                          [](const ResrvListDto &room) { return room.rmno.isEmpty(); });
    for (const auto &row : selectedRows) {
        const auto kindOfRow = fieldText(row, "rsvType"); // in these rows, not the type of the reservation
        const bool isReservationRow = kindOfRow == u"reserve", isGuestRow = kindOfRow == u"master";
        if (!isReservationRow && !isGuestRow) {
            result.hasUnsupportedRow = true;
            continue;
        }
        const auto belongsToRow = [&](const ResrvListDto &room) {
            return isGuestRow ? room.id == value(row, "accnt").toDouble()
                              : room.masterRsvSrcId == reservationBlockId(row);
        };
        int remainingRooms = isGuestRow ? 1 : value(row, "rmnum").toInt();
        for (const auto &room : std::as_const(sortedRooms))
            if (remainingRooms > 0 && belongsToRow(room)) {
                result.rooms << room;
                --remainingRooms;
            }
    }
    return result;
}

QList<BatchModifyDto> batchEditableStays(const QVariantList &rows)
{
    QList<BatchModifyDto> stays;
    for (const auto &row : rows) {
        const auto sta = fieldText(row, "sta");
        const bool isDayUse = fieldText(row, "rsvClass") == StayClass::DAY_USE;
        const bool isExpectedOrInHouse = sta == StaySta::IN_HOUSE || sta == StaySta::RESERVED;
        // The form changes dates of departure, but day uses end after some hours.
        if (isDayUse || FrontDesk::isWholeReservationRow(row) || !isExpectedOrInHouse)
            continue;
        auto stay = toRecord<BatchModifyDto>(row);
        stay.name = fieldText(row, "username");
        stay.rateCodeCateGory = fieldText(row, "ratecodeCategory");
        stay.realReat = value(row, "realRate").toDouble(); // the rate, misspelled on the server
        stays << stay;
    }
    return stays;
}

QList<FMasterDto> depositTransferTargets(const FMasterDto &reservation)
{
    const auto &base = reservation.masterBase;
    const auto &stays = reservation.masterLinkList;
    const bool hasOpenAmount = base.credit > 0 || base.charge != base.pay; // a credit limit counts, too
    const bool haveGuestsArrived = std::any_of(
        stays.begin(), stays.end(), [](const FMasterDto &stay) { return stay.masterBase.sta == StaySta::IN_HOUSE; });
    const bool canTransfer = reservation.isWholeReservation() && hasOpenAmount && haveGuestsArrived;
    return canTransfer ? stays : QList<FMasterDto>(); // also those of guests who are still expected
}

} // namespace StayLists
