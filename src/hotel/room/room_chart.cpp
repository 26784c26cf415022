#include "hotel/room/room_chart.h"

#include "hotel/room/room_board.h"
#include "local/language_util.h"

namespace RoomChart {

namespace {

// In these rows, "rmno" isn't the number of a room, but a number of rooms.
double roomCountInChartRow(const QVariant &row) { return value(row, "rmno").toDouble(); }

void addSumOfRemainingRows(QList<NamedRoomCount> &list, const QVariantList &rows, qsizetype from, const QString &name)
{
    constexpr double fullLength = 1; // even if the sum is greater than the longest bar
    double sum = 0;
    for (auto i = from; i < rows.size(); ++i)
        sum += roomCountInChartRow(rows[i]);
    if (sum > 0)
        list.append(
            {.name = name, .count = sum, .lengthRelativeToLongest = fullLength}); // pie charts ignore the length
}

} // namespace

const QList<ChartedState> &chartedStates()
{
    // The server only counts the rooms in these five states.
    static const QList<ChartedState> states{
        {"home_rooms_0", RoomBoard::OutOfOrder},    {"home_rooms_1", RoomBoard::OccupiedDirty},
        {"home_rooms_2", RoomBoard::OccupiedClean}, {"home_rooms_3", RoomBoard::VacantDirty},
        {"home_rooms_4", RoomBoard::VacantClean},
    };
    return states;
}

QList<NamedRoomCount> createRoomCountBarsByType(const QVariantList &rows, int maxCount, const QString &othersName)
{
    QList<NamedRoomCount> bars;
    double longest = 0;
    qsizetype nextRow = 0;
    for (; nextRow < rows.size() && bars.size() < maxCount; ++nextRow) {
        const auto &row = rows[nextRow];
        const auto name = value(row, "names").toString(), english = value(row, "descriptShortEn").toString();
        if (name.isEmpty())
            continue;
        bars.append({LanguageUtil::localizedName(name, english), roomCountInChartRow(row)});
        longest = std::max(longest, bars.last().count);
    }
    for (auto &bar : bars)
        bar.lengthRelativeToLongest = longest > 0 ? bar.count / longest : 0;
    addSumOfRemainingRows(bars, rows, nextRow, othersName);
    return bars;
}

QList<NamedRoomCount> createPieChartSlices(const QVariantList &rows, int maxCount,
                                           const std::function<QString(const QString &code)> &name,
                                           const QString &othersName)
{
    QList<NamedRoomCount> slices;
    for (const auto &row : rows.first(std::min<qsizetype>(maxCount, rows.size())))
        slices.append({name(value(row, "names").toString()), roomCountInChartRow(row)});
    addSumOfRemainingRows(slices, rows, slices.size(), othersName);
    return slices;
}

} // namespace RoomChart
