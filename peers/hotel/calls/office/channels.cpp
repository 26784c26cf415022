#include "sales_quotas.h"

#include "base/rows.h"
#include "base/text/string_utils.h"
#include "hotel/room/room.h"
#include "hotel/sales/sales_channel.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_query.h"

// The practice hotel simulates the hotel's server for tests.

namespace {

// Returns how many rooms a sales channel, such as a booking website, may sell for a night. If several rules apply, the
// newest one counts. Returns nothing if there is no rule.
template <class T>
std::optional<int> findAllottedRoomCount(Call &call, const QDate &night, const QString &channel,
                                         const QString &condition = "1", const QVariantList &values = {})
{
    // A rule has a field for each weekday, with the number of rooms.
    static const char *const weekdayFields[] = {"mon", "tue", "wed", "thu", "fri", "sat", "sun"};
    const auto rule = call.database.first<T>("channel = ? and ? between date(date_begin) and date(date_end) and " +
                                                 condition + " order by id desc",
                                             QVariantList{channel, night.toString(Qt::ISODate)} + values);
    if (!rule)
        return {};
    return value(QVariant::fromValue(*rule), weekdayFields[night.dayOfWeek() - 1]).toInt();
}

// How many rooms a sales channel may sell: in the whole hotel, of a room type, or of a room type at a rate code.
struct Allotment
{
    QString scopeName, rmtype, ratecode;
    std::function<std::optional<int>(const QDate &night)> findRoomCount;
};

// Selects which allotments are returned.
struct AllotmentKinds
{
    bool ofHotel = true, ofRmtypes = true, ofRatecodes = true;
};

QList<Allotment> listAllotments(Call &call, const QString &channel, const QStringList &rmtypes,
                                const QStringList &ratecodes, const AllotmentKinds &kinds = {})
{
    QList<Allotment> allotments;
    if (kinds.ofHotel) {
        const auto findRoomCount = [&call, channel](const QDate &night) {
            return findAllottedRoomCount<ChannelLog>(call, night, channel);
        };
        allotments << Allotment{call.localized("全酒店", "Whole hotel"), "", "", findRoomCount};
    }
    if (kinds.ofRmtypes)
        for (const auto &rmtype : rmtypes) {
            const auto findRoomCount = [&call, channel, rmtype](const QDate &night) {
                return findAllottedRoomCount<ChannelRmtypeLog>(call, night, channel, "rmtype = ?", {rmtype});
            };
            allotments << Allotment{rmtype, rmtype, "", findRoomCount};
        }
    if (kinds.ofRatecodes)
        for (const auto &rmtype : rmtypes)
            for (const auto &ratecode : ratecodes) {
                const auto findRoomCount = [&call, channel, rmtype, ratecode](const QDate &night) {
                    return findAllottedRoomCount<ChannelItemLog>(call, night, channel, "rmtype = ? and ratecode = ?",
                                                                 {rmtype, ratecode});
                };
                allotments << Allotment{rmtype + " " + ratecode, rmtype, ratecode, findRoomCount};
            }
    return allotments;
}

// Returns a row for each allotment. For each day, from "day0" to `lastDay` days later, it contains the sold and the
// allotted rooms, such as "3/10".
QVariantList queryChannelDetail(Call &call, const QString &channel, const QDateTime &begin, int lastDay,
                                const QString &rmtypes, const QString &ratecodes, bool ofHotel, bool ofRmtypes,
                                bool ofRatecodes)
{
    QVariantList rows;
    for (const auto &allotment :
         listAllotments(call, channel, rmtypes.split(u',', Qt::SkipEmptyParts),
                        ratecodes.split(u',', Qt::SkipEmptyParts), {ofHotel, ofRmtypes, ofRatecodes})) {
        QVariantMap row{{"descript", allotment.scopeName}};
        for (int day = 0; day <= lastDay; ++day) {
            const auto night = begin.date().addDays(day);
            QString soldAndAllottedRooms;
            if (const auto allottedRooms = allotment.findRoomCount(night)) {
                const SoldRoomFilter filter{
                    .rmtype = allotment.rmtype, .channel = channel, .ratecode = allotment.ratecode};
                soldAndAllottedRooms =
                    QStringLiteral("%1/%2").arg(countSoldRooms(call, night, filter)).arg(*allottedRooms);
            }
            row["day" + QString::number(day)] = soldAndAllottedRooms;
        }
        rows << row;
    }
    return rows;
}

template <class T>
void saveAllotments(Call &call, const QVariantList &rows)
{
    for (auto rule : toRecords<T>(rows)) {
        if (rule.dateEnd.date() < rule.dateBegin.date())
            throw CallRejected{call.localized("结束日期早于开始日期", "The period ends before it begins")};
        rule.id = {};
        call.database.save(rule);
    }
}

// Returns for each day how many rooms of an online product were sold by the channel `ota`, and how many it can sell.
QVariantList listRmsum(Call &call, const QString &ota, const QString &product, const QDateTime &begin,
                       const QDateTime &end)
{
    const auto rmtype =
        call.database.queryValue("select room_type from online_product where product_code = ?", {product});
    const auto roomCount = call.database.queryValue("select count(*) from room_no where rmtype = ?", {rmtype});
    QVariantList days;
    for (auto day = begin.date(); day <= end.date(); day = day.addDays(1)) {
        const auto daySettings =
            call.database.queryRow("select rooms, is_closed from online_day where product_code = ? and day = ?",
                                   {product, day.toString(Qt::ISODate)});
        days << QVariantMap{
            {"rsvDate", day.startOfDay()},
            {"saleNum", countSoldRooms(call, day, {.rmtype = rmtype.toString(), .channel = ota})},
            {"totalAvailNum", value(daySettings, "rooms").isNull() ? roomCount : value(daySettings, "rooms")},
            {"isCloseFlag", value(daySettings, "is_closed") == QVariant("T") ? "T" : "F"}};
    }
    return days;
}

void setOnlineAvailability(Call &call, Ignored, Ignored, const QVariantList &rows)
{
    for (const auto &rule : toRecords<RoomDailyDto>(rows))
        for (auto day = rule.beginDate.date(); day <= rule.endDate.date(); day = day.addDays(1)) {
            const int weekdayFromSunday = day.dayOfWeek() % 7 + 1; // 1 is Sunday
            if (QString::number(weekdayFromSunday) != rule.weekDay)
                continue;
            const QVariantList productAndDay{rule.productCode, day.toString(Qt::ISODate)};
            call.database.run("insert or ignore into online_day(product_code, day) values (?, ?)", productAndDay);
            if (!rule.saleNum.isNull())
                call.database.run("update online_day set rooms = ? where product_code = ? and day = ?",
                                  QVariantList{rule.saleNum.toInt()} + productAndDay);
            if (!rule.isCloseFlag.isNull())
                call.database.run("update online_day set is_closed = ? where product_code = ? and day = ?",
                                  QVariantList{rule.isCloseFlag} + productAndDay);
        }
}

} // namespace

int countSoldRooms(Call &call, const QDate &night, const SoldRoomFilter &filter)
{
    // An empty field of the filter matches all rooms.
    return call.database
        .queryValue(
            "select coalesce(sum(rmnum), 0) from sold_room "
            "where date(arr) <= date(?1) and date(dep) > date(?1) and ?2 in ('', rmtype) and ?3 in ('', channel) and "
            "    ?4 in ('', ratecode) and ?5 in ('', mktact_code)",
            {night.startOfDay(), StringUtils::nullToEmpty(filter.rmtype), StringUtils::nullToEmpty(filter.channel),
             StringUtils::nullToEmpty(filter.ratecode), StringUtils::nullToEmpty(filter.activity)})
        .toInt();
}

static bool isAllotmentExceeded(Call &call, const QString &channel, const Allotment &allotment, const QDate &night)
{
    const auto allowedRooms = allotment.findRoomCount(night);
    const SoldRoomFilter filter{.rmtype = allotment.rmtype, .channel = channel, .ratecode = allotment.ratecode};
    return allowedRooms && countSoldRooms(call, night, filter) > *allowedRooms;
}

void requireSellableNights(Call &call, const MasterBase &stay, const QString &rmtype, const QString &ratecode,
                           const QDateTime &arr, const QDateTime &dep, const NightRange &previousNights)
{
    const bool hasNoNewNight = previousNights.from <= arr.date() && dep.date() <= previousNights.to;
    if (hasNoNewNight)
        return;
    // The stay is already saved. If one of its nights has too few rooms, `sellable` is negative.
    const auto overbookedDay =
        call.database.queryValue("select min(day) from free_room "
                                 "where rmtype = ? and day >= date(?) and day < date(?) and sellable < 0 and "
                                 "    not (day >= ? and day < ?)", // excludes previousNights
                                 {rmtype, arr, dep, StringUtils::nullToEmpty(previousNights.from.toString(Qt::ISODate)),
                                  StringUtils::nullToEmpty(previousNights.to.toString(Qt::ISODate))});
    if (!overbookedDay.isNull())
        throw CallRejected{rmtype + call.localized(" 房量不足：", " has too few rooms on ") + overbookedDay.toString()};
    for (auto night = arr.date(); night < dep.date(); night = night.addDays(1)) {
        if (previousNights.contains(night) || stay.channel.isEmpty())
            continue;
        const auto day = night.toString(Qt::ISODate);
        for (const auto &allotment : listAllotments(call, stay.channel, {rmtype}, {ratecode}))
            if (isAllotmentExceeded(call, stay.channel, allotment, night))
                throw CallRejected{call.localized("渠道配额已售完：", "The allotment of the channel is sold: ") +
                                   stay.channel + ' ' + allotment.scopeName + ' ' + day};
        const int soldRooms =
            countSoldRooms(call, night, {.rmtype = rmtype, .channel = stay.channel}); // with this stay
        const bool areAllProductsClosedOrSold =
            call.database.queryBool("with product as ("
                                    "    select coalesce(online_day.is_closed, 'F') = 'T' as is_closed, "
                                    "        coalesce(online_day.rooms, ?4) < ?4 as is_sold "
                                    "    from online_product "
                                    "    left join online_day on online_day.day = ?1 and "
                                    "        online_day.product_code = online_product.product_code "
                                    "    where online_product.room_type = ?2 and online_product.ota = ?3) "
                                    "select count(*) > 0 and min(is_closed or is_sold) from product",
                                    {day, rmtype, stay.channel, soldRooms});
        if (areAllProductsClosedOrSold)
            throw CallRejected{call.localized("渠道已关房或售完：", "Closed or sold out for the channel: ") +
                               stay.channel + ' ' + rmtype + ' ' + day};
    }
    if (stay.mktactCode.isEmpty())
        return;
    constexpr int moreRooms = 0; // this stay is already saved and counted
    const auto rejectionReason =
        activityRejectionReason(call, stay.mktactCode, rmtype, arr, dep, moreRooms, previousNights);
    if (!rejectionReason.isEmpty())
        throw CallRejected{rejectionReason};
}

static QList<MetaOtaDto> listOnlineChannels(Call &call)
{
    QList<MetaOtaDto> channels;
    for (const auto &row :
         call.database.queryRows("select code, descript, descript_en from code_base where parent_code = 'channel'")) {
        MetaOtaDto channel;
        channel.ota = value(row, "code").toString();
        channel.name = value(row, call.locale.startsWith("zh") ? "descript" : "descript_en").toString();
        channels << channel;
    }
    return channels;
}

static QList<CodeRuleDto> listOnlinePaymentMethods(Call &call)
{
    CodeRuleDto prepaid;
    prepaid.type = "PM"; // payment method
    prepaid.ota = "OTA";
    prepaid.code = "PRE";
    prepaid.name = call.localized("预付", "Prepaid");
    auto atDesk = prepaid;
    atDesk.code = "CASH";
    atDesk.name = call.localized("到店付", "Pays at the desk");
    return QList<CodeRuleDto>{prepaid, atDesk};
}

CallHandlers channelCallHandlers()
{
    return {
        {"channelFacadeService.listSalesChannels",
         returnRows(
             "select id, code, descript, descript_en from code_base where parent_code = 'channel' and is_halt = 'F'")},
        {"channelFacadeService.queryChannelDetail", queryChannelDetail},
        {"channelFacadeService.saveEditChannelDetail",
         [](Call &call, const QVariant &rule) { saveAllotments<ChannelLog>(call, {rule}); }},
        {"channelFacadeService.saveEditChannelRmtype", saveAllotments<ChannelRmtypeLog>},
        {"channelFacadeService.saveEditChannelItem", saveAllotments<ChannelItemLog>},

        {"wechatRmsumFacade.findQRCodeUrl", [](Call &call) { return QString(call.hotel.address() + "hotel.html"); }},
        {"wechatRmsumFacade.page",
         [](Call &call, int page, int size) {
             Container answer;
             const auto products = call.database.queryRowsWithFieldNames("select * from online_product order by id");
             answer.totalRows = int(products.size());
             answer.firstResult = std::max(1, page); // in this call, the number of the page
             answer.maxResults = size;
             answer.results = products.mid((answer.firstResult - 1) * size, size);
             return answer;
         }},
        {"wechatRmsumFacade.listRmsum", listRmsum},
        {"wechatRmsumFacade.updateRmsum", setOnlineAvailability},
        {"wechatRmsumFacade.updateRmsta", setOnlineAvailability},
        {"wechatRmsumFacade.otaDescript", listOnlineChannels},
        {"wechatRmsumFacade.payMethodDescript", listOnlinePaymentMethods},
    };
}
