#pragma once

#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"
#include "remote/remote.h"

struct Accredit;

// Stays and reservations as a whole. MasterFacadeService, below, has their details and marks.
//
// Functions that save a stay return the whole saved stay. Parameters such as `stay`, `reservation` and `block` are the
// ids of these records if their type is Num or QString. For parameters such as `alwaysF`, this program only sends this
// one value. What they mean isn't known.
namespace FMasterFacadeService {
inline constexpr auto destination = "fMasterFacadeService";

// Requests for the check-in and check-out.
inline constexpr Remote<FMasterDto(HotelIds, FMasterDto stay)> saveWalkIn{destination, "saveWalkIn"},
    updateMaster{destination, "updateMaster"};
// House accounts, which have no guest.
inline constexpr Remote<FMasterDto(HotelIds, FMasterDto account)> saveHMaster{destination, "saveHMaster"},
    updateHMaster{destination, "updateHMaster"};
// Checks in reserved stays.
inline constexpr Remote<std::optional<FMasterDto>(HotelIds, Num reservation, QStringList stays)> checkIn{destination,
                                                                                                         "checkIn"};
// Gives room numbers to reserved rooms, and checks them in.
inline constexpr Remote<std::optional<FMasterDto>(HotelIds, QList<ResrvListDto> rooms)> arrangeAndCheckIn{
    destination, "arrangeAndCheckIn"};
// Checks in new guests, with one stay for each room. Returns a row for each room.
inline constexpr Remote<QList<ResrvListDto>(HotelIds, QList<FMasterDto> stays)> quickCheckIn{destination,
                                                                                             "quickCheckIn"};
// Saves the guests of a reserved room. `mode` is 0 for a new stay and 1 for an existing one.
inline constexpr Remote<FMasterDto(HotelIds, FMasterDto stay, QString block, int mode)> saveOrUpdateCheckInPeople{
    destination, "saveOrUpdateCheckInPeople"};
inline constexpr Remote<FMasterDto(HotelIds, Num stay, bool backToReservation)> cancelCheckIn{destination,
                                                                                              "cancelCheckIn"};
inline constexpr Remote<FMasterDto(HotelIds, Num stay)> reCheckin{destination, "reCheckin"}, // undoes a check-out
    deleteMaster{destination, "deleteMaster"}; // removes a sharer and returns the room's stay
// `isSent` is "T" if the guest was reported to the police.
inline constexpr Remote<void(Num stay, QString isSent)> updatePoliceSendFlag{destination, "updatePoliceSendFlag"};
// Returns the server's records of guests from the police system.
inline constexpr Remote<QVariantList(HotelIds, QVariantList guests)> listMasterGuestByPolice{destination,
                                                                                             "listMasterGuestByPolice"};
inline constexpr Remote<std::optional<FMasterDto>(HotelIds, CRSQueryDto)> findMasterBaseInHotel{
    destination, "findMasterBaseInHotel"};

// Reservations.
inline constexpr Remote<FMasterDto(HotelIds, FMasterDto reservation, QString alwaysF)> saveReserve{destination,
                                                                                                   "saveReserve"},
    updateReserve{destination, "updateReserve"};
// Reserves the selected rooms. `rooms` are their numbers, each followed by a comma.
inline constexpr Remote<FMasterDto(HotelIds, FMasterDto reservation, QString rooms)> saveReserveFixedRmnos{
    destination, "saveReserveFixedRmnos"};
inline constexpr Remote<QVariant(HotelIds, Num reservation, QString alwaysEmpty, QString alsoEmpty, QString alwaysF)>
    cancelResrv{destination, "cancelResrv"};
inline constexpr Remote<FMasterDto(HotelIds, Num stay, TextOrNull alwaysNull, TextOrNull alsoNull)>
    cancelResrvDetailSingle{destination, "cancelResrvDetailSingle"};
inline constexpr Remote<QVariant(HotelIds, Num reservation, QString alwaysF)> recoverResrv{destination, "recoverResrv"};
inline constexpr Remote<QVariant(HotelIds, QVariantList stays)> recoverResrvDetail{destination, "recoverResrvDetail"};
inline constexpr Remote<FMasterDto(HotelIds, Num block)> deleteRsvSrc{destination, "deleteRsvSrc"};
inline constexpr Remote<QList<RsvRate>(HotelIds, Num block, QString rmtype, QString ratecode)> listRsvRate{
    destination, "listRsvRate"};
inline constexpr Remote<QVariant(HotelIds, QVariant rates)> updateRsvRateList{destination, "updateRsvRateList"};

// Requests for the rooms and groups of stays.

// Saves only this part of a stay.
inline constexpr Remote<void(HotelIds, MasterBase stay, QString alwaysF)> updateAbstractMasterBase{
    destination, "updateAbstractMasterBase"};
inline constexpr Remote<QVariant(HotelIds, FMasterDto stay)> updateNormalToDayUse{destination, "updateNormalToDayUse"},
    updateDayUseToNormal{destination, "updateDayUseToNormal"};
// Pays for nights with the points of a member card.
inline constexpr Remote<QVariant(HotelIds, Num stay)> exchangeNightsPoint{destination, "exchangeNightsPoint"};
// Link the rooms of two stays, or separate them.
inline constexpr Remote<QVariant(HotelIds, Num stay, Num other)> updateAddMasterLink{destination,
                                                                                     "updateAddMasterLink"},
    updateDeleteMasterLink{destination, "updateDeleteMasterLink"};
// Add a stay to a group, or remove it.
inline constexpr Remote<QVariant(HotelIds, Num group, FMasterDto stay)> inGroup{destination, "inGroup"};
inline constexpr Remote<void(HotelIds, FMasterDto stay)> outGroup{destination, "outGroup"};
inline constexpr Remote<QVariant(HotelIds, QList<ResrvListDto> rooms, QString alwaysF)> autoArrangeRooms{
    destination, "autoArrangeRooms"};
inline constexpr Remote<QVariant(HotelIds, QList<ResrvListDto> rooms)> saveOrUpdateArrangedRooms{
    destination, "saveOrUpdateArrangedRooms"};
inline constexpr Remote<void(HotelIds)> rebuildResource{destination, "rebuildResource"}; // counts the free rooms again

// Single stays. Both find functions return the same kind of record. The program only calls the second one to open the
// account at the other end of a transfer.
inline constexpr Remote<std::optional<FMasterDto>(HotelIds, Num stay)> findByMasterId{destination, "findByMasterId"},
    findAbstractByMasterId{destination, "findAbstractByMasterId"};
inline constexpr Remote<std::optional<FMasterDto>(QVariant groupOrNull, QVariant hotelOrNull, Num stay)>
    findHistoryByMasterId{destination, "findHistoryByMasterId"};
inline constexpr Remote<QVariantList(QString room)> findMasterBaseByrmno{destination, "findMasterBaseByrmno"};
// Returns the amount for which the guest can get an invoice.
inline constexpr Remote<double(HotelIds, Num stay)> findInvoiceSumCharge{destination, "findInvoiceSumCharge"};

// Lists. `list` is 1 to 4 for a list of the home screen, otherwise the result of StayLists::serverListNumber(). `page`
// counts from 1. If `size` is 0, all rows are on one page. `order` has the form " 1=1 order by FIELD desc", because the
// server appends it to its own conditions.
inline constexpr Remote<Container(HotelIds, std::optional<MasterQueryDto>, int page, int size, int list,
                                  TextOrNull order)>
    listReserve1{destination, "listReserve1", NoBusyMask},
    listReserve1WithBusyCursor{destination, "listReserve1"}; // shows the busy cursor
inline constexpr Remote<QVariantMap(HotelIds)> statReserve1{destination, "statReserve1",
                                                            NoBusyMask | ReadOnly}; // counts of the home screen's lists
// "Sumery" (summary) lists the blocks of a reservation, and "Detail" its rooms.
inline constexpr Remote<QList<ResrvListDto>(HotelIds, Num reservation)> listSumeryResrvListDtoByAccnt{
    destination, "listSumeryResrvListDtoByAccnt"},
    listDetailResrvListDtoByAccnt{destination, "listDetailResrvListDtoByAccnt"},
    listSumeryResrvListDtoHistoryByAccnt{destination, "listSumeryResrvListDtoHistoryByAccnt"},
    listDetailResrvListDtoHistoryByAccnt{destination, "listDetailResrvListDtoHistoryByAccnt"};
inline constexpr Remote<QList<ResrvListDto>(HotelIds, QStringList ids)> listDetailResrvListDtoByRsvSrcs{
    destination, "listDetailResrvListDtoByRsvSrcs"},
    listDetailResrvListDtoForMasterQuick{destination, "listDetailResrvListDtoForMasterQuick"};

// Articles that guests can rent.
inline constexpr Remote<QVariantList(HotelIds)> findCodeRentalPluAll{destination, "findCodeRentalPluAll"};

// Not called by this program. The meaning of parameters without a name isn't known.
inline constexpr Remote<QVariant(HotelIds, QVariantList, QVariantList, FMasterDto, QString, QString)> cancelResrvDetail{
    destination, "cancelResrvDetail"};
inline constexpr Remote<std::optional<MasterHung>(HotelIds, Num reservation)> findMasterHungByRsvId{
    destination, "findMasterHungByRsvId"};
inline constexpr Remote<QVariant(HotelIds, Num stay, MasterUpgradeDto)> changeRoom{destination, "changeRoom"};
inline constexpr Remote<void(QString mark, int position, Num stay, HotelIds)> updateMasterExtraFlag{
    destination, "updateMasterExtraFlag"};
inline constexpr Remote<std::optional<FMasterDto>(QVariant group, QVariant hotel, Num stay)> findByMasterIdNoCusor{
    destination, "findByMasterId", NoBusyMask};
inline constexpr Remote<QVariant(QString)> findMasterLeaveTime{destination, "findMasterLeaveTime"};
inline constexpr Remote<QVariant(QString room, HotelIds)> findRoomStaClassDtoByRoomNo{destination,
                                                                                      "findRoomStaClassDtoByRoomNo"},
    findRmnoName{destination, "findRmnoName"};
inline constexpr Remote<QVariant(HotelIds)> countArrAndDep{destination, "countArrAndDep"};
inline constexpr Remote<QVariantList(HotelIds, QString key)> listMasterByKey{destination, "listMasterByKey"};
inline constexpr Remote<QVariant(QString, QString, Num, Num)> findRentalById{destination, "findRentalById"};
inline constexpr Remote<QVariantMap(QString name, bool pinyin)> splitName{destination, "splitName", ReadOnly};
} // namespace FMasterFacadeService

// Details and marks of a stay. Some functions take ids as texts.
namespace MasterFacadeService {
inline constexpr auto destination = "masterFacadeService";
inline constexpr Remote<std::optional<MasterBase>(QString stay)> findMasterBaseByMasterBaseId{
    destination, "findMasterBaseByMasterBaseId"};
// The result contains "YES" if the guest has stayed here before.
inline constexpr Remote<QString(QString stay)> findRepeatCustomersByMasterBaseId{destination,
                                                                                 "findRepeatCustomersByMasterBaseId"};
// Returns a text that sums up the stay.
inline constexpr Remote<QString(QString stay)> updateMasterInfoStrByProc{destination, "updateMasterInfoStrByProc",
                                                                         NoBusyMask};
// Changes a single mark of the stay. `position` is its index, see stay_marks.h.
inline constexpr Remote<void(QString mark, int position, Num stay, HotelIds)> updateMasterExtraFlag{
    destination, "updateMasterExtraFlag"};
// Replaces all marks of the stay.
inline constexpr Remote<void(Num stay, QString marks)> updateMasterBaseExtraFlag{destination,
                                                                                 "updateMasterBaseExtraFlag"};
// Unlocks a reservation that the booking centre has locked.
inline constexpr Remote<void(HotelIds, Num reservation)> updateUnlockedById{destination, "updateUnlockedById"};

// Links two rooms, but isn't called by this program: see updateAddMasterLink(). If `rsvClass` is that of a day use,
// sends the class of ordinary stays ("F") instead. The meaning of `first` and `second` isn't known.
inline void addMasterLink(Num stay, Num other, bool first = false, bool second = false,
                          const QString &rsvClass = StayClass::ORDINARY, const Callback<QVariant> &done = {},
                          const Callback<Fault> &failed = {})
{
    constexpr Remote<QVariant(Num, Num, bool, bool, QString)> call{destination, "addMasterLink"};
    call(stay, other, first, second, rsvClass == StayClass::DAY_USE ? QString(StayClass::ORDINARY) : rsvClass, done,
         failed);
}

// Pre-authorisations (amounts reserved on a bank card) that are still open.
inline constexpr Remote<QVariantList(QString stay, QString alwaysF)> listAccreditTagR{destination, "listAccreditTagR"};

// Not called by this program. The meaning of parameters without a name isn't known.
inline constexpr Remote<void(Num stay, QString appId, QString openId, QString unionId, QString memberNo, HotelIds)>
    updateMasterSubInfoLink{destination, "updateMasterSubInfoLink", NoBusyMask};
inline constexpr Remote<QVariant(Num, Num, Num, QString, QString, int, Num)> updateMasterExtraFlagWithOutLogin{
    destination, "updateMasterExtraFlagWithOutLogin"};
inline constexpr Remote<QVariant(QString, QString)> updateRoomStautsDep{destination, "updateRoomStautsDep"};
inline constexpr Remote<QVariant(Num stay)> updateMasterReCheckInByMasterId{destination,
                                                                            "updateMasterReCheckInByMasterId"},
    findMasterById{destination, "findMasterById"};
inline constexpr Remote<QVariant(QString, QString, QString, QString, QString)> updateMasterCreitById{
    destination, "updateMasterCreitById"};
inline constexpr Remote<QVariant(QString room)> findMasterAccntByRoomNo{destination, "findMasterAccntByRoomNo"},
    findMasterBaseByrmno{destination, "findMasterBaseByrmno"};
inline constexpr Remote<QVariant(QString, QString, QString, QString, Num, Num)> findMasterByRmno{destination,
                                                                                                 "findMasterByRmno"};
inline constexpr Remote<QVariant(QString room, Num, Num)> findRoomStaClassDtoByRoomNo{destination,
                                                                                      "findRoomStaClassDtoByRoomNo"};
inline constexpr Remote<QVariant(Num, bool, bool)> listMasterBaseLink1{destination, "listMasterBaseLink"};
inline constexpr Remote<QVariant(QString)> loadVolumnMasterLink{destination, "loadVolumnMasterLink"};
inline constexpr Remote<QVariant(QString, QString, bool, bool, bool, QString)> deleteMasterLinkForLive{
    destination, "deleteMasterLinkForLive"};
inline constexpr Remote<QVariant(int, Accredit, QString, Num)> saveAccredit{destination, "saveAccredit"};
inline constexpr Remote<QVariant(int, QString)> listAccredit{destination, "listAccredit"};
inline constexpr Remote<QVariant(QString, Accredit, QString, int)> updateAccredit{destination, "updateAccredit"};
} // namespace MasterFacadeService

namespace MasterGuestFacadeService {
inline constexpr auto destination = "masterGuestFacadeService";
inline constexpr Remote<void(QString stay, QString file)> updateMasterGuestPicPhoto{destination,
                                                                                    "updateMasterGuestPicPhoto"};
// Not called by this program. The meaning of the parameters isn't known.
inline constexpr Remote<QVariant(QString, Num, QString, Num)> updateGuestSignAndPic{destination,
                                                                                    "updateGuestSignAndPic"};
inline constexpr Remote<QVariant(Num, Num, Num, QString, QString, Num, QString, Num)> updateGuestSignAndPicWithOutLogin{
    destination, "updateGuestSignAndPicWithOutLogin"};
} // namespace MasterGuestFacadeService
