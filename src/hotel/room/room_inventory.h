#pragma once

#include "hotel/doorcard/door_card.h"
#include "hotel/room/room.h"
#include "local/codes/code_tables.h"

// A room with its telephone and its door lock.
struct RoomNoOthDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(RoomNo, roomNo)
    FIELD(PhoneExtno, phoneExtno)
    FIELD(DoorcardMap, doorCardMap)

    bool isNew() const { return roomNo.isNew(); }
};

// The data for creating several rooms in one step.
struct MultiAddRoomNoDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, building, floor, rmtype, region, feature, rmnoPrefix)
    FIELD(QString, rmnoFilter) // digits that no room number may end in
    FIELDS(QString, rmnoBegin, rmnoEnd, phonePrefix, doorPrefix)
    FIELD(QString, parentCode, "")
    FIELD(QString, gstNum, "0")
    FIELD(QString, bedNum, "1")
    FIELD(QString, extraBedNum, "0")
};

// Returns the numbers of the rooms that will be created, from the first to the last one, but at most 1,000. Numbers
// that end in an excluded digit (`rmnoFilter`) are left out. Returns an empty list if the first or the last one isn't a
// number.
QStringList generateRoomNumbersInRange(const MultiAddRoomNoDto &request);
