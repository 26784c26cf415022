#include "hotel/room/room_chart.h"

#include "hotel/room/room_board.h"
#include "local/language_util.h"

namespace RoomChart {

namespace {

void addOthers(QList<Bar> &list, const QVariantList &rows, qsizetype from, const QString &name)
{
    double sum = 0;
    for (auto i = from; i < rows.size(); ++i)
        sum += value(rows[i], "rmno").toDouble();
    if (sum > 0)
        list.append({name, sum, 1});
}

} // namespace

const QList<ChartedState> &chartedStates()
{
    static const QList<ChartedState> table{
        {"home_rooms_0", RoomBoard::OutOfOrder},    {"home_rooms_1", RoomBoard::OccupiedDirty},
        {"home_rooms_2", RoomBoard::OccupiedClean}, {"home_rooms_3", RoomBoard::VacantDirty},
        {"home_rooms_4", RoomBoard::VacantClean},
    };
    return table;
}

QList<Bar> createBars(const QVariantList &rows, int maxCount, const QString &othersName)
{
    QList<Bar> list;
    double longest = 0;
    qsizetype next = 0;
    for (; next < rows.size() && list.size() < maxCount; ++next) {
        const auto &row = rows[next];
        const auto name = value(row, "names").toString(), english = value(row, "descriptShortEn").toString();
        if (name.isEmpty())
            continue;
        list.append({LanguageUtil::localizedName(name, english), value(row, "rmno").toDouble()});
        longest = std::max(longest, list.last().count);
    }
    for (auto &bar : list)
        bar.relativeLength = longest > 0 ? bar.count / longest : 0;
    addOthers(list, rows, next, othersName);
    return list;
}

QList<Bar> createSlices(const QVariantList &rows, int maxCount, const std::function<QString(const QString &code)> &name,
                        const QString &othersName)
{
    QList<Bar> list;
    for (const auto &row : rows.first(std::min<qsizetype>(maxCount, rows.size())))
        list.append({name(value(row, "names").toString()), value(row, "rmno").toDouble()});
    addOthers(list, rows, list.size(), othersName);
    return list;
}

} // namespace RoomChart
