#include "stays.h"

#include "hotel/police/police.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_query.h"

#include <QRegularExpression>

// The practice hotel simulates the hotel's server for tests. The functions that other files use are explained in
// stays.h and practice_hotel.h.
//
// For the SQL, see hotel_database.h (tables), opening/views.sql (views), sql_codes.cpp (codes such as IN_HOUSE) and
// hotel_database.cpp (functions such as plain()). `business_day` and `today` have a single row, so they are joined
// without a condition.
//
// In returnRows(), runSql() and similar functions, ?1 is the first argument of the call. Most calls begin with the ids
// of the hotel group and the hotel.
//
// If a call throws CallRejected, all its changes are undone. So stays are saved first, and checked afterwards.

MasterBase loadMainStay(Call &call, double id)
{
    auto main = call.database.first<MasterBase>("id = (select master_id from master_base where id = ?)", {id})
                    .value_or(MasterBase());
    // `room_stay` only contains rooms whose guests are expected or in house. Other stays keep their own dates.
    if (const auto period = call.database.queryRow("select arr, dep from room_stay where id = ?", {main.id.orZero()});
        period.isValid()) {
        main.arr = value(period, "arr").toDateTime();
        main.dep = value(period, "dep").toDateTime();
    }
    return main;
}

void requireSellableNights(Call &call, double id, const MasterBase &before)
{
    const auto savedStay = loadMainStay(call, id);
    // The limits for sales depend on these fields. If one of them has changed, all nights are checked again.
    const bool hasSameLimits = before.rmtype == savedStay.rmtype && before.ratecode == savedStay.ratecode &&
                               before.channel == savedStay.channel && before.mktactCode == savedStay.mktactCode;
    const auto previousNights = hasSameLimits ? NightRange{before.arr.date(), before.dep.date()} : NightRange();
    requireSellableNights(call, savedStay, savedStay.rmtype, savedStay.ratecode, savedStay.arr, savedStay.dep,
                          previousNights);
}

void requireFreeRoom(Call &call, double id)
{
    const auto stay = loadMainStay(call, id);
    const bool hasNoRoom = stay.isNew() || stay.rsvClass == StayClass::HOUSE_ACCOUNT; // new: the stay wasn't found
    if (hasNoRoom)
        return;
    const auto &room = stay.rmno;
    requireExistingRooms(call, room);
    const QVariantList arguments{room, stay.arr, stay.dep, stay.id.toDouble()}; // ?1 to ?4 in the next statements
    const bool isUsable =
        call.database.queryBool("select " + QString(isRoomUsableSql) + " from room_no where code = ?1", arguments);
    if (!isUsable)
        throw CallRejected{room + call.localized(" 房在这几天维修", " is out of order on these days")};
    // A guest who leaves today still has the room, so a stay that begins today or earlier can't have it yet.
    const bool isOccupied =
        call.database.queryBool("select 1 from master_base "
                                "where rmno = ?1 and sta = IN_HOUSE and master_id <> ?4 and "
                                "    (date(?2) <= date('now', 'localtime') or date(dep) > date(?2))",
                                arguments);
    if (isOccupied)
        throw CallRejected{room + call.localized(" 房已有客人入住", " is taken by another guest")};
    const QString isOtherRoomStay(" and m.master_id <> ?4"); // `m` is the conflicting reservation
    const bool isReserved =
        call.database.queryBool(conflictingReservationsSql(QLatin1String("?1")) + isOtherRoomStay, arguments);
    if (isReserved)
        throw CallRejected{room + call.localized(" 房已留给预订客人", " is kept for a reservation")};
}

void reselectMainGuest(Call &call, double id)
{
    // Prefers a guest in house, then an expected one, then the present main guest.
    const auto mainGuestIds = call.database.queryRow(
        "select stay.master_id as old_main, "
        "    (select sharer.id from master_base sharer "
        "     where sharer.master_id = stay.master_id and sharer.sta <> DELETED "
        "     order by sharer.sta <> IN_HOUSE, sharer.sta <> RESERVED, sharer.id <> sharer.master_id, sharer.id "
        "     limit 1) as new_main "
        "from master_base stay "
        "where stay.id = ?",
        {id});
    const auto oldMain = value(mainGuestIds, "old_main"), newMain = value(mainGuestIds, "new_main");
    if (newMain.isNull() || oldMain == newMain)
        return;
    // In these statements, ?1 is the stay of the old main guest, and ?2 that of the new one.
    const auto runStatement = [&](const QString &statement) { call.database.run(statement, {oldMain, newMain}); };
    const auto isDayUse = [&](const QVariant &stay) {
        return call.database.queryBool("select rsv_class is DAY_USE from master_base where id = ?", {stay});
    };
    // The prices of a day use don't apply to a guest who stays for nights.
    const bool sharesRate = isDayUse(oldMain) == isDayUse(newMain);
    const QString sharedColumns =
        QString("rmno, rmtype, up_rmtype") +
        (sharesRate ? ", ratecode, ratecode_category, mktact_code, nego_rate, real_rate" : "");
    runStatement("update master_base set (" + sharedColumns + ") = (select " + sharedColumns +
                 " from master_base where id = ?1) where id = ?2");
    // The new main guest gets the coming nights of the old one, or newly calculated ones if they don't share the rate.
    const QString futureNights(" and rsv_date >= (select biz_date from business_day)");
    call.database.run("delete from rsv_rate where rsv_src_id = ?" + futureNights, {newMain});
    if (sharesRate)
        runStatement("update rsv_rate set master_id = ?2, rsv_src_id = ?2 where rsv_src_id = ?1" + futureNights);
    // The fixed charges of guests who have already checked out aren't moved.
    runStatement("update fixed_charge set accnt = ?2 "
                 "where accnt in (select id from master_base where id = ?1 and sta not in DEPARTED)");
    // `rsv_src_id` is the stay with the night prices. Guests who have left keep it, because past prices aren't moved.
    runStatement("update master_base set master_id = ?2, rsv_src_id = iif(sta in (IN_HOUSE, RESERVED), ?2, rsv_src_id) "
                 "where master_id = ?1");
    if (!sharesRate)
        setNightPrices(call, newMain.toDouble());
}

std::optional<FMasterDto> loadStay(HotelDatabase &database, double id, LinkedStays links)
{
    const auto loadPart = [&]<class T>(T &part) { part = database.first<T>("id = ?", {id}).value_or(T()); };
    FMasterDto stay;
    loadPart(stay.masterBase);
    if (stay.isNew())
        return {};
    loadPart(stay.masterGuest);
    loadPart(stay.masterStalog);
    loadPart(stay.masterSub);
    if (links == WithLinkedStays)
        stay.valueMap = staySummaryTexts(database, id);
    stay.discountNo = stay.masterBase.promotion;
    stay.liveDayNum = double(stay.masterBase.arr.date().daysTo(stay.masterBase.dep.date()));
    const auto appendStays = [&](const QString &condition, QList<FMasterDto> &list) {
        for (const auto &other : database.find<MasterBase>(condition, {id, stay.masterBase.linkId.toDouble()}))
            list.append(*loadStay(database, other.id.toDouble(), WithoutLinkedStays));
    };
    // The list of sharers is empty unless this is the main guest's stay. Guests who have left or were cancelled are
    // only listed together with others who are gone, and not with those who are still in the room or expected.
    const QString isGone("(sta in (CANCELLED, NO_SHOW) or sta in DEPARTED)");
    appendStays("master_id = ?1 and id <> ?1 and sta <> DELETED and " + isGone + " = (select " + isGone +
                    " from master_base where id = ?1)",
                stay.masterLiveList);
    if (stay.isWholeReservation()) {
        // MasterBase has no field for this column.
        stay.locked = database.queryValue("select locked from master_base where id = ?", {id}).toString();
        stay.rsvSrcList = database.find<RsvSrc>("accnt = ? order by id", {id});
    }
    if (links == WithoutLinkedStays)
        return stay;
    const QString isOtherMainGuest("master_id = id and id <> ?1");
    const QString isInReservation("?1 in (rsv_id, grp_accnt)"), isLinked("link_id = ?2 and ?2 > 0");
    appendStays(isOtherMainGuest + " and " + (stay.isWholeReservation() ? isInReservation : isLinked),
                stay.masterLinkList);
    return stay;
}

// Whether the new mobile number may belong to the company or person who has made the reservation, not to the guest. The
// person's name is `rsv_man`.
static bool isMobileOfBooker(Call &call, const MasterGuest &guest)
{
    const bool isOfCompany =
        call.database.queryBool("select 1 from master_base stay "
                                "join company_base company "
                                "    on company.id in (stay.company_id, stay.agent_id, stay.source_id) "
                                "where stay.id = :stay and :mobile in (company.mobile, company.phone)",
                                {guest.id.toDouble(), guest.mobile});
    // A reservation may have only one number for this person and the guest. Its `rsv_id` is its own id, or 0 until it
    // is saved completely.
    const QString isReservationWithOneNumber("(mobile = '' and coalesce(rsv_id, 0) in (0, id))");
    const bool isOfOtherPerson =
        call.database.queryBool("select 1 from master_base "
                                "where id = :stay and rsv_man not in ('', :guest_name) and (mobile = :mobile or " +
                                    isReservationWithOneNumber + ')',
                                {guest.id.toDouble(), guest.name, guest.mobile});
    return isOfCompany || isOfOtherPerson;
}

// Copies a new mobile number or document number of the guest to the profile, so that the next visit begins with it.
// `previous` is the guest's data before the save. Unchanged numbers aren't copied, because the profile may be newer.
static void copyNewNumbersToProfile(Call &call, const MasterGuest &guest, const MasterGuest &previous)
{
    // If the birthdays differ, the profile belongs to another person with the same name. If one of them is missing, the
    // names are compared.
    const auto profile =
        call.database.queryValue("select profile.id from master_guest guest "
                                 "join guest_base profile on profile.id = guest.profile_id "
                                 "where guest.id = ? and "
                                 "    coalesce(date(profile.birth) = date(guest.birth), profile.name = guest.name)",
                                 {guest.id.toDouble()});
    const bool hasNewMobile = !guest.mobile.isEmpty() && guest.mobile != previous.mobile;
    // The number of a member may be older than that of the profile.
    const bool isMobileOfMember =
        call.database.queryBool("select 1 from member where id_no = ? and mobile = ?", {guest.idNo, guest.mobile});
    if (hasNewMobile && !isMobileOfMember && !isMobileOfBooker(call, guest))
        call.database.run("update guest_link_base set mobile = ? where id = ?", {guest.mobile, profile});
    // A document of another kind may belong to another person, and so may a number that is already in a profile.
    if (!guest.idNo.isEmpty() && guest.idNo != previous.idNo)
        call.database.run("update guest_base set id_no = :id_no "
                          "where id = :profile and id_code = :kind and "
                          "    not exists (select 1 from known_guest where id_no = :id_no collate nocase)",
                          {guest.idNo, profile, guest.idCode});
}

double saveStay(Call &call, FMasterDto stay, Num mainStay)
{
    auto &base = stay.masterBase;
    // These sums result from the lines of the folio, so the client can't change them.
    const auto saved = call.database.first<MasterBase>("id = ?", {base.id.orZero()});
    base.charge = saved ? saved->charge : 0;
    base.pay = saved ? saved->pay : 0;
    // Only other calls change the status. A colleague may have checked the guest out since `stay` was loaded.
    if (saved)
        base.sta = saved->sta;
    if (!base.bizDate.isValid())
        base.bizDate = call.hotel.businessDate();
    if (!mainStay.hasValue() && base.masterId > 0)
        mainStay = base.masterId;
    // If the room is linked with other rooms, all guests who share it are linked, too.
    base.linkId =
        call.database.queryValue("select link_id from master_base where id = ?", {mainStay.orZero()}).toDouble();
    // The stay of a reserved room begins with the data of the reservation's guest.
    const auto previousGuestId = saved ? base.id : base.rsvId;
    const auto previousGuest =
        call.database.first<MasterGuest>("id = ?", {previousGuestId.orZero()}).value_or(MasterGuest());
    call.database.save(base);
    const auto id = base.id;
    stay.masterGuest.id = stay.masterStalog.id = stay.masterSub.id = id;
    call.database.save(stay.masterGuest);
    copyNewNumbersToProfile(call, stay.masterGuest, previousGuest);
    call.database.save(stay.masterStalog);
    call.database.save(stay.masterSub);
    if (!mainStay.hasValue()) // a new stay, whose guest doesn't share another guest's room
        mainStay = id;
    call.database.run("update master_base set master_id = ? where id = ?", {mainStay.toDouble(), id.toDouble()});
    markPoliceRecordsCheckedIn(call, stay.valueMap);
    for (const auto &sharer : stay.masterLiveList)
        saveStay(call, sharer, id);
    return id.toDouble();
}

void restoreRoomAndPrices(Call &call, double id)
{
    reselectMainGuest(call, id);
    // The room may have been taken out of use since the check-out. It becomes a dirty room again, because the guest
    // returns.
    call.database.run("update room_no set room_sta = DIRTY "
                      "where code = (select rmno from master_base where id = ?) and "
                      "    room_sta in (OUT_OF_ORDER, OUT_OF_SERVICE)",
                      {id});
    requireFreeRoom(call, id);
    setNightPrices(call, id);
    updateReservationDates(call, id);
}

// Returns the reservation of a stay if it has no other room.
static QVariant findSingleRoomReservation(Call &call, double stay)
{
    return call.database.queryValue(
        "select reservation.id from master_base reservation "
        "join master_base room on room.rsv_id = reservation.id and room.id <> reservation.id "
        "where room.id = ? and room.master_id = room.id and room.sta in (RESERVED, IN_HOUSE) and "
        "    reservation.rmnum = 1 and reservation.rsv_class <> GROUP_RESERVATION",
        {stay});
}

void copyGuestToReservation(Call &call, double stay)
{
    const auto reservationGuest = call.database.first<MasterGuest>("id = ?", {findSingleRoomReservation(call, stay)});
    auto guest = call.database.first<MasterGuest>("id = ?", {stay});
    if (!guest || !reservationGuest || guest->name.isEmpty())
        return;
    guest->id = reservationGuest->id;
    guest->modifyDatetime = {}; // with the timestamp of the other record, this one could seem to be outdated
    // If another person has made the reservation, keeps the telephone number of this person.
    if (!guest->mobile.isEmpty() && guest->mobile != reservationGuest->mobile)
        call.database.run("update master_base set mobile = :mobile "
                          "where id = :reservation and mobile = '' and rsv_man <> :guest_name",
                          {reservationGuest->mobile, reservationGuest->id.toDouble(), guest->name});
    // The reservation must keep a telephone number.
    if (guest->mobile.isEmpty())
        guest->mobile = reservationGuest->mobile;
    if (guest->phone.isEmpty())
        guest->phone = reservationGuest->phone;
    call.database.save(*guest);
}

void checkInReservedStay(Call &call, double id)
{
    // The reservation may already have messages for the guest. Moves them to the guest's stay.
    call.database.run("update message_locator set accnt = ? where accnt = ? and sta = PENDING",
                      {id, findSingleRoomReservation(call, id)});
    const auto runStatement = [&](const QString &statement) { call.database.run(statement, {id}); };
    // Separates the room's guests who have already left from those who are arriving now.
    runStatement(
        "update master_base set master_id = departed.id "
        "from (select master_id as room, min(id) as id "
        "      from master_base "
        "      where master_id = (select master_id from master_base where id = ?1) and sta in DEPARTED) departed "
        "where master_id = departed.room and sta in DEPARTED");
    // An early arrival needs, and pays for, the room from today on.
    const bool isEarly = call.database.queryBool("select date(arr) > date(now()) from master_base where id = ?", {id});
    // Guests who share the room arrive together with the main guest, unless they are expected on a later day. If the
    // reservation itself is checked in, it becomes an ordinary stay without an `rsv_id`.
    runStatement(
        "with main_guest as ("
        "    select max(date(arr), date(now())) as arrival_day from master_base where id = ?1 and sta = RESERVED) "
        "update master_base set sta = IN_HOUSE, due_arr = arr, arr = now(), rsv_id = iif(rsv_id = id, 0, rsv_id) "
        "where sta = RESERVED and "
        "    (id = ?1 or (master_id = ?1 and date(arr) <= (select arrival_day from main_guest)))");
    reselectMainGuest(call, id);
    requireFreeRoom(call, id);
    if (isEarly)
        setNightPrices(call, id);
}

void markPoliceRecordsCheckedIn(Call &call, const QVariantMap &valueMap)
{
    const auto policeRecordIds = valueMap["pglIdStr"].toString().split(',', Qt::SkipEmptyParts);
    for (const auto &id : policeRecordIds)
        call.database.run("insert or ignore into checked_in_police_record values (?)", {id.toDouble()});
}

// Deletes the prices of nights that aren't part of the stay or block any more, and all discounts, which are calculated
// again. If its rate code or its price has changed, also deletes the prices of all nights to come.
static void deleteOutdatedPrices(Call &call, double id, bool isPriceUnchanged)
{
    call.database.run("delete from rsv_rate "
                      "where rsv_src_id = :id and "
                      "    (type = DISCOUNT or "
                      "     (not :is_price_unchanged and type = NIGHT_PRICE and "
                      "      rsv_date >= (select biz_date from business_day)) or "
                      "     not exists (select 1 from priced_unit "
                      "                 where id = :id and date(rsv_date) >= arr and date(rsv_date) < dep))",
                      {id, isPriceUnchanged});
}

// Adds the prices of nights that have none yet, for example after the guest has extended the stay. A new night costs
// the rate code's price for its date, which is `rate1` in code_ratecode_detail. But if the guest pays a special price,
// such as 350 instead of 400, it costs 350.
static void addMissingNightPrices(Call &call, double id, bool isPriceUnchanged)
{
    call.database.run(
        // What the guest pays so far. There is no such night if the stay is new, or its price has changed.
        "with last_night as ("
        "    select nego_rate + 0 as ratecode_price, real_rate + 0 as paid_price "
        "    from rsv_rate "
        "    where rsv_src_id = :id and type = NIGHT_PRICE and :is_price_unchanged "
        "    order by rsv_date desc limit 1), "
        // The stay or block. Without a last night, the price of the stay is compared with that of its first night.
        "unit as ("
        "    select priced_unit.*, coalesce(last_night.ratecode_price, first_night.rate1) as ratecode_price, "
        "        coalesce(last_night.paid_price, priced_unit.real_rate) as paid_price "
        "    from priced_unit "
        "    join business_day "
        "    left join last_night "
        "    left join code_ratecode_detail first_night on first_night.code = priced_unit.ratecode and "
        "        first_night.rmtype = priced_unit.paid_rmtype and "
        "        first_night.date = datetime(max(priced_unit.arr, date(business_day.biz_date))) "
        "    where priced_unit.id = :id) "
        // The prices in rsv_rate are texts, such as '350'.
        "insert into rsv_rate(master_id, rsv_src_id, rsv_date, nego_rate, real_rate) "
        "select unit.master_id, unit.id, night.date, printf('%.14g', night.rate1), "
        "    printf('%.14g', iif(abs(unit.ratecode_price - unit.paid_price) < 0.005, night.rate1, unit.paid_price)) "
        "from unit "
        "join code_ratecode_detail night on night.code = unit.ratecode and night.rmtype = unit.paid_rmtype and "
        "    night.date >= unit.arr and night.date < unit.dep "
        "where not exists (select 1 from rsv_rate "
        "                  where rsv_src_id = :id and type = NIGHT_PRICE and rsv_date = night.date)",
        {id, isPriceUnchanged});
}

// The activity for long stays reduces the price of each night by 20. Its `tag` is the minimum number of nights.
static void addLongStayDiscount(Call &call, double id)
{
    call.database.run(
        "insert into rsv_rate(master_id, rsv_src_id, rmtype, rmno, rsv_date, ratecode, nego_rate, real_rate, type, "
        "                     value) "
        "select night.master_id, night.rsv_src_id, night.rmtype, night.rmno, night.rsv_date, night.ratecode, "
        "    night.nego_rate, night.real_rate, DISCOUNT, '20' "
        "from rsv_rate night "
        "join priced_unit unit on unit.id = night.rsv_src_id "
        "join market_activity activity on activity.code = unit.mktact_code "
        "where unit.id = ? and activity.code = 'LONGER' and "
        "    julianday(unit.dep) - julianday(unit.arr) >= activity.tag + 0 and night.type = NIGHT_PRICE",
        {id});
}

void setNightPrices(Call &call, double stayOrBlock, const QList<RsvRate> &agreed)
{
    // The main guest's stay has the prices of the room. A block has its own prices, and isn't in master_base.
    const auto id =
        call.database
            .queryValue("select coalesce((select master_id from master_base where id = ?1), ?1)", {stayOrBlock})
            .toDouble();
    const bool canPricesChange = call.database.queryBool("select 1 from priced_unit where id = ?", {id});
    if (!canPricesChange) // the guest has left, or the stay was cancelled
        return;
    const bool isPriceUnchanged =
        call.database.queryBool("select 1 from next_night "
                                "join priced_unit unit on unit.id = next_night.rsv_src_id "
                                "where unit.id = ? and next_night.ratecode = unit.ratecode and "
                                "    abs(next_night.real_rate - unit.real_rate) < 0.005",
                                {id});
    deleteOutdatedPrices(call, id, isPriceUnchanged);
    addMissingNightPrices(call, id, isPriceUnchanged);
    for (const auto &night : agreed)
        call.database.run("update rsv_rate set real_rate = ? where rsv_src_id = ? and date(rsv_date) = date(?)",
                          {night.realRate, id, night.rsvDate});
    // Completes the new nights, which have no rate code yet. Also updates the nights to come, because the guest may
    // have changed the room.
    call.database.run("update rsv_rate set (rmtype, rmno, ratecode) = "
                      "    (select rmtype, rmno, ratecode from priced_unit where id = ?1) "
                      "where rsv_src_id = ?1 and (ratecode is null or rsv_date >= (select biz_date from business_day))",
                      {id});
    // The guests who share the room have the same prices.
    call.database.run("update master_base set rsv_src_id = ?1 where master_id = ?1 and sta in (IN_HOUSE, RESERVED)",
                      {id});
    addLongStayDiscount(call, id);
    updateDisplayedPrices(call.database);
}

void updateDisplayedPrices(HotelDatabase &database)
{
    const QString priceOfNextNight(
        "nego_rate = next_night.nego_rate, real_rate = next_night.real_rate from next_night ");
    database.run("update rsv_src set " + priceOfNextNight + "where next_night.rsv_src_id = rsv_src.id");
    // Guests who share a room display the price of the main guest, unless they stay free of charge.
    database.run("update master_base as stay set " + priceOfNextNight +
                 "where next_night.rsv_src_id = stay.master_id and "
                 "    (stay.id = stay.master_id or (stay.sta in (IN_HOUSE, RESERVED) and stay.real_rate <> 0))");
    // A reservation displays the room type and the price of its first block that still has rooms. min() makes SQLite
    // take the other columns from this block. 1e9 puts the blocks last whose rooms were all cancelled.
    const QString hasRooms("(rmnum > 0 or id in (select master_rsv_src_id from master_base "
                           "                     where sta not in (CANCELLED, NO_SHOW, DELETED)))");
    database.run("with first_block as ("
                 "    select accnt, rmtype, ratecode, real_rate, min(id + iif(" +
                 hasRooms +
                 ", 0, 1e9)) "
                 "    from rsv_src "
                 "    group by accnt) "
                 "update master_base set rmtype = first_block.rmtype, ratecode = first_block.ratecode, "
                 "    real_rate = first_block.real_rate "
                 "from first_block "
                 "where first_block.accnt = master_base.id");
}

void updateReservationDates(Call &call, double id)
{
    const auto reservation = call.database.queryValue("select rsv_id from master_base where id = ?", {id});
    const auto runStatement = [&](const QString &statement) { call.database.run(statement, {reservation}); };
    // Once all rooms of a block have their own stays, the block gets the first arrival and the last departure of these
    // stays.
    runStatement("update rsv_src set rsv_arr_date = stays.arr, rsv_dep_date = stays.dep, "
                 "    arr_date = date(stays.arr) || ' 00:00:00', dep_date = date(stays.dep) || ' 00:00:00' "
                 "from (select master_rsv_src_id as block, min(arr) as arr, max(dep) as dep "
                 "      from master_base "
                 "      where rsv_id = ?1 and id <> ?1 and sta not in (CANCELLED, NO_SHOW, DELETED) "
                 "      group by master_rsv_src_id) stays "
                 "where stays.block = rsv_src.id and rmnum = 0");
    // Adjusts the prices of these blocks to their new dates. If a room is returned to its block later, the guest would
    // otherwise pay for an additional night.
    for (const auto &block :
         call.database.queryRows("select id from rsv_src where accnt = ? and rmnum = 0", {reservation}))
        setNightPrices(call, value(block, "id").toDouble());
    // The reservation keeps its time of arrival, which is substr(arr, 11). The time until which its rooms are held
    // moves with the arrival, unless it was set to another day.
    const QString isHeldUntilNextDay(
        "cutoff_date between date(master_base.arr) and datetime(master_base.arr, '+1 day')");
    const QString daysMoved("(julianday(date(period.arr)) - julianday(date(master_base.arr)))");
    runStatement("with room as ("
                 "    select rsv_arr_date as arr, rsv_dep_date as dep from rsv_src where accnt = ?1 and rmnum > 0 "
                 "    union all select arr, dep "
                 "    from master_base "
                 "    where rsv_id = ?1 and id <> ?1 and sta not in (CANCELLED, NO_SHOW, DELETED)) "
                 "update master_base set arr = date(period.arr) || substr(master_base.arr, 11), dep = period.dep, "
                 "    cutoff_date = iif(" +
                 isHeldUntilNextDay + ", datetime(cutoff_date, " + daysMoved +
                 " || ' days'), cutoff_date) "
                 "from (select min(arr) as arr, max(dep) as dep from room) period "
                 "where id = ?1 and rsv_id = id and period.arr is not null");
    // A reservation of a single room has the times of that room.
    runStatement(
        "update master_base set arr = date(master_base.arr) || substr(room.arr, 11), cutoff_date = room.cutoff_date "
        "from (select arr, cutoff_date "
        "      from master_base "
        "      where rsv_id = ?1 and id <> ?1 and master_id = id and sta = RESERVED) room "
        "where id = ?1 and rsv_id = id and rmnum = 1");
    updateDisplayedPrices(call.database);
}

namespace {

// The number by which the client requests a list of the home screen, counted from 1.
constexpr int homeListNumber(FrontDesk::DailyList list) { return list + 1; }

// The SQL conditions of the front-desk lists, by the number that the client sends. `day` is the calendar day, and
// `biz_date` the business date, which is tomorrow if the night audit ran before midnight.
const QMap<int, QString> &frontDeskListConditions()
{
    using namespace FrontDesk;
    using namespace StayLists;
    // `rmnum` is 0 for a group whose rooms all have stays of their own.
    constexpr auto arrivesToday = "date(arr) <= max(date(day), date(biz_date)) and sta = RESERVED and rmnum > 0";
    constexpr auto leavesToday = "date(dep) <= date(day) and sta = IN_HOUSE";
    static const QMap<int, QString> conditions{
        {homeListNumber(DueToArrive), arrivesToday},
        {homeListNumber(DueToLeave), leavesToday},
        {homeListNumber(Arrived), "date(arr) = date(day) and sta = IN_HOUSE and rsv_class <> HOUSE_ACCOUNT"},
        {homeListNumber(Departed), "date(dep) = date(day) and sta in (CHECKED_OUT, LEFT_ACCOUNT_OPEN)"},
        {serverListNumber(ArrivesToday), arrivesToday},
        {serverListNumber(ArrivesTomorrow), "date(arr) = date(day, '+1 day') and sta = RESERVED and rmnum > 0"},
        {serverListNumber(LeavesToday), leavesToday},
        {serverListNumber(InHouse), "sta = IN_HOUSE and rsv_class <> HOUSE_ACCOUNT"},
        // Includes guests with a balance who were cancelled or didn't arrive.
        {serverListNumber(DepartedWithOpenAccount), "(sta in (LEFT_ACCOUNT_OPEN, LEFT_ACCOUNT_OPEN_ALIAS) or "
                                                    " (sta in (CHECKED_OUT, CANCELLED, NO_SHOW) and charge <> pay))"},
        {serverListNumber(Groups), "rsv_id in (select id from master_base where rsv_class = GROUP_RESERVATION)"},
        {serverListNumber(Reservations), "sta = RESERVED"},
        {serverListNumber(InHouseAndDeparted), "sta in (IN_HOUSE, CHECKED_OUT, LEFT_ACCOUNT_OPEN)"},
        {serverListNumber(History), "sta in (CHECKED_OUT, CANCELLED, NO_SHOW)"},
    };
    return conditions;
}

// The SQL conditions for the search criteria, by the field of the client's query.
constexpr std::pair<const char *, const char *> searchFieldConditions[] = {
    {"id", "accnt = ?"},
    {"sta", "sta = ?"},
    // A room without a guest is called "-", and can be found by this name. plain() removes the character, so the whole
    // text is compared, too.
    {"gname", "exists (select 1 from (select ? as typed) "
              "        where instr(plain(username, name2, rsv_man), plain(typed)) or username = typed)"},
    {"rmno", "plain(rmno) = plain(?)"},
    {"arr", "arr >= ?"},
    {"arrEnd", "date(arr) <= date(?)"},
    {"dep", "dep >= ?"},
    {"depEnd", "date(dep) <= date(?)"},
    {"companyName", "instr(plain(company_name), plain(?))"},
    {"rsvClass", "rsv_class = ?"},
    {"rateCodeCategory", "ratecode_category = ?"},
    {"market", "market = ?"},
    {"src", "src = ?"},
    {"channel", "channel = ?"},
    // A number such as R10108 is also found without the R.
    {"rsvNo", "ltrim(plain(rsv_no), 'R') = ltrim(plain(?), 'R')"},
    {"mobile", "instr(plain(mobile), plain(?)) = 1"},
    {"rmtype", "rmtype = ?"},
};

// Returns an SQL condition for the stays that match `filter`. This is an SQL condition of the client. It begins with
// "and", and contains `b` for the stay and `c` for the guest.
QString createClientFilterCondition(Call &call, const QString &filter)
{
    QStringList ids{"0"}; // no stay has this id, but the list must not be empty
    for (const auto &stay : call.database.runClientQuery(
             "select b.id from master_base b left join master_guest c on c.id = b.id where 1 = 1 " + filter))
        ids << value(stay, "id").toString();
    return "accnt in (" + ids.join(u',') + ')';
}

// The client sorts by a field of its grid, as in " 1=1 order by realRate desc". Converts the name of this field to that
// of the database column.
QString createFrontDeskOrder(int listNumber, const QString &order)
{
    static const QRegularExpression sortPattern("order by (\\w+|a\\.charge-a\\.pay) (asc|desc)$");
    const auto sort = sortPattern.match(order.trimmed());
    const auto field = sort.captured(1), direction = sort.captured(2);
    if (field.isEmpty()) {
        // Lists of stays from many years begin with the newest ones.
        const bool hasPastYears = listNumber == StayLists::serverListNumber(StayLists::InHouseAndDeparted) ||
                                  listNumber == StayLists::serverListNumber(StayLists::History);
        return hasPastYears ? "arr desc" : "arr";
    }
    const bool isBalance = field == "a.charge-a.pay";
    const auto column = isBalance ? "charge - pay" : fieldToColumnName(field.toLatin1());
    return column + " collate nocase " + direction;
}

// Returns the rows for the list of groups. The row of a group with a block, whose rooms have no numbers yet, stands for
// both. It is split into a row for the group and one for the block, so that the group is above its rooms.
QVariantList separateGroupsFromBlocks(const QVariantList &rows)
{
    QVariantList separatedRows;
    for (const auto &row : rows) {
        const bool isGroup = value(row, "accnt") == value(row, "rsvId");
        if (!isGroup) {
            separatedRows << row;
            continue;
        }
        auto groupRow = row.toMap();
        groupRow["rsvSrcId"] = 0;
        groupRow["rmnum"] = groupRow["rooms"];
        separatedRows << groupRow;
        const bool hasBlock = value(row, "rsvSrcId").toInt() != 0;
        if (hasBlock) {
            auto blockRow = row.toMap();
            blockRow["charge"] = blockRow["pay"] = 0;
            separatedRows << blockRow;
        }
    }
    return separatedRows;
}

// Returns a page of a front-desk list.
Container listReserve1(Call &call, Ignored, Ignored, const QVariant &query, int page, int pageSize, int listNumber,
                       const TextOrNull &order)
{
    if (!frontDeskListConditions().contains(listNumber))
        throw CallRejected{call.localized("没有这个列表", "There is no such list")};
    QStringList conditions{frontDeskListConditions()[listNumber]};
    QVariantList values;
    for (const auto &[field, condition] : searchFieldConditions) {
        const auto fieldValue = value(query, field);
        const bool isUnsetNumber = fieldValue.toString() == "nan";
        const bool isUnset = fieldValue.toString().isEmpty() || isUnsetNumber;
        // This list selects its own statuses.
        const bool isIgnored = listNumber == StayLists::serverListNumber(StayLists::DepartedWithOpenAccount) &&
                               field == QByteArrayView("sta");
        if (isUnset || isIgnored)
            continue;
        conditions << QString::fromLatin1(condition);
        values << fieldValue;
    }
    if (const auto filter = value(query, "filterSql1").toString(); !filter.isEmpty())
        conditions << createClientFilterCondition(call, filter);
    const auto fromClause = "from front_desk, today where " + conditions.join(" and ");

    Container answer;
    answer.totalRows = call.database.queryValue("select count(*) " + fromClause, values).toInt();
    answer.firstResult = page;
    answer.maxResults = pageSize;
    const bool isPaged = pageSize > 0;
    const int limit = isPaged ? pageSize : -1; // -1 returns all rows
    const int offset = isPaged ? (qMax(1, page) - 1) * pageSize : 0;
    answer.results =
        call.database.queryRowsWithFieldNames(QStringLiteral("select front_desk.* %1 order by %2 limit %3 offset %4")
                                                  .arg(fromClause, createFrontDeskOrder(listNumber, order))
                                                  .arg(limit)
                                                  .arg(offset),
                                              values);
    if (listNumber == StayLists::serverListNumber(StayLists::Groups))
        answer.results = separateGroupsFromBlocks(answer.results);
    return answer;
}

// Counts the rooms in the lists of the home screen.
QVariantMap statReserve1(Call &call)
{
    QVariantMap counts;
    for (int list = 0; list < FrontDesk::dailyListCount; ++list) {
        const int number = homeListNumber(FrontDesk::DailyList(list));
        counts.insert(QStringLiteral("stat%1").arg(number),
                      call.database.queryValue("select coalesce(sum(rmnum), 0) from front_desk, today where " +
                                               frontDeskListConditions()[number]));
    }
    return counts;
}

std::optional<FMasterDto> findByMasterId(Call &call, Ignored, Ignored, double id)
{
    return loadStay(call.database, id);
}

std::optional<FMasterDto> findMasterBaseInHotel(Call &call, Ignored, Ignored, const CRSQueryDto &query)
{
    const auto id = call.database.queryValue(
        "select id from master_base "
        "where (id = :stay or (rmno = :room and master_id = id)) and (:status = '' or sta = :status)",
        {query.masterId.toDouble(), query.rmno, query.sta});
    return id.isValid() ? loadStay(call.database, id.toDouble()) : std::nullopt;
}

// Checks in a guest without a reservation.
std::optional<FMasterDto> saveWalkIn(Call &call, Ignored, Ignored, FMasterDto stay)
{
    auto &base = stay.masterBase;
    base.sta = StaySta::IN_HOUSE;
    base.isWalkin = "T";
    base.bizDate = call.hotel.businessDate();
    stay.masterStalog.ciUser = call.session->userCode;
    stay.masterStalog.ciDatetime = QDateTime::currentDateTime();
    const auto id = saveStay(call, stay);
    requireFreeRoom(call, id);
    requireSellableNights(call, id);
    setNightPrices(call, id);
    return loadStay(call.database, id);
}

// Returns the rooms of a group check-in in the requested order.
QVariantList listGroupCheckInRooms(Call &call, Ignored, Ignored, const QStringList &ids)
{
    const QString positionInIds("instr(:ids, ',' || stay.id || ',')"); // 0 if it isn't requested
    return call.database.queryRowsWithFieldNames(
        "select stay.id, stay.sta, stay.rsv_id, stay.master_rsv_src_id, stay.rmtype, stay.real_rate, stay.rmno, "
        "    guest.name, stay.arr, stay.dep, "
        "    cast(julianday(date(stay.dep)) - julianday(date(stay.arr)) as int) as stay_days, stay.charge, stay.pay "
        "from master_base stay "
        "join master_guest guest on guest.id = stay.id "
        "where " +
            positionInIds + " > 0 order by " + positionInIds,
        {',' + ids.join(',') + ','});
}

// Checks in walk-ins from the room board, one stay per room.
QVariantList quickCheckIn(Call &call, const QVariant &group, const QVariant &hotel, const QVariantList &stays)
{
    QStringList ids;
    for (const auto &stay : stays)
        ids << saveWalkIn(call, group, hotel, toRecord<FMasterDto>(stay))->masterBase.id.toString();
    return listGroupCheckInRooms(call, group, hotel, ids);
}

// Returns the stays, rooms and cards of guests whom the police system has registered. PoliceGuestLog explains the
// fields.
QVariantList listMasterGuestByPolice(Call &call, Ignored, Ignored, const QVariantList &guests)
{
    QVariantList records;
    for (const auto &guest : guests) {
        const auto idNo = value(guest, "idNo").toString(), rmno = value(guest, "rmno").toString();
        // The same guest always gets the same id, although the hotel only stores the ids of guests who have checked in.
        const int id = qChecksum((idNo + ' ' + rmno).toUtf8());
        const auto details = call.database.queryRowWithFieldNames(
            "with guest as (select :id as id, :id_no as id_no, :room as rmno) "
            "select guest.id, iif(done.id is null, 'F', 'T') as is_done, coalesce(room.rmtype, '') as rmtype, "
            "    iif(room.id is null, 'F', 'T') as is_allow_flag, iif(stay.id is null, 'F', 'T') as has_live, "
            "    coalesce(stay.id, '') as has_master_id, coalesce(card.card_no, '') as card_no, "
            "    coalesce(card.ratecode, '') as rate_code "
            "from guest "
            "left join checked_in_police_record done on done.id = guest.id "
            "left join room_no room on room.code = guest.rmno "
            "left join master_base stay on stay.rmno = guest.rmno and stay.sta = IN_HOUSE and "
            "    stay.master_id = stay.id "
            "left join member on member.id_no = guest.id_no "
            "left join member_card card on card.member_id = member.id and card.sta = ACTIVE",
            {id, idNo, rmno});
        auto row = toMap(guest);
        row.insert(details.toMap());
        records << QVariant::fromValue(toRecord<PoliceGuestLog>(row));
    }
    return records;
}

std::optional<FMasterDto> updateMaster(Call &call, Ignored, Ignored, const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    const auto savedBase = call.database.first<MasterBase>("id = ?", {base.id.toDouble()});
    if (!savedBase)
        throw CallRejected{call.localized("没有这个客人", "There is no such stay")};
    const auto previousMainStay = loadMainStay(call, base.id.toDouble());
    const auto id = saveStay(call, stay);
    const bool hasMoved = savedBase->rmno != base.rmno && savedBase->sta == StaySta::IN_HOUSE;
    if (hasMoved) {
        requireFreeRoom(call, id);
        markRoomsVacated(call, savedBase->rmno);
    }
    setNightPrices(call, id, stay.stayRsvRate);
    // The client has changed the price to another one than that of the rate code, which is `negoRate`.
    const bool hasNewSpecialPrice = base.realRate != base.negoRate && base.realRate != savedBase->realRate;
    const bool areAllNightsPast = call.database.queryBool("select max(rsv_date) < (select biz_date from business_day) "
                                                          "from rsv_rate "
                                                          "where type = NIGHT_PRICE and rsv_src_id = ?",
                                                          {previousMainStay.id.toDouble()});
    // Past nights keep their price, so the new one would have no effect.
    if (hasNewSpecialPrice && !base.isDayuse() && areAllNightsPast)
        throw CallRejected{
            call.localized("已没有可改价的房晚：请先续住，或在账务中调整差额",
                           "No night is left for another rate: extend the stay, or post the difference to the "
                           "folio")};
    requireSellableNights(call, id, previousMainStay);
    updateReservationDates(call, id);
    copyGuestToReservation(call, id);
    auto saved = loadStay(call.database, id);
    saved->valueMap["rmnoChanged"] = hasMoved;
    return saved;
}

// Saves a house account.
std::optional<FMasterDto> saveHMaster(Call &call, Ignored, Ignored, const FMasterDto &account)
{
    return loadStay(call.database, saveStay(call, account));
}

// Checks in reserved stays that have a room. Returns their reservation, whose deposit may be transferred to them. If
// `reservation` is 0, returns the first stay.
std::optional<FMasterDto> checkIn(Call &call, Ignored, Ignored, double reservation, const QStringList &ids)
{
    for (const auto &id : ids)
        checkInReservedStay(call, id.toDouble());
    return loadStay(call.database, reservation > 0 ? reservation : ids.value(0).toDouble());
}

// Undoes a check-in. For the main guest, undoes the check-in of all guests in the room. Their stays are reserved again,
// or cancelled if `isReservedAgain` is false, with the original arrival time.
std::optional<FMasterDto> cancelCheckIn(Call &call, Ignored, Ignored, double id, bool isReservedAgain)
{
    const bool hasPostings =
        call.database.queryBool("select 1 from account "
                                "where accnt in (select id from master_base where ?1 in (id, master_id)) and "
                                "    coalesce(close_flag, '') <> CANCELLED_OUT and (charge <> 0 or pay <> 0)",
                                {id});
    if (hasPostings)
        throw CallRejected{
            call.localized("账户中已有账目，请先冲账，或为宾客结账离店",
                           "There are postings on the folio already: reverse them, or check the guest out")};
    call.database.run("update master_base set sta = iif(?2, RESERVED, CANCELLED), arr = coalesce(due_arr, arr) "
                      "where ?1 in (id, master_id) and sta = IN_HOUSE",
                      {id, isReservedAgain});
    markRoomsVacated(call, loadMainStay(call, id).rmno);
    reselectMainGuest(call, id);
    setNightPrices(call, id);
    updateReservationDates(call, id);
    return loadStay(call.database, id);
}

// Undoes the check-out of a room.
std::optional<FMasterDto> reCheckin(Call &call, Ignored, Ignored, double id)
{
    const auto mainStay = call.database.queryValue("select master_id from master_base where id = ?", {id}).toDouble();
    const auto runStatement = [&](const QString &statement) { call.database.run(statement, {mainStay}); };
    // Restores the guests who checked out together, with their original departure dates.
    runStatement("update master_base set sta = IN_HOUSE, "
                 "    dep = coalesce((select dep from departure "
                 "                    where departure.accnt = master_base.id and departure.sta = IN_HOUSE "
                 "                    order by departure.rowid desc limit 1), "
                 "                   dep) "
                 "where master_id = ?1 and sta in DEPARTED");
    runStatement(
        "delete from departure where accnt in (select id from master_base where master_id = ?1 and sta = IN_HOUSE)");
    restoreRoomAndPrices(call, mainStay);
    return loadStay(call.database, id);
}

// Removes a guest from the room. A guest who shares the room may become the main guest.
std::optional<FMasterDto> deleteMaster(Call &call, Ignored, Ignored, double id)
{
    call.database.run("update master_base set sta = DELETED where id = ?", {id});
    reselectMainGuest(call, id);
    const auto main = loadMainStay(call, id).id.toDouble();
    if (main == id)
        throw CallRejected{call.localized("房间里没有其他客人", "Nobody else is in the room")};
    moveFolioLines(call, id, main);
    updateReservationDates(call, main);
    copyGuestToReservation(call, main);
    return loadStay(call.database, main);
}

// Searches for stays by the number of the reservation, the room, the guest's name, telephone or document, and the name
// of the person who has made the reservation. Guests who have left or didn't arrive come last. They are found by their
// room number only if the room has no new guest.
QVariantMap searchStays(Call &call, const QString &text)
{
    const auto matches = call.database.queryRowsWithFieldNames(
        "with candidate as materialized ("
        "    select front_desk.*, sta not in (IN_HOUSE, RESERVED) as has_left "
        "    from front_desk, today "
        "    where sta in (IN_HOUSE, RESERVED) or "
        "        (sta in DEPARTED and date(dep) >= min(date(day), date(biz_date))) or "
        "        (sta = NO_SHOW and date(arr) >= date(biz_date, '-1 day'))), "
        "comparison as ("
        "    select *, ltrim(plain(rsv_no), 'R') = ltrim(plain(:text), 'R') as has_number, "
        "        instr(plain(username, name2), plain(:text)) or instr(plain(mobile), plain(:text)) = 1 or "
        "            plain(:text) in (plain(id_no), plain(crs_no)) as is_guest, "
        "        plain(rmno) = plain(:text) and "
        "            (not has_left or "
        "             not exists (select 1 from master_base "
        "                         where rmno = candidate.rmno and sta in (IN_HOUSE, RESERVED))) as has_room, "
        "        instr(plain(rsv_man), plain(:text)) as is_booker "
        "    from candidate), "
        "found as ("
        "    select *, "
        // 0 for the reservation itself, 1 for its rooms.
        "        case when has_number then accnt <> rsv_id "
        "            when is_guest or has_room then 1 "
        "            when is_booker then 2 end as rank "
        "    from comparison) "
        // "id" identifies the result, not the stay. Guests who haven't arrived with the main guest have a stay
        // of their own.
        "select 'S' || accnt as id, "
        "    coalesce((select main.id from master_base own join master_base main on main.id = own.master_id "
        "              where own.id = accnt and main.sta = own.sta), accnt) as master_id, "
        "    rmno, username as name, arr, dep, "
        "    case sta when IN_HOUSE then :in_house when RESERVED then :reserved when NO_SHOW then :no_show "
        "        else :checked_out end as type, "
        "    'MASTER' as clas, "
        "    iif(is_secret = '0', 'F', 'T') as is_secret "
        "from found "
        // The rank is null if nothing matches the text.
        "where rank >= 0 "
        "order by has_left, rank, sta, rmno, "
        // Main guests come before their sharers.
        "accnt <> master_id limit 20",
        {text, call.localized("在住", "In house"), call.localized("预订", "Reserved"),
         call.localized("未到店", "No-show"), call.localized("已离店", "Checked out")});
    return {{"lm", matches}};
}

} // namespace

CallHandlers stayCallHandlers()
{
    // Each character of `extra_flag` is a mark of the stay. Sets the one at position ?2, counted from 1.
    const auto setStayMark =
        runSql("update master_base set extra_flag = substr(extra_flag, 1, ?2 - 1) || ?1 || substr(extra_flag, ?2 + 1) "
               "where id = ?3");
    return {
        {"fMasterFacadeService.statReserve1", statReserve1},
        {"fMasterFacadeService.listReserve1", listReserve1},
        {"fMasterFacadeService.findByMasterId", findByMasterId},
        {"fMasterFacadeService.findHistoryByMasterId", findByMasterId},
        {"fMasterFacadeService.findAbstractByMasterId", findByMasterId},
        {"fMasterFacadeService.findMasterBaseInHotel", findMasterBaseInHotel},
        {"fMasterFacadeService.saveWalkIn", saveWalkIn},
        {"fMasterFacadeService.quickCheckIn", quickCheckIn},
        {"fMasterFacadeService.listDetailResrvListDtoForMasterQuick", listGroupCheckInRooms},
        {"fMasterFacadeService.listMasterGuestByPolice", listMasterGuestByPolice},
        {"fMasterFacadeService.updateMaster", updateMaster},
        {"fMasterFacadeService.saveHMaster", saveHMaster},
        {"fMasterFacadeService.updateHMaster", saveHMaster},
        {"fMasterFacadeService.checkIn", checkIn},
        {"fMasterFacadeService.cancelCheckIn", cancelCheckIn},
        {"fMasterFacadeService.reCheckin", reCheckin},
        {"fMasterFacadeService.deleteMaster", deleteMaster},
        {"fMasterFacadeService.updatePoliceSendFlag", runSql("update master_base set is_send = ?2 where id = ?1")},
        // Removes the mark that asks for a deposit, because the user has seen the reminder.
        {"fMasterFacadeService.updateAbstractMasterBase",
         [](Call &call, Ignored, Ignored, const MasterBase &base) {
             call.database.run("update master_base set extra_flag = '0' || substr(extra_flag, 2) where id = ?",
                               {base.id.toDouble()});
         }},
        {"fMasterFacadeService.updateMasterExtraFlag", setStayMark},
        // In spite of its name, only returns a summary of the stay.
        {"masterFacadeService.updateMasterInfoStrByProc",
         returnCell("select guest.name || '  ' || stay.rmno || char(10) || strftime('%m-%d %H:%M', stay.arr) || "
                    "    ' - ' || strftime('%m-%d %H:%M', stay.dep) || char(10) || stay.remark "
                    "from master_base stay "
                    "join master_guest guest on guest.id = stay.id "
                    "where stay.id = ?1")},
        {"masterFacadeService.updateMasterExtraFlag", setStayMark},
        {"masterFacadeService.updateMasterBaseExtraFlag",
         runSql("update master_base set extra_flag = ?2 where id = ?1")},
        {"masterFacadeService.findMasterBaseByMasterBaseId",
         [](Call &call, const QString &id) { return call.database.first<MasterBase>("id = ?", {id}); }},
        {"masterGuestFacadeService.updateMasterGuestPicPhoto",
         runSql("update master_guest set photo_pic = ?2 where id = ?1")},
        {"fMasterFacadeService.listRsvRate",
         returnRows(
             "select * from rsv_rate where rsv_src_id = ?3 and rmtype = ?4 and ratecode = ?5 order by rsv_date, id")},
        {"fMasterFacadeService.updateRsvRateList",
         [](Call &call, Ignored, Ignored, const QVariantList &nights) {
             for (const auto &night : nights)
                 call.database.run("update rsv_rate set real_rate = ? where id = ?",
                                   {value(night, "realRate"), value(night, "id")});
             updateDisplayedPrices(call.database);
         }},
        {"superSystemFacadeService.findSearchCondition", searchStays},
    };
}
