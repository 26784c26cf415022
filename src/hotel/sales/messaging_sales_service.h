#pragma once

#include "remote/remote.h"

struct CodeRuleDto;
struct MetaOtaDto;
struct RoomDailyDto;

// Rooms that are sold through the messaging platform.
namespace WechatRmsumFacade {
inline constexpr auto destination = "wechatRmsumFacade";
// Products. The first page is 1, and the answer's firstResult is the page.
inline constexpr Remote<Container(Num page, Num size)> page{destination, "page"};
// What is sold and free on each day.
inline constexpr Remote<QVariantList(QString ota, QString product, QDateTime begin, QDateTime end)> listRmsum{
    destination, "listRmsum"};
// A row for each weekday; "1" is Sunday.
inline constexpr Remote<void(QString ota, QString productType, QList<RoomDailyDto>)> updateRmsum{destination,
                                                                                                 "updateRmsum"},
    updateRmsta{destination, "updateRmsta"};
// All of them for an empty text.
inline constexpr Remote<QList<MetaOtaDto>(QString)> otaDescript{destination, "otaDescript"};
inline constexpr Remote<QList<CodeRuleDto>(QString, QString kind, QString)> payMethodDescript{destination,
                                                                                              "payMethodDescript"};
// The hotel's page for bookings.
inline constexpr Remote<QString(HotelIds)> findQRCodeUrl{destination, "findQRCodeUrl"};
} // namespace WechatRmsumFacade
