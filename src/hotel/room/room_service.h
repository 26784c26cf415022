#pragma once

#include "hotel/rate/rate.h"
#include "hotel/room/room.h"
#include "remote/remote.h"

// Requests for the availability, the prices and the state of rooms. If a day is a string, its format is "2024-05-01".
// Requests with unnamed texts or numbers aren't used. NullHotelIds sends two nulls instead of the hotel.
namespace FRoomFacadeService {
inline constexpr auto destination = "fRoomFacadeService";

// For a stay, rateQuery() lists the available room types, and listByRateQueryDto() the rate codes.
inline constexpr Remote<QVariantList(NullHotelIds, RateQueryDto)> rateQuery{destination, "rateQuery"},
    listByRateQueryDto{destination, "listByRateQueryDto"};
inline constexpr Remote<std::optional<CodeRatecodeDetail>(HotelIds, QString ratecode, QDateTime day, QString rmtype)>
    findRateCodeDetailByCodeRmtypeDate{destination, "findRateCodeDetailByCodeRmtypeDate"};
// Returns the prices of the days from `begin` to the day before `end`, sorted by day. Days without a price are missing.
inline constexpr Remote<QList<CodeRatecodeDetail>(QString ratecode, QDateTime begin, QDateTime end, QString rmtype,
                                                  HotelIds)>
    findCodeRatecodeDetailByCodeAndDateAndRmtypes{destination, "findCodeRatecodeDetailByCodeAndDateAndRmtypes"};
inline constexpr Remote<QVariantList(HotelIds, QDateTime day, bool halted)> listRatecodeDetailByFixedDay{
    destination, "listRatecodeDetailByFixedDay"};
inline constexpr Remote<QVariantList(HotelIds, QString ratecode, QString rmtype, QDateTime begin, QDateTime end)>
    listRatecodeDetailByCodeAndRmtype{destination, "listRatecodeDetailByCodeAndRmtype"};
inline constexpr Remote<std::optional<CodeRatecode>(QString ratecode, QDateTime begin, QDateTime end, HotelIds)>
    findCodeRatecodeByCodeAndDate{destination, "findCodeRatecodeByCodeAndDate"};
inline constexpr Remote<QVariantList(HotelIds)> checkRateCodeExpireDate{destination, "checkRateCodeExpireDate"};

// Requests for stays by the hour.
inline constexpr Remote<QList<RoomTypeHourDto>(HotelIds)> rateQueryHourRoom{destination, "rateQueryHour"};
inline constexpr Remote<QList<RateCodeHourDto>(HotelIds, RateQueryDto)> listHourRateCodeByRateQueryDto{
    destination, "listHourRateCodeByRateQueryDto"};
inline constexpr Remote<QList<RateCodeHourDto>(HotelIds, QString rmtype, QDateTime arr, QDateTime dep)>
    findHourCodeRate{destination, "findHourRateCode", NoBusyMask};
inline constexpr Remote<std::optional<RoomDayuseDefine>(HotelIds, QString rmtype, QString ratecode)>
    findRoomDayuseDefineByRmtypeAndRateCode{destination, "findRoomDayuseDefineByRmtypeAndRateCode"};
// Unlike in other requests, the rate code comes before the room type. If `rmtype` is null, the definitions for all room
// types are deleted.
inline constexpr Remote<void(HotelIds, QString ratecode, TextOrNull rmtype)> deleteRoomDayUseDefineByRmtypeAndRateCode{
    destination, "deleteRoomDayUseDefineByRmtypeAndRateCode"};

// Requests that find a room for a stay. The first two are the same, but listByRoomQuery() doesn't send the hotel.
inline constexpr Remote<QVariantList(NullHotelIds, RoomQueryDto)> listByRoomQuery{destination, "listByRoomQueryDto"};
inline constexpr Remote<QVariantList(HotelIds, RoomQueryDto)> listByRoomQueryDto{destination, "listByRoomQueryDto"};
// Returns the number of the room if it is dirty, otherwise null.
inline constexpr Remote<QString(HotelIds, QString room)> checkDirtyRooms{destination, "checkDirtyRooms", ReadOnly};
// Returns the name of the room type with this code.
inline constexpr Remote<QString(HotelIds, QString rmtype)> transRmtype{destination, "transRmtype", ReadOnly};
// The rest of this group isn't called by this program. "LinShiTai" means "temporary state".
inline constexpr Remote<QVariant(HotelIds, QString room)> checkOccRooms{destination, "checkOccRooms"},
    checkCiTmpLock{destination, "checkCiTmpLock"};
inline constexpr Remote<QVariant(QString, HotelIds)> findCurrentLiveF{destination, "findCurrentLiveF"};
inline constexpr Remote<QVariant(QString room)> findLinShiTaiByRmno{destination, "findLinShiTaiByRmno"};
inline constexpr Remote<QVariant(HotelIds, QString, QVariantList)> updateNewRoom{destination, "updateNewRoom"};
inline constexpr Remote<QVariant(HotelIds, QString rmtype, QString day, int, int)> findRoomRsvSrcOOByRmtypeAndDate{
    destination, "findRoomRsvSrcOOByRmtypeAndDate"};
inline constexpr Remote<QVariant(HotelIds, QString rmtype, QString day, QString, QString, QString, int, int)>
    findRoomRsvSrcByRmtypeAndDate{destination, "findRoomRsvSrcByRmtypeAndDate"};

// The room overview.
inline constexpr Remote<std::optional<RoomStaClass>(HotelIds)> findRoomStaClass{destination, "findRoomStaClass"};
inline constexpr Remote<void(HotelIds, RoomStaClass)> updateRoomStaClass{destination, "updateRoomStaClass"};
// Returns nothing if no room has changed since `updateTime`. `isNewSearch` is always "1", and `isColumn` comes from
// RoomStaClass.
inline constexpr Remote<std::optional<RealTimeRoomStaPag>(QString isNewSearch, Num updateTime, QString text,
                                                          RoomStaQueryDto, QString isColumn, HotelIds)>
    findRealTimeRoomSta{destination, "findRealTimeRoomSta"};
// Returns the guests and the closures of a room. findRoomToopTipWithBusyMask() sends the same request, but the window
// shows that it is busy. Use it if the user can't continue before the reply arrives.
inline constexpr Remote<RoomToopTip(QString room, HotelIds)> findRoomToopTipByRoomNo{
    destination, "findRoomToopTipByRoomNo", NoBusyMask},
    findRoomToopTipWithBusyMask{destination, "findRoomToopTipByRoomNo"};
// Change the state of rooms. `rooms` are room numbers, separated by commas. `state` is the new state, one of RoomSta.
// updateRoomStaOSForCancel() ends a closure, and updateRoomStaTMPForCancel() a temporary state.
inline constexpr Remote<void(QString rooms, QString state)> updateRoomSta{destination, "updateRoomSta"},
    updateRoomStaOSForCancel{destination, "updateRoomStaOSForCancel"},
    updateRoomStaTMPForCancel{destination, "updateRoomStaTMPForCancel"};
inline constexpr Remote<void(HotelIds, QString rooms, QString state, QString housekeeper)> updateRoomStaHouseKeeping{
    destination, "updateRoomStaHouseKeeping"};
// Closes a room for a period. `kind` is "OOO" (out of order) or "OS" (out of service).
inline constexpr Remote<void(QString room, QDateTime begin, QDateTime end, QString kind, QString reason,
                             QString remark)>
    saveRoomStaOS{destination, "saveRoomStaOS"};
inline constexpr Remote<void(Num change)> updateRoomStaOSByRoomStaChgId{destination, "updateRoomStaOSByRoomStaChgId"};
inline constexpr Remote<QVariant(RoomStaOSQueryDto, int, int, QString)> findByRoomStaOSQueryDto{
    destination, "findByRoomStaOSQueryDto"};
inline constexpr Remote<void(QString room, QString reason, QString remark)> saveRoomStaTMP{destination,
                                                                                           "saveRoomStaTMP"};

// Availability, and data for the charts on the home screen. `slice` is the index of the slice that the user has
// selected in the pie chart, so that only its rooms are counted. If it is negative, all rooms are counted. This program
// doesn't use findRoomUseOccByRoomOccQueryDto1().
inline constexpr Remote<QVariant(RoomOccQueryDto, HotelIds)> findRoomUseOccByRoomOccQueryDto{
    destination, "findRoomUseOccByRoomOccQueryDto", NoBusyMask},
    findRoomUseOccByRoomOccQueryDto1{destination, "findRoomUseOccByRoomOccQueryDto1", NoBusyMask};
inline constexpr Remote<QList<HouseStatusDto>(TextOrNull filter, QString day, HotelIds)> findHouseStatus{
    destination, "findHouseStatus"};
// In spite of its name, returns the colours of the room overview for the charts. `boxMode` selects one of the hotel's
// sets of colours.
inline constexpr Remote<std::optional<RoomStaClass>(QString boxMode, HotelIds)> selectIsTrue{
    destination, "selectIsTrue", NoBusyMask};
// The numbers of rooms by state and by rate category. For the selected state, selectRoomTypeIndex() returns the numbers
// by room type, and selectCodeRateRmtypeIndex() for the selected rate category.
inline constexpr Remote<QVariantList(HotelIds)> selectRoomIndex{destination, "selectRoomIndex", NoBusyMask};
inline constexpr Remote<QVariantList(HotelIds)> selectCodeRateCodeCategoryIndex{
    destination, "selectCodeRateCodeCategoryIndex", NoBusyMask};
inline constexpr Remote<QVariantList(HotelIds, int slice)> selectRoomTypeIndex{destination, "selectRoomTypeIndex",
                                                                               NoBusyMask},
    selectCodeRateRmtypeIndex{destination, "selectCodeRateRmtypeIndex", NoBusyMask};
} // namespace FRoomFacadeService
