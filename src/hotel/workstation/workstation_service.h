#pragma once

#include "remote/remote.h"

#include <QDateTime>

// Tells the server when this workstation starts, pauses and exits. Also lists the status of all workstations in the
// hotel. Methods with unnamed texts or dates aren't used by the program.
namespace WorkStationStatusFacadeService {
inline constexpr auto destination = "workStationStatusFacadeService";
inline constexpr Remote<void()> exitWorkStation{destination, "exitWorkStation", FireAndForget};
inline constexpr Remote<void()> runWorkStation{destination, "runWorkStation"};
inline constexpr Remote<void()> runWorkStationNoLogintime{destination, "runWorkStationNoLogintime"};
inline constexpr Remote<void()> hungWorkStation{destination, "hungWorkStation"}; // pauses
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
