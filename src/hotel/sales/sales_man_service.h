#pragma once

#include "remote/remote.h"

struct SalesGroup;
struct SalesManDto;

namespace SalesmanFacadeService {
inline constexpr auto destination = "superSalesManFacadeService";

// Requests for salespeople.
inline constexpr Remote<std::optional<SalesManDto>(QString code, HotelIds)> findSalesManDtoByCode{
    destination, "findSalesManDtoByCode"};
inline constexpr Remote<void(SalesManDto, HotelIds)> saveSalesManDto{destination, "saveSalesManDto"};
// The last two functions end and resume a salesperson's work for this hotel.
inline constexpr Remote<void(SalesManDto)> updateSalesManDto{destination, "updateSalesManDto"},
    updateSalesManStop{destination, "updateSalesManStop"},
    updateSalesManRecovery{destination, "updateSalesManRecovery"};
// Adds a salesperson of the hotel group to this hotel.
inline constexpr Remote<void(HotelIds, QString code)> updateExpandSalesmanBusiness{destination,
                                                                                   "updateExpandSalesmanBusiness"};

// Requests for groups of salespeople.
inline constexpr Remote<std::optional<SalesGroup>(QString code, Num hotel)> findSalesGroupByCode{
    destination, "findSalesGroupByCode"};
inline constexpr Remote<void(SalesGroup)> saveSalesGroup{destination, "saveSalesGroup"},
    updateSalesGroup{destination, "updateSalesGroup"};
inline constexpr Remote<void(QString code, HotelIdTexts)> deleteSalesGroupByCode{destination, "deleteSalesGroupByCode"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<void(SalesManDto)> updateSalesManSuspend{destination, "updateSalesManSuspend"},
    deleteSalesMan{destination, "deleteSalesMan"};
inline constexpr Remote<QVariant(QString)> findSalesManByCode{destination, "findSalesManByCode"},
    queryByName{destination, "queryByName"}, queryByCode{destination, "queryByCode"},
    getExtraInfo{destination, "getExtraInfo"}, isSalesMan{destination, "isSalesMan"};
inline constexpr Remote<QVariant(QString, QString, QString)> updateSalesManPic{destination, "updateSalesManPic"},
    updateExtraFlag{destination, "updateExtraFlag"},
    findSalesManBusinessByCode{destination, "findSalesManBusinessByCode"};
inline constexpr Remote<QVariant(QString, QString, QString, QString)> resetSalesManBusiness{destination,
                                                                                            "resetSalesManBusiness"},
    deleteSalesManBusiness{destination, "deleteSalesManBusiness"};
inline constexpr Remote<QVariantList(QString, QString)> listSalesMan{destination, "listSalesMan"},
    listSalesManRelationTree{destination, "listSalesManRelationTree"};
inline constexpr Remote<QVariant(QString, QString, QDateTime, QDateTime)> buildSalesmanPerformaceReport{
    destination, "buildSalesmanPerformaceReport"};
inline constexpr Remote<void(SalesGroup)> deleteSalesGroup{destination, "deleteSalesGroup"};
inline constexpr Remote<QVariant(QString)> findSalesGroupById{destination, "findSalesGroupById"};
inline constexpr Remote<QList<SalesGroup>(SalesGroup searchCriteria)> listSalesGroup{destination, "listSalesGroup"};
inline constexpr Remote<void(SalesGroup, QString)> saveSalesGroupFromGroup{destination, "saveSalesGroupFromGroup"};
inline constexpr Remote<void(QVariantList)> updateGrpWeight{destination, "updateGrpWeight"};
inline constexpr Remote<void(QString, QString)> updateReSetGrpWeight{destination, "updateReSetGrpWeight"};
inline constexpr Remote<void()> updateRebuildValue{destination, "updateRebuildValue"};
inline constexpr Remote<QVariantList(QString, QString)> listSalesGroupTree{destination, "listSalesGroupTree"};
inline constexpr Remote<void(QString, QString, QString, QString, QString)> updateSalesGroupRelation{
    destination, "updateSalesGroupRelation"};
inline constexpr Remote<QVariantList(QString, QString, QString)> listUnSelectedSalesMan{destination,
                                                                                        "listUnSelectedSalesMan"},
    listSelectedSalesMan{destination, "listSelectedSalesMan"},
    listSelfAndSelectedSalesMan{destination, "listSelfAndSelectedSalesMan"};
inline constexpr Remote<void(QString, QVariantList, QString, QString)> saveSalesMember{destination, "saveSalesMember"};
} // namespace SalesmanFacadeService
