#pragma once

#include "base/record.h"

// What the charts of the home screen count.
namespace RoomChart {

// The rooms by state, in the order of the server's counts.
struct State
{
    const char *name; // its text
    int state;        // of the room board, for the colour
};
const QList<State> &states();

struct Bar
{
    QString name;
    double count = 0;
    double share = 0; // of the longest bar
};
// The first rows that have a name, and a whole bar for the sum of those that follow.
QList<Bar> bars(const QVariantList &rows, int most, const QString &others);

// The first rows with what `name` says of them, and the sum of those that follow.
QList<Bar> slices(const QVariantList &rows, int most, const std::function<QString(const QString &code)> &name,
                  const QString &others);

} // namespace RoomChart
