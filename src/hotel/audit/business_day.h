#pragma once

#include "base/callback.h"

#include <QDateTime>

// The hotel's day ends when somebody closes it, and every workstation goes on with the next one.
namespace BusinessDay {
// Asks whether it has ended elsewhere; nobody hears of a failure.
void refresh(const Callback<> &then = {});
// Goes on with this one, unless it is known already.
void setCurrent(const QDateTime &day);
// Before noon: right after an audit it is the day that has just begun, and nobody is late yet.
bool isBeforeNoon(const QDateTime &day);
} // namespace BusinessDay
