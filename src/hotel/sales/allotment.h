#pragma once

#include "hotel/sales/sales_channel.h"

// How many rooms a sales channel gets on each weekday of a period, as it is typed: for the whole hotel, for room types,
// or for these at some rate codes.
struct Allotment
{
    QVariantMap commonFields; // channel, dateBegin, dateEnd, mon ... sun
    QVariantList rmtypes, ratecodes;

    ChannelLog hotelRecord() const;
    QList<ChannelRmtypeLog> rmtypeRecords() const;
    QList<ChannelItemLog> ratecodeRecords() const; // all of a room type, then those of the next
};
