#include "hotel/reservation/grouped_reservations.h"

#include "base/date_utils.h"
#include "base/record.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_parts.h"

namespace MivoUtil {

namespace {

using FrontDesk::balance;

QString fieldText(const QVariant &row, const char *field) { return value(row, field).toString(); }
Money fieldAmount(const QVariant &row, const char *field) { return Money(value(row, field).toDouble()); }

// Sorts by status, and then newer reservations first. Rows with an unknown status come first.
void sortRowsByStatus(QVariantList &rows)
{
    // Reserved, in house, left with an open account, checked out, cancelled, W (unused), no-show, deleted.
    static const auto statusOrder = QStringLiteral("RISOXWND");
    const auto statusIndex = [](const QVariant &row) {
        const auto sta = fieldText(row, "sta");
        return sta.size() == 1 ? statusOrder.indexOf(sta) : -1;
    };
    std::stable_sort(rows.begin(), rows.end(), [&](const QVariant &a, const QVariant &b) {
        const auto firstIndex = statusIndex(a), secondIndex = statusIndex(b);
        if (firstIndex != secondIndex)
            return firstIndex < secondIndex;
        return fieldText(a, "rsvNo") > fieldText(b, "rsvNo"); // newer reservations have higher numbers
    });
}

QVariantMap extractReservationOrRoomFields(const QVariant &row)
{
    QVariantMap fields;
    for (const char *field : {"rsvSrcId", "rsvId", "accnt", "username", "sta", "remark", "realRate", "rmnum"})
        fields[field] = value(row, field);
    for (const char *field : {"arr", "dep"})
        fields[field] = DateUtils::format(value(row, field), "YYYY-MM-DD");
    return fields;
}

// Returns the row of a room. Its `info` is, for example, "ST/305/400": room type, number and rate.
QVariantMap createRoomRow(const QVariant &room)
{
    const auto rmno = fieldText(room, "rmno");
    const QStringList info{fieldText(room, "rmtype"), rmno.isEmpty() ? "-" : rmno,
                           fieldAmount(room, "realRate").toString()};
    auto row = extractReservationOrRoomFields(room);
    row["rsvNo"] = "";                     // the number is only shown in the reservation's row
    row["rmType"] = value(room, "rmType"); // the server's rows have this field besides "rmtype"
    row["rmno"] = rmno;
    row["balance"] = QVariant::fromValue(balance(room));
    row["info"] = info.join(u'/');
    return row;
}

// Returns the row of a reservation. `rooms` are the server's rows of its rooms.
QVariantMap createReservationRow(const QVariant &reservation, const QVariantList &rooms)
{
    auto total = balance(reservation);
    int reserved = 0, inHouse = 0, departed = 0;
    QVariantList children;
    for (const auto &room : rooms) {
        total += balance(room);
        const auto sta = fieldText(room, "sta");
        const bool isCancelled = !QStringLiteral("RIOS").contains(sta); // or a no-show
        const int roomCount = isCancelled ? 0 : value(room, "rmnum").toInt();
        if (sta == StaySta::RESERVED)
            reserved += roomCount;
        else if (sta == StaySta::IN_HOUSE)
            inHouse += roomCount;
        else
            departed += roomCount;
        children += createRoomRow(room);
    }
    auto row = extractReservationOrRoomFields(reservation);
    row["rsvNo"] = value(reservation, "rsvNo");
    row["rmType"] = row["rmno"] = "";
    row["balance"] = QVariant::fromValue(total);
    row["info"] = QStringLiteral("%1:%2:%3").arg(reserved).arg(inHouse).arg(departed);
    row["children"] = children;
    return row;
}

} // namespace

// In spite of its name, only groups the rows, and returns those of the reservations. Omits reservations without rooms.
QVariantList setDetailGrid(const QVariantList &rows)
{
    QVariantList reservations, rooms;
    for (const auto &row : rows) {
        const bool isReservation = value(row, "rsvSrcId").toDouble() == 0; // rooms have the id of their block
        if (isReservation)
            reservations += row;
        else
            rooms += row;
    }
    sortRowsByStatus(rooms);
    QHash<QString, QVariantList> roomsByReservation;
    for (const auto &room : rooms)
        roomsByReservation[fieldText(room, "rsvId")] += room;

    QVariantList reservationRows;
    for (const auto &reservation : reservations) {
        const auto roomsOfReservation = roomsByReservation.take(fieldText(reservation, "rsvId")); // show them only once
        if (!roomsOfReservation.isEmpty())
            reservationRows += createReservationRow(reservation, roomsOfReservation);
    }
    sortRowsByStatus(reservationRows);
    return reservationRows;
}

QVariantList filterByReservationAndRoomStatus(const QVariantList &reservations, const QString &reservationSta,
                                              const QString &roomSta)
{
    QVariantList matches;
    for (const auto &reservation : reservations) {
        auto row = reservation.toMap();
        if (!reservationSta.isEmpty() && fieldText(row, "sta") != reservationSta)
            continue;
        if (!roomSta.isEmpty()) {
            auto rooms = row["children"].toList();
            rooms.removeIf([&](const QVariant &child) { return fieldText(child, "sta") != roomSta; });
            if (rooms.isEmpty())
                continue;
            row["children"] = rooms;
        }
        matches += row;
    }
    return matches;
}

} // namespace MivoUtil
