#include "hotel/sales/online_product.h"

#include "base/rows.h"

QString salesChannelNamesOfProduct(const QVariant &product, const QList<MetaOtaDto> &channels)
{
    auto channelCodes = value(product, "otasText").toString(); // separated by ","
    if (channelCodes.isEmpty() || channelCodes == u"null")     // the server sends "null" as text
        channelCodes = value(product, "ota").toString();       // the only channel
    auto codes = channelCodes.split(u',');
    codes.removeDuplicates();
    QStringList names;
    for (const auto &code : std::as_const(codes)) {
        const auto channel = std::ranges::find(channels, code, &MetaOtaDto::ota);
        names << (channel == channels.end() ? code : channel->name);
    }
    return names.join(u',');
}

QString payMethodName(const QVariant &product, const QList<CodeRuleDto> &methods)
{
    constexpr QLatin1String payMethodType{"PM"};
    const auto code = value(product, "payMethod").toString(), channel = value(product, "ota").toString();
    for (const auto &method : methods)
        if (method.type == payMethodType && method.ota == channel && method.code == code)
            return method.name;
    return code;
}

// The server sends the day as a date, or in milliseconds.
static QDateTime readRowDate(const QVariant &row)
{
    const auto day = value(row, "rsvDate");
    return day.typeId() == QMetaType::QDateTime ? day.toDateTime() : QDateTime::fromMSecsSinceEpoch(day.toLongLong());
}

static bool isSaleStopped(const QVariant &row) { return value(row, "isCloseFlag") == QVariant("T"); }

// An RPVo is a day in a calendar of prices.
QList<RPVo> createAvailabilityCalendarEntries(const QVariantList &rows)
{
    QList<RPVo> days;
    for (const auto &row : rows) {
        const auto sold = value(row, "saleNum"), rooms = value(row, "totalAvailNum");
        RPVo calendarDay;
        calendarDay.date = readRowDate(row);
        const bool hasCounts = !sold.isNull() || !rooms.isNull();
        if (hasCounts) // the calendar can show any text instead of a price
            calendarDay.price = valueToText(sold) + u'/' + valueToText(rooms);
        constexpr auto red = "0xFF0000";
        if (isSaleStopped(row))
            calendarDay.priceColor = red;
        days << calendarDay;
    }
    return days;
}

QList<RoomDailyDto> weekdayAvailabilityRecordsToSave(const QVariant &product, const QDateTime &begin,
                                                     const QDateTime &end, bool changesSaleStop,
                                                     const QVariantMap &inputByWeekday)
{
    QList<RoomDailyDto> records;
    for (int weekdayFromSunday = 0; weekdayFromSunday < 7; ++weekdayFromSunday) {
        // "T" or "F" if `changesSaleStop` is true, otherwise a number of rooms.
        const auto input = inputByWeekday[QString::number(weekdayFromSunday)].toString();
        if (input.isEmpty())
            continue;
        RoomDailyDto record;
        record.productCode = value(product, "productCode").toString();
        record.roomType = value(product, "roomType").toString();
        record.memberLevel = "000"; // this program always sends this level
        record.beginDate = begin;
        record.endDate = end;
        record.weekDay = QString::number(weekdayFromSunday + 1); // the server begins with 1
        if (changesSaleStop) {
            record.isCloseFlag = input;
        } else {
            const auto &roomCount = input;
            record.changeType = "D";                    // the number of rooms for a day
            record.saleNum = record.setNum = roomCount; // in a change, both are the number of rooms to sell
        }
        records << record;
    }
    return records;
}

bool wouldResumeStoppedRoomSales(const QVariantList &days, const QVariantMap &weekdays)
{
    return std::ranges::any_of(days, [&](const QVariant &day) {
        const int weekdayFromSunday = readRowDate(day).date().dayOfWeek() % 7;
        const bool isResumed = weekdays[QString::number(weekdayFromSunday)] == QVariant("F");
        return isSaleStopped(day) && isResumed;
    });
}
