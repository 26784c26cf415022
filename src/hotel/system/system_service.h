#pragma once

#include "hotel/system/quick_search.h"
#include "local/codes/code_tables.h"
#include "remote/remote.h"

namespace SystemFacadeService {
inline constexpr auto destination = "superSystemFacadeService";
inline constexpr Remote<std::optional<SmartDto>(QString searchText)> findSearchCondition{
    destination, "findSearchCondition", NoBusyMask};
// Returns the last number of a sequence, such as the voucher numbers. See formatNextNumber().
inline constexpr Remote<std::optional<SysExtraId>(HotelIds, QString sequence)> findSysExtraId{destination,
                                                                                              "findSysExtraId"};
inline constexpr auto voucherNumberSequence = "TANO"; // for findSysExtraId()
// Returns the progress of a synchronisation as a text such as "0.5,id,label". The number is 1 at the end. See
// PriceSyncStatus.
inline constexpr Remote<QString(HotelIds, QString type)> findSyncStatus{destination, "findSyncStatus", NoBusyMask};
// Returns the receivable accounts of the hotel group.
inline constexpr Remote<QVariantList(QString alwaysEmpty)> getGrpAr{destination, "getGrpAr"};
// Returns the charges and payments of such an account.
inline constexpr Remote<QVariantList(HotelIds, Num account)> getGrpAccount{destination, "getGrpAccount"};
// Returns whether the password is correct. Used to unlock the program after the session was lost.
inline constexpr Remote<bool(QString password)> unlockAPP{destination, "unlockAPP", WithoutSession};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariantList(QString statement)> findBySql{destination, "findBySql"};
// Returns a page of a list. The first page is 1. If `size` is 0, all rows are returned.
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

// Returns the next number of a sequence. It consists of the server's date and a counter with at least four digits.
QString formatNextNumber(const SysExtraId &sequence);
} // namespace SystemFacadeService

// The log of changes to a record, such as a member, a card or a room. `entity` is the record's type.
namespace LogFacadeService {
inline constexpr auto destination = "superLogFacadeService";
inline constexpr Remote<Container(QString entity, QString id, int first, int count, HotelIds)> listLogInfo{
    destination, "listLogInfo"};
inline constexpr Remote<QVariant(QString, int first, int count, HotelIds)> listRoomStaLogInfo{destination,
                                                                                              "listRoomStaLogInfo"};
} // namespace LogFacadeService
