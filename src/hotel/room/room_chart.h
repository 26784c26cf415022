#pragma once

#include "base/record.h"

// Data for the charts on the home screen.
namespace RoomChart {

// A state of rooms in the chart. chartedStates() has the same order as the numbers of rooms that the server returns.
struct ChartedState
{
    const char *name; // text key
    int state;        // RoomBoard::RoomState, for the colour
};
const QList<ChartedState> &chartedStates();

struct NamedRoomCount
{
    QString name;
    double count = 0;
    double lengthRelativeToLongest = 0; // length of the bar, 1 for the longest one
};
// Returns bars for the first rows that have a name, at most `maxCount`. All other rows are added up in a last bar,
// which has the name `othersName` and the full length.
QList<NamedRoomCount> createRoomCountBarsByType(const QVariantList &rows, int maxCount, const QString &othersName);

// Returns the slices of a pie chart for the first `maxCount` rows. `name` returns the name for the code of a row. All
// other rows are added up in a last slice with the name `othersName`.
QList<NamedRoomCount> createPieChartSlices(const QVariantList &rows, int maxCount,
                                           const std::function<QString(const QString &code)> &name,
                                           const QString &othersName);

} // namespace RoomChart
