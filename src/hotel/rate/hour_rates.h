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

// Whether a guest may come at that time to a room that is let by the hour: "09:00-12:00,14:00-18:00".
bool isOpen(const QString &openTime, const QTime &arrival);
