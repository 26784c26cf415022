#pragma once

#include "remote/remote.h"

struct MarketActivity;
struct MarketActivityCodegroupLimit;
struct MarketActivityHotelLimit;

namespace MarketActivityFacadeService {
inline constexpr auto destination = "superMarketActivityFacadeService";

// Requests for promotions ("activities") that a guest can take part in.
inline constexpr Remote<std::optional<MarketActivity>(HotelIds, QString code)> findMktactByCode{destination,
                                                                                                "findMktactByCode"};
// Returns the promotions that are possible for a stay. `channel` is "WLK" for guests who come without a reservation.
inline constexpr Remote<QVariantList(HotelIds, QDateTime arr, QDateTime dep, QString channel, QString rmtype,
                                     QString rmno, QString ratecode, QDateTime reserved, QString rooms,
                                     QString memberNo, QString companyId, QString agentId, QString sourceId,
                                     QString idNo)>
    listMarketActivityCodeInput{destination, "listMarketActivityCodeInput"};
// Returns whether a promotion is possible for a reservation. `channel` is always "RSV". Only one of `companyId`,
// `agentId` and `sourceId` is set, and the others are "0".
inline constexpr Remote<bool(HotelIds, QString channel, QString activity, QDateTime arr, QDateTime dep,
                             QDateTime reserved, QString ratecode, QString rmtype, QString rmno, QString rooms,
                             QString memberNo, QString companyId, QString agentId, QString sourceId, QString idNo)>
    checkMarketActivityEffect{destination, "checkMarketActivityEffect", NoBusyMask | ReadOnly};

// Returns a page with the promotions that the hotel can sign up for. `condition` is SQL that begins with " and ", with
// field names such as "obj.code". The first page is "1", and each has 30 rows. `filter` is "100" for the promotions
// that the hotel has signed up for, "010" for those that it can still sign up for, and "001" for those that are closed.
// These can be combined, for example to "110". "000" returns all promotions.
inline constexpr Remote<Container(HotelIds, QString condition, QString page, QString filter)>
    listMarketActivityHasAuditedPage{destination, "listMarketActivityHasAuditedPage"};
inline constexpr Remote<bool(HotelIds, MarketActivity)> updateSignUp{destination, "updateSignUp"},
    updateSignUpCancel{destination, "updateSignUpCancel"};
inline constexpr Remote<QVariantList(MarketActivity)> listSignupLog{destination, "listSignupLog"};

// Quotas: the number of rooms that the hotel offers in a promotion. findHotelLimitsDetail() and findGroupLimitsDetail()
// return a row for each day, with a text for each room type. QuotaDay parses these texts.
inline constexpr Remote<QList<MarketActivityHotelLimit>(HotelIds, MarketActivity)> findHotelLimits{destination,
                                                                                                   "findHotelLimits"};
inline constexpr Remote<QList<MarketActivityCodegroupLimit>(HotelIds, MarketActivity)> findGroupLimits{
    destination, "findGroupLimits"};
inline constexpr Remote<QVariantList(HotelIds, MarketActivity)> findHotelLimitsLog{destination, "findHotelLimitsLog"},
    findHotelLimitsDetail{destination, "findHotelLimitsDetail"},
    findGroupLimitsDetail{destination, "findGroupLimitsDetail"};
// Returns the price changes that are allowed in a promotion, as rows with `operation` and `value`.
inline constexpr Remote<QVariantList(MarketActivity)> listMktactHotelLimitConfig{destination,
                                                                                 "listMktactHotelLimitConfig"};
inline constexpr Remote<void(QList<MarketActivityHotelLimit>, QVariant alwaysNull, QVariant alsoNull)>
    saveOrUpdateHotelLimits{destination, "saveOrUpdateHotelLimits"};
inline constexpr Remote<void(QList<MarketActivityCodegroupLimit>)> saveOrUpdateGroupLimits{destination,
                                                                                           "saveOrUpdateGroupLimits"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariantList(Num, Num, QString, QString, QVariantList)> listWalkinRatecodeDetail{
    destination, "listWalkinRatecodeDetail"};
inline constexpr Remote<QVariantList(HotelIds)> listMarketActivityHasAudited{destination,
                                                                             "listMarketActivityHasAudited"},
    listMarketActivity{destination, "listMarketActivity"};
inline constexpr Remote<QVariant(HotelIds, MarketActivity)> checkHotelLimit{destination, "checkHotelLimit"};
} // namespace MarketActivityFacadeService
