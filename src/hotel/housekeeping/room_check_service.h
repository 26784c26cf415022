#pragma once

#include "remote/remote.h"

struct HouseKeepingLog;
struct HouseKeepingScores;
struct RoomCheck;
struct RoomCheckReportInfoDto;

namespace RoomCheckReportFacadeService {
inline constexpr auto destination = "roomCheckReportFacadeService";
inline constexpr Remote<void(QList<RoomCheck>)> addRoomCheck{destination, "addRoomCheck"},
    updateRoomCheck{destination, "updateRoomCheck"};
// Returns the open room checks, or all of today if `scope` is "s" instead of null. `day` is a date such as
// "2024-05-01", or null.
inline constexpr Remote<QList<RoomCheckReportInfoDto>(TextOrNull alwaysNull, TextOrNull scope, TextOrNull day)>
    findRoomCheckReportInfoDtoBySql{destination, "findRoomCheckReportInfoDtoBySql"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariant(QVariantList)> checkRoomList{destination, "checkRoomList"};
inline constexpr Remote<QVariant(QString)> findRentalMasterBaseInfo{destination, "findRentalMasterBaseInfo"};
inline constexpr Remote<QVariantList(QString, QString, QString, QDateTime)> listMessage{destination, "listMessage",
                                                                                        NoBusyMask};
} // namespace RoomCheckReportFacadeService

// Rooms that have to be cleaned first, because a guest is already waiting for them.
namespace QRoomFacadeService {
inline constexpr auto destination = "qroomFacadeService";
inline constexpr Remote<void(QStringList requests)> updateQroomClearByIds{destination, "updateQroomClearByIds"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariant(QString, QDateTime day)> findQroom{destination, "findQroom"};
inline constexpr Remote<QVariant(QString)> saveQroom{destination, "saveQroom"},
    updateQroomClear{destination, "updateQroomClear"};
} // namespace QRoomFacadeService

namespace HouseKeepingLogFacadeService {
inline constexpr auto destination = "houseKeepingLogFacadeService";
inline constexpr Remote<std::optional<HouseKeepingLog>(Num id)> findHouseKeepingLogById{destination,
                                                                                        "findHouseKeepingLogById"};
inline constexpr Remote<void(HouseKeepingLog)> saveOrUpdateHouseKeepingLog{destination, "saveOrUpdateHouseKeepingLog"},
    deleteHouseKeepingLog{destination, "deleteHouseKeepingLog"};
} // namespace HouseKeepingLogFacadeService

namespace HouseKeepingScoresFacadeService {
inline constexpr auto destination = "houseKeepingScoresFacadeService";
inline constexpr Remote<std::optional<HouseKeepingScores>(Num id)> findHouseKeepingScoresById{
    destination, "findHouseKeepingScoresById"};
inline constexpr Remote<void(HouseKeepingScores)> saveOrUpdateHouseKeepingScores{destination,
                                                                                 "saveOrUpdateHouseKeepingScores"};
inline constexpr Remote<void(HotelIds, Num id)> deleteHouseKeepingScoresById{destination,
                                                                             "deleteHouseKeepingScoresById"};
} // namespace HouseKeepingScoresFacadeService
