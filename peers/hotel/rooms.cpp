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

        // For a stay: room types, rate codes, prices and rooms.
        {"fRoomFacadeService.checkDirtyRooms",
         [](Call &call, const QVariant &, const QVariant &, const QString &room) {
             return call.store.cell("select code from room_no where code = ? and room_sta = 'D'", {room});
         }},
    };
}
