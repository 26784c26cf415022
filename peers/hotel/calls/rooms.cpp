#include "practice_hotel.h"

#include "base/rows.h"
#include "hotel/housekeeping/room_check.h"
#include "hotel/rate/rate.h"
#include "hotel/room/room.h"

// The practice hotel simulates the hotel's server for tests.
//
// For the SQL, see hotel_database.h (tables), opening/views.sql (views), sql_codes.cpp (codes such as IN_HOUSE) and
// hotel_database.cpp (functions such as find_in_set()).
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
    const QString stateDuringRepair("(select iif(kind = 'OOO', OUT_OF_ORDER, OUT_OF_SERVICE) "
                                    " from room_out, business_day "
                                    " where rmno = code and date(biz_date) between date(begin_date) and date(end_date) "
                                    "     and code not in (select rmno from master_base where sta = IN_HOUSE))");
    call.database.run(
        "update room_no set room_sta = coalesce(" + stateDuringRepair + ", DIRTY) where find_in_set(code, ?)", {rooms});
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
    const auto sumUpRoomsWhere = [&](const char *condition) {
        return call.database.queryRow(
            "select coalesce(sum(rmnum), 0) as rooms, coalesce(sum(rmnum * adult), 0) as guests, "
            "    coalesce(sum(rmnum * real_rate), 0) as money "
            "from sold_room "
            "where " +
                QLatin1String(condition),
            {day});
    };
    const auto countClosedRooms = [&](const QString &state) {
        // For a later day, a room with planned repairs only counts if one of them is on that day. All other rooms count
        // with their present state.
        const QString dependsOnPlan("date(?1) > (select date(biz_date) from business_day) and "
                                    "code in (select rmno from room_out)");
        const QString isClosedByPlan("exists (select 1 from room_out "
                                     "        where rmno = code and date(?1) between date(begin_date) and "
                                     "            date(end_date) and "
                                     "            iif(kind = 'OOO', OUT_OF_ORDER, OUT_OF_SERVICE) = ?2)");
        const auto rooms = call.database.queryValue("select count(*) from room_no where iif(" + dependsOnPlan + ", " +
                                                        isClosedByPlan + ", room_sta = ?2)",
                                                    {day, state});
        return QVariantMap{{"rooms", rooms}};
    };
    constexpr auto roomStates = "1", reservedRooms = "2"; // values of `rsvGroup`
    const struct
    {
        const char *chinese, *english, *group;
        QVariant numbers;
    } lines[] = {
        {"总房数", "All Rooms", roomStates,
         QVariantMap{{"rooms", call.database.queryValue("select count(*) from room_no")}}},
        {"维修房", "Out of Order", roomStates, countClosedRooms(RoomSta::OUT_OF_ORDER)},
        {"锁房", "Out of Service", roomStates, countClosedRooms(RoomSta::OUT_OF_SERVICE)},
        {"预抵", "Arrivals", reservedRooms, sumUpRoomsWhere("sta = RESERVED and date(arr) = ?1")},
        {"预离", "Departures", reservedRooms, sumUpRoomsWhere("date(dep) = ?1")},
        {"过夜", "Staying Overnight", reservedRooms, sumUpRoomsWhere("date(arr) <= ?1 and date(dep) > ?1")},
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

// Returns the room types with the number of rooms that are free on all nights of the stay. The price is that of the
// first night at the normal rate, whose code is RACK.
QVariantList rateQuery(Call &call, Ignored, Ignored, const QVariant &query)
{
    const auto arrival = value(query, "arr").toDateTime();
    const auto departure = arrival.addDays(qMax(1, value(query, "dateDayCount").toInt()));
    return call.database.queryRowsWithFieldNames(
        "select type.code, type.code as rmtype, type.descript, type.descript_en, "
        "    coalesce((select rate1 from code_ratecode_detail "
        "              where code = 'RACK' and rmtype = type.code and "
        "                  date = strftime('%Y-%m-%d 00:00:00', :arrival)), "
        "             type.rate) as rate, "
        "    min(free_room.sellable) as sellable "
        "from room_type type "
        "join free_room on free_room.rmtype = type.code "
        "where free_room.day >= date(:arrival) and free_room.day < date(:departure) "
        "group by type.code "
        "having min(free_room.sellable) > 0 "
        "order by type.id",
        {arrival, departure});
}

// Returns the number of free rooms of each type for the next 14 days. It includes the rooms that the hotel may
// overbook, unless `isMinSal` is "T".
QVariantList findRoomTypeAvailability(Call &call, const QVariant &query)
{
    return call.database.queryRowsWithFieldNames(
        "select free_room.rmtype, type.descript, type.descript_en, free_room.day as date, free_room.total, "
        "    free_room.sold, free_room.blocked, free_room.over, "
        "    iif(:without_overbooking = 'T', free_room.free, free_room.sellable) as free "
        "from free_room "
        "join room_type type on type.code = free_room.rmtype "
        "where free_room.day >= date(:start) and free_room.day < date(:start, '+14 days') "
        "order by free_room.rmtype, free_room.day",
        {value(query, "isMinSal"), value(query, "startDate")});
}

constexpr auto overbookingLimitsPerPage = 20;

// Returns the overbooking limits for the selected weekdays of a period. These are numbers separated by commas, from 1
// for Sunday to 7 for Saturday.
Container findOverbookingLimits(Call &call, const RsvLimitQueryDto &query, Ignored, int page)
{
    const auto limits = call.database.queryRows(
        "select datetime(night.occ_date) as occ_date, night.rmtype, night.rmclass, night.overbook_num, "
        "    type.quantity as roomNoNum, printf('%.2f%%', night.overbook_num * 100.0 / type.quantity) as percent "
        "from rsv_limit night "
        "join room_type type on type.code = night.rmtype "
        "where (coalesce(:start, '') = '' or night.occ_date >= date(:start)) and "
        "    (coalesce(:end, '') = '' or night.occ_date <= date(:end)) and "
        "    find_in_set(strftime('%w', night.occ_date) + 1, :weekdays) and "
        "    (coalesce(:room_type, '') = '' or night.rmtype = :room_type) "
        "order by night.occ_date, night.rmtype",
        {query.startDate, query.endDate, query.day, query.roomType});
    Container answer;
    answer.totalRows = int(limits.size());
    const int pageIndex = std::max(1, page) - 1;
    answer.results = limits.mid(pageIndex * overbookingLimitsPerPage, overbookingLimitsPerPage);
    return answer;
}

// Defines the SQL table "selected": the days from ?1 to ?2 that fall on the weekdays ?3.
constexpr auto selectedDaysSql = "with recursive period(day) as ("
                                 "    select date(?1) "
                                 "    union all select date(day, '+1 day') from period where day < date(?2)), "
                                 "selected as (select day from period where find_in_set(strftime('%w', day) + 1, ?3)) ";

// Returns the rate codes that are valid on the day of arrival. Rate codes of the category C are for companies. If the
// query contains a company with its own rate code, those of other companies are omitted.
QVariantList listByRateQueryDto(Call &call, Ignored, Ignored, const QVariant &query)
{
    // The client expects the commission code under the name of its column, `cms_code`.
    return call.database.queryRows(
        "with company as ("
        "    select (select nullif(code1, '') from company_type where company_id = :company) as own_ratecode) "
        "select ratecode.id, ratecode.code, ratecode.descript, ratecode.descript_en as descriptEn, ratecode.category, "
        "    ratecode.packages, ratecode.src, ratecode.market, ratecode.cms_code "
        "from code_ratecode ratecode, company "
        "where is_halt = 'F' and is_dayuse = 'F' and "
        "    date(:arrival) between date(date_begin) and coalesce(date(date_end), '9999') and "
        "    (ratecode.category <> 'C' or own_ratecode is null or ratecode.code = own_ratecode) "
        "order by list_order, id",
        {value(query, "corCode"), value(query, "arr")});
}

// Returns the free rooms. "flag" is VC for clean and VD for dirty rooms. For a day use, a stay of some hours, a room is
// also free if another guest arrives later on the same day. These rooms come last.
QVariantList listByRoomQueryDto(Call &call, Ignored, Ignored, const QVariant &query)
{
    const auto arrival = value(query, "arr").toDateTime(), departure = value(query, "dep").toDateTime();
    return call.database.queryRowsWithFieldNames(
        "select code, rmtype, floor, building, feature, iif(room_sta = CLEAN, 'VC', 'VD') as flag, "
        "    type_descript as descript, type_short_en as descript_en "
        "from room_now "
        "where (coalesce(?1, '') = '' or rmtype = ?1) and " +
            isRoomFreeSql() +
            " order by rmtype, "
            "    exists (select 1 from master_base later_guest "
            "            where later_guest.rmno = room_now.code and later_guest.sta = RESERVED and "
            "                date(later_guest.arr) = date(?2)), "
            "    room_sta <> CLEAN, room_sta, code",
        {value(query, "rmtype"), arrival, departure});
}

// SQL query for the room board. Besides the room's own data, it returns the data of the guest who is in the room or
// arrives today. RealTimeRoomSta explains the columns. `reser_type` is L for guests with a rate for long stays. A guest
// with an unknown member's card gets a made-up level. `floor + 0` and length() sort the number 2 before 10.
constexpr auto roomBoardSql =
    "select room.id, room.code as rmno, room.code_inner as rmno_inner, room.building, room.floor, room.rmtype, "
    "    room.rmclass, room.room_sta, room.occ_sta, room.feature, "
    "    iif(stay.ratecode_category = 'L', 'L', stay.rsv_class) as reser_type, stay.grp_accnt, stay.link_id, "
    "    iif(coalesce(stay.is_secret, '') in ('', '0', 'F'), 'F', 'T') as is_secret, "
    "    coalesce(guest.name || "
    "                 (select group_concat('、' || sharer_guest.name, '') from master_base sharer "
    "                  join master_guest sharer_guest on sharer_guest.id = sharer.id "
    "                  where sharer.master_id = stay.id and sharer.id <> stay.id and sharer.sta = IN_HOUSE), "
    "             guest.name, '') as names, "
    "    iif(coalesce(guest.vip, '') in ('', '0'), 'F', 'T') as is_vip, "
    "    iif(coalesce(stay.member_no, '') = '', 'F', "
    "        coalesce((select level from member_card where card_no = stay.member_no), "
    "                 iif(stay.id % 3, 'SIL', 'GLD'))) as is_member, "
    "    iif(stay.link_id > 0, 'T', 'F') as is_union, "
    "    iif(date(room_stay.until) <= date(today.day), 'T', 'F') as is_dep, "
    "    iif(stay.real_rate = 0, 'T', 'F') as is_free, "
    "    iif(coalesce(guest.nation, 'CN') in ('', 'CN'), 'F', 'T') as is_foreign, "
    "    iif(stay.charge - stay.pay > 0, 'T', 'F') as is_exceed_limit, "
    "    iif(stay.rsv_class = DAY_USE, strftime('%H:%M', stay.dep), '') as expand, "
    "    iif(exists(select 1 from room_tmp where room_tmp.rmno = room.code), 'T', 'F') as is_tmp, "
    "    iif(exists(select 1 from message_locator message "
    "               join master_base sharer on sharer.id = message.accnt "
    "               where sharer.master_id = stay.id and sharer.sta = IN_HOUSE and message.sta = PENDING), "
    "        'T', 'F') as is_message, "
    "    iif(exists(select 1 from master_base arrival "
    "               where arrival.rmno = room.code and arrival.sta = RESERVED and "
    "                   date(arrival.arr) <= date(today.day)), "
    "        'T', 'F') as is_arr "
    "from room_now room "
    "join today "
    "left join master_base stay on stay.id = room.accnt "
    "left join room_stay on room_stay.id = stay.id "
    "left join master_guest guest on guest.id = stay.id "
    "where coalesce(:text, '') = '' or instr(plain(room.code), plain(:text)) = 1 or "
    "    exists (select 1 from master_base sharer "
    "            join master_guest sharer_guest on sharer_guest.id = sharer.id "
    "            where sharer.master_id = stay.id and sharer.sta = IN_HOUSE and "
    "                instr(plain(sharer_guest.name, sharer_guest.name2), plain(:text))) "
    "order by room.floor + 0, room.floor, length(room.code), room.code";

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
    const auto stays = call.database.queryRowsWithFieldNames(
        "select stay.id as accnt_id, stay.sta, guest.name, company.name as company_name, stay.arr, stay.dep, "
        "    stay.remark, printf('%.2f', stay.charge - stay.pay) as blance, stay.real_rate "
        "from master_base stay "
        "left join master_guest guest on guest.id = stay.id "
        // A stay can have a company, a travel agent and a booking centre (`source_id`). Most have only one of them: the
        // other ids are 0.
        "left join company_base company on company.id = max(stay.company_id, stay.agent_id, stay.source_id) "
        "where stay.rmno = ? and stay.sta in (IN_HOUSE, RESERVED) "
        "order by stay.sta, iif(stay.sta = IN_HOUSE, stay.id <> stay.master_id, 0), stay.arr, "
        "    stay.id <> stay.master_id",
        {room});
    for (const auto &stay : stays)
        tip.lrif.append(toRecord<RoomInfoDto>(stay));
    const bool isChinese = call.locale.startsWith("zh");
    // The repairs, and marks such as "kept for a VIP" in room_tmp.
    const auto closures = call.database.queryRowsWithFieldNames(
        "select repair.rmno, repair.begin_date as arr, repair.end_date as dep, repair.reason, "
        "    iif(:is_chinese, code.descript, code.descript_en) as descript, repair.remark "
        "from room_out repair "
        "left join code_reason code on code.code = repair.reason "
        "where repair.rmno = :room "
        "union all select mark.rmno, null, null, mark.reason, iif(:is_chinese, code.descript, code.descript_en), "
        "    mark.remark "
        "from room_tmp mark "
        "left join code_room_tmp code on code.code = mark.reason "
        "where mark.rmno = :room",
        {isChinese, room});
    for (const auto &closure : closures)
        tip.lrid.append(toRecord<RoomItemDto>(closure));
    const auto details = call.database.queryRow(
        "select rmtype, remark, "
        "    (select group_concat(iif(:is_chinese, descript, descript_en), iif(:is_chinese, '、', ', ')) "
        "     from code_base "
        "     where parent_code = 'room_feature' and find_in_set(code, room_no.feature)) as feature "
        "from room_no "
        "where code = :room",
        {isChinese, room});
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
        "where rmno = :room and sta = IN_HOUSE and max(date(dep), date('now', 'localtime', '+1 day')) > date(:begin)",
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
             "select room_check.*, guest.name as all_name, coalesce(nullif(guest.vip, ''), '0') as member_type, "
             "    stay.rsv_class, stay.arr, stay.dep, stay.sta as m_sta, stay.is_walkin, stay.amenities, "
             "    iif(guest.interest <> '', 'T', 'F') as has_interest, stay.grp_accnt, group_guest.name as group_name, "
             "    company.name as credit_company, "
             "    cast((select count(*) from rental where accnt = stay.id and sta = WITH_GUEST) as text) as is_rental "
             "from room_check "
             "left join master_base stay on stay.id = room_check.accnt "
             "left join master_guest guest on guest.id = stay.id "
             "left join master_guest group_guest on group_guest.id = stay.grp_accnt "
             "left join company_base company on company.id = stay.company_id "
             "where iif(coalesce(:day, '') <> '', date(room_check.create_datetime) = :day, "
             "          :scope = 's' or room_check.sta not in (:done, :room_ready)) "
             "order by room_check.create_datetime",
             {day, scope, RoomCheck::Done, RoomCheck::RoomReady}))
        requests << toRecord<RoomCheckReportInfoDto>(row);
    return requests;
}

void saveRoomCheckRequests(Call &call, const QVariantList &requests)
{
    for (auto request : toRecords<RoomCheck>(requests)) {
        if (request.isNew())
            request.createDatetime2 = request.createDatetime;
        call.database.save(request);
    }
}

} // namespace

CallHandlers roomCallHandlers()
{
    return {
        {"fRoomFacadeService.findHouseStatus", findHouseStatus},
        // Return the appearance of the room overview, such as the colours and the size of the tiles.
        {"fRoomFacadeService.selectIsTrue", returnRow("select * from room_sta_class")},
        {"fRoomFacadeService.findRoomStaClass", returnRow("select * from room_sta_class")},
        // Counts the rooms in each of the five states that the view room_now defines.
        {"fRoomFacadeService.selectRoomIndex",
         returnRows("with recursive state(n) as (select 0 union all select n + 1 from state where n < 4) "
                    "select n as names, (select count(*) from room_now where slice = n) as rmno from state")},
        {"fRoomFacadeService.selectRoomTypeIndex", returnRows(countRoomsByTypeSql)},
        // Counts the occupied rooms of each rate code category. The server misspells the name of this list of codes.
        {"fRoomFacadeService.selectCodeRateCodeCategoryIndex",
         returnRows("select category.code as names, "
                    "    (select count(*) from room_stay "
                    "     join master_base stay on stay.id = room_stay.id "
                    "     where room_stay.sta = IN_HOUSE and stay.ratecode_category = category.code) as rmno "
                    "from code_base category "
                    "where parent_code = 'ratecode_categroy' "
                    "order by list_order, id")},
        // ?3 is the position of the rate code category in the result of the previous method. If it is negative, the
        // rooms of all categories are counted.
        {"fRoomFacadeService.selectCodeRateRmtypeIndex",
         returnRows("select type_descript as names, type_short_en as descript_short_en, count(*) as rmno "
                    "from room_now "
                    "join master_base stay on stay.id = room_now.accnt "
                    "where ?3 < 0 or "
                    "    stay.ratecode_category = (select code from code_base "
                    "                              where parent_code = 'ratecode_categroy' "
                    "                              order by list_order, id limit 1 offset max(?3, 0)) "
                    "group by room_now.rmtype "
                    "order by min(room_now.id)")},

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
                                   "from selected",
                               {limit.startDate, limit.endDate, limit.day, limit.roomType, limit.roomClass,
                                limit.overBookingNum.toInt()});
         }},
        {"superRoomFacadeService.deleteRsvLimits",
         [](Call &call, const RsvLimitQueryDto &limit) {
             call.database.run(QByteArray(selectedDaysSql) +
                                   "delete from rsv_limit where rmtype = ?4 and occ_date in selected",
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
        // Marks a room, for example because it is kept for a VIP.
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
                 "select ratecode.code, ratecode.descript, ratecode.descript_en, ratecode.market, ratecode.src, "
                 "    day_use.base_rate, day_use.base_hour, day_use.unit_rate, day_use.open_time, day_use.max_hour "
                 "from day_use "
                 "join code_ratecode ratecode on ratecode.code = day_use.code "
                 "where coalesce(:room_type, '') = '' or day_use.rmtype = :room_type "
                 "group by ratecode.code",
                 {value(query, "rmtypes")});
         }},
        {"fRoomFacadeService.findHourRateCode", returnRows("select * from day_use where rmtype = ?3")},
    };
}
