#pragma once

#include <QVariant>

// The price of a rate code for one room type, from the server's price list of a day.
struct RpListVo
{
    QVariant data; // the server's row, which the functions read

    QString price() const;
    QString priceColor() const;
    double listOrder() const;
    QString code() const;
    QString category() const;
};

// A row of the price calendar: a room type with its prices by rate code.
struct RoomPriceVO
{
    QString roomType, roomDesc, roomDescEn; // code and names of the room type
    QMap<QString, RpListVo> pricesByRatecode;
};

// A column of the price calendar, with the prices of one rate code.
struct RatecodePriceColumn
{
    QString code;
    double listOrder;
    QString category;
};
// Returns one column for each rate code, in the hotel's order.
QList<RatecodePriceColumn> createRatecodePriceColumns(const QList<RoomPriceVO> &lines);

namespace DataUtil {
// Returns one row for each room type, in the order in which the types first appear.
QList<RoomPriceVO> analyticRoomPriceData(const QVariantList &rows);
} // namespace DataUtil
