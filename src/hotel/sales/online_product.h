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

// Returns the records to save, one for each weekday that has a value in `weekdays`. Its keys are the weekdays, from "0"
// for Sunday on. The value is the number of rooms to sell. With `isSaleStop`, the value is "T" to stop the sale on that
// weekday, or "F" to resume it.
QList<RoomDailyDto> weekdayAvailabilityRecordsToSave(const QVariant &product, const QDateTime &begin,
                                                     const QDateTime &end, bool isSaleStop,
                                                     const QVariantMap &weekdays);
// Whether saving `weekdays` opens one of the `days`, which are rows from the server.
bool wouldResumeStoppedRoomSales(const QVariantList &days, const QVariantMap &weekdays);
