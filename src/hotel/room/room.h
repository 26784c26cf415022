#pragma once

#include "base/entity.h"
#include "base/record.h"

// A room of the hotel. Numeric values are stored as strings. This program doesn't use parentCode, codeLink, tag,
// isSpecial, isVilla, the fields with "rect" and those with "point".
struct RoomNo : OperationInfo
{
    Q_GADGET
    FIELD(QString, code) // room number
    FIELD(QString, parentCode, "")
    FIELD(QString, codeInner) // the same as `code`
    FIELDS(QString, codeLink, building, floor)
    FIELD(QString, region, "")
    FIELDS(QString, rmtype, rmclass)
    FIELD(QString, tag, "")
    FIELDS_WITH_DEFAULT(QString, "1", gstNum, bedNum) // numbers of guests and beds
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

// The appearance of the room overview. Each state of a room has a name and the two colours of a gradient. Fields with
// `in` are for occupied rooms, `maintenance` for rooms out of order, `lock` for rooms out of service, and `select` for
// inspected rooms. `lLbl` and `rLbl` are the labels on the left and on the right of a room's tile. If `isFloor` is "T",
// the tiles are grouped by floor. If `isName` is "T", they show the guests' names. `isColumn` and the fields with
// `orderBy` are sent with the request for the rooms. This program doesn't use `selectColor`, `ctrlBelong` and
// `extraFlag`.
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
    // Most fields that begin with "is" are "T" or "F".
    FIELDS(QString, isAddBed, isVip)
    FIELD(QString, isMember) // "F", "T" or the level of the guest's member card
    FIELD(int, linkId)       // the same for all rooms that are linked with each other
    FIELD(int, grpAccnt)     // id of the group's reservation
    FIELDS(QString, isSecret, isMessage)
    FIELD(QString, isTmp)   // the room is in a temporary state, for example because it is kept for a VIP
    FIELD(QString, isFree)  // the guest doesn't pay for the room
    FIELD(QString, isUnion) // the room is linked with others
    FIELDS(QString, isForeign, isArr, isDep, isLive) // foreign guest; arrival today; departure today; occupied
    FIELD(QString, isExceedLimit)                    // the guest owes more than allowed
    FIELD(QString, isFuture)                         // the room is reserved for a later day
    FIELD(QString, abbreviated)                      // short name of the room type
    FIELD(QString, reserType)                        // one of StayClass
    FIELD(QString, expand)                           // for a room by the hour: the end of the stay, such as "15:30"
    FIELDS(QString, feature, names)                  // codes of the room's features, and names of the guests
    FIELD(QDateTime, updateTime)
    FIELDS(QString, villaSta, isVilla, isAtuoCheckIn) // not used by this program

    bool isOccupied() const { return occSta == RoomOccupancy::OCCUPIED; }
};

// The reply to the request for the room overview.
struct RealTimeRoomStaPag : BaseEntity
{
    Q_GADGET
    FIELD(QList<RealTimeRoomSta>, rtrs) // the rooms
    // Numbers of rooms in each state, which this program doesn't use. iCleanRoom and iDirtyRoom are occupied,
    // `maintenance` are out of order, and `lockRoom` out of service.
    FIELDS(int, countNumber, cleanRoom, iCleanRoom, dirtyRoom, iDirtyRoom, maintenance, lockRoom, arr, dep, select)
    FIELD(Num, updateTime)    // has to be sent with the next request for the room overview
    FIELDS(int, all, isClock) // also numbers: of all rooms, and of those that are used by the hour
};

// A guest or reservation that is shown in the tooltip of a room.
struct RoomInfoDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, accntId, sta, name, companyName) // `accntId` is the id of the stay
    FIELDS(QDateTime, arr, dep)
    // `blance` (balance) and `creitAccount` (credit) are misspelled on the server, too.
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
    // setNum and saleNum both contain the number of rooms for sale.
    FIELDS(QString, weekDay, setNum, saleNum, isCloseFlag, basePrice, realPrice, costPrice, breakfastNum, changeType)
};

// The filter of the room overview. `orderBySql` and `orderByColumn` are copied from its RoomStaClass.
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
    FIELD(QString, staOcc)      // one of RoomOccupancy
    FIELDS(QString, sta, state) // not used by this program
    FIELDS(QDateTime, arr, dep)
};

// Search criteria for the number of available rooms by day.
struct RoomOccQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, showCondition, isTentative, rmtype) // the first two aren't used by this program
    FIELD(QDateTime, startDate)
    FIELD(QString, buildings, "")
    FIELD(QString, isMinSal) // "T" excludes the rooms that the hotel may overbook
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

// The stays and closures of a room. Also called RoomStaysAndClosures, where no tooltip is shown.
struct RoomToopTip : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QList<RoomInfoDto>, lrif) // guests and reservations
    FIELD(QList<RoomItemDto>, lrid) // closures
    FIELDS(QString, roomType, remark, feature)
};
using RoomStaysAndClosures = RoomToopTip;

// A line in the table with the day's figures on the home screen.
struct HouseStatusDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, rsvIndex)                // position of the line
    FIELDS(QString, value1, value2, value3) // number of rooms, number of guests, and room charge
    FIELDS(QString, rsvGroup, descript)     // lines that belong together have the same `rsvGroup`
    FIELD(QString, isMore)                  // "T" if the user can open the details, which `winName` shows
    FIELD(QString, formatDefine)            // format of the values
    FIELDS(QString, winName, descriptEn)
};
