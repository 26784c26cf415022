#pragma once

#include "practice_hotel.h"

// Counts all sold rooms of the night, or those of a type, channel, rate code or activity.
int countSoldRooms(Call &call, const QDate &night, const QString &rmtype, const QString &channel = {},
                   const QString &ratecode = {}, const QString &activity = {});

// Returns the reason why `rooms` more rooms can't be sold in a promotion, or an empty text if they can be sold. The
// nights in `previousNights` aren't checked, because the stay had them before.
QString activityRejectionReason(Call &call, const QString &code, const QString &rmtype, const QDateTime &arr,
                                const QDateTime &dep, int rooms, const NightRange &previousNights = {});
