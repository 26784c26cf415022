#pragma once

#include "base/record.h"

// Data for the charts on the home screen.
namespace RoomChart {

// The states of rooms, in the order in which the server returns their numbers.
struct State
{
    const char *name; // text key
    int state;        // RoomBoard::State, for the colour
};
const QList<State> &states();

struct Bar
{
    QString name;
    double count = 0;
    double share = 0; // length of the bar, 1 for the longest one
};
// Returns bars for the first `most` rows that have a name. All other rows are added up in a last bar, which has the
// name `others` and the full length.
QList<Bar> bars(const QVariantList &rows, int most, const QString &others);

// Returns slices for the first `most` rows, whose names are returned by `name`. All other rows are added up in a last
// slice with the name `others`.
QList<Bar> slices(const QVariantList &rows, int most, const std::function<QString(const QString &code)> &name,
                  const QString &others);

} // namespace RoomChart
