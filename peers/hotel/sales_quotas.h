#pragma once

#include "practice_hotel.h"

// Selects sold rooms. An empty field selects those with any value. `activity` is the code of a promotion.
struct SoldRoomFilter
{
    QString rmtype = {}, channel = {}, ratecode = {}, activity = {};
};
int countSoldRooms(Call &call, const QDate &night, const SoldRoomFilter &filter);

// Returns the reason why `rooms` more rooms can't be sold in the promotion `code`, or an empty text if they can be
// sold. The nights in `previousNights` aren't checked, because the stay had them before.
QString activityRejectionReason(Call &call, const QString &code, const QString &rmtype, const QDateTime &arr,
                                const QDateTime &dep, int rooms, const NightRange &previousNights = {});
