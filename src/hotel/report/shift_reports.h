#pragma once

#include "base/callback.h"

#include <QVariant>

// The reports that a shift hands over, each with how often it is printed.
namespace ShiftReports {

void load(const Callback<QVariantList> &reports);
// By what they are about: the day, receivables, rooms, cards.
QVariantList sortByCategory(const QVariantList &rows);

} // namespace ShiftReports
