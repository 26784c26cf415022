#pragma once

#include "remote/remote.h"

struct ChannelItemLog;
struct ChannelLog;
struct ChannelRmtypeLog;
struct SalesChannel;

namespace ChannelFacadeService {
inline constexpr auto destination = "channelFacadeService";
inline constexpr Remote<QList<SalesChannel>(HotelIds)> listSalesChannels{destination, "listSalesChannels"};

// Returns the number of rooms that a channel can sell. Each row has a column for each day from `begin` on. `rmtypes`
// and `ratecodes` are codes that are separated by ",". The flags select the numbers that were set for the whole hotel,
// for room types, and for combinations of room types and rate codes.
inline constexpr Remote<QVariantList(QString channel, QDateTime begin, int days, QString rmtypes, QString ratecodes,
                                     bool ofHotel, bool ofRmtypes, bool ofRatecodes, HotelIds)>
    queryChannelDetail{destination, "queryChannelDetail"};
inline constexpr Remote<void(ChannelLog)> saveEditChannelDetail{destination, "saveEditChannelDetail"};
inline constexpr Remote<void(QList<ChannelRmtypeLog>)> saveEditChannelRmtype{destination, "saveEditChannelRmtype"};
inline constexpr Remote<void(QList<ChannelItemLog>)> saveEditChannelItem{destination, "saveEditChannelItem"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariant(QString, QDateTime, QString, QString, QString, QString, QString)> channelRateQuery{
    destination, "channelRateQuery"};
inline constexpr Remote<void(SalesChannel)> saveOrUpdateSalesChannel{destination, "saveOrUpdateSalesChannel"};
inline constexpr Remote<void(QString)> deleteSalesChannelById{destination, "deleteSalesChannelById"};
inline constexpr Remote<QVariant(QString, QString, QDateTime, QString)> findChannelNewTemplete{
    destination, "findChannelNewTemplete"};
} // namespace ChannelFacadeService
