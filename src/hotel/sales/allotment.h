#pragma once

#include "hotel/sales/sales_channel.h"

// The user's input for the number of rooms that a sales channel can sell on each weekday of a period. It can apply to
// the whole hotel, to room types, or to combinations of room types and rate codes. There is a function for each case.
struct Allotment
{
    QVariantMap commonRecordFields;  // channel, dateBegin, dateEnd, mon ... sun
    QVariantList rmtypes, ratecodes; // rows of the selected room types and rate codes

    ChannelLog wholeHotelRecord() const;
    QList<ChannelRmtypeLog> recordsPerRoomType() const;
    QList<ChannelItemLog> recordsPerRoomTypeAndRatecode() const; // grouped by room type
};
