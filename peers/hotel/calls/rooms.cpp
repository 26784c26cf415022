#include "practice_hotel.h"

#include "base/rows.h"
#include "hotel/housekeeping/room_check.h"
#include "hotel/rate/rate.h"
#include "hotel/room/room.h"

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).
//
// In returnRows(), runSql() and similar functions, ?1 is the first argument of the call. Most calls begin with the ids
// of the hotel group and the hotel.

void requireExistingRooms(Call &call, const QString &rooms)
{
    for (const auto &room : rooms.split(u','))
        if (!call.database.queryValue("select 1 from room_no where code = ?", {room}).isValid())
            throw CallRejected{call.localized("没有这个房间：", "There is no room ") + room};
}

void setRoomState(Call &call, const QString &rooms, const QString &state)
{
    requireExistingRooms(call, rooms);
    const auto closedRooms =
        call.database.queryValue("select group_concat(code) from room_no "
                                 "where find_in_set(code, ?) and room_sta in (OUT_OF_ORDER, OUT_OF_SERVICE)",
                                 {rooms});
    if (!closedRooms.toString().isEmpty())
        throw CallRejected{closedRooms.toString() +
                           call.localized(" 房正在维修或锁房，请先解除", " is out of use. Put it back into use first")};
    call.database.run("update room_no set room_sta = ? where find_in_set(code, ?)", {state, rooms});
}

void markRoomsVacated(Call &call, const QString &rooms)
{
    // The kind of a repair is OOO for "out of order", or OS for "out of service". It only begins after all guests have
    // left the room.
    call.database.run(
        "update room_no set room_sta = coalesce("
        "    (select iif(o.kind = 'OOO', OUT_OF_ORDER, OUT_OF_SERVICE) "
        "     from room_out o, business_day b "
        "     where o.rmno = code and date(b.biz_date) between date(o.begin_date) and date(o.end_date) and "
        "         code not in (select rmno from master_base where sta = IN_HOUSE)), "
        "    DIRTY) "
        "where find_in_set(code, ?)",
        {rooms});
}

namespace {

// SQL query that counts the rooms of each type. The client expects the number in the field `rmno`. ?3 selects the rooms
// by their state in the charts, for example 4 for vacant and clean rooms (see the view room_now). If ?3 is negative,
// all rooms are counted.
constexpr auto countRoomsByTypeSql =
    "select type_descript as names, type_short_en as descript_short_en, count(*) as rmno from room_now "
    "where ?3 < 0 or slice = ?3 group by rmtype order by min(id)";

// Returns the room statistics of a day. Rows that belong together have the same `rsvGroup`.
QVariantList findHouseStatus(Call &call, Ignored, const QString &day)
{
    const auto countRoomsWhere = [&](const char *condition) {
        return call.database.queryRow(
            "select coalesce(sum(rmnum), 0) as rooms, coalesce(sum(rmnum * adult), 0) as guests, "
            "    coalesce(sum(rmnum * real_rate), 0) as money "
            "from sold_room "
            "where " +
                QLatin1String(condition),
            {day});
    };
    // For a later day, a room with planned repairs only counts if one of them is on that day. All other rooms count
    // with their present state.
    const auto countClosedRooms = [&](const QString &state) {
        return QVariantMap{
            {"rooms",
             call.database.queryValue(
                 "select count(*) from room_no r, business_day b "
                 "where iif(date(?1) > date(b.biz_date) and code in (select rmno from room_out), "
                 "          exists (select 1 from room_out "
                 "                  where rmno = r.code and iif(kind = 'OOO', OUT_OF_ORDER, OUT_OF_SERVICE) = ?2 and "
                 "                      date(?1) between date(begin_date) and date(end_date)), "
                 "          room_sta = ?2)",
                 {day, state})}};
    };
    constexpr auto roomStates = "1", reservedRooms = "2"; // values of `rsvGroup`
    const std::tuple<const char *, const char *, const char *, QVariant> lines[] = {
        {"总房数", "All Rooms", roomStates,
         QVariantMap{{"rooms", call.database.queryValue("select count(*) from room_no")}}},
        {"维修房", "Out of Order", roomStates, countClosedRooms(RoomSta::OUT_OF_ORDER)},
        {"锁房", "Out of Service", roomStates, countClosedRooms(RoomSta::OUT_OF_SERVICE)},
        {"预抵", "Arrivals", reservedRooms, countRoomsWhere("sta = RESERVED and date(arr) = ?1")},
        {"预离", "Departures", reservedRooms, countRoomsWhere("date(dep) = ?1")},
        {"过夜", "Staying Overnight", reservedRooms, countRoomsWhere("date(arr) <= ?1 and date(dep) > ?1")},
    };
    QVariantList answer;
    for (const auto &[chinese, english, group, numbers] : lines)
        answer << QVariantMap{{"rsvIndex", QString::number(answer.size() + 1)},
                              {"descript", call.localized(chinese, english)},
                              {"descriptEn", english},
                              {"value1", value(numbers, "rooms").toString()},
                              {"value2", value(numbers, "guests").toString()},
                              {"value3", value(numbers, "money").toString()},
                              {"rsvGroup", group}};
    return answer;
}

// Returns the room types with the number of rooms that are free on all nights of the stay.
QVariantList rateQuery(Call &call, Ignored, Ignored, const QVariant &query)
{
    const auto arrival = value(query, "arr").toDateTime();
    const auto departure = arrival.addDays(qMax(1, value(query, "dateDayCount").toInt()));
    return call.database.queryRowsWithFieldNames(
        "select t.code, t.code as rmtype, t.descript, t.descript_en, "
        "    coalesce((select rate1 from code_ratecode_detail "
        "              where code = 'RACK' and rmtype = t.code and date = strftime('%Y-%m-%d 00:00:00', ?1)), "
        "             t.rate) as rate, "
        "    min(f.sellable) as sellable "
        "from room_type t "
        "join free_room f on f.rmtype = t.code "
        "where f.day >= date(?1) and f.day < date(?2) "
        "group by t.code "
        "having min(f.sellable) > 0 "
        "order by t.id",
        {arrival, departure});
}

// Returns the number of free rooms of each type for the next 14 days. It includes the rooms that the hotel may
// overbook, unless `isMinSal` is "T".
QVariantList findRoomTypeAvailability(Call &call, const QVariant &query)
{
    return call.database.queryRowsWithFieldNames(
        "select f.rmtype, t.descript, t.descript_en, f.day as date, f.total, f.sold, f.blocked, f.over, "
        "    iif(?2 = 'T', f.free, f.sellable) as free "
        "from free_room f "
        "join room_type t on t.code = f.rmtype "
        "where f.day >= date(?1) and f.day < date(?1, '+14 days') "
        "order by f.rmtype, f.day",
        {value(query, "startDate"), value(query, "isMinSal")});
}

constexpr auto overbookingLimitsPerPage = 20;

// Returns the overbooking limits for the selected weekdays of a period. These are numbers separated by commas, from 1
// for Sunday to 7 for Saturday.
Container findOverbookingLimits(Call &call, const RsvLimitQueryDto &query, double, int page)
{
    const auto limits = call.database.queryRows(
        "select datetime(l.occ_date) as occ_date, l.rmtype, l.rmclass, l.overbook_num, t.quantity as roomNoNum, "
        "    printf('%.2f%%', l.overbook_num * 100.0 / t.quantity) as percent "
        "from rsv_limit l "
        "join room_type t on t.code = l.rmtype "
        "where (coalesce(?1, '') = '' or l.occ_date >= date(?1)) and "
        "    (coalesce(?2, '') = '' or l.occ_date <= date(?2)) and "
        "    find_in_set(strftime('%w', l.occ_date) + 1, ?3) and (coalesce(?4, '') = '' or l.rmtype = ?4) "
        "order by l.occ_date, l.rmtype",
        {query.startDate, query.endDate, query.day, query.roomType});
    Container answer;
    answer.totalRows = int(limits.size());
    answer.results = limits.mid((std::max(1, page) - 1) * overbookingLimitsPerPage, overbookingLimitsPerPage);
    return answer;
}

// SQL query for the days of a period that fall on the selected weekdays.
constexpr auto selectedDaysSql =
    "with recursive d(day) as (select date(?1) union all select date(day, '+1 day') from d where day < date(?2)), "
    "wanted as (select day from d where find_in_set(strftime('%w', day) + 1, ?3)) ";

// Returns the rate codes that are valid on the day of arrival. Rate codes of the category C are for companies. If the
// query contains a company with its own rate code, those of other companies are omitted.
QVariantList listByRateQueryDto(Call &call, Ignored, Ignored, const QVariant &query)
{
    return call.database.queryRowsWithFieldNames(
        "select c.id, c.code, c.descript, c.descript_en, c.category, c.packages, c.src, c.market, "
        "    c.cms_code as \"cms_code\" "
        "from code_ratecode c "
        "where is_halt = 'F' and is_dayuse = 'F' and "
        "    date(?1) between date(date_begin) and coalesce(date(date_end), '9999') and "
        "    (c.category <> 'C' or "
        "     c.code = coalesce((select nullif(code1, '') from company_type where company_id = ?2), c.code)) "
        "order by list_order, id",
        {value(query, "arr"), value(query, "corCode")});
}

// Returns the free rooms. "flag" is VC for clean and VD for dirty rooms. For a day use, a stay of some hours, a room is
// also free if another guest arrives later on the same day. These rooms come last.
QVariantList listByRoomQueryDto(Call &call, Ignored, Ignored, const QVariant &query)
{
    const auto arrival = value(query, "arr").toDateTime(), departure = value(query, "dep").toDateTime();
    return call.database.queryRowsWithFieldNames(
        QStringLiteral("select code, rmtype, floor, building, feature, iif(room_sta = CLEAN, 'VC', 'VD') as flag, "
                       "    type_descript as descript, type_short_en as descript_en "
                       "from room_now "
                       "where %1 and %2 and (coalesce(?1, '') = '' or rmtype = ?1) and not exists (%3) "
                       "order by rmtype, "
                       "    exists (select 1 from master_base m "
                       "            where m.rmno = room_now.code and m.sta = RESERVED and date(m.arr) = date(?2)), "
                       "    room_sta <> CLEAN, room_sta, code")
            .arg(QLatin1String(isVacatedInTimeSql), QLatin1String(isRoomUsableSql),
                 QString(conflictingReservationsSql).arg("room_now.code")),
        {value(query, "rmtype"), arrival, departure});
}

// SQL query for the room board. Besides the room's own data, it returns the data of the guest who is in the room or
// arrives today. `reser_type` is L for guests with a rate for long stays. A guest with an unknown member's card gets a
// made-up level. `floor + 0` and length() sort the number 2 before 10.
constexpr auto roomBoardSql =
    "select r.id, r.code as rmno, r.code_inner as rmno_inner, r.building, r.floor, r.rmtype, r.rmclass, r.room_sta, "
    "    r.occ_sta, r.feature, iif(m.ratecode_category = 'L', 'L', m.rsv_class) as reser_type, m.grp_accnt, m.link_id, "
    "    iif(coalesce(m.is_secret, '') in ('', '0', 'F'), 'F', 'T') as is_secret, "
    "    coalesce(g.name || "
    "                 (select group_concat('、' || o.name, '') from master_base s "
    "                  join master_guest o on o.id = s.id "
    "                  where s.master_id = m.id and s.id <> m.id and s.sta = IN_HOUSE), "
    "             g.name, '') as names, "
    "    iif(coalesce(g.vip, '') in ('', '0'), 'F', 'T') as is_vip, "
    "    iif(coalesce(m.member_no, '') = '', 'F', "
    "        coalesce((select level from member_card where card_no = m.member_no), "
    "                 iif(m.id % 3, 'SIL', 'GLD'))) as is_member, "
    "    iif(m.link_id > 0, 'T', 'F') as is_union, iif(date(s.until) <= date(today.day), 'T', 'F') as is_dep, "
    "    iif(m.real_rate = 0, 'T', 'F') as is_free, "
    "    iif(coalesce(g.nation, 'CN') in ('', 'CN'), 'F', 'T') as is_foreign, "
    "    iif(m.charge - m.pay > 0, 'T', 'F') as is_exceed_limit, "
    "    iif(m.rsv_class = DAY_USE, strftime('%H:%M', m.dep), '') as expand, "
    "    iif(exists(select 1 from room_tmp t where t.rmno = r.code), 'T', 'F') as is_tmp, "
    "    iif(exists(select 1 from message_locator l "
    "               join master_base s on s.id = l.accnt "
    "               where s.master_id = m.id and s.sta = IN_HOUSE and l.sta = PENDING), "
    "        'T', 'F') as is_message, "
    "    iif(exists(select 1 from master_base a "
    "               where a.rmno = r.code and a.sta = RESERVED and date(a.arr) <= date(today.day)), "
    "        'T', 'F') as is_arr "
    "from room_now r "
    "join today "
    "left join master_base m on m.id = r.accnt "
    "left join room_stay s on s.id = m.id "
    "left join master_guest g on g.id = m.id "
    "where coalesce(?1, '') = '' or instr(plain(r.code), plain(?1)) = 1 or "
    "    exists (select 1 from master_base s "
    "            join master_guest o on o.id = s.id "
    "            where s.master_id = m.id and s.sta = IN_HOUSE and instr(plain(o.name, o.name2), plain(?1))) "
    "order by r.floor + 0, r.floor, length(r.code), r.code";

RealTimeRoomStaPag findRealTimeRoomSta(Call &call, Ignored, Ignored, const QString &text)
{
    RealTimeRoomStaPag page;
    for (const auto &row : call.database.queryRowsWithFieldNames(roomBoardSql, {text.trimmed()}))
        page.rtrs.append(toRecord<RealTimeRoomSta>(row));
    page.updateTime = double(QDateTime::currentMSecsSinceEpoch());
    page.all = int(page.rtrs.size());
    return page;
}

// Returns the details of a room. The guests in house come first, beginning with the main guest, then the expected ones.
RoomToopTip findRoomDetails(Call &call, const QString &enteredRoom)
{
    RoomToopTip tip;
    const auto room =
        call.database.queryValue("select code from room_no where code = ? collate nocase", {enteredRoom}).toString();
    // Most stays have only one of the three companies, and the other ids are 0.
    const auto stays = call.database.queryRowsWithFieldNames(
        "select m.id as accnt_id, m.sta, g.name, b.name as company_name, m.arr, m.dep, m.remark, "
        "    printf('%.2f', m.charge - m.pay) as blance, m.real_rate "
        "from master_base m "
        "left join master_guest g on g.id = m.id "
        "left join company_base b on b.id = max(m.company_id, m.agent_id, m.source_id) "
        "where m.rmno = ? and m.sta in (IN_HOUSE, RESERVED) "
        "order by m.sta, iif(m.sta = IN_HOUSE, m.id <> m.master_id, 0), m.arr, m.id <> m.master_id",
        {room});
    for (const auto &stay : stays)
        tip.lrif.append(toRecord<RoomInfoDto>(stay));
    const bool isChinese = call.locale.startsWith("zh");
    // The repairs, and marks such as "kept for a VIP" in room_tmp.
    const auto closures = call.database.queryRowsWithFieldNames(
        "select o.rmno, o.begin_date as arr, o.end_date as dep, o.reason, "
        "    iif(?2, c.descript, c.descript_en) as descript, o.remark "
        "from room_out o "
        "left join code_reason c on c.code = o.reason "
        "where o.rmno = ?1 "
        "union all select t.rmno, null, null, t.reason, iif(?2, c.descript, c.descript_en), t.remark "
        "from room_tmp t "
        "left join code_room_tmp c on c.code = t.reason "
        "where t.rmno = ?1",
        {room, isChinese});
    for (const auto &closure : closures)
        tip.lrid.append(toRecord<RoomItemDto>(closure));
    const auto details = call.database.queryRow(
        "select rmtype, remark, "
        "    (select group_concat(iif(?2, descript, descript_en), iif(?2, '、', ', ')) "
        "     from code_base "
        "     where parent_code = 'room_feature' and find_in_set(code, room_no.feature)) as feature "
        "from room_no "
        "where code = ?1",
        {room, isChinese});
    tip.roomType = value(details, "rmtype").toString();
    tip.remark = value(details, "remark").toString();
    tip.feature = value(details, "feature").toString();
    return tip;
}

// Ends the current repair of a room. Later ones stay planned.
void endRepair(Call &call, const QString &room)
{
    call.database.run("delete from room_out where rmno = ? and date(begin_date) <= date('now', 'localtime')", {room});
}

// Takes a room out of use, now or on a later day. Rejected if the current guest is still in the room then. If the room
// is already being repaired, a repair that begins now replaces the current one.
void saveRoomStaOS(Call &call, const QString &room, const QDateTime &begin, const QDateTime &end, const QString &kind,
                   const QString &reason, const QString &remark)
{
    requireExistingRooms(call, room);
    // A guest who leaves today, or should have left, has the room until tomorrow.
    const bool isOccupied = call.database.queryBool(
        "select 1 from master_base "
        "where rmno = ?1 and sta = IN_HOUSE and max(date(dep), date('now', 'localtime', '+1 day')) > date(?2)",
        {room, begin});
    if (isOccupied)
        throw CallRejected{call.localized("房间有客人在住", "Somebody is in this room")};
    if (begin.date() <= QDate::currentDate()) {
        const auto state = kind == u"OOO" ? RoomSta::OUT_OF_ORDER : RoomSta::OUT_OF_SERVICE;
        call.database.run("update room_no set room_sta = ? where code = ?", {state, room});
        endRepair(call, room);
    }
    call.database.run(
        "insert into room_out(rmno, begin_date, end_date, kind, reason, remark) values (?, ?, ?, ?, ?, ?)",
        {room, begin, end, kind, reason, remark});
}

// Returns the room checks that were requested on `day`. Without `day`, returns the open ones or, if `scope` is "s", all
// of them.
QList<RoomCheckReportInfoDto> findRoomCheckRequests(Call &call, Ignored, const TextOrNull &scope, const TextOrNull &day)
{
    QList<RoomCheckReportInfoDto> requests;
    for (const auto &row : call.database.queryRowsWithFieldNames(
             "select c.*, g.name as all_name, coalesce(nullif(g.vip, ''), '0') as member_type, m.rsv_class, m.arr, "
             "    m.dep, m.sta as m_sta, m.is_walkin, m.amenities, iif(g.interest <> '', 'T', 'F') as has_interest, "
             "    m.grp_accnt, p.name as group_name, b.name as credit_company, "
             "    cast((select count(*) from rental where accnt = m.id and sta = WITH_GUEST) as text) as is_rental "
             "from room_check c "
             "left join master_base m on m.id = c.accnt "
             "left join master_guest g on g.id = m.id "
             "left join master_guest p on p.id = m.grp_accnt "
             "left join company_base b on b.id = m.company_id "
             "where iif(coalesce(?2, '') <> '', date(c.create_datetime) = ?2, ?1 = 's' or c.sta not in (?3, ?4)) "
             "order by c.create_datetime",
             {scope, day, RoomCheck::Done, RoomCheck::RoomReady}))
        requests << toRecord<RoomCheckReportInfoDto>(row);
    return requests;
}

void saveRoomCheckRequests(Call &call, const QVariantList &requests)
{
    for (auto check : toRecords<RoomCheck>(requests)) {
        if (check.isNew())
            check.createDatetime2 = check.createDatetime;
        call.database.save(check);
    }
}

} // namespace

CallHandlers roomCallHandlers()
{
    return {
        {"fRoomFacadeService.findHouseStatus", findHouseStatus},
        {"fRoomFacadeService.selectIsTrue", returnRow("select * from room_sta_class")},
        {"fRoomFacadeService.findRoomStaClass", returnRow("select * from room_sta_class")},
        // Counts the rooms in each of the five states that the view room_now defines.
        {"fRoomFacadeService.selectRoomIndex",
         returnRows("with recursive state(n) as (select 0 union all select n + 1 from state where n < 4) "
                    "select n as names, (select count(*) from room_now where slice = n) as rmno from state")},
        {"fRoomFacadeService.selectRoomTypeIndex", returnRows(countRoomsByTypeSql)},
        {"fRoomFacadeService.selectCodeRateCodeCategoryIndex",
         returnRows("select c.code as names, "
                    "    (select count(*) from room_stay r "
                    "     join master_base m on m.id = r.id "
                    "     where r.sta = IN_HOUSE and m.ratecode_category = c.code) as rmno "
                    "from code_base c "
                    "where parent_code = 'ratecode_categroy' "
                    "order by list_order, id")},
        // ?3 is the position of the rate code category in the result of the previous method.
        {"fRoomFacadeService.selectCodeRateRmtypeIndex",
         returnRows("select type_descript as names, type_short_en as descript_short_en, count(*) as rmno "
                    "from room_now r "
                    "join master_base m on m.id = r.accnt "
                    "where ?3 < 0 or "
                    "    m.ratecode_category = (select code from code_base "
                    "                           where parent_code = 'ratecode_categroy' "
                    "                           order by list_order, id limit 1 offset max(?3, 0)) "
                    "group by r.rmtype "
                    "order by min(r.id)")},

        {"fRoomFacadeService.rateQuery", rateQuery},
        {"fRoomFacadeService.listByRateQueryDto", listByRateQueryDto},
        {"fRoomFacadeService.findRateCodeDetailByCodeRmtypeDate",
         returnRow("select * from code_ratecode_detail "
                   "where code = ?3 and date = strftime('%Y-%m-%d 00:00:00', ?4) and rmtype = ?5")},
        {"fRoomFacadeService.findCodeRatecodeDetailByCodeAndDateAndRmtypes",
         returnRows("select * from code_ratecode_detail "
                    "where code = ?1 and date >= date(?2) and date < date(?3) and rmtype = ?4 "
                    "order by date")},
        {"fRoomFacadeService.listByRoomQueryDto", listByRoomQueryDto},
        {"fRoomFacadeService.findRoomUseOccByRoomOccQueryDto", findRoomTypeAvailability},
        // Does nothing, because the views of the practice hotel always count the current rooms.
        {"fMasterFacadeService.rebuildResource", [](Call &) {}},
        {"superRoomFacadeService.findRoomType",
         returnRows("select code as rmtype, rmclass, descript, descript_en from room_type where is_halt = 'F'")},
        {"superRoomFacadeService.findRoomTypeRsvLimit",
         [](Call &call) {
             auto quantities = toRecord<RmtypeControlNumDto>(call.database.queryRowWithFieldNames(
                 "select is_controlled as is_room_globle_control, number as room_globle_overbook_num "
                 "from house_limit"));
             quantities.roomTypes = call.database.find<RoomType>("is_halt = 'F'");
             return quantities;
         }},
        {"superRoomFacadeService.updateRmtypeControlNumDto",
         [](Call &call, const RmtypeControlNumDto &quantities) {
             for (const auto &type : quantities.roomTypes)
                 call.database.run("update room_type set over_quan = ?, modify_user = ? where code = ?",
                                   {type.overQuan, call.session->userCode, type.code});
             call.database.run("update house_limit set is_controlled = ?, number = ?",
                               {quantities.isRoomGlobleControl, quantities.roomGlobleOverbookNum});
         }},
        {"superRoomFacadeService.updateRsvLimitToRsvRmtypeTotal", [](Call &) {}}, // see rebuildResource
        {"superRoomFacadeService.findRsvLimitsByRsvLimitQueryDto", findOverbookingLimits},
        {"superRoomFacadeService.saveOrUpdateRsvLimits",
         [](Call &call, const RsvLimitQueryDto &limit) {
             call.database.run(QByteArray(selectedDaysSql) +
                                   "insert or replace into rsv_limit(occ_date, rmtype, rmclass, overbook_num) "
                                   "select day, ?4, ?5, ?6 "
                                   "from wanted",
                               {limit.startDate, limit.endDate, limit.day, limit.roomType, limit.roomClass,
                                limit.overBookingNum.toInt()});
         }},
        {"superRoomFacadeService.deleteRsvLimits",
         [](Call &call, const RsvLimitQueryDto &limit) {
             call.database.run(QByteArray(selectedDaysSql) +
                                   "delete from rsv_limit where rmtype = ?4 and occ_date in wanted",
                               {limit.startDate, limit.endDate, limit.day, limit.roomType});
         }},
        {"fRoomFacadeService.checkDirtyRooms",
         returnCell("select code from room_now where code = ?3 and room_sta = DIRTY and occ_sta = VACANT")},
        {"fRoomFacadeService.updateRoomSta", setRoomState},
        {"fRoomFacadeService.findRealTimeRoomSta", findRealTimeRoomSta},
        {"fRoomFacadeService.findRoomToopTipByRoomNo", findRoomDetails},
        {"fRoomFacadeService.saveRoomStaOS", saveRoomStaOS},
        {"fRoomFacadeService.updateRoomStaOSForCancel",
         [](Call &call, const QString &room, const QString &state) {
             call.database.run("update room_no set room_sta = ? "
                               "where code = ? and room_sta in (OUT_OF_ORDER, OUT_OF_SERVICE)",
                               {state, room});
             endRepair(call, room);
         }},
        {"fRoomFacadeService.saveRoomStaTMP",
         [](Call &call, const QString &room, const QString &reason, const QString &remark) {
             requireExistingRooms(call, room);
             call.database.run("insert or replace into room_tmp(rmno, reason, remark) values (?, ?, ?)",
                               {room, reason, remark});
         }},
        {"fRoomFacadeService.updateRoomStaTMPForCancel",
         [](Call &call, const QString &room, const QString &state) {
             call.database.run("update room_no set room_sta = ? "
                               "where code = ? and room_sta in (CLEAN, DIRTY) and code in (select rmno from room_tmp)",
                               {state, room});
             call.database.run("delete from room_tmp where rmno = ?", {room});
         }},
        {"fRoomFacadeService.transRmtype", returnCell("select descript from room_type where code = ?3")},

        {"roomCheckReportFacadeService.findRoomCheckReportInfoDtoBySql", findRoomCheckRequests},
        {"roomCheckReportFacadeService.addRoomCheck", saveRoomCheckRequests},
        {"roomCheckReportFacadeService.updateRoomCheck", saveRoomCheckRequests},
        // The rooms that guests are waiting for are ready.
        {"qroomFacadeService.updateQroomClearByIds",
         [](Call &call, const QStringList &requests) {
             for (const auto &id : requests)
                 call.database.run("update room_check set sta = ? where id = ?", {RoomCheck::RoomReady, id});
         }},

        // Returns the rates for day use, with their prices by the hour.
        {"fRoomFacadeService.rateQueryHour", returnRows("select * from day_use")},
        {"fRoomFacadeService.listHourRateCodeByRateQueryDto",
         [](Call &call, Ignored, Ignored, const QVariant &query) {
             return call.database.queryRowsWithFieldNames(
                 "select c.code, c.descript, c.descript_en, c.market, c.src, d.base_rate, d.base_hour, d.unit_rate, "
                 "    d.open_time, d.max_hour "
                 "from day_use d "
                 "join code_ratecode c on c.code = d.code "
                 "where coalesce(?1, '') = '' or d.rmtype = ?1 "
                 "group by c.code",
                 {value(query, "rmtypes")});
         }},
        {"fRoomFacadeService.findHourRateCode", returnRows("select * from day_use where rmtype = ?3")},
    };
}
