#include "hotel/sales/online_product.h"

#include "base/rows.h"

QString channelNames(const QVariant &product, const QList<MetaOtaDto> &channels)
{
    auto codes = value(product, "otasText").toString();
    if (codes.isEmpty() || codes == u"null")
        codes = value(product, "ota").toString();
    QStringList names;
    auto uniqueCodes = codes.split(u',');
    uniqueCodes.removeDuplicates();
    for (const auto &code : std::as_const(uniqueCodes)) {
        const auto known = std::ranges::find(channels, code, &MetaOtaDto::ota);
        names << (known == channels.end() ? code : known->name);
    }
    return names.join(u',');
}

QString payMethodName(const QVariant &product, const QList<CodeRuleDto> &methods)
{
    const auto code = value(product, "payMethod").toString();
    for (const auto &method : methods)
        if (method.type == u"PM" && method.ota == value(product, "ota").toString() && method.code == code)
            return method.name;
    return code;
}

QList<RPVo> onlineAvailability(const QVariantList &rows)
{
    QList<RPVo> days;
    for (const auto &row : rows) {
        const auto day = value(row, "rsvDate");
        const auto sold = value(row, "saleNum"), rooms = value(row, "totalAvailNum");
        RPVo shown;
        shown.date =
            day.typeId() == QMetaType::QDateTime ? day.toDateTime() : QDateTime::fromMSecsSinceEpoch(day.toLongLong());
        if (!sold.isNull() || !rooms.isNull())
            shown.price = valueToText(sold) + u'/' + valueToText(rooms);
        if (value(row, "isCloseFlag") == QVariant("T"))
            shown.priceColor = "0xFF0000";
        days << shown;
    }
    return days;
}

QList<RoomDailyDto> onlineAvailabilityChanges(const QVariant &product, const QDateTime &begin, const QDateTime &end,
                                              bool isOpening, const QVariantMap &weekdays)
{
    QList<RoomDailyDto> rules;
    for (int day = 0; day < 7; ++day) {
        const auto set = weekdays[QString::number(day)].toString();
        if (set.isEmpty())
            continue;
        RoomDailyDto rule;
        rule.productCode = value(product, "productCode").toString();
        rule.roomType = value(product, "roomType").toString();
        rule.memberLevel = "000";
        rule.beginDate = begin;
        rule.endDate = end;
        rule.weekDay = QString::number(day + 1);
        if (isOpening) {
            rule.isCloseFlag = set;
        } else {
            rule.changeType = "D";
            rule.saleNum = rule.setNum = set;
        }
        rules << rule;
    }
    return rules;
}
