#pragma once

#include "remote/remote.h"

#include <QDateTime>

// The status of the hotel's workstations. This program only tells the server when the user logs out or exits.
namespace WorkStationStatusFacadeService {
inline constexpr auto destination = "workStationStatusFacadeService";
inline constexpr Remote<void()> exitWorkStation{destination, "exitWorkStation", FireAndForget};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<void()> runWorkStation{destination, "runWorkStation"};
inline constexpr Remote<void()> runWorkStationNoLogintime{destination, "runWorkStationNoLogintime"};
inline constexpr Remote<void()> hungWorkStation{destination, "hungWorkStation"};
inline constexpr Remote<QVariantList()> listWorkStationStatusDto{destination, "listWorkStationStatusDto"};
inline constexpr Remote<QVariantList()> listAuditWorkStationStatusDto{destination, "listAuditWorkStationStatusDto"};
inline constexpr Remote<QVariantList()> listInterfaceWorkStationStatusDto{destination,
                                                                          "listInterfaceWorkStationStatusDto"};
inline constexpr Remote<QVariantList(QDateTime, QDateTime)> listStationCountDto{destination, "listStationCountDto"};
inline constexpr Remote<QVariantList(QDateTime, QDateTime, QString, QString)> listStationCountDtoByCode{
    destination, "listStationCountDtoByCode"};
inline constexpr Remote<QVariantList(QDateTime, QDateTime, QString, QString, QString, QString, QString, QString,
                                     QString, QString)>
    listStationDetail{destination, "listStationDetail"}, listStationDetailCount{destination, "listStationDetailCount"};
inline constexpr Remote<QVariant(QDateTime, QDateTime, QString, QString, QString, QString, QString, QString)>
    countStationDetail{destination, "countStationDetail"};
inline constexpr Remote<void(QString, QString, QString, QString, QString)> updateWorkStationDescript{
    destination, "updateWorkStationDescript"};
} // namespace WorkStationStatusFacadeService
