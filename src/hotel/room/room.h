#pragma once

#include "base/entity.h"
#include "base/record.h"

// A room of the hotel. Numeric values are stored as strings.
struct RoomNo : OperationInfo
{
    Q_GADGET
    FIELD(QString, code)
    FIELD(QString, parentCode, "")
    FIELDS(QString, codeInner, codeLink, building, floor)
    FIELD(QString, region, "")
    FIELDS(QString, rmtype, rmclass)
    FIELD(QString, tag, "")
    FIELDS_WITH_DEFAULT(QString, "1", gstNum, bedNum)
    FIELD(QString, isSpecial, "F")
    FIELD(QString, isVilla, "")
    FIELD(QString, ratecode)
    FIELD(QString, rate, "0")
    FIELD(QString, feature, "")
    FIELDS_WITH_DEFAULT(QString, "0", rectX, rectY)
    FIELDS_WITH_DEFAULT(QString, "10", rectWidth, rectHeight)
    FIELD(QString, remark)
    FIELDS_WITH_DEFAULT(QString, "0", listOrder, pointIn, pointOut, pointTouchUp)
};

struct RoomFloor : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, picture)
    FIELD(QString, isHalt, "F")
    FIELD(int, listOrder)
};

// The appearance of the room overview. Each state of a room has a name and the two colours of a gradient.
struct RoomStaClass : OperationInfo
{
    Q_GADGET
    FIELDS(QString, roomStaName, isFloor, cleanBottom, cleanTop, dirtyTop, dirtyBottom, inCleanRoomTop,
           inCleanRoomBottom, inDirtyTop, inDirtyBottom, maintenanceTop, maintenanceBottom, lockTop, lockBottom,
           selectTop, selectBottom, selectColor, lLblColor, isColumn, rLblColor, orderBySql, orderByColumn)
    FIELD(int, width)
    FIELD(QString, ctrlBelong)
    FIELD(int, height)
    FIELDS(QString, isName, cleanName, dirtyName, inCleanName, inDirtyName, maintenanceName, lockName, selectName,
           lLblSize, rLblSize)
    FIELD(int, floorVgap)
    FIELDS(QString, extraFlag, backgroundColor)
};

// State of a room, as in RealTimeRoomSta::roomSta. RoomBoard::stateOf() combines it with the occupancy.
namespace RoomSta {
inline constexpr QLatin1String CLEAN{"R"};
inline constexpr QLatin1String INSPECTED{"I"};
inline constexpr QLatin1String DIRTY{"D"};
inline constexpr QLatin1String OUT_OF_ORDER{"O"};
inline constexpr QLatin1String OUT_OF_SERVICE{"S"};
} // namespace RoomSta

// Whether a room has a guest, as in RealTimeRoomSta::occSta.
namespace RoomOccupancy {
inline constexpr QLatin1String VACANT{"V"};
inline constexpr QLatin1String OCCUPIED{"O"};
} // namespace RoomOccupancy

// A room with its current state and guests, as it is shown in the room overview.
struct RealTimeRoomSta : EntityInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", building, floor, rmno, rmnoInner, rmtype, rmclass, roomSta, occSta)
    FIELDS(QString, isAddBed, isVip, isMember)
    FIELDS(int, linkId, grpAccnt)
    FIELDS(QString, isSecret, isMessage, isTmp, isFree, isUnion, isForeign, isArr, isDep, isLive, isExceedLimit,
           isFuture, abbreviated, reserType, expand, feature, names)
    FIELD(QDateTime, updateTime)
    FIELDS(QString, villaSta, isVilla, isAtuoCheckIn)

    bool isOccupied() const { return occSta == RoomOccupancy::OCCUPIED; }
};

struct RealTimeRoomStaPag : BaseEntity
{
    Q_GADGET
    FIELD(QList<RealTimeRoomSta>, rtrs)
    FIELDS(int, countNumber, cleanRoom, iCleanRoom, dirtyRoom, iDirtyRoom, maintenance, lockRoom, arr, dep, select)
    FIELD(Num, updateTime) // has to be sent with the next request for the room overview
    FIELDS(int, all, isClock)
};

// A guest or reservation that is shown in the tooltip of a room.
struct RoomInfoDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, accntId, sta, name, companyName)
    FIELDS(QDateTime, arr, dep)
    FIELDS(QString, remark, blance, creitAccount, vip, type, amenities, secret, nation, realRate, companyId, agentId,
           sourceId, linkRoom)
    FIELDS_WITH_DEFAULT(QString, "", linkId, mobile, grpName, rmno)
};

// The number of rooms that an online sales channel may sell, and their prices, for one weekday.
struct RoomDailyDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, productCode, roomType, memberLevel)
    FIELDS(QDateTime, beginDate, endDate)
    FIELDS(QString, weekDay, setNum, saleNum, isCloseFlag, basePrice, realPrice, costPrice, breakfastNum, changeType)
};

// The filter of the room overview.
struct RoomStaQueryDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, filterDefine, building, floor, rmtype, feature, startRoomNo, orderBySql, orderByColumn)
};

// The filter of the list of closed rooms.
struct RoomStaOSQueryDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QDateTime, startDate, endDate)
    FIELDS(QString, roomType, roomNo)
    // "T" includes rooms that are out of order (OOO), out of service (OS) or in a temporary state (TMP).
    FIELDS_WITH_DEFAULT(QString, "F", roomStaChgTypeOOO, roomStaChgTypeOS, roomStaChgTypeTMP)
    // "T" includes closures that are in force (I), ended (O), cancelled (X) or archived.
    FIELD(QString, roomStaChgBillStaI, "T")
    FIELDS_WITH_DEFAULT(QString, "F", roomStaChgBillStaO, roomStaChgBillStaX, roomStaChgBillStaHistory)
};

// Search criteria for rooms that are suitable for a stay.
struct RoomQueryDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, rmtype)
    FIELD(QString, staOcc) // one of RoomOccupancy
    FIELDS(QString, sta, state)
    FIELDS(QDateTime, arr, dep)
};

struct RoomOccQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, showCondition, isTentative, rmtype)
    FIELD(QDateTime, startDate)
    FIELD(QString, buildings, "")
    FIELD(QString, isMinSal)
};

// A period in which a room is closed, for example for repairs.
struct RoomItemDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, roomStaChgId, sta, rmno, rmtype, building, descript, remark, reason)
    FIELDS(QDateTime, arr, dep)
    FIELD(QString, feature)
};

struct RoomToopTip : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QList<RoomInfoDto>, lrif) // guests and reservations
    FIELD(QList<RoomItemDto>, lrid) // closures
    FIELDS(QString, roomType, remark, feature)
};
// The server's name comes from the tooltip of a room. The record also shows whether the room is available.
using RoomStaysAndClosures = RoomToopTip;

// A line in the table with the day's figures on the home screen.
struct HouseStatusDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, rsvIndex, value1, value2, value3, rsvGroup, descript, isMore, formatDefine, winName, descriptEn)
};
