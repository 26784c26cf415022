#pragma once

#include "hotel/rate/rate.h"
#include "remote/remote.h"

struct CodeRatecodeDetailAdjust;
struct CodeRatecodeDetailAdjustDto;
struct CodeRatecodeDetailAdjustSub;

// Rate codes and their prices. The rate codes of the hotel group have the hotel id 0. Parameters such as `codes` can
// contain several codes, separated by commas. The server requires the same value in each parameter that begins with
// "always", such as 1 in `alwaysOne`. The meaning of these values isn't known.
namespace RatecodeFacadeService {
inline constexpr auto destination = "superRatecodeFacadeService";

inline constexpr Remote<QList<CodeRatecode>(HotelIds)> listCodeRatecodeByHotelId{destination,
                                                                                 "listCodeRatecodeByHotelId"};
inline constexpr Remote<QVariantList(QString codes, Num hotel)> listRateCodeByCodes{destination, "listRateCodeByCodes"};
inline constexpr Remote<std::optional<CodeRatecode>(QString code, HotelIds)> findCodeRatecode{destination,
                                                                                              "findCodeRatecode"};
inline constexpr Remote<void(CodeRatecode)> saveOrUpdateCodeRatecode{destination, "saveOrUpdateCodeRatecode"},
    deleteCodeRatecode{destination, "deleteCodeRatecode"};
// Asks the hotel group to manage this rate code from now on.
inline constexpr Remote<void(CodeRatecode, int alwaysOne)> updateControllerCodeRateCode{destination,
                                                                                        "updateControllerCodeRateCode"};

// Prices.
inline constexpr Remote<void(CodeRatecodeDetailDtoS, QString alwaysOne)> saveOrUpdateCodeRatecodeDetail{
    destination, "saveOrUpdateCodeRatecodeDetail"};
// Sets the normal price of a room type.
inline constexpr Remote<void(QString rmtype, Num rate, QString alwaysOne, HotelIds)> updateRackRateCodeDetail{
    destination, "updateRackRateCodeDetail"};
inline constexpr Remote<QList<CodeRatecodeDetail>(QString codes, QDateTime begin, QDateTime end, QString rmtypes,
                                                  int alwaysOne, Num alwaysUnset, Num alsoUnset)>
    findByCodeAndDateAndRmtypes{destination, "findByCodeAndDateAndRmtypes"};
inline constexpr Remote<QVariantList(HotelIds, bool byRoomType, QDateTime begin, QDateTime end)> listPriceChart{
    destination, "listPriceChart"};

// Requests for price adjustments, which another user has to approve.
inline constexpr Remote<QList<CodeRatecodeDetailAdjustSub>(Num adjustment, HotelIdTexts)>
    listCodeRatecodeDetailAdjustSub{destination, "listCodeRatecodeDetailAdjustSub"};
// The adjustment itself contains one period. `periods` is a list of CodeRatecodeDetailAdjustSub with all others, or
// null.
inline constexpr Remote<void(CodeRatecodeDetailAdjust, QVariant periods)> saveRatecodeAdjustAndSub{
    destination, "saveRatecodeAdjustAndSub"},
    updateRatecodeAdjustAndSub{destination, "updateRatecodeAdjustAndSub"};
// Returns the adjustments with this value of `isAudit`, such as CodeRatecodeDetailAdjust::Approved. In spite of the
// method's name, that can also be adjustments that were decided.
inline constexpr Remote<QList<CodeRatecodeDetailAdjustDto>(Num group, QString isAudit)> listRatecodeAdjustUnAudit{
    destination, "listRatecodeAdjustUnAudit"};
// Returns whether this hotel may approve or refuse the adjustment. ReadOnly says that the call changes nothing. For
// names that begin with `list` or `find`, this is the default.
inline constexpr Remote<bool(CodeRatecodeDetailAdjust)> checkRuleHotel{destination, "checkRuleHotel", ReadOnly};

// The server also offers the following methods. This program doesn't call them, and the meaning of parameters without a
// name isn't known.
inline constexpr Remote<QVariant(CodeRatecode, QVariantList)> listCodeRatecode{destination, "listCodeRatecode"};
inline constexpr Remote<QVariant(CodeRatecode, QString)> saveCopyCodeRatecode{destination, "saveCopyCodeRatecode"};
inline constexpr Remote<QVariant(RateQueryDto, Num, Num)> rateQueryp{destination, "rateQueryp", ReadOnly};
inline constexpr Remote<void(CodeRatecodeDetailAdjust)> saveRatecodeAdjust{destination, "saveRatecodeAdjust"},
    updateRatecodeAdjust{destination, "updateRatecodeAdjust"};
inline constexpr Remote<QVariant(QString, Num, Num)> findCodeRatecodeRecentLog{destination,
                                                                               "findCodeRatecodeRecentLog"},
    deleteCodeRateCodeDetailTempByHotelId{destination, "deleteCodeRateCodeDetailTempByHotelId"},
    readyRateCodeLogPreview{destination, "readyRateCodeLogPreview"};
inline constexpr Remote<QVariant(QString, QDateTime, QDateTime, Num, Num)> queryRateCodeOverView{
    destination, "queryRateCodeOverView"},
    findCodeRatecodeByCodeAndDate{destination, "findCodeRatecodeByCodeAndDate"};
inline constexpr Remote<QVariant(QString)> previewRateCodeDetailByLog{destination, "previewRateCodeDetailByLog"},
    findCodeRateCodeById{destination, "findCodeRateCodeById"}, deleteRateCodeLog{destination, "deleteRateCodeLog"},
    findHotelByRateCodeAndGroupId{destination, "findHotelByRateCodeAndGroupId"};
inline constexpr Remote<QVariant(QString, QDateTime, QDateTime, QString, Num, Num)> findTempByCodeAndDateAndRmtypes{
    destination, "findTempByCodeAndDateAndRmtypes"};
inline constexpr Remote<QVariant(QString, Num, Num, int, int)> findCodeRatecodeDeleteLog{destination,
                                                                                         "findCodeRatecodeDeleteLog"};
} // namespace RatecodeFacadeService

// Hourly prices of room types.
namespace RoomDayuseDefineFacadeService {
inline constexpr auto destination = "superRoomDayuseDefineFacadeService";
inline constexpr Remote<void(QStringList rmtypes, RoomDayuseDefine)> saveRoomDayUseDefine{destination,
                                                                                          "saveRoomDayUseDefineList"};
inline constexpr Remote<void(RoomDayuseDefine)> updateRoomDayuserDefine{destination, "updateRoomDayuserDefine"};
// Not called by this program. The meaning of the parameter isn't known.
inline constexpr Remote<QVariant(QString)> findOpenTime{destination, "findOpenTime"},
    findRoomDayuserDefineByIdNoLazy{destination, "findRoomDayuserDefineByIdNoLazy"};
} // namespace RoomDayuseDefineFacadeService
