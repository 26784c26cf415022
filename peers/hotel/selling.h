#pragma once

#include "practice_hotel.h"

// Rooms that are sold for a night, as far as they are of this type, channel, rate code and activity.
int countSoldRooms(Call &call, const QDate &night, const QString &rmtype, const QString &channel = {},
                   const QString &ratecode = {}, const QString &activity = {});

// Why so many rooms more can't be sold under an activity; nothing when they can.
QString activityRejectionReason(Call &call, const QString &code, const QString &rmtype, const QDateTime &arr,
                                const QDateTime &dep, int rooms, const NightRange &known = {});
