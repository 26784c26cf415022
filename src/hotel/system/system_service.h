#pragma once

#include "hotel/system/quick_search.h"
#include "local/codes/code_tables.h"
#include "remote/remote.h"

namespace SystemFacadeService {
inline constexpr auto destination = "superSystemFacadeService";
inline constexpr Remote<std::optional<SmartDto>(QString typed)> findSearchCondition{destination, "findSearchCondition",
                                                                                    NoBusyMask};
inline constexpr Remote<std::optional<SysExtraId>(HotelIds, QString sequence)> findSysExtraId{destination,
                                                                                              "findSysExtraId"};
// "0.5,id,label": the part that is done, 1 at the end.
inline constexpr Remote<QString(HotelIds, QString type)> findSyncStatus{destination, "findSyncStatus", NoBusyMask};
inline constexpr Remote<QVariantList(QString)> getGrpAr{destination, "getGrpAr"};
inline constexpr Remote<QVariantList(HotelIds, Num account)> getGrpAccount{destination, "getGrpAccount"};
// Whether the password of the locked user is right.
inline constexpr Remote<bool(QString password)> unlockAPP{destination, "unlockAPP", WithoutSession};

inline constexpr Remote<QVariantList(QString statement)> findBySql{destination, "findBySql"};
// List, page ("1" first) and page size, 0 for all.
inline constexpr Remote<QVariant(HotelIds, Num list, Num page, Num size, QString condition)> findBizObjBySyslistMetaId{
    destination, "findBizObjBySyslistMetaId"};
inline constexpr Remote<QVariant(Num list)> findSysListMetaById{destination, "findSysListMetaById"};
inline constexpr Remote<QVariant(Num, Num, QString)> findBizObj{destination, "findBizObj"};
inline constexpr Remote<void(QString, QString, QString, QDateTime, QDateTime, QString, QString)> updateShuReport{
    destination, "updateShuReport"};
inline constexpr Remote<QVariant(QString, QString, QString)> getCashierByHotelCodeAndDate{
    destination, "getCashierByHotelCodeAndDate", WithoutSession};
inline constexpr Remote<QVariant(HotelIds)> listRedoException{destination, "listRedoException"};
inline constexpr Remote<void(HotelIds, Num)> updateRedo{destination, "updateRedo"},
    updateRedoUnhandler{destination, "updateRedoUnhandler"};
inline constexpr Remote<void(HotelIds)> updateInitHotel{destination, "updateInitHotel"};

// The transaction number that a sequence proposes: the server's date and the next position in four digits or more.
QString nextNumber(const SysExtraId &sequence);
} // namespace SystemFacadeService

// What was done to a member, a card, a room: the entity's name and id name it.
namespace LogFacadeService {
inline constexpr auto destination = "superLogFacadeService";
inline constexpr Remote<Container(QString entity, QString id, int first, int count, HotelIds)> listLogInfo{
    destination, "listLogInfo"};
inline constexpr Remote<QVariant(QString, int first, int count, HotelIds)> listRoomStaLogInfo{destination,
                                                                                              "listRoomStaLogInfo"};
} // namespace LogFacadeService
