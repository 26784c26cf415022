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
    static const auto statusOrder = QStringLiteral("RISOXWND"); // letters as in StaySta
    const auto statusIndex = [](const QVariant &row) {
        const auto sta = fieldText(row, "sta");
        return sta.size() == 1 ? statusOrder.indexOf(sta) : -1;
    };
    std::stable_sort(rows.begin(), rows.end(), [&](const QVariant &a, const QVariant &b) {
        const auto firstIndex = statusIndex(a), secondIndex = statusIndex(b);
        return firstIndex != secondIndex ? firstIndex < secondIndex : fieldText(a, "rsvNo") > fieldText(b, "rsvNo");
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

} // namespace

QVariantList setDetailGrid(const QVariantList &rows)
{
    QVariantList reservations, rooms;
    for (const auto &row : rows)
        (value(row, "rsvSrcId").toDouble() == 0 ? reservations : rooms) += row;
    sortRowsByStatus(rooms);
    QHash<QString, QVariantList> roomsOf;
    for (const auto &room : rooms)
        roomsOf[fieldText(room, "rsvId")] += room;

    QVariantList groups;
    for (const auto &reservation : reservations) {
        auto total = balance(reservation);
        int reserved = 0, inHouse = 0, departed = 0;
        QVariantList children;
        for (const auto &room : roomsOf.take(fieldText(reservation, "rsvId"))) {
            total += balance(room);
            const auto sta = fieldText(room, "sta");
            const bool isCancelledOrNoShow = !QStringLiteral("RIOS").contains(sta);
            const int roomCount = isCancelledOrNoShow ? 0 : value(room, "rmnum").toInt();
            if (sta == StaySta::RESERVED)
                reserved += roomCount;
            else if (sta == StaySta::IN_HOUSE)
                inHouse += roomCount;
            else
                departed += roomCount;
            auto child = extractReservationOrRoomFields(room);
            const auto rmno = fieldText(room, "rmno");
            child["rsvNo"] = "";
            child["rmType"] = value(room, "rmType");
            child["rmno"] = rmno;
            child["balance"] = QVariant::fromValue(balance(room));
            child["info"] = QStringList{fieldText(room, "rmtype"), rmno.isEmpty() ? "-" : rmno,
                                        fieldAmount(room, "realRate").toString()}
                                .join(u'/');
            children += child;
        }
        if (children.isEmpty())
            continue;
        auto group = extractReservationOrRoomFields(reservation);
        group["rsvNo"] = value(reservation, "rsvNo");
        group["rmType"] = group["rmno"] = "";
        group["balance"] = QVariant::fromValue(total);
        group["info"] = QStringLiteral("%1:%2:%3").arg(reserved).arg(inHouse).arg(departed);
        group["children"] = children;
        groups += group;
    }
    sortRowsByStatus(groups);
    return groups;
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
