#include "hotel_fixture.h"

#include "hotel/audit/audit_service.h"
#include "hotel/reservation/reservation.h"
#include "hotel/room/room.h"
#include "hotel/room/room_service.h"
#include "hotel/sales/market_activity.h"
#include "hotel/sales/market_activity_service.h"
#include "hotel/sales/messaging_sales_service.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_query.h"
#include "hotel/stay/stay_service.h"

#include <QTemporaryDir>

// Nights that are closed for sale can't be reserved in any way until they are opened again.
class SellingTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;

    FMasterDto stay; // the last reservation
    // Reserves a room of type SK, starting ten days after the business date. Returns the hotel's error message, or an
    // empty text.
    QString reserveOnChannel(const QString &channel, const QString &activity = "", int nights = 2)
    {
        stay = {};
        auto &base = stay.masterBase;
        base.sta = StaySta::RESERVED;
        base.rsvClass = StayClass::ORDINARY;
        base.channel = channel;
        base.mktactCode = activity;
        base.rmnum = 1;
        RsvSrc block;
        block.rmtype = "SK";
        block.ratecode = "RACK";
        block.rmnum = 1;
        base.arr = block.rsvArrDate = hotel->businessDate().addDays(10);
        base.dep = block.rsvDepDate = base.arr.addDays(nights);
        stay.rsvSrcList = {block};
        stay = callAndWait(FMasterFacadeService::saveReserve, stay, QString("F"));
        return lastServerError;
    }
    // Returns the number of rooms of a type that can still be sold, from `from` days after the business date.
    int countSellableRooms(const QString &rmtype, int from, int nights = 1)
    {
        RateQueryDto query;
        query.arr = hotel->businessDate().addDays(from);
        query.dateDayCount = nights;
        for (const auto &row : callAndWait(FRoomFacadeService::rateQuery, query))
            if (value(row, "rmtype") == rmtype)
                return value(row, "sellable").toInt();
        return 0;
    }
    QString reserveRooms(const QString &rmtype, int rooms, int from, int nights)
    {
        stay = {};
        auto &base = stay.masterBase;
        base.sta = StaySta::RESERVED;
        base.rsvClass = rooms > 1 ? StayClass::GROUP : StayClass::ORDINARY;
        RsvSrc block;
        block.rmtype = rmtype;
        block.ratecode = "RACK";
        block.rmnum = rooms;
        base.arr = block.rsvArrDate = hotel->businessDate().addDays(from).addSecs(15 * 3600);
        base.dep = block.rsvDepDate = hotel->businessDate().addDays(from + nights).addSecs(12 * 3600);
        stay.rsvSrcList = {block};
        stay = callAndWait(FMasterFacadeService::saveReserve, stay, QString("F"));
        return lastServerError;
    }
    QString moveDeparture(int night)
    {
        auto changedStay = stay;
        changedStay.masterBase.dep = changedStay.rsvSrcList[0].rsvDepDate = stay.masterBase.arr.addDays(night);
        callAndWait(FMasterFacadeService::updateReserve, changedStay, QString("F"));
        return lastServerError;
    }
    // Close, open or limit the online sale of all products with room type SK, starting `from` days after the business
    // date.
    void closeOnlineSale(int from = 0) { changeOnlineSale("T", {}, from); }
    void openOnlineSale(int from = 0) { changeOnlineSale("F", {}, from); }
    void limitOnlineSale(int rooms) { changeOnlineSale({}, QString::number(rooms), 0); }
    void changeOnlineSale(const QString &isClosed, const QString &rooms, int from)
    {
        QList<RoomDailyDto> rules;
        for (const auto *product : {"SKA", "SKB", "SKC", "SKD"})
            for (int day = 1; day <= 7; ++day) {
                RoomDailyDto rule;
                rule.productCode = product;
                rule.weekDay = QString::number(day);
                rule.isCloseFlag = isClosed;
                rule.saleNum = rooms;
                rule.beginDate = hotel->businessDate().addDays(from);
                rule.endDate = hotel->businessDate().addDays(30);
                rules << rule;
            }
        callAndWait(WechatRmsumFacade::updateRmsta, QString("OTA"), QString("ROOM"), rules);
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path())); }

    void closedChannelRefusesReservation()
    {
        QCOMPARE(reserveOnChannel("OTA"), "");
        closeOnlineSale();
        QVERIFY(reserveOnChannel("OTA").contains("SK"));
        QCOMPARE(reserveOnChannel("PHO"), "");
        openOnlineSale();
        QCOMPARE(reserveOnChannel("OTA"), "");
        limitOnlineSale(2);
        QVERIFY(reserveOnChannel("OTA").contains("SK")); // two rooms are already sold online
        limitOnlineSale(9);
    }

    void stayIsExtendedOnlyIntoOpenNights()
    {
        QCOMPARE(reserveOnChannel("OTA"), "");
        closeOnlineSale(12);
        QVERIFY(moveDeparture(3).contains("SK"));
        closeOnlineSale();
        openOnlineSale(12);
        QCOMPARE(moveDeparture(3), ""); // only the additional night has to be open for sale
        const auto id = stay.masterBase.id;
        callAndWait(FMasterFacadeService::cancelResrv, id, QString(), QString(), QString("F"));
        callAndWait(FMasterFacadeService::recoverResrv, id, QString("F"));
        QVERIFY(lastServerError.contains("SK"));
        openOnlineSale();
        callAndWait(FMasterFacadeService::recoverResrv, id, QString("F"));
        QCOMPARE(lastServerError, "");
    }

    // Each night has its own limit, independent of the nights before and after it.
    void roomTypeIsNotOversold()
    {
        const int rooms = countSellableRooms("SU", 40, 9);
        QVERIFY(rooms > 1);
        for (int day = 40; day < 49; day += 3)
            QCOMPARE(reserveRooms("SU", rooms - 1, day, 3), "");
        QCOMPARE(countSellableRooms("SU", 40, 9), 1);
        QVERIFY(reserveRooms("SU", 2, 44, 1).contains("SU"));
        hotel->database.run("update room_type set over_quan = 1 where code = 'SU'");
        QCOMPARE(reserveRooms("SU", 2, 44, 1), "");
        QCOMPARE(countSellableRooms("SU", 44), 0);
        hotel->database.run(
            "insert into rsv_limit(occ_date, rmtype, overbook_num) select date(biz_date, '44 days'), 'SU', "
            "3 from business_day");
        QCOMPARE(countSellableRooms("SU", 44), 2);
        // The hotel has a limit for all room types together, with only one room left.
        const auto freeRoomsOfHotel =
            hotel->database.queryValue("select sum(free) from free_room where day = (select date(biz_date, '44 "
                                       "days') from business_day)");
        hotel->database.run("update house_limit set is_controlled = 'T', number = 1 - ?", {freeRoomsOfHotel});
        QCOMPARE(countSellableRooms("SU", 44), 1);
        QVERIFY(reserveRooms("SK", 2, 44, 1).contains("SK"));
        hotel->database.run("update house_limit set is_controlled = 'F'");
    }

    // A reservation has two blocks: all suites for one night, and all suites for the next night. Both blocks are moved
    // by a day at once.
    void movedBlocksDoNotConflictWithEachOther()
    {
        const int rooms = countSellableRooms("SU", 60, 3);
        QCOMPARE(reserveRooms("SU", rooms, 60, 1), "");
        auto block = stay.rsvSrcList[0];
        block.id = 0;
        block.rsvArrDate = block.rsvArrDate.addDays(1);
        block.rsvDepDate = stay.masterBase.dep = block.rsvDepDate.addDays(1);
        stay.rsvSrcList << block;
        const auto saveReservation = [&] {
            stay = callAndWait(FMasterFacadeService::updateReserve, stay, QString("F"));
            return lastServerError;
        };
        QCOMPARE(saveReservation(), "");
        for (auto &reservedBlock : stay.rsvSrcList) {
            reservedBlock.rsvArrDate = reservedBlock.rsvArrDate.addDays(1);
            reservedBlock.rsvDepDate = reservedBlock.rsvDepDate.addDays(1);
        }
        QCOMPARE(saveReservation(), "");
        // Without the first block, the reservation begins a day later.
        const auto remainingReservation = callAndWait(FMasterFacadeService::deleteRsvSrc, stay.rsvSrcList[0].id);
        QCOMPARE(remainingReservation.masterBase.arr, stay.rsvSrcList[1].rsvArrDate);
    }

    // A restored stay gets its former room, or another one of the same type.
    void reinstatedStayKeepsRoomUnlessTaken_data()
    {
        QTest::addColumn<bool>("isNoShow"); // whether the guest didn't come; otherwise the reservation is cancelled
        QTest::addColumn<bool>("isSold");   // whether the room number has been sold meanwhile
        QTest::newRow("cancelled") << false << false;
        QTest::newRow("cancelled, and its number is sold") << false << true;
        QTest::newRow("no-show") << true << false;
        QTest::newRow("no-show, and its number is sold") << true << true;
    }
    void reinstatedStayKeepsRoomUnlessTaken()
    {
        QFETCH(bool, isNoShow);
        QFETCH(bool, isSold);
        QCOMPARE(reserveRooms("ST", 1, 0, 1), "");
        const auto reservation = stay.masterBase.id;
        ResrvListDto row;
        row.masterRsvSrcId = stay.rsvSrcList[0].id.toString();
        row.rmno =
            hotel->database
                .queryValue("select code from room_now where occ_sta = 'V' and room_sta = 'R' and rmtype = 'ST' and "
                            "code not in (select rmno from master_base where sta = 'R')")
                .toString();
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{row});
        QCOMPARE(lastServerError, "");
        const Num room = hotel->database.queryValue("select max(id) from master_base").toDouble();
        if (isNoShow)
            for (const auto &id : {room, reservation})
                callAndWait(FAuditFacadeService::noshowAndSettleNoArrCredit, QVariantList{id.toDouble()});
        else
            callAndWait(FMasterFacadeService::cancelResrv, reservation, QString(), QString(), QString("F"));
        if (isSold)
            hotel->database.run(
                "insert into master_base(id, master_id, rmno, sta, arr, dep) select 99002, 99002, rmno, "
                "'I', arr, dep from master_base where id = ?",
                {room.toDouble()});
        callAndWait(FMasterFacadeService::recoverResrv, reservation, QString("F"));
        QCOMPARE(lastServerError, "");
        const auto reinstatedStay = callAndWait(FMasterFacadeService::findByMasterId, room)->masterBase;
        QCOMPARE(reinstatedStay.sta, StaySta::RESERVED);
        QCOMPARE(reinstatedStay.rmno, isSold ? "" : row.rmno);
        hotel->database.run("delete from master_base where id in (99002, ?)", {room.toDouble()});
    }

    // The arrival and the name of a reservation are changed. The changes also apply to its rooms that already have a
    // number or a guest.
    void reservationChangesApplyToItsRooms()
    {
        QCOMPARE(reserveRooms("ST", 3, 5, 2), "");
        const auto id = stay.masterBase.id.toDouble();
        const auto saveReservation = [&] {
            stay = callAndWait(FMasterFacadeService::updateReserve, stay, QString("F"));
            return lastServerError;
        };
        auto &base = stay.masterBase;
        auto &guest = stay.masterGuest;
        base.rsvMan = guest.name = "Ann";
        base.mobile = guest.mobile = "1";
        guest.idNo = "P1";
        base.cutoffDate = base.arr.addSecs(3600);
        QCOMPARE(saveReservation(), "");
        const auto assignRoom = [&](const QString &room, const QString &name, Num roomId = 0) {
            ResrvListDto row;
            row.id = roomId;
            row.masterRsvSrcId = stay.rsvSrcList[0].id.toString();
            row.rmno = room;
            row.name = name;
            callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{row});
            return hotel->database.queryValue("select max(id) from master_base").toDouble();
        };
        const auto freeRooms =
            hotel->database.queryRows("select code from room_now where occ_sta = 'V' and rmtype = 'ST' and code "
                                      "not in (select rmno from master_base where sta = 'R') limit 2");
        const auto roomWithNumber = assignRoom(value(freeRooms[0], "code").toString(), {});
        const auto roomWithGuest = assignRoom({}, "Bob");
        hotel->database.run("update master_base set arr = date(arr, '+1 day') || substr(arr, 11) where id = ?",
                            {roomWithGuest});

        stay = *callAndWait(FMasterFacadeService::findByMasterId, Num(id));
        base.rsvMan = guest.name = "Anna";
        base.mobile = guest.mobile = "2";
        guest.idNo = "P2";
        base.remark = "late";
        base.arr.setTime({23, 0});
        base.cutoffDate.setTime({23, 30});
        stay.rsvSrcList[0].rsvDepDate.setTime({14, 0});
        QCOMPARE(saveReservation(), "");
        const auto roomData = [&](double roomId) {
            return hotel->database
                .queryValue(
                    "select printf('guest %s %s %s, booker %s %s, %s, arrives %s, held until %s, leaves %s, %d days "
                    "later', g.name, g.mobile, g.id_no, rsv_man, m.mobile, m.remark, strftime('%H:%M', arr), "
                    "strftime('%H:%M', cutoff_date), strftime('%H:%M', dep), julianday(date(arr)) - "
                    "julianday(date(?2))) from master_base m join master_guest g on g.id = m.id where m.id = ?1",
                    {roomId, stay.masterBase.arr})
                .toString();
        };
        QCOMPARE(roomData(roomWithNumber),
                 "guest Anna 2 P2, booker Anna 2, late, arrives 23:00, held until 23:30, leaves 14:00, 0 days later");
        QCOMPARE(roomData(roomWithGuest),
                 "guest Bob 1 , booker Anna 2, late, arrives 23:00, held until 23:30, leaves 14:00, 1 days later");

        // If the number of the first room is removed, the block has one more unassigned room. The second room isn't
        // returned to the block, because Bob is its guest.
        const auto unassignedRooms = [&] {
            return hotel->database.queryValue("select rmnum from rsv_src where accnt = ?", {id}).toInt();
        };
        const auto statusOfFirstRoom = [&] {
            return hotel->database.queryValue("select sta from master_base where id = ?", {roomWithNumber}).toString();
        };
        QCOMPARE(unassignedRooms(), 1);
        QCOMPARE(statusOfFirstRoom(), StaySta::RESERVED);
        assignRoom({}, {}, roomWithNumber);
        assignRoom(value(freeRooms[1], "code").toString(), "Bob", roomWithGuest);
        assignRoom({}, "Bob", roomWithGuest);
        QCOMPARE(unassignedRooms(), 2);
        QCOMPARE(statusOfFirstRoom(), StaySta::DELETED);
        // A colleague's list is outdated and still contains the first room. The colleague can assign a number to it
        // nevertheless.
        assignRoom(value(freeRooms[1], "code").toString(), {}, roomWithNumber);
        QCOMPARE(lastServerError, "");
        QCOMPARE(unassignedRooms(), 1);
        QCOMPARE(statusOfFirstRoom(), StaySta::DELETED);

        // If the arrival is a day later, the room is also held a day longer.
        hotel->database.run("update rsv_src set rsv_arr_date = datetime(rsv_arr_date, '+1 day') where accnt = ?", {id});
        const auto isCutoffOnArrivalDay = "select date(cutoff_date) = date(arr) from master_base where id = ?";
        const auto laterRoom = assignRoom({}, "Cleo");
        QCOMPARE(hotel->database.queryValue(isCutoffOnArrivalDay, {laterRoom}).toInt(), 1);

        // A guest with a document isn't renamed together with the person who booked.
        hotel->database.run("update master_guest set id_no = 'P3' where id = ?", {laterRoom});
        for (const auto *name : {"Cleo", "Dora"}) {
            stay = *callAndWait(FMasterFacadeService::findByMasterId, Num(id));
            guest.name = name;
            QCOMPARE(saveReservation(), "");
        }
        QVERIFY(roomData(laterRoom).startsWith("guest Cleo "));

        // Each room is held until 2:00 in the night after its arrival.
        stay = *callAndWait(FMasterFacadeService::findByMasterId, Num(id));
        base.cutoffDate = QDateTime(base.arr.date().addDays(1), {2, 0});
        QCOMPARE(saveReservation(), "");
        const auto cutoffSummary =
            "select total(cutoff_date = date(arr, '+1 day') || ' 02:00:00') || '/' || count(*) from "
            "master_base where rsv_id = ?1 and sta = 'R'";
        QCOMPARE(hotel->database.queryValue(cutoffSummary, {id}).toString(), "4.0/4");
        // The data of a guest contains a number plate. When the room number is removed, the stay and this data are
        // kept.
        const auto lastRoom =
            hotel->database.queryValue("select id from master_base where rsv_id = ? and rmno <> '' and sta = 'R'", {id})
                .toDouble();
        hotel->database.run("update master_guest set plate_no = 'B 123' where id = ?", {lastRoom});
        assignRoom({}, {}, lastRoom);
        QCOMPARE(hotel->database.queryValue("select sta || rmno from master_base where id = ?", {lastRoom}).toString(),
                 "R"); // reserved, without a number
    }

    // A single room can be changed in its own form or in that of the reservation.
    void singleRoomAndReservationStayInSync()
    {
        QCOMPARE(reserveRooms("ST", 1, 5, 2), "");
        const auto reservation = stay.masterBase.id;
        ResrvListDto row;
        row.masterRsvSrcId = stay.rsvSrcList[0].id.toString();
        row.name = "Ann";
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{row});
        const Num room = hotel->database.queryValue("select max(id) from master_base").toDouble();
        const auto isArrivalSynced = [&](Num editedId, Num otherId, int hour) {
            stay = *callAndWait(FMasterFacadeService::findByMasterId, editedId);
            stay.masterBase.arr.setTime({hour, 0});
            stay.masterBase.cutoffDate = stay.masterBase.arr.addSecs(7200);
            if (editedId == room)
                callAndWait(FMasterFacadeService::updateMaster, stay);
            else
                callAndWait(FMasterFacadeService::updateReserve, stay, QString("F"));
            const auto otherStay = callAndWait(FMasterFacadeService::findByMasterId, otherId)->masterBase;
            return otherStay.arr == stay.masterBase.arr && otherStay.cutoffDate == stay.masterBase.cutoffDate;
        };
        QVERIFY(isArrivalSynced(room, reservation, 23));
        QVERIFY(isArrivalSynced(reservation, room, 21));
    }

    // A colleague has assigned the only room since the reservation was loaded. Saving it would reserve a second room.
    void outdatedReservationIsRefused()
    {
        QCOMPARE(reserveRooms("ST", 1, 5, 2), "");
        stay.rsvSrcList[0].modifyDatetime = stay.rsvSrcList[0].modifyDatetime.addSecs(-9);
        hotel->database.run("update rsv_src set modify_datetime = ? where accnt = ?",
                            {stay.rsvSrcList[0].modifyDatetime, stay.masterBase.id.toDouble()});
        ResrvListDto row;
        row.masterRsvSrcId = stay.rsvSrcList[0].id.toString();
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{row});
        callAndWait(FMasterFacadeService::updateReserve, stay, QString("F"));
        QVERIFY(lastServerError.contains("rsv_src"));
    }

    // A colleague has cancelled the reservation since it was loaded.
    void savingDoesNotUndoCancellation()
    {
        QCOMPARE(reserveRooms("ST", 1, 5, 2), "");
        callAndWait(FMasterFacadeService::cancelResrv, stay.masterBase.id, QString(), QString(), QString("F"));
        const auto saved = callAndWait(FMasterFacadeService::updateReserve, stay, QString("F"));
        QCOMPARE(saved.masterBase.sta, StaySta::CANCELLED);
    }

    // The test uses the accessible room, which is the only one of its type.
    void roomUnderRepairIsNotOffered()
    {
        const auto today = hotel->businessDate();
        const auto room = hotel->database.queryValue("select code from room_no where rmtype = 'AC'").toString();
        callAndWait(FRoomFacadeService::saveRoomStaOS, room, today.addDays(5), today.addDays(7), QString("OOO"),
                    QString("12"), QString());
        const auto freeRoomCount = [&](int from, int to) {
            RoomQueryDto query;
            query.rmtype = "AC";
            query.arr = today.addDays(from);
            query.dep = today.addDays(to);
            return callAndWait(FRoomFacadeService::listByRoomQuery, query).size();
        };
        QCOMPARE(freeRoomCount(3, 5), 1);
        // The repair begins today. Saving it again with an earlier end shortens it.
        hotel->database.run("update master_base set sta = 'O' where sta = 'I' and rmno = ?", {room});
        for (const int lastDay : {4, 1}) {
            callAndWait(FRoomFacadeService::saveRoomStaOS, room, today, today.addDays(lastDay), QString("OOO"),
                        QString("12"), QString());
            QCOMPARE(freeRoomCount(3, 5), lastDay < 3);
        }
        // The room has a current repair and a later one. Ending the current repair keeps the later one.
        callAndWait(FRoomFacadeService::updateRoomStaOSForCancel, room, QString("R"));
        QCOMPARE(freeRoomCount(4, 6), 0);
        QCOMPARE(freeRoomCount(7, 8), 0);
        QCOMPARE(freeRoomCount(8, 9), 1);
        const auto closedRoomCount = [&](int day) {
            return callAndWait(FRoomFacadeService::findHouseStatus, QString(),
                               today.addDays(day).toString("yyyy-MM-dd"))
                .value(1)
                .value1.toInt();
        };
        QCOMPARE(closedRoomCount(6), closedRoomCount(8) + 1);
    }

    // Some guests of a group arrive. The others are no-shows: they don't come.
    void groupContinuesWithoutNoShows()
    {
        QCOMPARE(reserveRooms("SK", 3, 0, 2), "");
        const auto id = stay.masterBase.id;
        using namespace StayLists;
        const auto isListed = [&](List list, const Num &account) {
            MasterQueryDto query;
            query.sta = list == DepartedWithOpenAccount ? QString(StaySta::LEFT_ACCOUNT_OPEN) : "";
            for (const auto &row :
                 callAndWait(FMasterFacadeService::listReserve1, query, 1, 0, serverListNumber(list), QString())
                     .results)
                if (Num(value(row, "accnt").toDouble()) == account)
                    return true;
            return false;
        };
        const auto cell = [&](const char *sql) { return hotel->database.queryValue(sql, {id.toDouble()}).toString(); };
        const auto addRoom = [&](const QString &rmno) {
            ResrvListDto room;
            room.masterRsvSrcId = stay.rsvSrcList[0].id.toString();
            room.name = "Grace Group";
            room.rmno = rmno;
            callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{room});
            QCOMPARE(lastServerError, "");
        };
        const auto freeRoom = [&] {
            return hotel->database
                .queryValue(
                    "select code from room_now where occ_sta = 'V' and room_sta = 'R' and rmtype = 'SK' and code not "
                    "in "
                    "(select rmno from master_base where sta = 'R')")
                .toString();
        };
        // The person who booked has a document number. It isn't copied to the rooms of other guests.
        hotel->database.run("update master_guest set id_no = '990101198801010011' where id = ?", {id.toDouble()});
        addRoom("");
        QCOMPARE(cell("select count(*) from master_guest where id_no = '990101198801010011' and id <> ?"), "0");
        const auto roomWithGuest = cell("select max(id) from master_base where rsv_id = ?");
        const auto listedRooms =
            callAndWait(FMasterFacadeService::listDetailResrvListDtoByRsvSrcs, QStringList{roomWithGuest});
        QVERIFY(std::any_of(listedRooms.begin(), listedRooms.end(),
                            [&](const auto &room) { return room.id.toString() == roomWithGuest; }));
        addRoom(freeRoom());
        addRoom(freeRoom());
        QVERIFY(!isListed(ArrivesToday, id)); // the rooms of the group are listed separately
        QVERIFY(isListed(Groups, id) && isListed(Reservations, id));

        const auto checkedInRoom = cell("select max(id) from master_base where rsv_id = ?");
        callAndWait(FMasterFacadeService::checkIn, id, QStringList{checkedInRoom});
        callAndWait(FMasterFacadeService::cancelResrv, id, QString(), QString(), QString("F"));
        QVERIFY(!lastServerError.isEmpty());
        hotel->database.run("insert into accredit(accnt, amount) values (?, 500)", {id.toDouble()});
        hotel->database.run("update rsv_src set rmnum = 1 where accnt = ?", {id.toDouble()});
        callAndWait(FAuditFacadeService::noshowAndSettleNoArrCredit, QVariantList{id.toDouble()});
        // The statuses of the group and its rooms.
        const auto statesQuery =
            "select group_concat(sta, '') from (select sta from master_base where rsv_id = ? order by "
            "id)";
        QCOMPARE(cell(statesQuery), "RNNIN");
        QCOMPARE(cell("select tag from accredit where accnt = ?"), "R"); // still reserved
        // A no-show with a payment stays in the list of unsettled stays.
        QVERIFY(!isListed(DepartedWithOpenAccount, roomWithGuest.toDouble()));
        hotel->database.run("update master_base set pay = 300 where id = ?", {roomWithGuest});
        QVERIFY(isListed(DepartedWithOpenAccount, roomWithGuest.toDouble()));
        hotel->database.run("update master_base set pay = 0 where id = ?", {roomWithGuest});
        callAndWait(FMasterFacadeService::recoverResrvDetail, QVariantList{roomWithGuest.toDouble()});
        QCOMPARE(cell(statesQuery), "RRNIN");

        // Rooms that were cancelled earlier aren't restored with the others.
        callAndWait(FMasterFacadeService::cancelCheckIn, Num(checkedInRoom.toDouble()), true);
        callAndWait(FMasterFacadeService::cancelResrv, id, QString(), QString(), QString("F"));
        QCOMPARE(cell(statesQuery), "XXNXN");
        callAndWait(FMasterFacadeService::recoverResrv, id, QString("F"));
        QCOMPARE(lastServerError, "");
        QCOMPARE(cell(statesQuery), "RRNRN");

        // A group that has left stays in the list until its deposit is refunded.
        hotel->database.run(
            "update master_base set sta = iif(id = ?2, 'O', 'X') where rsv_id = ?1 and id <> ?1 and sta = 'R'",
            {id.toDouble(), checkedInRoom});
        QVERIFY(!isListed(DepartedWithOpenAccount, id));
        hotel->database.run("update master_base set pay = 300 where id = ?", {id.toDouble()});
        QVERIFY(isListed(DepartedWithOpenAccount, id));
    }

    void activityQuotaLimitsReservations()
    {
        MarketActivityHotelLimit quota;
        quota.activityCode = "LONGER";
        quota.activityBeginDatetime = hotel->businessDate();
        quota.activityEndDatetime = quota.activityBeginDatetime.addDays(30);
        quota.rmtypes = "SK,ST";
        const auto setQuota = [&](const QString &rooms, const QString &isOpen) {
            auto row = QVariant::fromValue(quota);
            for (int day = 0; day < 7; ++day) {
                setValue(row, "w" + QByteArray::number(day) + "Num", rooms);
                setValue(row, "w" + QByteArray::number(day) + "Open", isOpen);
            }
            callAndWait(MarketActivityFacadeService::saveOrUpdateHotelLimits,
                        QList{row.value<MarketActivityHotelLimit>()}, QVariant(), QVariant());
        };
        QVERIFY(!reserveOnChannel("PHO", "LONGER", 1).isEmpty()); // the activity requires at least two nights
        QVERIFY(!reserveOnChannel("PHO", "LAKE").isEmpty());      // the hotel doesn't take part in this activity
        setQuota("1", "T");
        QCOMPARE(reserveOnChannel("PHO", "LONGER"), "");
        QVERIFY(!reserveOnChannel("PHO", "LONGER").isEmpty());
        setQuota("9", "F");
        QVERIFY(!reserveOnChannel("PHO", "LONGER").isEmpty());
        setQuota("9", "T");
        QCOMPARE(reserveOnChannel("PHO", "LONGER"), "");
    }
};

QTEST_GUILESS_MAIN(SellingTest)
#include "selling.moc"
