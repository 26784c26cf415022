#pragma once

#include "base/entity.h"
#include "base/record.h"

struct SalesChannel : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, channelClass)
    FIELD(bool, overBook) // not used by this program
    FIELDS(QString, level, remark)
};

// The number of rooms that a sales channel can sell on each weekday of a period (not a log, in spite of the name). The
// subclasses are for the whole hotel, for one room type, and for one room type with a certain rate code.
struct ChannelLogBase : OperationInfo
{
    Q_GADGET
    FIELDS(QDateTime, dateBegin, dateEnd)
    FIELDS(QString, channel, mon, tue, wed, thu, fri, sat, sun)
};

struct ChannelLog : ChannelLogBase
{
    Q_GADGET
};

struct ChannelRmtypeLog : ChannelLogBase
{
    Q_GADGET
    FIELDS(QString, rmtype, rmclass)
};

struct ChannelItemLog : ChannelLogBase
{
    Q_GADGET
    FIELDS(QString, rmtype, rmclass, ratecode, ratecodeCategory)
};
