#include "stays.h"

#include "base/date_parts.h"
#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_query.h"

// The practice hotel simulates the hotel's server for tests.
//
// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).
//
// If a call throws CallRejected, all its changes are undone. So reservations are saved first, and checked afterwards.

namespace {

// Updates the number of rooms of a reservation. A room with a number or a guest has its own stay. The other rooms are
// only counted: each block contains a number of rooms of the same type.
void updateReservedRoomCount(Call &call, const QVariant &reservation)
{
    const QString roomsInBlocks("(select total(rmnum) from rsv_src where accnt = ?1)");
    const QString roomsWithStay("(select count(*) from master_base room "
                                " where room.rsv_id = ?1 and room.id <> ?1 and room.master_id = room.id and "
                                "     room.sta not in (CANCELLED, NO_SHOW))");
    call.database.run("update master_base set rmnum = " + roomsInBlocks + " + " + roomsWithStay +
                          " where id = ?1 and sta = RESERVED",
                      {reservation});
    updateReservationDates(call, reservation.toDouble());
}
void updateRoomCountOfParentReservation(Call &call, double room)
{
    updateReservedRoomCount(call, call.database.queryValue("select rsv_id from master_base where id = ?", {room}));
}

// Copies a change of the reservation's guest data to the guest of a room. If the reservation has several rooms, this
// only applies to expected guests with the name that the reservation had before. A guest who has arrived is only
// changed if the reservation has no other room and the same document number.
void updateGuestFromReservation(Call &call, const MasterBase &room, const FMasterDto &savedReservation,
                                const FMasterDto &changedReservation)
{
    const auto guest = call.database.first<MasterGuest>("id = ?", {room.id.toDouble()}).value_or(MasterGuest());
    const auto &previousGuest = savedReservation.masterGuest;
    const bool isMainGuest = room.id == room.masterId;
    const bool isMainGuestOfOnlyRoom = isMainGuest && changedReservation.masterBase.rmnum == 1 &&
                                       changedReservation.masterBase.rsvClass != StayClass::GROUP;
    // A guest with a document or profile of their own isn't the person in the reservation, even if both had the same
    // name. If the name in the reservation changes, this guest keeps the old one.
    const bool hasOwnDocument = !guest.idNo.isEmpty() && guest.idNo != previousGuest.idNo;
    const bool hasOwnProfile = guest.profileId.orZero() > 0 && guest.profileId != previousGuest.profileId;
    const bool isReservationRenamed = previousGuest.name != changedReservation.masterGuest.name;
    const bool keepsOldName = isReservationRenamed && (hasOwnDocument || hasOwnProfile);
    const bool hasReservationName = guest.name == previousGuest.name && !keepsOldName;
    const bool hasReservationDocument = guest.idNo == changedReservation.masterGuest.idNo;
    const bool hasArrived = room.sta == StaySta::IN_HOUSE;
    const bool isGuestOfReservation =
        hasArrived ? (isMainGuestOfOnlyRoom && hasReservationDocument) : (isMainGuestOfOnlyRoom || hasReservationName);
    if (!isGuestOfReservation)
        return;
    auto changedGuest = guest;
    for (const auto &field : RecordType::of<MasterGuest>().ownFields()) {
        const auto roomValue = field.value(&guest), previousValue = field.value(&previousGuest),
                   newValue = field.value(&changedReservation.masterGuest);
        // If the guest of one of several rooms has no document number or profile yet, doesn't copy those of the
        // reservation. They may belong to another person.
        const bool isMissingIdentity = (field.name == "idNo" && guest.idNo.isEmpty()) ||
                                       (field.name == "profileId" && guest.profileId.orZero() == 0);
        const bool hasReservationChanged = previousValue != newValue;
        const bool isInheritedByRoom = roomValue == previousValue && !isMissingIdentity;
        const bool isCopied = isMainGuestOfOnlyRoom ? hasReservationChanged : isInheritedByRoom;
        if (isCopied)
            field.setValue(&changedGuest, newValue);
    }
    if (changedGuest != guest)
        call.database.save(changedGuest);
}

// Copies the changed fields of a reservation to the rooms whose guests haven't arrived yet. A field whose value already
// differed between the room and the reservation isn't changed. Only the main guest of a room gets the remark.
void copyReservationChangesToRooms(Call &call, const FMasterDto &savedReservation, const FMasterDto &changedReservation)
{
    const auto copyIfUnchanged = [](auto &roomValue, const auto &previous, const auto &newValue) {
        if (roomValue == previous)
            roomValue = newValue;
    };
    const auto copyTimeIfUnchanged = [](QDateTime &roomValue, const QDateTime &previous, const QDateTime &newValue) {
        if (roomValue.isValid() && newValue.isValid() && roomValue.time() == previous.time())
            roomValue = dateTimeAt(roomValue.date(), newValue.time());
    };
    // Also the guests who share a room with a guest of the reservation.
    const auto expectedGuests =
        call.database.find<MasterBase>("sta = RESERVED and id <> :reservation and "
                                       "    master_id in (select id from master_base where rsv_id = :reservation)",
                                       {changedReservation.masterBase.id.toDouble()});
    for (const auto &savedRoom : expectedGuests) {
        auto room = savedRoom;
        const bool isMainGuest = room.id == room.masterId;
        QList textFields{&MasterBase::rsvMan, &MasterBase::mobile, &MasterBase::salesman};
        if (isMainGuest)
            textFields << &MasterBase::remark;
        for (const auto field : textFields)
            copyIfUnchanged(room.*field, savedReservation.masterBase.*field, changedReservation.masterBase.*field);
        for (const auto field : {&MasterBase::arr, &MasterBase::cutoffDate})
            copyTimeIfUnchanged(room.*field, savedReservation.masterBase.*field, changedReservation.masterBase.*field);
        // The hotel keeps the room until `cutoffDate`, which is on the day of arrival or the next day. Its time was
        // copied above. The guest of this room may arrive on another day than the others, so the days are counted from
        // the room's own arrival date.
        const auto &deadline = changedReservation.masterBase.cutoffDate;
        const bool isDeadlineChanged = deadline != savedReservation.masterBase.cutoffDate;
        const bool hasReservationDeadline = deadline.time() == room.cutoffDate.time();
        if (isDeadlineChanged && hasReservationDeadline) {
            const auto daysAfterArrival = changedReservation.masterBase.arr.date().daysTo(deadline.date());
            room.cutoffDate = dateTimeAt(room.arr.date().addDays(daysAfterArrival), deadline.time());
        }
        // The rooms of a block leave at its time of departure.
        for (const auto &block : changedReservation.rsvSrcList)
            for (const auto &savedBlock : savedReservation.rsvSrcList) {
                const bool isBlockOfRoom = block.id == room.masterRsvSrcId && savedBlock.id == block.id;
                if (isBlockOfRoom)
                    copyTimeIfUnchanged(room.dep, savedBlock.rsvDepDate, block.rsvDepDate);
            }
        if (room != savedRoom)
            call.database.save(room);
        updateGuestFromReservation(call, room, savedReservation, changedReservation);
    }
    const auto arrivedMainGuests = call.database.find<MasterBase>("sta = IN_HOUSE and rsv_id = ? and master_id = id",
                                                                  {changedReservation.masterBase.id.toDouble()});
    for (const auto &room : arrivedMainGuests)
        updateGuestFromReservation(call, room, savedReservation, changedReservation);
}

std::optional<FMasterDto> writeReservation(Call &call, FMasterDto &reservation)
{
    const auto savedReservation = loadStay(call.database, reservation.masterBase.id.orZero(), WithoutLinkedStays);
    const auto savedBase = savedReservation ? std::optional(savedReservation->masterBase) : std::nullopt;
    const bool isNew = !savedBase;
    if (isNew && !reservation.rsvSrcList.isEmpty()) { // A reservation displays the data of its first block.
        reservation.masterBase.rmtype = reservation.rsvSrcList[0].rmtype;
        reservation.masterBase.realRate = reservation.rsvSrcList[0].realRate;
    }
    const auto id = saveStay(call, reservation);
    // The `rsv_id` of a reservation is its own id.
    call.database.run("update master_base set rsv_id = id, rsv_no = 'R' || id where id = ?", {id});
    const auto &base = reservation.masterBase;
    // Each sales channel and promotion has a quota of rooms.
    const bool needsNewQuota = isNew || savedBase->channel != base.channel || savedBase->mktactCode != base.mktactCode;
    QList<NightRange> alreadySoldNights; // of each block; they need no other free rooms
    for (auto &block : reservation.rsvSrcList) {
        const auto savedBlock = call.database.first<RsvSrc>("id = ?", {block.id.orZero()});
        block.accnt = id;
        call.database.save(block);
        setNightPrices(call, block.id.toDouble());
        const bool isAlreadySold = !needsNewQuota && savedBlock && savedBlock->rmtype == block.rmtype &&
                                   savedBlock->ratecode == block.ratecode && savedBlock->rmnum >= block.rmnum;
        alreadySoldNights << (isAlreadySold ? NightRange{savedBlock->rsvArrDate.date(), savedBlock->rsvDepDate.date()}
                                            : NightRange());
    }
    if (savedReservation)
        copyReservationChangesToRooms(call, *savedReservation, reservation);
    // Check all blocks after saving, because one may need the rooms that another has just released.
    for (int i = 0; i < alreadySoldNights.size(); ++i) {
        const auto &block = reservation.rsvSrcList[i];
        requireSellableNights(call, base, block.rmtype, block.ratecode, block.rsvArrDate, block.rsvDepDate,
                              alreadySoldNights[i]);
    }
    updateReservedRoomCount(call, id);
    return loadStay(call.database, id);
}

std::optional<FMasterDto> saveReserve(Call &call, Ignored, Ignored, FMasterDto reservation)
{
    reservation.masterBase.bizDate = call.hotel.businessDate();
    reservation.masterStalog.rsvUser = call.session->userCode;
    reservation.masterStalog.rsvDatetime = QDateTime::currentDateTime();
    return writeReservation(call, reservation);
}

std::optional<FMasterDto> updateReserve(Call &call, Ignored, Ignored, FMasterDto reservation)
{
    if (!call.database.first<MasterBase>("id = ?", {reservation.masterBase.id.toDouble()}))
        throw CallRejected{call.localized("没有这个预订", "There is no such reservation")};
    return writeReservation(call, reservation);
}

CallRejected createNotReservedError(const Call &call)
{
    return {call.localized("该房间已不是预订状态", "This room is no longer reserved")};
}

void copyBlockToStay(const RsvSrc &block, MasterBase &stay)
{
    stay.rsvId = block.accnt;
    stay.masterRsvSrcId = block.id;
    stay.rmtype = block.rmtype;
    stay.upRmtype = block.upRmtype;
    setArrivalAndHoldDeadline(stay, block.rsvArrDate);
    stay.dep = block.rsvDepDate;
    stay.ratecode = block.ratecode;
    stay.ratecodeCategory = block.ratecodeCategory;
    stay.rackRate = block.rackRate;
    stay.negoRate = block.negoRate;
    stay.realRate = block.realRate;
    stay.dscReason = block.dscReason;
    stay.packages = block.packages;
}

// Creates a stay for a room that was only counted in a block. The block then counts one room less. `row` is the room in
// the client's list of reserved rooms. If it already has a stay, only returns the id of this stay.
double createStayForBlockRoom(Call &call, const ResrvListDto &row)
{
    // If another user has returned the room to its block meanwhile, the stay was deleted, and the room needs a new one.
    const bool wasReturnedToBlock =
        call.database.queryBool("select 1 from master_base where id = ? and sta = DELETED", {row.id.toDouble()});
    if (row.id.orZero() > 0 && !wasReturnedToBlock)
        return row.id.toDouble();
    const auto block = call.database.first<RsvSrc>("id = ? and rmnum > 0", {row.masterRsvSrcId.toDouble()});
    if (!block)
        throw CallRejected{call.localized("该预留已没有房间", "This block has no room left")};
    auto stay = *loadStay(call.database, block->accnt.toDouble(), WithoutLinkedStays); // a copy of the reservation
    stay.rsvSrcList.clear();
    auto &base = stay.masterBase;
    // Without ids, saveStay() creates a new stay.
    base.id = base.masterId = stay.masterGuest.id = stay.masterStalog.id = stay.masterSub.id = 0;
    copyBlockToStay(*block, base);
    if (base.rsvClass == StayClass::GROUP) { // only the reservation has this class, its rooms refer to it
        base.rsvClass = StayClass::ORDINARY;
        base.grpAccnt = block->accnt;
    }
    base.rmnum = 1;
    base.rmno = "";
    base.charge = base.pay = 0;
    auto &guest = stay.masterGuest;
    // The guest who booked gets one room; the guests of the other rooms aren't known yet.
    const bool hasOtherName = !row.name.isEmpty() && row.name != guest.name;
    const bool isGuestInOtherRoom =
        call.database.queryBool("select 1 from master_base room "
                                "join master_guest guest on guest.id = room.id "
                                "where room.rsv_id = :reservation and room.id <> :reservation and guest.id_no = :id_no",
                                {block->accnt.toDouble(), guest.idNo});
    if (hasOtherName || isGuestInOtherRoom) {
        guest.idNo = "";
        guest.profileId = 0;
    }
    if (!row.name.isEmpty())
        guest.name = row.name;
    const auto id = saveStay(call, stay);
    // The nights keep the prices that they had in the block.
    call.database.run("insert into rsv_rate(master_id, rsv_src_id, rsv_date, ratecode, nego_rate, real_rate) "
                      "select :stay, :stay, rsv_date, ratecode, nego_rate, real_rate "
                      "from rsv_rate "
                      "where rsv_src_id = :block and type = NIGHT_PRICE",
                      {id, block->id.toDouble()});
    setNightPrices(call, id);
    call.database.run("update rsv_src set rmnum = rmnum - 1, modify_user = ?, modify_datetime = now() where id = ?",
                      {call.session->userCode, block->id.toDouble()});
    return id;
}

// Whether the user has entered a guest for the room. Its guest data then differs from that of the reservation. Fields
// that are empty in the room are ignored, because the reservation may have been completed later.
bool isRoomGuestEntered(HotelDatabase &database, double id)
{
    const auto guestOf = [&](const char *idColumn) {
        return database
            .first<MasterGuest>(QStringLiteral("id = (select %1 from master_base where id = ?)").arg(idColumn), {id})
            .value_or(MasterGuest());
    };
    const auto roomGuest = guestOf("id"), reservationGuest = guestOf("rsv_id");
    const MasterGuest emptyGuest;
    return std::ranges::any_of(RecordType::of<MasterGuest>().ownFields(), [&](const auto &field) {
        const auto roomValue = field.value(&roomGuest);
        return roomValue != field.value(&emptyGuest) && roomValue != field.value(&reservationGuest);
    });
}

// Deletes the stay of a room, so that the room is only counted in its block again. Does nothing if the stay has a guest
// or other data that differs from the reservation.
void returnRoomToBlock(Call &call, double id)
{
    const auto summary = staySummaryTexts(call.database, id);
    const bool hasServices =
        std::ranges::any_of(summary, [](const QVariant &text) { return !text.toString().isEmpty(); });
    const bool isSameAsInBlock = call.database.queryBool(
        "select 1 from master_base room "
        "join master_base reservation on reservation.id = room.rsv_id "
        "join rsv_src block on block.id = room.master_rsv_src_id "
        "where room.id = ? and room.id <> reservation.id and room.remark = reservation.remark and "
        "    room.amenities in ('', reservation.amenities) and room.member_no in ('', reservation.member_no) and "
        "    room.packages = block.packages and room.rmtype = block.rmtype and "
        "    date(room.arr) = date(block.rsv_arr_date) and date(room.dep) = date(block.rsv_dep_date) and "
        "    room.ratecode = block.ratecode and coalesce(room.link_id, 0) = 0 and "
        // Nobody shares the room, and nothing is on its folio.
        "    not exists (select 1 from master_base where master_id = room.id and id <> room.id) and "
        "    not exists (select 1 from account where accnt = room.id) and "
        "    not exists (select 1 from accredit where accnt = room.id) and "
        // No night has another price than in the block.
        "    not exists (select 1 from rsv_rate night "
        "                where night.rsv_src_id = room.id and type = NIGHT_PRICE and "
        "                    not exists (select 1 from rsv_rate "
        "                                where rsv_src_id = block.id and type = NIGHT_PRICE and "
        "                                    date(rsv_date) = date(night.rsv_date) and "
        "                                    real_rate + 0 = night.real_rate + 0))",
        {id});
    if (hasServices || isRoomGuestEntered(call.database, id) || !isSameAsInBlock)
        return;
    call.database.run("update rsv_src set rmnum = rmnum + 1, modify_user = ?, modify_datetime = now() "
                      "where id = (select master_rsv_src_id from master_base where id = ?)",
                      {call.session->userCode, id});
    call.database.run("update master_base set sta = DELETED, rsv_id = 0, grp_accnt = 0, master_rsv_src_id = 0 "
                      "where id = ?",
                      {id});
}

// Assigns a number to a reserved room, or removes it if `rmno` is empty. Returns the id of the room's stay.
double assignRoomNumber(Call &call, const ResrvListDto &row, const QString &rmno)
{
    const auto id = createStayForBlockRoom(call, row);
    const auto room = loadMainStay(call, id);
    if (room.rmno == rmno)
        return id;
    if (room.sta != StaySta::RESERVED)
        throw createNotReservedError(call);
    call.database.run("update master_base set rmno = ? "
                      "where master_id = ? and sta = RESERVED",
                      {rmno, room.id.toDouble()});
    if (rmno.isEmpty())
        returnRoomToBlock(call, id);
    else
        requireFreeRoom(call, id);
    return id;
}

// Returns the stay of the guest with the name in `row` if the guest has no room number yet. If there is none and all
// rooms of the block have stays, returns the stay of another guest. Otherwise returns 0, and the room gets a new stay.
double findStayWithoutRoomNumber(Call &call, const ResrvListDto &row)
{
    const QString hasSameName("guest.name = :name"), isBlockUsedUp("block.rmnum = 0");
    return call.database
        .queryValue(
            "select room.id from master_base room "
            "join master_guest guest on guest.id = room.id "
            "join rsv_src block on block.id = room.master_rsv_src_id "
            "where block.id = :block and room.sta = RESERVED and room.rmno = '' and room.master_id = room.id and "
            "    (" +
                hasSameName + " or " + isBlockUsedUp + ") order by iif(" + hasSameName + ", 1, 2) limit 1",
            {row.masterRsvSrcId.toDouble(), row.name})
        .toDouble();
}

// Checks in the guests of reserved rooms. Returns the stay of the last room.
std::optional<FMasterDto> arrangeAndCheckIn(Call &call, Ignored, Ignored, const QVariantList &rooms)
{
    double id = 0;
    for (const auto &room : rooms) {
        auto row = toRecord<ResrvListDto>(room);
        const bool hasStay = row.id > 0;
        if (!hasStay)
            row.id = findStayWithoutRoomNumber(call, row);
        id = assignRoomNumber(call, row, row.rmno);
        checkInReservedStay(call, id);
        markPoliceRecordsCheckedIn(call, row.valueMap);
    }
    return loadStay(call.database, id);
}

void saveOrUpdateArrangedRooms(Call &call, Ignored, Ignored, const QVariantList &rooms)
{
    for (const auto &room : rooms) {
        const auto row = toRecord<ResrvListDto>(room);
        assignRoomNumber(call, row, row.rmno);
    }
}

// Assigns free rooms of the reserved type, clean ones first, to rows without a room number. If none is free, the row
// stays without a number.
void autoArrangeRooms(Call &call, Ignored, Ignored, const QVariantList &rooms)
{
    for (const auto &room : rooms) {
        const auto row = toRecord<ResrvListDto>(room);
        if (!row.rmno.isEmpty())
            continue;
        const auto freeRoom =
            call.database.queryValue("select code from room_now where rmtype = ?1 and " + isRoomFreeSql() +
                                         " order by room_sta <> CLEAN, room_sta, code limit 1",
                                     {row.rmtype, row.arr, row.dep});
        if (freeRoom.isValid())
            assignRoomNumber(call, row, freeRoom.toString());
    }
}

// Cancels the rooms that match `roomCondition`, an SQL condition on master_base, in which ?1 is the reservation. Also
// stores their ids, so that they can be restored together with the reservation. If no room matches, keeps the ids of an
// earlier cancellation.
void cancelRooms(Call &call, double reservation, const QString &newStatus, const QString &roomCondition)
{
    const auto runStatement = [&](const QString &statement) { call.database.run(statement, {reservation}); };
    runStatement("delete from cancelled_room where rsv_id = ?1 and exists (select 1 from master_base where " +
                 roomCondition + ')');
    runStatement("insert into cancelled_room select ?1, id from master_base where " + roomCondition);
    runStatement("update master_base set sta = '" + newStatus + "' where " + roomCondition);
}

// Returns a row for each block. `rmnum_display` is the number of its rooms, and how many of them have a stay: "5/2".
// 'sumery' is the server's spelling of "summary".
QVariantList listBlocks(Call &call, Ignored, Ignored, double id)
{
    return call.database.queryRowsWithFieldNames(
        "select block.id, 'sumery' as type, block.accnt as rsv_id, block.id as master_rsv_src_id, block.rmtype, "
        "    block.rmnum, (block.rmnum + count(room.id)) || '/' || count(room.id) as rmnum_display, "
        "    block.rsv_arr_date as arr, block.rsv_dep_date as dep, block.real_rate "
        "from rsv_src block "
        "left join master_base room on room.master_rsv_src_id = block.id and room.sta <> CANCELLED "
        "where block.accnt = ? "
        "group by block.id",
        {id});
}

// Returns a row for each room. Within a block, rooms with a stay come first, then those that are only counted.
QVariantList listReservedRooms(Call &call, Ignored, Ignored, double id)
{
    return call.database.queryRowsWithFieldNames(
        // A block has at most 999 rooms.
        "with recursive counted(number) as (select 1 union all select number + 1 from counted where number < 999), "
        "room as ("
        "    select stay.id, stay.sta, stay.rsv_id, stay.master_rsv_src_id, stay.rmtype, stay.real_rate, stay.rmno, "
        "        guest.name, stay.arr, stay.dep, stay.charge, stay.pay "
        "    from master_base stay "
        "    join master_guest guest on guest.id = stay.id "
        "    where stay.rsv_id = :reservation and stay.id <> :reservation and stay.master_id = stay.id "
        // A row for each room that is only counted.
        "    union all select 0, reservation.sta, block.accnt, block.id, block.rmtype, block.real_rate, '', '', "
        "        block.rsv_arr_date, block.rsv_dep_date, 0, 0 "
        "    from rsv_src block "
        "    join counted on counted.number <= block.rmnum "
        "    join master_base reservation on reservation.id = block.accnt "
        "    where block.accnt = :reservation) "
        "select *, 'detail' as type, 1 as rmnum "
        "from room "
        "order by master_rsv_src_id, id = 0, rmno = '', rmno",
        {id});
}

// Returns the rooms of some blocks. A room with a number or a name may also be requested by its own id.
QVariantList listRoomsOfBlocks(Call &call, Ignored, Ignored, const QStringList &blocks)
{
    const auto isRequested = [&](const QVariant &id) { return blocks.contains(Num(id.toDouble()).toString()); };
    const auto reservations =
        call.database.queryRows(QStringLiteral("select accnt as id from rsv_src where id in (%1) "
                                               "union select rsv_id from master_base where id in (%1) and rsv_id > 0")
                                    .arg(blocks.join(',')));
    QVariantList rooms;
    for (const auto &reservation : reservations)
        for (const auto &room : listReservedRooms(call, {}, {}, value(reservation, "id").toDouble()))
            if (isRequested(value(room, "masterRsvSrcId")) || isRequested(value(room, "id")))
                rooms << room;
    return rooms;
}

// Deletes a block.
std::optional<FMasterDto> deleteRsvSrc(Call &call, Ignored, Ignored, double id)
{
    const auto accnt = call.database.queryValue("select accnt from rsv_src where id = ?", {id}).toDouble();
    const bool hasStays =
        call.database.queryBool("select 1 from master_base where master_rsv_src_id = ? and sta <> CANCELLED", {id});
    if (hasStays)
        throw CallRejected{call.localized("该预留已排房", "Rooms of this block are arranged already")};
    call.database.run("delete from rsv_src where id = ?", {id});
    updateReservedRoomCount(call, accnt);
    return loadStay(call.database, accnt);
}

// Saves the guest of a reserved room. A room that is only counted in `block` gets its own stay.
std::optional<FMasterDto> saveOrUpdateCheckInPeople(Call &call, Ignored, Ignored, FMasterDto stay, const QString &block)
{
    if (stay.isNew()) {
        ResrvListDto row;
        row.masterRsvSrcId = block;
        auto roomStay = *loadStay(call.database, createStayForBlockRoom(call, row), WithoutLinkedStays);
        roomStay.masterGuest = stay.masterGuest;
        // This timestamp was copied from the reservation. With it, the guest's record could seem to be outdated.
        roomStay.masterGuest.modifyDatetime = {};
        const auto id = saveStay(call, roomStay);
        copyGuestToReservation(call, id);
        return loadStay(call.database, id);
    }
    const bool wasReturnedToBlock = call.database.queryBool("select 1 from master_base where id = ? and sta = DELETED",
                                                            {stay.masterBase.id.toDouble()});
    if (wasReturnedToBlock)
        throw createNotReservedError(call);
    const auto id = saveStay(call, stay);
    setNightPrices(call, id);
    copyGuestToReservation(call, id);
    return loadStay(call.database, id);
}

} // namespace

void markNoShow(Call &call, double id)
{
    const QString businessDay("(select date(biz_date) from business_day)");
    const bool hasArrivedGuests =
        call.database.queryBool("select 1 from master_base "
                                "where rsv_id = ?1 and id <> ?1 and sta in (IN_HOUSE, LEFT_ACCOUNT_OPEN, CHECKED_OUT)",
                                {id});
    const bool hasLaterGuests = call.database.queryBool(
        "select 1 from master_base where rsv_id = ?1 and id <> ?1 and sta = RESERVED and date(arr) > " + businessDay,
        {id});
    const bool hasLaterBlocks = call.database.queryBool(
        "select 1 from rsv_src where accnt = ? and rmnum > 0 and date(rsv_arr_date) > " + businessDay, {id});
    const bool hasOtherGuests = hasArrivedGuests || hasLaterGuests || hasLaterBlocks;
    // Each room that was only counted in a block gets its own stay, so that it can be restored separately.
    if (hasOtherGuests)
        for (const auto &block : call.database.find<RsvSrc>("accnt = ? and date(rsv_arr_date) <= " + businessDay, {id}))
            for (int room = 0; room < block.rmnum; ++room) {
                ResrvListDto row;
                row.masterRsvSrcId = block.id.toString();
                createStayForBlockRoom(call, row);
            }
    auto noShowCondition = "sta = RESERVED and ?1 in (id, rsv_id, master_id) and date(arr) <= " + businessDay;
    if (hasOtherGuests) // the reservation itself stays valid
        noShowCondition += " and id <> ?1";
    // Releases the amounts that are held on the guests' cards.
    call.database.run("update accredit set tag = RELEASED "
                      "where tag = HELD and accnt in (select id from master_base where " +
                          noShowCondition + ')',
                      {id});
    const auto noShows = call.database.queryRows("select id from master_base where " + noShowCondition, {id});
    cancelRooms(call, id, StaySta::NO_SHOW, noShowCondition);
    for (const auto &stay : noShows)
        reselectMainGuest(call, value(stay, "id").toDouble());
    updateRoomCountOfParentReservation(call, id);
}

// Restores a cancelled stay or a no-show. It must pass the same checks as a new stay.
static void restoreStay(Call &call, double id)
{
    const auto stay = call.database.first<MasterBase>("id = ? and sta in (CANCELLED, NO_SHOW)", {id});
    if (!stay)
        return;
    call.database.run("update master_base set sta = RESERVED where id = ?", {id});
    reselectMainGuest(call, id);
    // The main guest may have moved to another room since the cancellation.
    call.database.run(
        "update master_base set (rmno, rmtype, up_rmtype) = "
        "    (select rmno, rmtype, up_rmtype from master_base main where main.id = master_base.master_id) "
        "where id = ?",
        {id});
    try {
        if (!loadMainStay(call, id).rmno.isEmpty())
            requireFreeRoom(call, id);
    } catch (const CallRejected &) {
        // Another guest has the room now. Expected guests lose their room number.
        if (loadMainStay(call, id).sta == StaySta::IN_HOUSE)
            throw;
        call.database.run("update master_base set rmno = '' "
                          "where sta = RESERVED and master_id = (select master_id from master_base where id = ?)",
                          {id});
    }
    const bool isWholeReservation = stay->rsvId == stay->id;
    if (!isWholeReservation) {
        setNightPrices(call, id);
        requireSellableNights(call, id);
        return;
    }
    for (const auto &block : call.database.find<RsvSrc>("accnt = ? and rmnum > 0", {id}))
        requireSellableNights(call, *stay, block.rmtype, block.ratecode, block.rsvArrDate, block.rsvDepDate);
}

// Saves a new reservation and assigns the given rooms to it.
static std::optional<FMasterDto> saveReserveFixedRmnos(Call &call, const QVariant &group, const QVariant &hotel,
                                                       const FMasterDto &reservation, const QString &rooms)
{
    auto saved = saveReserve(call, group, hotel, reservation);
    for (const auto &room : rooms.split(u',', Qt::SkipEmptyParts)) {
        ResrvListDto row;
        row.masterRsvSrcId = call.database
                                 .queryValue("select id from rsv_src "
                                             "where accnt = ? and rmtype = (select rmtype from room_no where code = ?)",
                                             {saved->masterBase.id.toDouble(), room})
                                 .toString();
        assignRoomNumber(call, row, room);
    }
    return loadStay(call.database, saved->masterBase.id.toDouble());
}

// Restores a reservation with the rooms that were cancelled together with it. If the reservation was a no-show, also
// restores rooms that were marked as no-shows one by one.
static void restoreReservation(Call &call, Ignored, Ignored, double id)
{
    const auto cancelledStays =
        call.database.queryRows("select :reservation as id "
                                "union select id from cancelled_room where rsv_id = :reservation "
                                // A room that was marked alone is stored under its own id.
                                "union select cancelled.id "
                                "from master_base reservation "
                                "join master_base room on room.rsv_id = reservation.id "
                                "join cancelled_room cancelled on cancelled.rsv_id = room.id "
                                "where reservation.id = :reservation and reservation.sta = NO_SHOW",
                                {id});
    for (const auto &stay : cancelledStays)
        restoreStay(call, value(stay, "id").toDouble());
    updateReservedRoomCount(call, id);
}

// Restores rooms with the stays of all their guests, the main guest first.
static void restoreRooms(Call &call, Ignored, Ignored, const QVariantList &ids)
{
    for (const auto &id : ids) {
        const auto cancelledSharers = call.database.queryRows(
            "select sharer.id from master_base requested "
            "join master_base sharer on sharer.master_id = requested.master_id and sharer.sta = requested.sta "
            "where requested.id = ? "
            "order by iif(sharer.id = sharer.master_id, 1, 2)",
            {id});
        for (const auto &stay : cancelledSharers)
            restoreStay(call, value(stay, "id").toDouble());
        updateRoomCountOfParentReservation(call, id.toDouble());
    }
}

CallHandlers reservationCallHandlers()
{
    return {
        {"fMasterFacadeService.saveReserve", saveReserve},
        {"fMasterFacadeService.saveReserveFixedRmnos", saveReserveFixedRmnos},
        {"fMasterFacadeService.updateReserve", updateReserve},
        {"fMasterFacadeService.deleteRsvSrc", deleteRsvSrc},
        {"fMasterFacadeService.listSumeryResrvListDtoByAccnt", listBlocks},
        {"fMasterFacadeService.listDetailResrvListDtoByAccnt", listReservedRooms},
        {"fMasterFacadeService.listDetailResrvListDtoByRsvSrcs", listRoomsOfBlocks},
        {"fMasterFacadeService.listSumeryResrvListDtoHistoryByAccnt", listBlocks},
        {"fMasterFacadeService.listDetailResrvListDtoHistoryByAccnt", listReservedRooms},
        {"fMasterFacadeService.saveOrUpdateArrangedRooms", saveOrUpdateArrangedRooms},
        {"fMasterFacadeService.arrangeAndCheckIn", arrangeAndCheckIn},
        {"fMasterFacadeService.autoArrangeRooms", autoArrangeRooms},
        {"fMasterFacadeService.saveOrUpdateCheckInPeople", saveOrUpdateCheckInPeople},
        {"fMasterFacadeService.cancelResrv",
         [](Call &call, Ignored, Ignored, double id) {
             const bool hasGuestInHouse = call.database.queryBool(
                 "select 1 from master_base where rsv_id = ?1 and id <> ?1 and sta = IN_HOUSE", {id});
             if (hasGuestInHouse)
                 throw CallRejected{
                     call.localized("已有客人入住，请取消其余房间",
                                    "Guests of this reservation are in the house. Cancel the other rooms")};
             constexpr auto isExpected = "?1 in (id, rsv_id) and sta = RESERVED";
             cancelRooms(call, id, StaySta::CANCELLED, isExpected);
         }},
        {"fMasterFacadeService.recoverResrv", restoreReservation},
        {"fMasterFacadeService.cancelResrvDetailSingle",
         [](Call &call, Ignored, Ignored, double id) {
             // Also cancels the guests who share the room of a main guest.
             call.database.run("update master_base set sta = CANCELLED "
                               "where (id = :stay or master_id = :stay) and sta = RESERVED",
                               {id});
             reselectMainGuest(call, id);
             updateRoomCountOfParentReservation(call, id);
             return loadStay(call.database, id);
         }},
        {"fMasterFacadeService.recoverResrvDetail", restoreRooms},
        // Lets the hotel change a reservation that the booking centre has controlled so far.
        {"masterFacadeService.updateUnlockedById", runSql("update master_base set locked = 'F' where id = ?3")},
    };
}
