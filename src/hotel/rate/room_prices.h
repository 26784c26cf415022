#pragma once

#include <QVariant>

// What a rate code costs for a room type, as the server's list of a day has it.
struct RpListVo
{
    QVariant data;

    QString price() const;
    QString priceColor() const;
    double listOrder() const;
    QString code() const;
    QString category() const;
};

// A line of the price calendar: a room type with its price under each rate code.
struct RoomPriceVO
{
    QString roomType, roomDesc, roomDescEn;
    QMap<QString, RpListVo> prices;
};

// A rate code's column of the calendar.
struct PriceColumn
{
    QString code;
    double listOrder;
    QString category;
};
// One for each rate code, in the hotel's order.
QList<PriceColumn> priceColumns(const QList<RoomPriceVO> &lines);

namespace DataUtil {
// In the order in which the room types come first.
QList<RoomPriceVO> analyticRoomPriceData(const QVariantList &rows);
} // namespace DataUtil
