#pragma once

#include "remote/remote.h"

struct CodeRuleDto;
struct MetaOtaDto;
struct RoomDailyDto;

// Rooms that are sold online, through the booking page in a messaging app. `ota` is the code of a sales channel.
namespace WechatRmsumFacade {
inline constexpr auto destination = "wechatRmsumFacade";
// Returns a page with the products that are sold. The first page is 1. In the reply, `firstResult` contains the number
// of the page.
inline constexpr Remote<Container(Num page, Num size)> page{destination, "page"};
// Returns a row for each day, with the number of rooms that are sold and available.
inline constexpr Remote<QVariantList(QString ota, QString product, QDateTime begin, QDateTime end)> listRmsum{
    destination, "listRmsum"};
// Changes the number of rooms, or stops and resumes their sale. Each row is for one weekday; "1" is Sunday.
inline constexpr Remote<void(QString ota, QString productType, QList<RoomDailyDto>)> updateRmsum{destination,
                                                                                                 "updateRmsum"},
    updateRmsta{destination, "updateRmsta"};
// Returns all sales channels.
inline constexpr Remote<QList<MetaOtaDto>(QString alwaysEmpty)> otaDescript{destination, "otaDescript"};
// Returns the names of the payment methods. `kind` is "PM".
inline constexpr Remote<QList<CodeRuleDto>(QString alwaysEmpty, QString kind, QString alsoEmpty)> payMethodDescript{
    destination, "payMethodDescript"};
// Returns the URL of the hotel's booking page.
inline constexpr Remote<QString(HotelIds)> findQRCodeUrl{destination, "findQRCodeUrl"};
} // namespace WechatRmsumFacade
