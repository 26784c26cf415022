#pragma once

#include "hotel/doorcard/door_card.h"
#include "hotel/room/room.h"
#include "local/codes/code_tables.h"

// A room with its telephone and its lock.
struct RoomNoOthDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(RoomNo, roomNo)
    FIELD(PhoneExtno, phoneExtno)
    FIELD(DoorcardMap, doorCardMap)

    bool isNew() const { return roomNo.isNew(); }
};

// Rooms that are made in one go.
struct MultiAddRoomNoDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , building, floor, rmtype, region, feature, rmnoPrefix, rmnoFilter, rmnoBegin, rmnoEnd, phonePrefix,
           doorPrefix)
    FIELD(QString, parentCode, "")
    FIELD(QString, gstNum, "0")
    FIELD(QString, bedNum, "1")
    FIELD(QString, extraBedNum, "0")
};

// The rooms' numbers, from first to last but for those that end in a digit that is left out; none where the ends
// aren't numbers.
QStringList roomNumbers(const MultiAddRoomNoDto &many);
