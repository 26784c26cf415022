#pragma once

#include "hotel/rate/rate.h"

// A day use with what it costs.
struct DayUseCheckDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , accnt, name, rmno, rsvClass)
    FIELDS(QDateTime, , arr, dep)
    FIELDS(QString, , rmType, sta, masterId, rsvId, remark, rate, charge, addRoomNum)
    PART(RoomDayuseDefine, roomDayuseDefine)
};
