#include "hotel/stay/stay_lists.h"

namespace {

QString fieldText(const QVariant &row, const char *field) { return value(row, field).toString(); }

} // namespace

namespace StayLists {

std::optional<List> listForShortcutNumber(int number)
{
    static const QHash<int, List> lists{{0, ArrivesToday},       {1, LeavesToday},  {2, InHouseAndDeparted},
                                        {3, InHouseAndDeparted}, {6, Reservations}, {7, InHouseAndDeparted}};
    return lists.contains(number) ? std::optional(lists[number]) : std::nullopt;
}

std::optional<FrontDesk::DailyList> homeScreenListForSelectedList(List list)
{
    if (list == DepartedWithOpenAccount || list == Reservations || list == History)
        return {};
    return list == LeavesToday ? FrontDesk::DueToLeave : FrontDesk::DueToArrive;
}

std::optional<MasterQueryDto> buildQuery(List list, const QVariantMap &criteria, const QDate &businessDate)
{
    auto query = toRecord<MasterQueryDto>(criteria);
    if (list == DepartedWithOpenAccount)
        query.sta = "S";
    if (list == Reservations)
        query.sta = "R";
    if (list == Reservations && criteria.isEmpty()) {
        query.arr = businessDate.startOfDay();
        query.arrEnd = businessDate.addDays(365).startOfDay();
    }
    return criteria.isEmpty() && list != DepartedWithOpenAccount && list != Reservations ? std::nullopt
                                                                                         : std::optional(query);
}

QVariantList sortByStatus(const QVariantList &rows)
{
    struct SortKey
    {
        int state;
        QDateTime arrival;
        QString room;
        double reservation;
        QVariant row;
    };
    std::vector<SortKey> keys;
    for (const auto &row : rows) {
        const auto sta = fieldText(row, "sta");
        const int state = sta.size() == 1 ? int(QStringLiteral("RIOSXWND").indexOf(sta)) : -1;
        keys.push_back(
            {state, value(row, "arr").toDateTime(), fieldText(row, "rmno"), value(row, "rsvId").toDouble(), row});
    }
    std::stable_sort(keys.begin(), keys.end(), [](const SortKey &a, const SortKey &b) {
        return std::tie(a.state, a.arrival, a.room, b.reservation) <
               std::tie(b.state, b.arrival, b.room, a.reservation);
    });
    QVariantList sortedRows;
    sortedRows.reserve(rows.size());
    for (const auto &key : keys)
        sortedRows.append(key.row);
    return sortedRows;
}

Money totalBalance(List list, const QVariantList &rows)
{
    const bool byReservation = list == ArrivesToday || list == ArrivesTomorrow || list == Reservations;
    QSet<QString> countedReservations;
    Money sum(0);
    for (const auto &row : rows) {
        const auto reservation = fieldText(row, "rsvNo"), room = fieldText(row, "rmno");
        const bool hasRoom = !room.isEmpty() && !(list == Reservations && room == u"0");
        if (byReservation && !hasRoom && !reservation.isEmpty()) {
            if (countedReservations.contains(reservation))
                continue;
            countedReservations.insert(reservation);
        }
        sum += FrontDesk::balance(row);
    }
    return sum;
}

bool canCheckInStay(const QVariant &row)
{
    const auto room = fieldText(row, "rmno");
    return fieldText(row, "sta") == u"R" && value(row, "accnt").toDouble() > 0 && !room.isEmpty() &&
           !room.contains(u'#');
}

bool isReservationWithAssignedRooms(const QVariant &row)
{
    return fieldText(row, "sta") == u"R" && value(row, "accnt").toDouble() == value(row, "rsvId").toDouble() &&
           (!value(row, "children").toList().isEmpty() || value(row, "rooms").toInt() > value(row, "rmnum").toInt());
}

bool canAssignRoomsToStay(const QVariant &row) { return fieldText(row, "sta") == u"R"; }

QString reservationBlockId(const QVariant &row) { return Num(value(row, "rsvSrcId").toDouble()).toString(); }

SelectedReservedRooms findSelectedReservedRooms(const QVariantList &lines, const QList<ResrvListDto> &rooms)
{
    SelectedReservedRooms result;
    // Rooms without a number come first, because the `rmnum` of a reservation's row only counts these.
    auto sortedRooms = rooms;
    std::stable_partition(sortedRooms.begin(), sortedRooms.end(),
                          [](const ResrvListDto &room) { return room.rmno.isEmpty(); });
    for (const auto &line : lines) {
        const auto type = fieldText(line, "rsvType");
        if (type != u"reserve" && type != u"master") {
            result.hasUnsupportedRow = true;
            continue;
        }
        int remaining = type == u"master" ? 1 : value(line, "rmnum").toInt();
        for (const auto &room : std::as_const(sortedRooms))
            if (remaining > 0 && (type == u"master" ? room.id == value(line, "accnt").toDouble()
                                                    : room.masterRsvSrcId == reservationBlockId(line))) {
                result.rooms << room;
                --remaining;
            }
    }
    return result;
}

QList<BatchModifyDto> batchEditableStays(const QVariantList &rows)
{
    QList<BatchModifyDto> stays;
    for (const auto &row : rows) {
        const auto sta = fieldText(row, "sta");
        if (fieldText(row, "rsvClass") == u"D" || value(row, "accnt").toDouble() == value(row, "rsvId").toDouble() ||
            (sta != u"I" && sta != u"R"))
            continue;
        auto stay = toRecord<BatchModifyDto>(row);
        stay.name = fieldText(row, "username");
        stay.rateCodeCateGory = fieldText(row, "ratecodeCategory");
        stay.realReat = value(row, "realRate").toDouble();
        stays << stay;
    }
    return stays;
}

QList<FMasterDto> depositTransferTargets(const FMasterDto &reservation)
{
    const auto &base = reservation.masterBase;
    const auto &stays = reservation.masterLinkList;
    const bool holdsMoney = base.credit > 0 || base.charge != base.pay;
    const bool haveGuestsArrived =
        std::any_of(stays.begin(), stays.end(), [](const FMasterDto &stay) { return stay.masterBase.sta == u"I"; });
    return base.id == base.rsvId && holdsMoney && haveGuestsArrived ? stays : QList<FMasterDto>();
}

} // namespace StayLists
