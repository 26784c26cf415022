#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// Where rooms are sold.
struct SalesChannel : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn, channelClass)
    FIELD(bool, overBook)
    FIELDS(QString, , level, remark)
};

// How many rooms a channel gets on the weekdays of a period: of the whole hotel, of a room type, or of one at a rate
// code.
struct ChannelLogBase : OperationInfo
{
    Q_GADGET
    FIELDS(QDateTime, , dateBegin, dateEnd)
    FIELDS(QString, , channel, mon, tue, wed, thu, fri, sat, sun)
};

struct ChannelLog : ChannelLogBase
{
    Q_GADGET
};

struct ChannelRmtypeLog : ChannelLogBase
{
    Q_GADGET
    FIELDS(QString, , rmtype, rmclass)
};

struct ChannelItemLog : ChannelLogBase
{
    Q_GADGET
    FIELDS(QString, , rmtype, rmclass, ratecode, ratecodeCategory)
};
