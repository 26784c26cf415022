#pragma once

#include "hotel/price/price_setting.h"
#include "hotel/room/room.h"
#include "hotel/stay/stay_query.h"

// Returns the names of the channels through which a product is sold. If a channel has no name, its code is used.
QString salesChannelNamesOfProduct(const QVariant &product, const QList<MetaOtaDto> &channels);
// Returns the name of the product's payment method. The same code can have different names, depending on the channel.
QString payMethodName(const QVariant &product, const QList<CodeRuleDto> &methods);

// Converts rows from the server to the entries of a calendar. They show the number of sold and available rooms, in red
// if the sale is stopped on that day.
QList<RPVo> createAvailabilityCalendarEntries(const QVariantList &rows);

// `weekdays` contains the user's input for each weekday; the key for Sunday is "0". Returns a record to save for each
// weekday with a value. The value is the number of rooms to sell. If `changesSaleStop` is true, it is "T" to stop the
// sale on that weekday, or "F" to resume it.
QList<RoomDailyDto> weekdayAvailabilityRecordsToSave(const QVariant &product, const QDateTime &begin,
                                                     const QDateTime &end, bool changesSaleStop,
                                                     const QVariantMap &weekdays);
// Whether saving `weekdays` would resume the sale on a day on which it is stopped. `days` are rows from the server.
bool wouldResumeStoppedRoomSales(const QVariantList &days, const QVariantMap &weekdays);
