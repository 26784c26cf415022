#include "hotel/room/availability.h"

#include "base/record.h"
#include "base/text/language.h"

namespace {

// The numbers that the server returns for each room type and day. Each one has a row in the table. The first row has
// the name of the room type as its caption, and the others are its children.
constexpr struct
{
    const char *field, *childCaptionKey;
} roomCounts[] = {{"free", nullptr},
                  {"total", "availability_total"},
                  {"sold", "availability_sold"},
                  {"blocked", "availability_blocked"},
                  {"over", "availability_over"}};
constexpr size_t freeRoomsIndex = 0;

// The numbers of a room type or of the whole hotel, by index in roomCounts and by day.
using RoomCountTable = std::array<std::array<int, Availability::dayCount>, std::size(roomCounts)>;

QVariantMap createCountRow(const std::array<int, Availability::dayCount> &counts, const QString &id)
{
    QVariantMap row{{"id", id}};
    for (size_t day = 0; day < counts.size(); ++day)
        row.insert("day" + QString::number(day), counts[day]);
    return row;
}

QVariantMap createRowWithChildren(const RoomCountTable &counts, const QString &id, const QVariant &descript,
                                  const QVariant &descriptEn)
{
    QVariantList children;
    for (size_t i = freeRoomsIndex + 1; i < counts.size(); ++i) {
        auto child = createCountRow(counts[i], id + QString::number(i));
        child["descript"] = child["descriptEn"] = Language::text(roomCounts[i].childCaptionKey);
        children << child;
    }
    auto row = createCountRow(counts[freeRoomsIndex], id);
    row["descript"] = descript;
    row["descriptEn"] = descriptEn;
    row["children"] = children;
    return row;
}

} // namespace

QVariantList Availability::buildRows(const QVariantList &reply, const QDate &start)
{
    struct RoomType
    {
        QVariant descript, descriptEn;
        RoomCountTable counts = {};
    };
    QStringList codes; // in the server's order
    QHash<QString, RoomType> roomTypes;
    RoomCountTable hotelTotal = {};
    for (const auto &row : reply) {
        const auto day = start.daysTo(value(row, "date").toDate());
        if (day < 0 || day >= dayCount)
            continue;
        const auto code = value(row, "rmtype").toString();
        if (!roomTypes.contains(code))
            codes << code;
        auto &roomType = roomTypes[code];
        roomType.descript = value(row, "descript");
        roomType.descriptEn = value(row, "descriptEn");
        for (size_t i = 0; i < std::size(roomCounts); ++i) {
            const int count = value(row, roomCounts[i].field).toInt();
            roomType.counts[i][size_t(day)] += count; // several rows for the same day are added up
            hotelTotal[i][size_t(day)] += count;
        }
    }
    QVariantList rows;
    for (const auto &code : std::as_const(codes)) {
        const auto &roomType = roomTypes[code];
        rows << createRowWithChildren(roomType.counts, code, roomType.descript, roomType.descriptEn);
    }
    const auto totalRowId = QStringLiteral("*"), totalCaption = Language::text("availability_house"); // "All types"
    if (!rows.isEmpty())
        rows << createRowWithChildren(hotelTotal, totalRowId, totalCaption, totalCaption);
    return rows;
}

QDate Availability::shiftStartByWeeks(const QDate &start, int weeks, const QDate &today)
{
    return std::max(start.addDays(7 * weeks), today);
}
