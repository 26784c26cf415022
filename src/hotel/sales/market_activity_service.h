#pragma once

#include "remote/remote.h"

struct MarketActivity;
struct MarketActivityCodegroupLimit;
struct MarketActivityHotelLimit;

namespace MarketActivityFacadeService {
inline constexpr auto destination = "superMarketActivityFacadeService";

// For stays
inline constexpr Remote<std::optional<MarketActivity>(HotelIds, QString code)> findMktactByCode{destination,
                                                                                                "findMktactByCode"};
// The activities that a stay may take part in; the channel is "WLK" at the front desk.
inline constexpr Remote<QVariantList(HotelIds, QDateTime arr, QDateTime dep, QString channel, QString rmtype,
                                     QString rmno, QString ratecode, QDateTime reserved, QString rooms,
                                     QString memberNo, QString companyId, QString agentId, QString sourceId,
                                     QString idNo)>
    listMarketActivityCodeInput{destination, "listMarketActivityCodeInput"};
// Whether a reservation may use one; the channel is "RSV", and of the three profiles all but the chosen one are "0".
inline constexpr Remote<bool(HotelIds, QString channel, QString activity, QDateTime arr, QDateTime dep,
                             QDateTime reserved, QString ratecode, QString rmtype, QString rmno, QString rooms,
                             QString memberNo, QString companyId, QString agentId, QString sourceId, QString idNo)>
    checkMarketActivityEffect{destination, "checkMarketActivityEffect", NoBusyMask | ReadOnly};
inline constexpr Remote<QVariantList(Num, Num, QString, QString, QVariantList)> listWalkinRatecodeDetail{
    destination, "listWalkinRatecodeDetail"};

// For hotels that sign up. The condition begins with " and " and names fields as "obj.code"; a page has 30 rows, "1" is
// the first. The filter is a "1" or "0" for each of: signed up, open for it, closed; "000" for all.
inline constexpr Remote<Container(HotelIds, QString condition, QString page, QString filter)>
    listMarketActivityHasAuditedPage{destination, "listMarketActivityHasAuditedPage"};
inline constexpr Remote<QVariantList(HotelIds)> listMarketActivityHasAudited{destination,
                                                                             "listMarketActivityHasAudited"},
    listMarketActivity{destination, "listMarketActivity"};
inline constexpr Remote<bool(HotelIds, MarketActivity)> updateSignUp{destination, "updateSignUp"},
    updateSignUpCancel{destination, "updateSignUpCancel"};
inline constexpr Remote<QVariantList(MarketActivity)> listSignupLog{destination, "listSignupLog"};

// Quotas. A day's row has a text for each room type, whose 54th character is "T" where there is one.
inline constexpr Remote<QList<MarketActivityHotelLimit>(HotelIds, MarketActivity)> findHotelLimits{destination,
                                                                                                   "findHotelLimits"};
inline constexpr Remote<QList<MarketActivityCodegroupLimit>(HotelIds, MarketActivity)> findGroupLimits{
    destination, "findGroupLimits"};
inline constexpr Remote<QVariantList(HotelIds, MarketActivity)> findHotelLimitsLog{destination, "findHotelLimitsLog"},
    findHotelLimitsDetail{destination, "findHotelLimitsDetail"},
    findGroupLimitsDetail{destination, "findGroupLimitsDetail"};
// What may be done to a price: rows of `operation` and `value`.
inline constexpr Remote<QVariantList(MarketActivity)> listMktactHotelLimitConfig{destination,
                                                                                 "listMktactHotelLimitConfig"};
// The last two are null.
inline constexpr Remote<void(QList<MarketActivityHotelLimit>, QVariant, QVariant)> saveOrUpdateHotelLimits{
    destination, "saveOrUpdateHotelLimits"};
inline constexpr Remote<void(QList<MarketActivityCodegroupLimit>)> saveOrUpdateGroupLimits{destination,
                                                                                           "saveOrUpdateGroupLimits"};
inline constexpr Remote<QVariant(HotelIds, MarketActivity)> checkHotelLimit{destination, "checkHotelLimit"};
} // namespace MarketActivityFacadeService
