#include "practice_hotel.h"

#include "hotel/doorcard/door_card.h"

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).
//
// In returnRows(), runSql() and similar functions, ?1 is the first argument of the call. Most calls begin with the ids
// of the hotel group and the hotel.
//
// `card_sta` in doorcard_business is 'I' for a valid card, and 'X' for a cancelled one. A card is recognized by the
// number that the encoder has reported (`card_no`), by the number of the plastic card (`physical_card_no`), which is
// used again for other guests, or by a mark that was written on it (`unique_flag`).

namespace {

// The log and the list of cards store `cardType` as a number.
int cardTypeNumber(const DoorcardMakeDto &card)
{
    return card.isNewCard() ? DoorcardLog::NewGuestCard : DoorcardLog::CopiedGuestCard;
}

// Logs that a guest has received a card (`num` is 1) or returned it (-1).
void logDoorCardCountChange(Call &call, const DoorcardMakeDto &card, int num)
{
    call.database.run(
        "insert into doorcard_log(accnt, rmno, guest_name, arr, dep, card_type, num, biz_date, card_no, remark, "
        "                         create_user, create_datetime) "
        "values (?, ?, ?, ?, ?, ?, ?, (select biz_date from business_day), ?, ?, ?, datetime('now', 'localtime'))",
        {card.id.toDouble(), card.rmno, card.name, card.arr, card.dep, cardTypeNumber(card), num, card.cardno,
         card.remark, call.session ? call.session->userCode : QString()});
}

void recordIssuedDoorCard(Call &call, const DoorcardMakeDto &card)
{
    logDoorCardCountChange(call, card, 1);
    call.database.run(
        "insert into doorcard_business(accnt, rmno, guest_name, card_type, physical_card_no, unique_flag, card_no, "
        "                              \"begin\", \"end\") "
        "values (?, ?, ?, ?, ?, ?, ?, ?, ?)",
        {card.id.toDouble(), card.rmno, card.name, cardTypeNumber(card), card.physicalCardNo, card.uniqueFlag,
         card.cardno, card.arr, card.dep});
}

// Returns the newest issued card that matches the condition, if any.
QVariant findIssuedDoorCard(Call &call, const char *condition, const QVariantList &values)
{
    return call.database.queryRowWithFieldNames(
        QLatin1String("select * from doorcard_business where card_sta = 'I' and ") + QLatin1String(condition) +
            " order by id desc limit 1",
        values);
}

void cancelIssuedDoorCard(Call &call, const QVariant &issuedCard, const QString &remark)
{
    call.database.run("update doorcard_business set card_sta = 'X' where id = ?", {value(issuedCard, "id")});
    DoorcardMakeDto card;
    card.id = value(issuedCard, "accnt").toDouble();
    card.rmno = value(issuedCard, "rmno").toString();
    card.name = value(issuedCard, "guestName").toString();
    card.arr = value(issuedCard, "begin").toDateTime();
    card.dep = value(issuedCard, "end").toDateTime();
    card.cardType = value(issuedCard, "cardType").toInt() == DoorcardLog::NewGuestCard;
    card.cardno = value(issuedCard, "cardNo").toString();
    card.remark = remark;
    logDoorCardCountChange(call, card, -1);
}

QVariant findDoorCardToCancel(Call &call, const DoorcardMakeDto &card)
{
    const bool hasStay = card.id > 0;
    if (hasStay)
        return findIssuedDoorCard(call, "accnt = ?", {card.id.toDouble()});
    // Finds the card by its room and, if it is known, its time of departure. This time may differ by 0.01 days, which
    // is about a quarter of an hour.
    return findIssuedDoorCard(
        call, "rmno = :room and (:departure is null or abs(julianday(\"end\") - julianday(:departure)) < 0.01)",
        {card.rmno, card.dep});
}

void doorcardCancel(Call &call, const DoorcardMakeDto &card, Ignored)
{
    const auto issuedCard = findDoorCardToCancel(call, card);
    if (issuedCard.isValid())
        cancelIssuedDoorCard(call, issuedCard, card.remark);
}

// Finds an issued card by its unique flag or its physical number. If neither is given, finds the latest card of the
// guest.
QVariant findDoorCardByCriteria(Call &call, const QVariant &searchCriteria)
{
    const auto uniqueFlag = value(searchCriteria, "uniqueFlag").toString(),
               physicalCardNo = value(searchCriteria, "physicalCardNo").toString();
    if (!uniqueFlag.isEmpty())
        return findIssuedDoorCard(call, "unique_flag = ?", {uniqueFlag});
    if (!physicalCardNo.isEmpty())
        return findIssuedDoorCard(call, "physical_card_no = ?", {physicalCardNo});
    return findIssuedDoorCard(call, "accnt = ?", {value(searchCriteria, "accnt").toDouble()});
}

QVariant cancelCardByGuest(Call &call, const QVariant &searchCriteria)
{
    const auto issuedCard = findDoorCardByCriteria(call, searchCriteria);
    if (!issuedCard.isValid())
        return {};
    cancelIssuedDoorCard(call, issuedCard, {});
    return call.database.queryRowWithFieldNames("select * from card_guest where id = ?", {value(issuedCard, "accnt")});
}

} // namespace

CallHandlers doorCardCallHandlers()
{
    CallHandlers methods{
        // The guests for whom cards can be made, if the encoder is connected through the device gateway. The ids of
        // links and groups are 0 for stays without one. These stays don't belong together.
        {"findDoorcardInfoByLinkIdFacadeService",
         returnRows("select * from card_guest where link_id = ?1 and ?1 > 0 and sta = IN_HOUSE order by rmno, id")},
        {"findDoorcardInfoByResrvIdFacadeService",
         returnRows("select * from card_guest where grp_accnt = ?1 and ?1 > 0 and sta = IN_HOUSE order by rmno, id")},
        {"findDoorcardInfoByBeforeCheckInFacadeService",
         returnRows("select * from card_guest where rsv_id = ?1 and sta = RESERVED and rmno <> '' order by rmno, id")},
        {"findSameRoomPeople",
         returnRows("select * from card_guest "
                    "where sta = IN_HOUSE and master_id = (select master_id from master_base where id = ?1) "
                    "order by id")},
        // Returns the number of cards that a guest has. With ?2, only counts those for this room.
        {"sumDoorcardByaccnt",
         returnCell("select coalesce(sum(num), 0) from doorcard_log where accnt = ?1 and (?2 is null or rmno = ?2)")},
        // The guests for whom cards can be made, if the encoder is connected in another way.
        {"getMasterMakeCardDto", returnRow("select * from card_guest where id = ?1")},
        {"getLinkedMakeCardDto",
         returnRows("select * from card_guest where link_id = ?3 and ?3 > 0 and sta = IN_HOUSE order by rmno, id")},
        {"getGroupMakeCardDto",
         returnRows("select * from card_guest where grp_accnt = ?3 and ?3 > 0 and sta = IN_HOUSE order by rmno, id")},
        {"getLiveMakeCardDto",
         returnRows("select * from card_guest "
                    "where sta = IN_HOUSE and master_id = (select master_id from master_base where id = ?3) "
                    "order by id")},
        {"getResrvMakeCardDto",
         returnRows("select * from card_guest where rsv_id = ?3 and sta = ?4 and rmno <> '' order by rmno, id")},

        {"getBatchMakeCardDto",
         [](Call &call, Ignored, Ignored, const QStringList &stays) {
             return call.database.queryRowsWithFieldNames(
                 "select * from card_guest where find_in_set(id, ?) order by rmno, id", {stays.join(',')});
         }},

        {"singalDoorcardMake",
         [](Call &call, const DoorcardMakeDto &card, Ignored) { recordIssuedDoorCard(call, card); }},
        {"writeMainCardByNew",
         [](Call &call, Ignored, Ignored, const DoorcardMakeDto &card, Ignored) { recordIssuedDoorCard(call, card); }},
        {"doorcardCancel", doorcardCancel},
        {"cancelCardByGuest", cancelCardByGuest},

        // Both return a lock: that of a room, or the one with this number.
        {"singalDoorcardRead", returnRow("select * from doorcard_map where rmno = ?1")},
        {"readDoorcardMapbyLockNo", returnRow("select * from doorcard_map where lock_no = ?1")},
        {"getDoorcardMapDtoByRmno",
         returnRow("select lock.*, "
                   "    (select descript from code_base "
                   "     where parent_code = 'building' and code = lock.building) as building_name, "
                   "    (select descript from room_floor where code = lock.floor) as floor_name "
                   "from doorcard_map lock "
                   "where rmno = ?3")},
        // Stores the lot number, which the room's latest new card and its copies have in common.
        {"updateDoorCardMapLotNo", runSql("update doorcard_map set lot_no = ?4 where lock_no = ?3")},

        {"fingLastDoorCardLogByCardno",
         returnRow("select * from doorcard_log where card_no = ?1 order by id desc limit 1")},
        {"getDoorcardBusinessByEntity", findDoorCardByCriteria},
        {"getDoorcardBusinessByCardNo",
         [](Call &call, const QVariant &searchCriteria) {
             return call.database.queryRowsWithFieldNames(
                 "select * from doorcard_business where card_no = ? order by id desc",
                 {value(searchCriteria, "cardNo")});
         }},
        // Finds the guest of a card by its physical number ?3 or its unique flag ?4.
        {"preReadCardByMake",
         returnRow("select rmno, guest_name as name, accnt as id "
                   "from doorcard_business "
                   "where card_sta = 'I' and ((?3 <> '' and physical_card_no = ?3) or (?4 <> '' and unique_flag = ?4)) "
                   "order by id desc limit 1")},
        {"getCardReadMasterByAccnt", returnRow("select * from card_guest where id = ?3")},
        // Returns the guests who have at least one card.
        {"getCardReadMasterByRmno",
         returnRows("select * from card_guest where rmno = ?3 and card_num > 0 order by id")},
        {"getCardReadDtoByAccnt", returnRow("select * from card_guest where id = ?3")},
        {"findCheckInGuest", returnRows("select * from card_guest where rmno = ?1 and sta = IN_HOUSE order by id")},
        {"getMasterSubById", returnRow("select * from master_sub where id = ?1")},

        // In spite of its name, saves nothing. Returns the workstations that have an encoder.
        {"saveJudgeRightsOfOpenWnd", returnRows("select * from doorcard_station where is_halt = 'F'")},
        {"doorcardLogRead",
         [](Call &call, const QVariant &searchCriteria) {
             return call.database.queryRowsWithFieldNames(
                 "select * from doorcard_log "
                 "where date(biz_date) = date(?1) and (coalesce(?2, '') = '' or accnt = ?2) "
                 "order by id desc",
                 {value(searchCriteria, "bizDate"), value(searchCriteria, "accnt").toString()});
         }},
        // Returns the settings for a kind of staff card, which the column fangka_type contains.
        {"getDoorcardConfigByCardType",
         returnRow("select * from doorcard_config where fangka_type = ?3 and is_halt = ?4")},
        // Counts staff cards. ?3 is 0 if a card was made, and 1 if it was cancelled.
        {"increaseMakedNum", runSql("update doorcard_config set maked_num = max(0, maked_num + iif(?3 = 0, 1, -1)) "
                                    "where fangka_type = ?4")},
        {"saveManagerLog",
         [](Call &call, const QVariant &entry) { call.database.upsert("doorcard_manager_log", toMap(entry)); }},
    };
    for (auto &[name, method] : methods)
        name.prepend("doorcardFacadeService.");
    // Finds the guest of a card that contains only a room number.
    methods << CallHandlers::value_type{"fMasterFacadeService.findMasterBaseByrmno",
                                        returnRows("select id as master_id, name, arr, dep, card_num "
                                                   "from card_guest "
                                                   "where rmno = ?1 and sta = IN_HOUSE "
                                                   "order by id")};
    return methods;
}
