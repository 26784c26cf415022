#include "practice_hotel.h"

namespace {

// Rooms by type, in one state of the charts or, below 0, in any.
constexpr auto roomsByType =
    "select type_descript as names, type_short_en as descript_short_en, count(*) as rmno from room_now "
    "where ?3 < 0 or slice = ?3 group by rmtype order by min(id)";

// The house on one day; the last column groups the lines.
QVariantList findHouseStatus(Call &call, const QVariant &, const QString &day)
{
    const auto count = [&](const char *condition) {
        return call.store
            .rows("select coalesce(sum(rmnum), 0) as rooms, coalesce(sum(rmnum * adult), 0) as guests, "
                  "coalesce(sum(rmnum * real_rate), 0) as money from master_base where " +
                      QLatin1String(condition),
                  {day})
            .value(0);
    };
    const auto rooms = [&](const char *condition) {
        return QVariantMap{
            {"rooms", call.store.cell("select count(*) from room_no where " + QLatin1String(condition))}};
    };
    const std::tuple<const char *, const char *, const char *, QVariant> lines[] = {
        {"总房数", "All Rooms", "1", rooms("1")},
        {"维修房", "Out of Order", "1", rooms("room_sta = 'O'")},
        {"锁房", "Out of Service", "1", rooms("room_sta = 'S'")},
        {"预抵", "Arrivals", "2", count("sta = 'R' and date(arr) = ?1")},
        {"预离", "Departures", "2", count("sta in ('I', 'R') and date(dep) = ?1")},
        {"过夜", "Staying Overnight", "2", count("sta in ('I', 'R') and date(arr) <= ?1 and date(dep) > ?1")},
    };
    QVariantList answer;
    for (const auto &[chinese, english, group, numbers] : lines)
        answer << QVariantMap{{"rsvIndex", call.say(chinese, english)},
                              {"value1", value(numbers, "rooms").toString()},
                              {"value2", value(numbers, "guests").toString()},
                              {"value3", value(numbers, "money").toString()},
                              {"rsvGroup", group}};
    return answer;
}

// Room types with the rooms that are still free on each night of the stay.
QVariantList rateQuery(Call &call, const QVariant &, const QVariant &, const QVariant &query)
{
    const auto arrival = value(query, "arr").toDateTime();
    const auto departure = arrival.addDays(qMax(1, value(query, "dateDayCount").toInt()));
    return call.store.objects(
        "select * from (select t.code, t.code as rmtype, t.descript, t.descript_en, t.rate, t.quantity - (select "
        "coalesce(sum(rmnum), 0) from master_base m where m.rmtype = t.code and m.sta in ('I', 'R') and "
        "date(m.arr) < date(?2) and date(m.dep) > date(?1)) - (select count(*) from room_no r where "
        "r.rmtype = t.code and r.room_sta in ('O', 'S')) + t.over_quan as sellable from room_type t where "
        "is_halt = 'F') where sellable > 0",
        {arrival, departure});
}

// The rate codes that hold on the day of arrival; of the companies' own ones those of the company that asks.
QVariantList listByRateQueryDto(Call &call, const QVariant &, const QVariant &, const QVariant &query)
{
    return call.store.objects(
        "select c.id, c.code, c.descript, c.descript_en, c.category, c.packages, c.src, c.market, c.cms_code as "
        "\"cms_code\" from code_ratecode c where is_halt = 'F' and is_dayuse = 'F' and ?1 between date_begin and "
        "date_end "
        "and (c.category <> 'C' or coalesce(?2, '') = '' or c.code = (select code1 from company_type where company_id "
        "= "
        "?2)) order by list_order, id",
        {value(query, "arr"), value(query, "corCode")});
}

// The free rooms of a type, or of all; "flag" tells vacant clean ones from vacant dirty ones.
QVariantList listByRoomQueryDto(Call &call, const QVariant &, const QVariant &, const QVariant &query)
{
    return call.store.objects(
        "select code, rmtype, floor, building, feature, iif(room_sta = 'D', 'VD', 'VC') as flag, "
        "type_descript as descript, type_short_en as descript_en from room_now where occ_sta = 'V' and "
        "room_sta in ('R', 'D') and (coalesce(?1, '') = '' or rmtype = ?1) and not exists (select 1 from "
        "master_base m where m.rmno = room_now.code and m.sta = 'R' and date(m.arr) < date(?3) and "
        "date(m.dep) > date(?2)) order by rmtype, room_sta desc, code",
        {value(query, "rmtype"), value(query, "arr"), value(query, "dep")});
}

} // namespace

Methods roomMethods()
{
    return {
        {"fRoomFacadeService.findHouseStatus", findHouseStatus},
        {"fRoomFacadeService.selectIsTrue", row("select * from room_sta_class")},
        {"fRoomFacadeService.findRoomStaClass", row("select * from room_sta_class")},
        {"fRoomFacadeService.selectRoomIndex",
         rows("with recursive state(n) as (select 0 union all select n + 1 from state where n < 4) "
              "select n as names, (select count(*) from room_now where slice = n) as rmno from state")},
        {"fRoomFacadeService.selectRoomTypeIndex", rows(roomsByType)},
        {"fRoomFacadeService.selectCodeRateCodeCategoryIndex",
         rows("select c.code as names, (select count(*) from master_base where sta = 'I' and ratecode_category = "
              "c.code) as rmno "
              "from code_base c where parent_code = 'ratecode_categroy' order by list_order, id")},
        // The category is told by its place in the answer before.
        {"fRoomFacadeService.selectCodeRateRmtypeIndex",
         rows("select type_descript as names, type_short_en as descript_short_en, count(*) as rmno from room_now r "
              "join master_base m on m.id = r.accnt where ?3 < 0 or m.ratecode_category = (select code from code_base "
              "where "
              "parent_code = 'ratecode_categroy' order by list_order, id limit 1 offset max(?3, 0)) "
              "group by r.rmtype order by min(r.id)")},
        {"fRoomFacadeService.checkRateCodeExpireDate", rows("select * from code_ratecode, today where is_halt = 'F' "
                                                            "and date_end between day and date(day, '+30 days')")},

        // For a stay: what can be sold, at which price, and where.
        {"fRoomFacadeService.rateQuery", rateQuery},
        {"fRoomFacadeService.listByRateQueryDto", listByRateQueryDto},
        {"fRoomFacadeService.findRateCodeDetailByCodeRmtypeDate",
         row("select * from code_ratecode_detail where code = ?3 and date = strftime('%Y-%m-%d 00:00:00', ?4) and "
             "rmtype = ?5")},
        {"fRoomFacadeService.findCodeRatecodeDetailByCodeAndDateAndRmtypes",
         rows("select * from code_ratecode_detail where code = ?1 and date >= date(?2) and date < date(?3) and rmtype "
              "= ?4 "
              "order by date")},
        {"fRoomFacadeService.listByRoomQueryDto", listByRoomQueryDto},
        {"fRoomFacadeService.checkDirtyRooms", cell("select code from room_no where code = ?3 and room_sta = 'D'")},
        {"fRoomFacadeService.updateRoomSta", change("update room_no set room_sta = ?2 where find_in_set(code, ?1)")},
        {"fRoomFacadeService.transRmtype", cell("select descript from room_type where code = ?3")},

        // By the hour.
        {"fRoomFacadeService.rateQueryHour", rows("select * from day_use")},
        {"fRoomFacadeService.listHourRateCodeByRateQueryDto",
         [](Call &call, const QVariant &, const QVariant &, const QVariant &query) {
             return call.store.objects("select c.code, c.descript, c.descript_en, c.market, c.src, d.base_rate, "
                                       "d.base_hour, d.unit_rate, d.open_time, d.max_hour from day_use d join "
                                       "code_ratecode c on c.code = d.code where d.rmtype = ?",
                                       {value(query, "rmtypes")});
         }},
        {"fRoomFacadeService.findHourRateCode", rows("select * from day_use where rmtype = ?3")},
        {"fRoomFacadeService.findRoomDayuseDefineByRmtypeAndRateCode",
         row("select *, rmtype as rm_type from day_use where rmtype = ?3 and code = ?4")},
    };
}
