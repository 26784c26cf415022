#include "practice_hotel.h"

#include "hotel/housekeeping/breakfast.h"

// The practice hotel simulates the hotel's server for tests. This file contains its methods for breakfasts, and for the
// requests that guests make by self-service.
//
// In SQL statements, names such as IN_HOUSE stand for codes: see sql_codes.h.

namespace {

// Records that a guest has eaten. Rejected if the stay includes too few meals today.
void recordMeal(Call &call, PosBfCost meal)
{
    const int remainingMeals =
        call.database
            .queryValue("select quantity - quantity_used from meal_today where accnt = ? and code = ?",
                        {meal.accnt, meal.code})
            .toInt();
    if (meal.quantity.toInt() > remainingMeals)
        throw CallRejected{call.localized("早餐已用完", "There is no breakfast left")};
    meal.bizDate = call.hotel.businessDate();
    call.database.save(meal);
}

// Posts a breakfast to the folio of the room's main guest.
void postBreakfast(Call &call, Ignored, Ignored, Ignored, const QDateTime &time, const QString &room,
                   const QString &taCode)
{
    const auto stay = call.database.queryValue("select id from master_base "
                                               "where rmno = ? and sta = IN_HOUSE and master_id = id",
                                               {room});
    if (stay.isNull())
        throw CallRejected{call.localized("没有客人入住该房：", "Nobody stays in ") + room};
    constexpr int price = 38; // breakFastHeardGet must calculate with the same price
    postFolioLine(call, {{"accnt", stay}, {"genDate", time}, {"taCode", taCode}, {"charge", price}});
}

// An empty `sta` matches all requests.
Container listSelfServiceRequests(Call &call, Ignored, Ignored, const QString &sta, const QDateTime &day, Ignored,
                                  Ignored, int first, int size)
{
    const auto requests = call.database.queryRowsWithFieldNames(
        "select s.id, s.type, s.sta, s.master_id, m.sta as master_sta, iif(m.rsv_id > 0, m.rsv_id, m.id) as resrv_id, "
        "    m.rmno, g.name, m.rmtype, m.arr, m.dep, m.real_rate, s.modify_user, s.modify_datetime "
        "from self_service s "
        "join master_base m on m.id = s.master_id "
        "join master_guest g on g.id = m.id "
        "where coalesce(?1, '') in ('', s.sta) and date(s.biz_date) = date(?2) "
        "order by s.id",
        {sta, day});
    Container answer;
    answer.totalRows = int(requests.size());
    answer.firstResult = first;
    answer.maxResults = size;
    answer.results = requests.mid(first, size);
    return answer;
}

// A null or empty `accnt` or `room` matches all meals.
QVariantList listTodaysMeals(Call &call, const TextOrNull &accnt, const TextOrNull &room, const QString &sta)
{
    return call.database.queryRowsWithFieldNames(
        "select meal.*, " + call.localized("package.descript", "package.descript_en") +
            " as descript "
            "from pos_bf_cost meal "
            "left join code_package package on package.code = meal.code "
            "where date(meal.biz_date) = (select date(biz_date) from business_day) and "
            "    coalesce(?1, '') in ('', meal.accnt) and coalesce(?2, '') in ('', meal.rmno) and meal.sta = ?3 "
            "order by meal.id desc",
        {accnt, room, sta});
}

} // namespace

CallHandlers breakfastCallHandlers()
{
    CallHandlers breakfastMethods{
        {"bfStationget", [](Call &call) { return call.database.first<PosBfStation>("1 order by id"); }},
        {"bfStationSave",
         [](Call &call, PosBfStation station) {
             call.database.save(station);
             return station;
         }},
        {"breakFastRebuild", [](Call &) {}}, // the view meal_today is always up to date
        {"breakFastInfo", returnRows("select * from meal_today where rmno = ?1 order by id")},
        {"breakFastInfoByRmnoAccnt", returnRows("select * from meal_today where accnt = ?1 order by id")},
        {"breakFastInfoAll", returnRows("select * from meal_today order by rmno, id")},
        // Returns the day's totals. The fields of BreakFastNumDto are texts.
        {"breakFastHeardGet", returnRow("select printf('%d', total(quantity)) as bf_total, "
                                        "    printf('%d', total(quantity_used)) as bf_used, "
                                        "    printf('%.2f', total(quantity_used) * 38) as bf_cost "
                                        "from meal_today")},
        // A stay usually belongs to a company, a travel agent or a booking centre. The other two ids are 0, so max()
        // returns the right one. In this hotel, all guests may charge meals to their account (allow_accnt).
        {"bfGuestDetail",
         returnRows(
             "select g.name, g.sex, m.rmno, m.arr, m.dep, m.id as accnt, m.grp_accnt, b.name as company_descript, "
             "    m.remark, m.sta, 'T' as allow_accnt "
             "from master_base m "
             "join master_guest g on g.id = m.id "
             "left join company_base b on b.id = max(m.company_id, m.agent_id, m.source_id) "
             "where m.rmno = ?1 and m.sta = IN_HOUSE "
             "order by m.id")},
        {"breakFastUsed", recordMeal},
        {"breakFastCostList", listTodaysMeals},
        {"breakFastCancel",
         [](Call &call, const PosBfCost &meal) {
             call.database.run("update pos_bf_cost set sta = ?, modify_user = ?, modify_datetime = now() where id = ?",
                               {PosBfCost::Cancelled, call.session->userCode, meal.id.toDouble()});
         }},
        {"savePosAccntToMaster", postBreakfast},
        {"packagePointExchange",
         [](Call &call, Ignored, Ignored, const QString &card, double points, const QString &room) {
             const auto innerCardNo = call.database.queryValue(
                 "select inner_card_no from member_card where card_no = ? and sta = ACTIVE", {card});
             if (innerCardNo.isNull())
                 throw CallRejected{call.localized("没有这张会员卡：", "There is no member card ") + card};
             bookPoints(call, innerCardNo.toString(), -points, "早餐", "Breakfast", {{"remark", room}});
         }},
    };
    for (auto &[name, method] : breakfastMethods)
        name.prepend("posInterfaceQuellanFacadeService.");
    const CallHandlers selfServiceMethods{
        {"selfServiceFacadeService.findSelfService", listSelfServiceRequests},
        {"selfServiceFacadeService.updateSelfServiceStaById",
         [](Call &call, const QString &id, const QString &, const QString &sta) {
             call.database.run("update self_service set sta = ?, modify_user = ?, modify_datetime = now() where id = ?",
                               {sta, call.session->userCode, id});
             return true;
         }},
    };
    return breakfastMethods + selfServiceMethods;
}
