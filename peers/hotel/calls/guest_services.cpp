#include "stays.h"

#include "hotel/folio/folio.h"
#include "hotel/housekeeping/rental.h"
#include "hotel/message/message.h"

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).
//
// In returnRows(), runSql() and similar functions, ?1 is the first argument of the call. Most calls begin with the ids
// of the hotel group and the hotel.

namespace {

// Links two rooms, and all rooms that are already linked with one of them. They all get the same `link_id`.
void linkRooms(Call &call, Ignored, Ignored, double stay, double otherStay)
{
    call.database.run("with selected(id) as (values (:stay), (:other_stay)), "
                      "already_linked as ("
                      "    select link_id from master_base where id in selected and link_id > 0) "
                      "update master_base set link_id = min(:stay, :other_stay) "
                      "where id in selected or master_id in selected or link_id in already_linked",
                      {stay, otherStay});
}

void unlinkRoom(Call &call, Ignored, Ignored, double, double otherStay)
{
    const auto linkId = call.database.queryValue("select link_id from master_base where id = ?", {otherStay});
    call.database.run("update master_base set link_id = 0 where master_id = ?1 or id = ?1", {otherStay});
    // Guests who share a room aren't linked rooms, so only the main guests count.
    constexpr auto isMainGuest = "master_id = id";
    updateLinkIdsAfterUnlink(call, "master_base", isMainGuest, linkId);
}

// Changes a stay from nights to hours (a day use), or back.
void changeStayDurationUnit(Call &call, Ignored, Ignored, const FMasterDto &stay)
{
    const auto id = saveStay(call, stay);
    requireFreeRoom(call, id);
    setNightPrices(call, id);
    updateReservationDates(call, id);
}

// For methods that only save a record.
template <class T>
void saveRow(Call &call, T row)
{
    call.database.save(row);
}

// Returns pairs of a rental and the article that the guest has borrowed.
QVariantList listRentals(Call &call, double stay)
{
    QVariantList pairs;
    for (const auto &rental : call.database.find<Rental>("accnt = ? order by sta, begin_datetime desc", {stay})) {
        const auto article = call.database.first<CodeRentalPlu>("code = ?", {rental.pluCode}).value_or(CodeRentalPlu());
        const QVariantList pair{QVariant::fromValue(rental), QVariant::fromValue(article)};
        pairs.append(QVariant(pair));
    }
    return pairs;
}

// Returns an SQL condition for the rentals of all guests in a room, and in its linked rooms if requested. The caller
// passes a stay in this room, then the status of the rentals.
QString rentalsOfRoomSql(bool includeLinkedRooms)
{
    const QString rooms(includeLinkedRooms ? "select id from party where accnt = :stay" : ":stay");
    return "accnt in (select sharer.id from master_base sharer "
           "          join master_base stay on stay.master_id = sharer.master_id "
           "          where stay.id in (" +
           rooms + ")) and sta = :status";
}

} // namespace

QVariantMap staySummaryTexts(HotelDatabase &database, double stay)
{
    return database
        .queryRowWithFieldNames("select (select group_concat(content, '; ') from message_locator "
                                "        where accnt = ?1 and sta = PENDING) as message, "
                                "    (select group_concat(strftime('%m-%d %H:%M', times), ', ') "
                                "     from alarm_clock "
                                "     where accnt = ?1 and time_to_live > 0) as wakeup, "
                                "    (select group_concat(article.descript || ' ' || rental.quantity, ', ') "
                                "     from rental "
                                "     join code_rental_plu article on article.code = rental.plu_code "
                                "     where rental.accnt = ?1 and rental.sta = WITH_GUEST) as rent, "
                                "    (select group_concat(ta_code || ' ' || printf('%.2f', amount), ', ') "
                                "     from fixed_charge "
                                "     where accnt = ?1) as fixed_charge",
                                {stay})
        .toMap();
}

void updateLinkIdsAfterUnlink(Call &call, const QString &table, const QString &condition, const QVariant &linkId)
{
    if (linkId.toDouble() > 0)
        call.database.run(QStringLiteral("with remaining as (select id from %1 where link_id = ?1 and %2) "
                                         "update %1 set link_id = new_link.id "
                                         // If only one remains, it isn't linked with anything any more.
                                         "from (select iif(count(*) > 1, min(id), 0) as id from remaining) new_link "
                                         "where link_id = ?1")
                              .arg(table, condition),
                          {linkId});
}

void logChange(Call &call, const LogSubject &subject, const char *chinese, const char *english,
               const QVariant &oldValue, const QVariant &newValue)
{
    if (oldValue.toString() != newValue.toString())
        call.database.run(
            "insert into change_log(entity, accnt, create_datetime, create_user, descript, descript_en, old_value, "
            "                       new_value) "
            "values (?, ?, now(), ?, ?, ?, ?, ?)",
            {subject.entity, subject.id, call.session->userCode, chinese, english, oldValue, newValue});
}

static void payNightsWithPoints(Call &call, Ignored, Ignored, double stay)
{
    setNightPrices(call, stay); // some nights may have none yet
    // Selects the nights that can be paid with points: tonight and all later nights that still have a price. A night
    // that was already paid with points has the price 0. `rsv_src_id` is the id of a stay or a block. The table
    // business_day has a single row with the current date.
    const QString fromPayableNights =
        "from night_price, business_day, master_base stay "
        "where stay.id = ?1 and stay.sta in (IN_HOUSE, RESERVED) and night_price.rsv_src_id = stay.id and "
        "    night_price.night >= date(business_day.biz_date) and night_price.price > 0";
    const auto totalPrice = call.database.queryValue("select total(night_price.price) " + fromPayableNights, {stay});
    if (totalPrice.toDouble() <= 0)
        throw CallRejected{call.localized("没有可用积分支付的房晚", "There is no night left to pay with points")};
    // Prefers the card of the main guest to those of the others in the room.
    const auto card = call.database.queryValue("select inner_card_id from master_base "
                                               "where master_id = :main_guest and inner_card_id > 0 "
                                               "order by iif(id = :main_guest, 1, 2)",
                                               {stay});
    constexpr auto payByPoints = "RCP";
    const auto pointsPaymentCode =
        call.database.queryValue("select code from code_transaction where cat_posting = ?", {payByPoints});
    chargeMemberCard(call, {{"taCode", pointsPaymentCode}, {"cardId", card}, {"pay", totalPrice}});
    call.database.run("insert into rsv_rate(master_id, rsv_src_id, rmtype, rmno, rsv_date, ratecode, type, value) "
                      "select stay.id, stay.id, stay.rmtype, stay.rmno, datetime(night_price.night), stay.ratecode, "
                      "    FIXED_PRICE, '0' " +
                          fromPayableNights,
                      {stay});
}

static Container listLogInfo(Call &call, const QString &entity, const QString &id, int first, int count)
{
    Container answer;
    answer.results = call.database.queryRowsWithFieldNames(
        "select * from change_log where entity = ? and accnt = ? order by id desc limit ? offset ?",
        {entity, id, count, first});
    answer.totalRows =
        call.database.queryValue("select count(*) from change_log where entity = ? and accnt = ?", {entity, id})
            .toInt();
    return answer;
}

CallHandlers guestServiceCallHandlers()
{
    return {
        {"fMasterFacadeService.updateAddMasterLink", linkRooms},
        {"fMasterFacadeService.updateDeleteMasterLink", unlinkRoom},
        {"fMasterFacadeService.updateDayUseToNormal", changeStayDurationUnit},
        {"fMasterFacadeService.updateNormalToDayUse", changeStayDurationUnit},
        {"fMasterFacadeService.exchangeNightsPoint", payNightsWithPoints},
        {"fMasterFacadeService.inGroup",
         [](Call &call, Ignored, Ignored, double group, const FMasterDto &stay) {
             call.database.run("update master_base set grp_accnt = ? where master_id = ?",
                               {group, stay.masterBase.masterId.toDouble()});
         }},
        {"fMasterFacadeService.outGroup",
         [](Call &call, Ignored, Ignored, const FMasterDto &stay) {
             call.database.run("update master_base set grp_accnt = 0 where master_id = ?",
                               {stay.masterBase.masterId.toDouble()});
         }},
        {"superFCommonFacadeService.listByFunction",
         [](Call &call, const QString &procedure, const QVariantList &arguments) {
             if (procedure != "p_list_master_others")
                 throw CallRejected{call.localized("没有这个过程：", "There is no procedure ") + procedure};
             const auto stay = arguments.value(2).toDouble(); // after the ids of the hotel group and the hotel
             return QVariantList{staySummaryTexts(call.database, stay)};
         }},
        {"superLogFacadeService.listLogInfo", listLogInfo},

        {"messageLocatorFacadeService.saveOrUpdateMsgLoc", saveRow<MessageLocator>},
        {"messageLocatorFacadeService.deleteMsgLoc", runSql("delete from message_locator where id = ?1")},
        {"fAlarmClockFacadeService.saveNormalMessage",
         runSql("insert into alarm_clock(hotel_group_id, hotel_id, from_client, to_client, header, body, accnt, times, "
                "                        time_to_live, timestamp, create_user, create_datetime) "
                "values (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, unixepoch() * 1000, ?3, now())")},
        {"fAlarmClockFacadeService.updateAlarmClockById",
         [](Call &call, Ignored, Ignored, AlarmClock alarm) { call.database.save(alarm); }},

        {"fAccountFacade.updateFixedCharge", saveRow<FixedCharge>},
        {"fAccountFacade.deleteFixedCharge",
         [](Call &call, const FixedCharge &charge) {
             call.database.run("delete from fixed_charge where id = ?", {charge.id.toDouble()});
         }},

        {"fMasterFacadeService.findCodeRentalPluAll", returnRows("select * from code_rental_plu where is_halt = 'F'")},
        {"rentalFacadeService.findRentalByAccntId", listRentals},
        {"rentalFacadeService.saveRental", saveRow<Rental>},
        {"rentalFacadeService.updateRental", saveRow<Rental>},
        {"rentalFacadeService.countRental",
         [](Call &call, bool linked, const Rental &searchCriteria) {
             return call.database.queryValue("select count(*) from rental where " + rentalsOfRoomSql(linked),
                                             {searchCriteria.accnt.toDouble(), searchCriteria.sta});
         }},
        {"rentalFacadeService.returnRentals",
         [](Call &call, bool linked, const Rental &searchCriteria) {
             call.database.run("update rental set sta = RETURNED, end_datetime = now() where " +
                                   rentalsOfRoomSql(linked),
                               {searchCriteria.accnt.toDouble(), searchCriteria.sta});
         }},
    };
}
