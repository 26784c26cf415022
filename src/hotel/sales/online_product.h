#pragma once

#include "hotel/price/price_setting.h"
#include "hotel/room/room.h"
#include "hotel/stay/stay_query.h"

// Each channel of a product once, by its name where it has one.
QString channelNames(const QVariant &product, const QList<MetaOtaDto> &channels);
// As the product's own channel calls it.
QString payMethodName(const QVariant &product, const QList<CodeRuleDto> &methods);

// Rooms sold and on sale; a closed day is red.
QList<RPVo> onlineAvailability(const QVariantList &rows);

// A change for each weekday that has a value, 0 is Sunday: how many rooms, or whether it is closed ("T").
QList<RoomDailyDto> onlineAvailabilityChanges(const QVariant &product, const QDateTime &begin, const QDateTime &end,
                                              bool isOpening, const QVariantMap &weekdays);
