#include "practice_hotel.h"

#include "hotel/price/rate_adjustment.h"
#include "hotel/rate/rate.h"

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).
//
// In returnRows(), runSql() and similar functions, ?1 is the first argument of the call. Most calls begin with the ids
// of the hotel group and the hotel.

namespace {

// Defines the SQL table "night", which has a row for each night from ?1 to ?2.
constexpr auto nightsOfPeriodSql =
    "with recursive night(date) as ("
    "    select datetime(date(?1)) "
    "    union all select datetime(date, '+1 day') from night where date < datetime(date(?2))) ";

// Sets the prices of a weekday in a period. 0 is Sunday. `price` is an SQL expression on the current price, which may
// be null. The view code_ratecode_detail contains all prices, and the table set_price those that were set.
void setWeekdayPrices(Call &call, const QDateTime &begin, const QDateTime &end, int weekday, const QString &codes,
                      const QString &rmtypes, const QString &price)
{
    call.database.run(
        "create temp table new_price as " + QString(nightsOfPeriodSql) +
            QStringLiteral(
                "select c.code, t.code as rmtype, night.date, round(%1, 2) as rate1 "
                "from night, code_ratecode c, room_type t "
                "left join code_ratecode_detail d on d.code = c.code and d.rmtype = t.code and d.date = night.date "
                "where strftime('%w', night.date) = ?3 and find_in_set(c.code, ?4) and "
                "    (?5 = '' or find_in_set(t.code, ?5))")
                .arg(price),
        {begin, end, QString::number(weekday), codes, rmtypes});
    call.database.runAll(
        "delete from set_price "
        "where exists (select 1 from new_price n "
        "              where n.code = set_price.code and n.rmtype = set_price.rmtype and n.date = set_price.date and "
        "                  n.rate1 is not null); "
        "insert into set_price select * from new_price where rate1 is not null; "
        "drop table new_price");
}

// The client sends prices as text.
QString formatPrice(const QString &text) { return QString::number(text.toDouble(), 'f', 2); }

void saveOrUpdateCodeRatecodeDetail(Call &call, const CodeRatecodeDetailDtoS &prices, const QString &)
{
    for (const auto &day : prices.sDetails)
        setWeekdayPrices(call, prices.dateBegin, prices.dateEnd, day.week.toInt(), prices.ratecode, prices.rmtypes,
                         formatPrice(day.rate1));
}

void saveOrUpdateCodeRatecode(Call &call, CodeRatecode ratecode)
{
    const auto existingId =
        call.database.queryValue("select id from code_ratecode where code = ? collate nocase", {ratecode.code});
    if (ratecode.isNew() && !existingId.isNull())
        throw CallRejected{call.localized("房价码已存在", "This rate code already exists")};
    call.database.save(ratecode);
    // The client reads the names of rate codes from translate_table, because it also displays inactive ones.
    call.database.run("delete from translate_table where catalog = 'rate_code' and code = ?", {ratecode.code});
    call.database.run(
        "insert into translate_table(hotel_group_id, hotel_id, catalog, code, descript, descript_en, is_halt) "
        "values (?, ?, 'rate_code', ?, ?, ?, 'F')",
        {groupId, hotelId, ratecode.code, ratecode.descript, ratecode.descriptEn});
}

void deleteCodeRatecode(Call &call, const CodeRatecode &ratecode)
{
    const bool isInUse = call.database.queryBool(
        "select 1 from master_base where ratecode = ? and sta in (IN_HOUSE, RESERVED)", {ratecode.code});
    if (isInUse)
        throw CallRejected{call.localized("有客人正在使用该房价码", "Guests have this rate code")};
    call.database.run("delete from code_ratecode where code = ?", {ratecode.code});
    call.database.run("delete from set_price where code = ?", {ratecode.code});
}

// Saves a rate adjustment. It changes the prices as soon as it is approved.
void storeRateCodeAdjustment(Call &call, CodeRatecodeDetailAdjust adjustment, const QVariantList &periods)
{
    call.database.save(adjustment);
    call.database.run("delete from code_ratecode_detail_adjust_sub where adjust_id = ?", {adjustment.id.toString()});
    QList<std::pair<QDateTime, QDateTime>> times{{adjustment.beginDate, adjustment.endDate}};
    for (const auto &row : periods) {
        auto period = toRecord<CodeRatecodeDetailAdjustSub>(row);
        period.id = {};
        period.adjustId = adjustment.id.toString();
        call.database.save(period);
        times << std::pair(period.beginDate, period.endDate);
    }
    const bool isApproved = adjustment.isAudit == u'T';
    if (!isApproved)
        return;
    // The fields "w0" to "w6" are the operations for the weekdays, and "w0Value" to "w6Value" their values.
    const auto row = toMap(QVariant::fromValue(adjustment));
    // The SQL expression for the new price, by the operation. %1 is the value.
    static const QHash<QString, QString> priceSql{
        {"+", "d.rate1 + %1"}, {"-", "max(0, d.rate1 - %1)"}, {"x", "d.rate1 * %1"}, {"set", "%1"}};
    for (const auto &[begin, end] : times)
        for (int day = 0; day < 7; ++day) {
            const auto weekday = 'w' + QString::number(day), operation = row[weekday].toString();
            const auto value = formatPrice(row[weekday + "Value"].toString());
            if (priceSql.contains(operation))
                setWeekdayPrices(call, begin, end, day, adjustment.ratecodes, adjustment.rmtypes,
                                 priceSql[operation].arg(u'(' + value + u')')); // the value may be negative
        }
}

// Compares the average prices of room types, or the average price with the rack rate. Each of them is a series of the
// chart.
QVariantList listPriceChart(Call &call, Ignored, Ignored, bool byRoomType, const QDateTime &begin, const QDateTime &end)
{
    QMap<QString, QVariantMap> days;
    // SQL expressions for the name of the series. ?3 is the name of the average price.
    const QLatin1String priceSeries(byRoomType ? "t.code" : "?3"), freeRoomSeries(byRoomType ? "rmtype" : "?3");
    const auto rows = call.database.queryRows(
        QStringLiteral(
            // The free rooms of each series.
            "with free as ("
            "    select day, %2 as series, sum(free) as rooms "
            "    from free_room "
            "    where day between date(?1) and ?2 "
            "    group by 1, 2) "
            // The average prices.
            "select date(d.date) as day, %1 as series, round(avg(d.rate1), 2) as price, max(f.rooms) as rooms "
            "from code_ratecode_detail d "
            "join room_type t on t.code = d.rmtype "
            "left join free f on f.day = date(d.date) and f.series = %1 "
            "where d.rate1 > 0 and d.date between datetime(date(?1)) and ?2 "
            "group by d.date, %1 "
            // The rack rate, unless the chart compares room types.
            "union all select date(date), ?4, round(avg(rate1), 2), null "
            "from code_ratecode_detail "
            "where not ?5 and code = ?6 and date between datetime(date(?1)) and ?2 "
            "group by date")
            .arg(priceSeries, freeRoomSeries),
        {begin, end, call.localized("综合均价", "All rates"), call.localized("门市价", "Rack rate"), byRoomType,
         readHotelOption(call, "walkin", "default_code_rate")});
    for (const auto &row : rows) {
        const auto series = value(row, "series").toString();
        auto &day = days[value(row, "day").toString()];
        day["date"] = value(row, "day");
        day[series] = value(row, "price");
        const auto freeRooms = value(row, "rooms");
        if (!freeRooms.isNull())
            day[series + "Rem"] = freeRooms;
    }
    QVariantList answer;
    for (const auto &day : std::as_const(days))
        answer << day;
    return answer;
}

} // namespace

CallHandlers rateCallHandlers()
{
    return {
        // Returns a row for each rate code and room type, even if it has no price for that day. ?4 is true to include
        // inactive rate codes.
        {"fRoomFacadeService.listRatecodeDetailByFixedDay",
         returnRows(
             "select t.code as rmtype, t.descript as rmtype_descript, t.descript_en as rmtype_descript_en, c.code, "
             "    d.rate1, d.rate_color, u.base_rate as dayuse_rate, c.is_dayuse, c.list_order, c.category "
             "from code_ratecode c "
             "join room_type t "
             "left join code_ratecode_detail d on d.code = c.code and d.rmtype = t.code and "
             "    d.date = datetime(date(?3)) "
             "left join day_use u on u.code = c.code and u.rmtype = t.code "
             "where coalesce(date(c.date_end), '9999') >= date(?3) and (?4 or c.is_halt <> 'T') "
             "order by t.list_order, t.id, c.list_order, c.id")},
        {"fRoomFacadeService.listRatecodeDetailByCodeAndRmtype",
         returnRows("select date, rate1, rate_color "
                    "from code_ratecode_detail "
                    "where code = ?3 and rmtype = ?4 and date between datetime(date(?5)) and ?6 "
                    "order by date")},
        {"fRoomFacadeService.findCodeRatecodeByCodeAndDate", returnRow("select * from code_ratecode where code = ?1")},
        {"fRoomFacadeService.checkRateCodeExpireDate",
         returnRows("select c.code, t.code as rmtype, c.date_end as date "
                    "from code_ratecode c, room_type t, today "
                    "where c.is_halt = 'F' and c.date_end between day and date(day, '+30 days') "
                    "order by c.date_end, c.code, t.id")},

        // If the hotel id ?3 is 0, only finds the rate codes of the hotel group.
        {"superRatecodeFacadeService.findCodeRatecode",
         returnRow(
             "select * from code_ratecode where code = ?1 and (?3 <> 0 or code in (select code from group_ratecode))")},
        {"superRatecodeFacadeService.listCodeRatecodeByHotelId",
         [](Call &call) { return call.database.find<CodeRatecode>("is_halt = 'F'"); }},
        {"superRatecodeFacadeService.saveOrUpdateCodeRatecode", saveOrUpdateCodeRatecode},
        {"superRatecodeFacadeService.deleteCodeRatecode", deleteCodeRatecode},
        {"superRatecodeFacadeService.updateControllerCodeRateCode",
         [](Call &call, const CodeRatecode &ratecode, int) {
             call.database.run("update code_ratecode set is_group = 'T' where code = ?", {ratecode.code});
         }},
        {"superRatecodeFacadeService.saveOrUpdateCodeRatecodeDetail", saveOrUpdateCodeRatecodeDetail},
        {"superRatecodeFacadeService.findByCodeAndDateAndRmtypes",
         returnRows("select code, rmtype, date, rate1 "
                    "from code_ratecode_detail "
                    "where code = ?1 and date between datetime(date(?2)) and ?3 and "
                    "    (coalesce(?4, '') = '' or find_in_set(rmtype, ?4)) "
                    "order by date")},
        {"superRatecodeFacadeService.listPriceChart", listPriceChart},

        {"superRatecodeFacadeService.saveRatecodeAdjustAndSub", storeRateCodeAdjustment},
        {"superRatecodeFacadeService.updateRatecodeAdjustAndSub", storeRateCodeAdjustment},
        // Returns the adjustments with the decision ?2, or all if it is empty.
        {"superRatecodeFacadeService.listRatecodeAdjustUnAudit",
         returnRows("select a.*, h.descript as hotel_descript "
                    "from code_ratecode_detail_adjust a "
                    "left join hotel h on h.id = a.hotel_id "
                    "where coalesce(?2, '') in ('', a.is_audit) "
                    "order by a.id desc")},
        // The client sends the id as the number 12.0, but `adjust_id` is the text "12".
        {"superRatecodeFacadeService.listCodeRatecodeDetailAdjustSub",
         returnRows(
             "select * from code_ratecode_detail_adjust_sub where adjust_id = cast(cast(?1 as integer) as text)")},
        // A hotel can't approve an adjustment of a rate code that belongs to the hotel group.
        {"superRatecodeFacadeService.checkRuleHotel",
         [](Call &, const CodeRatecodeDetailAdjust &adjustment) { return adjustment.isGroup != u'T'; }},

        {"fRoomFacadeService.findRoomDayuseDefineByRmtypeAndRateCode",
         returnRow("select * from room_dayuse_define where rm_type = ?3 and rate_code = ?4")},
        // Without a room type ?4, deletes the prices of all room types.
        {"fRoomFacadeService.deleteRoomDayUseDefineByRmtypeAndRateCode",
         runSql("delete from room_dayuse_define where rate_code = ?3 and coalesce(?4, '') in ('', rm_type)")},
        {"superRoomDayuseDefineFacadeService.saveRoomDayUseDefineList",
         [](Call &call, const QStringList &rmtypes, RoomDayuseDefine definition) {
             for (const auto &rmtype : rmtypes) {
                 call.database.run("delete from room_dayuse_define where rate_code = ? and rm_type = ?",
                                   {definition.rateCode, rmtype});
                 definition.id = {};
                 definition.rmType = rmtype;
                 call.database.save(definition);
             }
         }},
        {"superRoomDayuseDefineFacadeService.updateRoomDayuserDefine",
         [](Call &call, RoomDayuseDefine definition) { call.database.save(definition); }},

        // Returns the progress, which is always complete, the id of the synchronisation, and a text for the user.
        {"superSystemFacadeService.findSyncStatus",
         [](Call &call) { return call.localized("1,1,已同步", "1,1,Up to date"); }},
    };
}
