#include "practice_hotel.h"

#include "hotel/price/rate_adjustment.h"
#include "hotel/rate/rate.h"

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).
//
// In returnRows(), runSql() and similar functions, ?1 is the first argument of the call. Most calls begin with the ids
// of the hotel group and the hotel.
//
// A rate code is a list of prices: one for each room type and night.

namespace {

// Defines the SQL table "night", which has a row for each night from ?1 to ?2.
constexpr auto nightsOfPeriodSql =
    "with recursive night(date) as ("
    "    select datetime(date(?1)) "
    "    union all select datetime(date, '+1 day') from night where date < datetime(date(?2))) ";

// Sets the prices of a weekday in a period. 0 is Sunday. `priceSql` is an SQL expression for the new price. It can
// contain `old_price.rate1`, which is null if there is no price yet. The new price is then also null, and isn't set.
// `codes` and `rmtypes` are lists with commas. If `rmtypes` is empty, sets the prices of all room types.
void setWeekdayPrices(Call &call, const QDateTime &begin, const QDateTime &end, int weekday, const QString &codes,
                      const QString &rmtypes, const QString &priceSql)
{
    // The view code_ratecode_detail also contains the prices in the table set_price. So all new prices are calculated
    // before the old ones are deleted.
    call.database.run("create temp table new_price as " + QString(nightsOfPeriodSql) +
                          "select code_ratecode.code, room_type.code as rmtype, night.date, round(" + priceSql +
                          ", 2) as rate1 "
                          "from night, code_ratecode, room_type "
                          "left join code_ratecode_detail old_price on old_price.code = code_ratecode.code and "
                          "    old_price.rmtype = room_type.code and old_price.date = night.date "
                          "where strftime('%w', night.date) = ?3 and find_in_set(code_ratecode.code, ?4) and "
                          "    (?5 = '' or find_in_set(room_type.code, ?5))",
                      {begin, end, QString::number(weekday), codes, rmtypes});
    call.database.runAll(
        "delete from new_price where rate1 is null; "
        "delete from set_price where (code, rmtype, date) in (select code, rmtype, date from new_price); "
        "insert into set_price select * from new_price; "
        "drop table new_price");
}

// Converts a price that the client has sent as text, so that it can be part of an SQL statement.
QString toSqlNumber(const QString &price) { return QString::number(price.toDouble(), 'f', 2); }

void saveOrUpdateCodeRatecodeDetail(Call &call, const CodeRatecodeDetailDtoS &prices, const QString &)
{
    for (const auto &day : prices.sDetails)
        setWeekdayPrices(call, prices.dateBegin, prices.dateEnd, day.week.toInt(), prices.ratecode, prices.rmtypes,
                         toSqlNumber(day.rate1));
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

// Saves a rate adjustment. It changes the prices as soon as it is approved. `periods` are further periods, besides that
// of the adjustment itself.
void storeRateCodeAdjustment(Call &call, CodeRatecodeDetailAdjust adjustment, const QVariantList &periods)
{
    call.database.save(adjustment);
    call.database.run("delete from code_ratecode_detail_adjust_sub where adjust_id = ?", {adjustment.id.toString()});
    QList<std::pair<QDateTime, QDateTime>> allPeriods{{adjustment.beginDate, adjustment.endDate}};
    for (const auto &row : periods) {
        auto period = toRecord<CodeRatecodeDetailAdjustSub>(row);
        period.id = {};
        period.adjustId = adjustment.id.toString();
        call.database.save(period);
        allPeriods << std::pair(period.beginDate, period.endDate);
    }
    const bool isApproved = adjustment.isAudit == u'T';
    if (!isApproved)
        return;
    // The SQL expression for the new price, by the operation. %1 is the value.
    static const QHash<QString, QString> priceSql{{"+", "old_price.rate1 + %1"},
                                                  {"-", "max(0, old_price.rate1 - %1)"},
                                                  {"x", "old_price.rate1 * %1"},
                                                  {"set", "%1"}};
    const auto fields = toMap(QVariant::fromValue(adjustment));
    for (const auto &[begin, end] : allPeriods)
        for (int weekday = 0; weekday < 7; ++weekday) {
            const auto operationField = 'w' + QString::number(weekday); // "w0" to "w6"
            const auto operation = fields[operationField].toString();
            const auto value = toSqlNumber(fields[operationField + "Value"].toString());
            if (priceSql.contains(operation))
                setWeekdayPrices(call, begin, end, weekday, adjustment.ratecodes, adjustment.rmtypes,
                                 priceSql[operation].arg(u'(' + value + u')')); // the value may be negative
        }
}

// Returns the data of a chart, which compares the average prices of the room types, or the average price of all rooms
// with the rack rate, the normal price. Each of them is a series of the chart.
QVariantList listPriceChart(Call &call, Ignored, Ignored, bool byRoomType, const QDateTime &begin, const QDateTime &end)
{
    const auto rows = call.database.queryRows(
        "with free_rooms as ("
        "    select day, iif(:by_room_type, rmtype, :all_rates) as series, sum(free) as rooms "
        "    from free_room "
        "    where day between date(:begin) and :end "
        "    group by 1, 2), "
        "average_price as ("
        "    select date(detail.date) as day, iif(:by_room_type, room_type.code, :all_rates) as series, "
        "        round(avg(detail.rate1), 2) as price "
        "    from code_ratecode_detail detail "
        "    join room_type on room_type.code = detail.rmtype "
        "    where detail.rate1 > 0 and detail.date between datetime(date(:begin)) and :end "
        "    group by 1, 2), "
        "rack_rate as ("
        "    select date(date) as day, round(avg(rate1), 2) as price "
        "    from code_ratecode_detail "
        "    where code = :rack_rate_code and date between datetime(date(:begin)) and :end "
        "    group by 1) "
        "select day, series, price, rooms from average_price left join free_rooms using (day, series) "
        "union all select day, :rack_rate, price, null from rack_rate where not :by_room_type",
        {byRoomType, call.localized("综合均价", "All rates"), begin, end,
         readHotelOption(call, "walkin", "default_code_rate"), call.localized("门市价", "Rack rate")});
    QMap<QString, QVariantMap> days;
    for (const auto &row : rows) {
        const auto series = value(row, "series").toString();
        auto &day = days[value(row, "day").toString()];
        day["date"] = value(row, "day");
        day[series] = value(row, "price");
        const auto freeRooms = value(row, "rooms"); // null for the rack rate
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
         returnRows("select room_type.code as rmtype, room_type.descript as rmtype_descript, "
                    "    room_type.descript_en as rmtype_descript_en, ratecode.code, price.rate1, price.rate_color, "
                    "    day_use.base_rate as dayuse_rate, ratecode.is_dayuse, ratecode.list_order, ratecode.category "
                    "from code_ratecode ratecode "
                    "join room_type "
                    "left join code_ratecode_detail price on price.code = ratecode.code and "
                    "    price.rmtype = room_type.code and price.date = datetime(date(?3)) "
                    "left join day_use on day_use.code = ratecode.code and day_use.rmtype = room_type.code "
                    "where coalesce(date(ratecode.date_end), '9999') >= date(?3) and (?4 or ratecode.is_halt <> 'T') "
                    "order by room_type.list_order, room_type.id, ratecode.list_order, ratecode.id")},
        {"fRoomFacadeService.listRatecodeDetailByCodeAndRmtype",
         returnRows("select date, rate1, rate_color "
                    "from code_ratecode_detail "
                    "where code = ?3 and rmtype = ?4 and date between datetime(date(?5)) and ?6 "
                    "order by date")},
        // Ignores the date, because the practice hotel only stores the current version of a rate code.
        {"fRoomFacadeService.findCodeRatecodeByCodeAndDate", returnRow("select * from code_ratecode where code = ?1")},
        // Returns the rate codes that end within 30 days, for each room type. The view `today` has a single row.
        {"fRoomFacadeService.checkRateCodeExpireDate",
         returnRows("select ratecode.code, room_type.code as rmtype, ratecode.date_end as date "
                    "from code_ratecode ratecode, room_type, today "
                    "where ratecode.is_halt = 'F' and ratecode.date_end between day and date(day, '+30 days') "
                    "order by ratecode.date_end, ratecode.code, room_type.id")},

        // If the hotel id ?3 is 0, only finds the rate codes of the hotel group.
        {"superRatecodeFacadeService.findCodeRatecode",
         returnRow(
             "select * from code_ratecode where code = ?1 and (?3 <> 0 or code in (select code from group_ratecode))")},
        {"superRatecodeFacadeService.listCodeRatecodeByHotelId",
         [](Call &call) { return call.database.find<CodeRatecode>("is_halt = 'F'"); }},
        {"superRatecodeFacadeService.listRateCodeByCodes",
         returnRows("select * from code_ratecode where find_in_set(code, ?1)")},
        {"superRatecodeFacadeService.saveOrUpdateCodeRatecode", saveOrUpdateCodeRatecode},
        {"superRatecodeFacadeService.deleteCodeRatecode", deleteCodeRatecode},
        // Marks a rate code as one that the hotel group prescribes.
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
         returnRows("select adjustment.*, hotel.descript as hotel_descript "
                    "from code_ratecode_detail_adjust adjustment "
                    "left join hotel on hotel.id = adjustment.hotel_id "
                    "where coalesce(?2, '') = '' or coalesce(?2, '') = adjustment.is_audit "
                    "order by adjustment.id desc")},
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

        // Returns three values: 1 for "complete", the id of the synchronisation, and a text for the user.
        {"superSystemFacadeService.findSyncStatus",
         [](Call &call) { return call.localized("1,1,已同步", "1,1,Up to date"); }},
    };
}
