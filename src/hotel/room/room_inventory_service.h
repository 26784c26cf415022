#pragma once

#include "remote/remote.h"

struct MultiAddRoomNoDto;
struct PhoneExtno;
struct RmtypeControlNumDto;
struct RoomNo;
struct RoomType;
struct RsvLimitQueryDto;

namespace RoomFacadeService {
inline constexpr auto destination = "superRoomFacadeService";

// Requests for the rooms of the hotel.
inline constexpr Remote<void(RoomNo)> saveRoomNo{destination, "saveRoomNo"}, updateRoomNo{destination, "updateRoomNo"},
    deleteRoomNo{destination, "deleteRoomNo"};
inline constexpr Remote<void(QList<RoomNo>)> deleteRoomNos{destination, "deleteRoomNos"};
// Adds several rooms at once.
inline constexpr Remote<void(MultiAddRoomNoDto, HotelIds)> updateMultiAddRoomNo{destination, "updateMultiAddRoomNo"};
// To be called after updateMultiAddRoomNo(). Its effect on the server isn't known. The first argument must be "opean",
// which the server expects with this spelling, and the second one an empty string.
inline constexpr Remote<void(QString, QString, Num hotel)> updateRoomStautsDep{destination, "updateRoomStautsDep"};
inline constexpr Remote<Num(HotelIds)> countRoomNoHessian{destination, "countRoomNoHessian"};

// Room types. In these rows, `rmtype` is the code of the type.
inline constexpr Remote<QVariantList(HotelIds)> findRoomType{destination, "findRoomType"};
// Not called by this program.
inline constexpr Remote<QList<RoomType>(HotelIds)> findAllRoomTypeByHotel{destination, "findAllRoomTypeByHotel"},
    findAllRoomTypeInHalt{destination, "findAllRoomTypeInHalt"};
// Unlike in other requests, the id of the hotel comes before that of the hotel group.
inline constexpr Remote<void(RoomType, Num hotel, Num group)> saveOrUpdateRoomTypeByPms{destination,
                                                                                        "saveOrUpdateRoomTypeByPms"};
// Checks whether a room type is used. If so, the request either returns true or fails.
inline constexpr Remote<QVariant(RoomType)> isRoomTypeUse{destination, "isRoomTypeUse"};
inline constexpr Remote<void(RoomType)> deleteRoomType{destination, "deleteRoomType"};

// Requests for the number of rooms that may be overbooked.
inline constexpr Remote<std::optional<RmtypeControlNumDto>(HotelIds)> findRoomTypeRsvLimit{destination,
                                                                                           "findRoomTypeRsvLimit"};
inline constexpr Remote<void(RmtypeControlNumDto)> updateRmtypeControlNumDto{destination, "updateRmtypeControlNumDto"};
// Recalculates the available rooms of these room types. Their codes are separated by ",".
inline constexpr Remote<void(HotelIds, QString rmtypes)> updateRsvLimitToRsvRmtypeTotal{
    destination, "updateRsvLimitToRsvRmtypeTotal"};
// `list` is the id under which the server stores the definition of this list. `page` is the number of the page. The
// last argument is always an empty string.
inline constexpr Remote<Container(RsvLimitQueryDto, Num list, Num page, QString)> findRsvLimitsByRsvLimitQueryDto{
    destination, "findRsvLimitsByRsvLimitQueryDto"};
inline constexpr Remote<void(RsvLimitQueryDto)> saveOrUpdateRsvLimits{destination, "saveOrUpdateRsvLimits"},
    deleteRsvLimits{destination, "deleteRsvLimits"};
} // namespace RoomFacadeService

// The telephone of a room. If the room already has one, it is replaced.
namespace PhoneExtnoFacadeService {
inline constexpr Remote<void(PhoneExtno, HotelIds)> saveOrUpdatePhoneExtnoByRmno{"phoneExtnoFacadeService",
                                                                                 "saveOrUpdatePhoneExtnoByRmno"};
}
