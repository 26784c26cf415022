#pragma once

#include "remote/remote.h"

struct MultiAddRoomNoDto;
struct PhoneExtno;
struct RmtypeControlNumDto;
struct RoomNo;
struct RoomType;
struct RsvLimitQueryDto;

// The hotel's rooms and room types, and how many may be sold beyond them.
namespace RoomFacadeService {
inline constexpr auto destination = "superRoomFacadeService";

// Rooms
inline constexpr Remote<void(RoomNo)> saveRoomNo{destination, "saveRoomNo"}, updateRoomNo{destination, "updateRoomNo"},
    deleteRoomNo{destination, "deleteRoomNo"};
inline constexpr Remote<void(QList<RoomNo>)> deleteRoomNos{destination, "deleteRoomNos"};
inline constexpr Remote<void(MultiAddRoomNoDto, HotelIds)> updateMultiAddRoomNo{destination, "updateMultiAddRoomNo"};
// After that, with "opean" and an empty text.
inline constexpr Remote<void(QString, QString, Num hotel)> updateRoomStautsDep{destination, "updateRoomStautsDep"};
inline constexpr Remote<Num(HotelIds)> countRoomNoHessian{destination, "countRoomNoHessian"};

// Room types. Here the code of one is its `rmtype`.
inline constexpr Remote<QVariantList(HotelIds)> findRoomType{destination, "findRoomType"};
inline constexpr Remote<QList<RoomType>(HotelIds)> findAllRoomTypeByHotel{destination, "findAllRoomTypeByHotel"},
    findAllRoomTypeInHalt{destination, "findAllRoomTypeInHalt"};
// The hotel comes first here.
inline constexpr Remote<void(RoomType, Num hotel, Num group)> saveOrUpdateRoomTypeByPms{destination,
                                                                                        "saveOrUpdateRoomTypeByPms"};
// Answers true or fails for one that is in use.
inline constexpr Remote<QVariant(RoomType)> isRoomTypeUse{destination, "isRoomTypeUse"};
inline constexpr Remote<void(RoomType)> deleteRoomType{destination, "deleteRoomType"};

// Overbooking
inline constexpr Remote<std::optional<RmtypeControlNumDto>(HotelIds)> findRoomTypeRsvLimit{destination,
                                                                                           "findRoomTypeRsvLimit"};
inline constexpr Remote<void(RmtypeControlNumDto)> updateRmtypeControlNumDto{destination, "updateRmtypeControlNumDto"};
// Counts again for room types that are separated by ",".
inline constexpr Remote<void(HotelIds, QString rmtypes)> updateRsvLimitToRsvRmtypeTotal{
    destination, "updateRsvLimitToRsvRmtypeTotal"};
// The list's id, the page, and an empty text.
inline constexpr Remote<Container(RsvLimitQueryDto, Num list, Num page, QString)> findRsvLimitsByRsvLimitQueryDto{
    destination, "findRsvLimitsByRsvLimitQueryDto"};
inline constexpr Remote<void(RsvLimitQueryDto)> saveOrUpdateRsvLimits{destination, "saveOrUpdateRsvLimits"},
    deleteRsvLimits{destination, "deleteRsvLimits"};
} // namespace RoomFacadeService

// The telephone of a room: the one that it has is changed.
namespace PhoneExtnoFacadeService {
inline constexpr Remote<void(PhoneExtno, HotelIds)> saveOrUpdatePhoneExtnoByRmno{"phoneExtnoFacadeService",
                                                                                 "saveOrUpdatePhoneExtnoByRmno"};
}
