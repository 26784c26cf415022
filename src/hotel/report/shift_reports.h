#pragma once

#include "base/reply.h"

#include <QVariant>

// The reports that a shift hands over, each with how often it is printed.
namespace ShiftReports {

void load(const Reply<QVariantList> &reports);
// By what they are about: the day, receivables, rooms, cards.
QVariantList inOrder(const QVariantList &rows);

} // namespace ShiftReports
