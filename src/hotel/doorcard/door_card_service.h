#pragma once

#include "remote/remote.h"

struct DoorcardBusiness;
struct DoorcardConfig;
struct DoorcardDevice;
struct DoorcardFeatureNumControl;
struct DoorcardLog;
struct DoorcardMakeDto;
struct DoorcardManagerLog;
struct DoorcardMap;
struct DoorcardMapDto;
struct DoorcardReadMasterDto;
struct DoorcardStation;
struct MasterSub;

// The server records every door card and the guest that it belongs to. The misspelled names are defined by the server.
namespace DoorcardFacadeService {
inline constexpr auto destination = "doorcardFacadeService";

// Requests for the cards that can be made for a stay, and for the stays that are linked with it.
inline constexpr Remote<std::optional<DoorcardMakeDto>(QString stay)> getMasterMakeCardDto{destination,
                                                                                           "getMasterMakeCardDto"};
// The id is that of the linked rooms, of the group's reservation, or of a stay whose room is shared.
inline constexpr Remote<QList<DoorcardMakeDto>(HotelIdTexts, QString id)> getLinkedMakeCardDto{destination,
                                                                                               "getLinkedMakeCardDto"},
    getGroupMakeCardDto{destination, "getGroupMakeCardDto"}, getLiveMakeCardDto{destination, "getLiveMakeCardDto"};
// `sta` is "I" for guests in the house and "R" for reservations.
inline constexpr Remote<QList<DoorcardMakeDto>(HotelIdTexts, QString reservation, QString sta)> getResrvMakeCardDto{
    destination, "getResrvMakeCardDto"};
inline constexpr Remote<QList<DoorcardMakeDto>(HotelIdTexts, QStringList stays)> getBatchMakeCardDto{
    destination, "getBatchMakeCardDto"};
// The same for hotels whose encoders are connected through the device gateway. masterIdRead() returns a card for each
// guest in the stay's room.
inline constexpr Remote<QList<DoorcardMakeDto>(Num id)> linkDoorcardRead{destination,
                                                                         "findDoorcardInfoByLinkIdFacadeService"},
    groupDoorcardRead{destination, "findDoorcardInfoByResrvIdFacadeService"},
    masterIdRead{destination, "findSameRoomPeople"};
inline constexpr Remote<QList<DoorcardMakeDto>(QString reservation)> rsvDoorcardRead{
    destination, "findDoorcardInfoByBeforeCheckInFacadeService"};
inline constexpr Remote<Num(Num stay, QString rmno)> sumDoorcardByaccnt{destination, "sumDoorcardByaccnt"};

// Requests for cards that were written or cancelled. `ofStay` is false for a card that is made before the check-in.
inline constexpr Remote<void(DoorcardMakeDto, bool ofStay)> singalDoorcardMake{destination, "singalDoorcardMake"},
    doorcardCancel{destination, "doorcardCancel"};
inline constexpr Remote<void(HotelIdTexts, DoorcardMakeDto, bool alwaysTrue)> writeMainCardByNew{destination,
                                                                                                 "writeMainCardByNew"};
// Cancels a guest's card. Returns the guest's row with the new number of cards, or nothing if the guest has no card.
inline constexpr Remote<std::optional<DoorcardMakeDto>(DoorcardBusiness searchCriteria)> cancelCardByGuest{
    destination, "cancelCardByGuest"};

// Requests that find the guest that a card belongs to.
inline constexpr Remote<std::optional<DoorcardMap>(QString lockNo)> readDoorcardMapbyLockNo{
    destination, "readDoorcardMapbyLockNo", ReadOnly};
inline constexpr Remote<std::optional<DoorcardLog>(QString cardNo, HotelIds)> fingLastDoorCardLogByCardno{
    destination, "fingLastDoorCardLogByCardno", ReadOnly};
inline constexpr Remote<std::optional<DoorcardBusiness>(DoorcardBusiness searchCriteria)> getDoorcardBusinessByEntity{
    destination, "getDoorcardBusinessByEntity"};
inline constexpr Remote<QList<DoorcardBusiness>(DoorcardBusiness searchCriteria)> getDoorcardBusinessByCardNo{
    destination, "getDoorcardBusinessByCardNo"};
// To be called before a card is written. If the card is still valid for a guest, returns this guest. Then the card must
// not be overwritten.
inline constexpr Remote<std::optional<DoorcardReadMasterDto>(HotelIdTexts, TextOrNull physicalCardNo,
                                                             TextOrNull uniqueFlag)>
    preReadCardByMake{destination, "preReadCardByMake"};
inline constexpr Remote<std::optional<DoorcardReadMasterDto>(HotelIdTexts, QString stay)> getCardReadMasterByAccnt{
    destination, "getCardReadMasterByAccnt"};
inline constexpr Remote<QList<DoorcardReadMasterDto>(HotelIdTexts, QString rmno)> getCardReadMasterByRmno{
    destination, "getCardReadMasterByRmno"};
// Returns the part of the stay with the booking number, which some encoders write to the card.
inline constexpr Remote<std::optional<MasterSub>(QString stay)> getMasterSubById{destination, "getMasterSubById"};

// Requests for the locks of the rooms.
inline constexpr Remote<std::optional<DoorcardMap>(QString rmno)> singalDoorcardRead{destination, "singalDoorcardRead"};
inline constexpr Remote<std::optional<DoorcardMapDto>(HotelIds, QString rmno)> getDoorcardMapDtoByRmno{
    destination, "getDoorcardMapDtoByRmno"};
inline constexpr Remote<void(DoorcardMap, HotelIds)> saveOrUpdateDoorCardMapByRmno{destination,
                                                                                   "saveOrUpdateDoorCardMapByRmno"};
inline constexpr Remote<void(HotelIds, QString lockNo, QString lotNo)> updateDoorCardMapLotNo{destination,
                                                                                              "updateDoorCardMapLotNo"};

// In spite of its name, returns workstations and their encoders. The first row is this workstation.
inline constexpr Remote<QList<DoorcardStation>()> judgeRightsOfOpenWnd{destination, "saveJudgeRightsOfOpenWnd"};

// Requests for the log of door cards, and for staff cards.
inline constexpr Remote<QList<DoorcardLog>(DoorcardLog searchCriteria)> doorcardLogRead{destination, "doorcardLogRead"};
inline constexpr Remote<std::optional<DoorcardConfig>(HotelIds, QString kind, QString alwaysF)>
    findDoorcardConfigByType{destination, "getDoorcardConfigByCardType"};
inline constexpr int CountMadeCard = 0, CountCancelledCard = 1; // values of `direction`
inline constexpr Remote<void(HotelIds, Num direction, QString kind)> increaseMakedNum{destination, "increaseMakedNum"};
inline constexpr Remote<void(DoorcardManagerLog)> saveManagerLog{destination, "saveManagerLog"};

// The server's other methods, which this program doesn't call. Of some parameters, only the type is known.
inline constexpr Remote<Num(Num stay)> sumDoorcardbyaccntOnly{destination, "sumDoorcardByaccnt"};
inline constexpr Remote<QVariant(Num)> rsvDoorcardReadMaster{destination, "rsvDoorcardReadMaster"};
inline constexpr Remote<QVariant(Num, Num, QString, bool)> checkCardNumByLinkId{destination, "checkCardNumByLinkId"};
inline constexpr Remote<QVariantList(QString, QString, QString)> getMasterListBytempMakeCard{
    destination, "getMasterListBytempMakeCard"};
inline constexpr Remote<QVariant()> getBizDateDoorcardNumber{destination, "getBizDateDoorcardNumber"};
inline constexpr Remote<void(DoorcardMakeDto, bool ofStay)> singalDoorcardMakeRefreesh{destination,
                                                                                       "singalDoorcardMakeRefreesh"};
inline constexpr Remote<QVariant(QString, QString, QString)> getCardReadMasterByLockNo{destination,
                                                                                       "getCardReadMasterByLockNo"};
inline constexpr Remote<QVariant(HotelIdTexts, QString stay)> getCardReadDtoByAccnt{destination,
                                                                                    "getCardReadDtoByAccnt"};
inline constexpr Remote<QVariantList(QString rmno)> findCheckInGuest{destination, "findCheckInGuest"};
inline constexpr Remote<void(QString, QString, QString, QString)> updateLotNoByrmno{destination, "updateLotNoByrmno"};
inline constexpr Remote<QList<DoorcardMap>()> listDoorcardMap{destination, "listDoorcardMap"};
inline constexpr Remote<void(DoorcardMap)> saveDoorcardMap{destination, "saveDoorcardMap"},
    updateDoorcardMap{destination, "updateDoorcardMap"}, deleteDoorcardMap{destination, "deleteDoorcardMap"};
inline constexpr Remote<void()> saveRebuildDoorcardMap{destination, "saveRebuildDoorcardMap"};
inline constexpr Remote<void(QString)> saveRebuildDoorcardMap2{destination, "saveRebuildDoorcardMap"},
    saveRebuildDoorcardMapOfLockNo{destination, "saveRebuildDoorcardMapOfLockNo"};
inline constexpr Remote<QList<DoorcardStation>()> listDoorcardStation{destination, "listDoorcardStation"};
inline constexpr Remote<void(DoorcardStation)> saveDoorcardStation{destination, "saveDoorcardStation"},
    updateDoorcardStation{destination, "updateDoorcardStation"},
    deleteDoorcardStation{destination, "deleteDoorcardStation"};
inline constexpr Remote<void(QString, QString)> updateUserHabitOfStation{destination, "updateUserHabitOfStation"};
inline constexpr Remote<QList<DoorcardDevice>()> listDoorcardDevice{destination, "listDoorcardDevice"};
inline constexpr Remote<void(DoorcardDevice)> saveDoorcardDevice{destination, "saveDoorcardDevice"},
    updateDoorcardDevice{destination, "updateDoorcardDevice"},
    deleteDoorcardDevice{destination, "deleteDoorcardDevice"};
inline constexpr Remote<QVariant(DoorcardLog)> getLastCardLogByRmno{destination, "getLastCardLogByRmno"};
inline constexpr Remote<QVariant(DoorcardFeatureNumControl)> addMakedNumData{destination, "addMakedNumData"},
    getMakedNumData{destination, "getMakedNumData"};
} // namespace DoorcardFacadeService
