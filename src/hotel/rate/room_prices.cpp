#include "hotel/rate/room_prices.h"

#include "base/record.h"

#include <QSet>

// RpListVo is the price of one rate code for one room type.
QString RpListVo::price() const
{
    const bool isDayUse = value(data, "isDayuse").toString() == u"T";
    const auto *priceField = isDayUse ? "dayuseRate" : "rate1"; // rate2 to rate4 aren't used
    const auto price = value(data, priceField);
    return price.isNull() ? QString() : Num(price.toDouble()).toString();
}

QString RpListVo::priceColor() const { return value(data, "rateColor").toString(); }
double RpListVo::listOrder() const { return value(data, "listOrder").toDouble(); }
QString RpListVo::code() const { return value(data, "code").toString(); }
QString RpListVo::category() const { return value(data, "category").toString(); }

QList<RatecodePriceColumn> createRatecodePriceColumns(const QList<RoomPriceVO> &lines)
{
    QList<RatecodePriceColumn> columns;
    QSet<QString> knownRatecodes;
    for (const auto &line : lines)
        for (const auto &price : line.pricesByRatecode)
            if (const auto code = price.code(); !knownRatecodes.contains(code)) {
                knownRatecodes.insert(code);
                columns += {code, price.listOrder(), price.category()};
            }
    std::stable_sort(columns.begin(), columns.end(), [](const RatecodePriceColumn &a, const RatecodePriceColumn &b) {
        return a.listOrder < b.listOrder;
    });
    return columns;
}

// Groups the prices by room type.
QList<RoomPriceVO> DataUtil::analyticRoomPriceData(const QVariantList &rows)
{
    QList<RoomPriceVO> lines;
    for (const auto &row : rows) {
        const auto roomType = value(row, "rmtype").toString();
        auto line = std::find_if(lines.begin(), lines.end(),
                                 [&](const RoomPriceVO &other) { return other.roomType == roomType; });
        if (line == lines.end())
            line = lines.insert(line, {roomType, {}, {}, {}});
        const RpListVo price{row};
        line->pricesByRatecode[price.code()] = price;
        line->roomDesc = value(row, "rmtypeDescript").toString();
        line->roomDescEn = value(row, "rmtypeDescriptEn").toString();
    }
    return lines;
}
