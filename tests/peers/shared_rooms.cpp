#include "hotel_fixture.h"

#include "hotel/audit/audit_service.h"
#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/folio_service.h"
#include "hotel/reservation/reservation.h"
#include "hotel/room/room_demand.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_service.h"

#include <QTemporaryDir>

// Guests who share a room may have different dates. The room is reserved from the first arrival to the last departure.
class SharedRoomsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    Num mainGuestId, sharerId; // the first main guest, and the guest who shares the room

    QString queryValue(const QString &sql)
    {
        return hotel->database.queryValue(sql, {mainGuestId.toDouble(), sharerId.toDouble()}).toString();
    }
    // Returns the statuses of both stays, such as "IR" if only the first main guest has arrived.
    QString stayStates()
    {
        return queryValue(
            "select group_concat(sta, '') from (select sta from master_base where id in (?1, ?2) order by id)");
    }
    QString roomNumbers()
    {
        return queryValue("select group_concat(distinct rmno) from master_base where id in (?1, ?2)");
    }
    QString findFreeRoom()
    {
        return queryValue(
            "select code from room_now where occ_sta = 'V' and room_sta in ('R', 'D') and rmtype = 'SK' and code "
            "not in (select rmno from master_base where sta = 'R')");
    }
    QDateTime timeOnDay(int n, int hour) { return hotel->businessDate().addDays(n).addSecs(hour * 3600); }

    // Reserves a room for some nights, with a second guest on other dates.
    void reserveSharedRoom(int from, int to, int sharerFrom, int sharerTo)
    {
        auto reservation = createReservationRecord("Harry Host", 1);
        auto &block = reservation.rsvSrcList[0];
        block.rmtype = "SK";
        block.ratecode = "RACK";
        block.ratecodeCategory = "R";
        reservation.masterBase.arr = block.rsvArrDate = timeOnDay(from, 15);
        reservation.masterBase.dep = block.rsvDepDate = timeOnDay(to, 12);
        reservation = callAndWait(FMasterFacadeService::saveReserve, reservation, QString("F"));
        ResrvListDto row;
        row.masterRsvSrcId = reservation.rsvSrcList.value(0).id.toString();
        row.rmno = findFreeRoom();
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{row});
        QCOMPARE(lastServerError, "");
        mainGuestId = hotel->database.queryValue("select max(id) from master_base").toDouble();
        auto stay = *callAndWait(FMasterFacadeService::findByMasterId, mainGuestId);
        auto sharer = stay.cloneEx();
        sharer.masterBase.arr = timeOnDay(sharerFrom, 15);
        sharer.masterBase.dep = timeOnDay(sharerTo, 12);
        stay.masterLiveList = {sharer};
        stay = callAndWait(FMasterFacadeService::updateMaster, stay);
        QCOMPARE(lastServerError, "");
        sharerId = stay.masterLiveList.value(0).masterBase.id;
    }
    void checkIn(Num stay)
    {
        callAndWait(FMasterFacadeService::checkIn, Num(), QStringList{stay.toString()});
        QCOMPARE(lastServerError, "");
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path())); }
    void cleanup() { queryValue("update master_base set sta = 'D' where id in (?1, ?2) returning 1"); }

    void firstArrivalBecomesMainGuest_data()
    {
        QTest::addColumn<int>("hostFrom");
        QTest::addColumn<int>("sharerFrom");
        QTest::addColumn<bool>("isHostCheckedIn"); // whether the host is checked in first, instead of the sharer
        QTest::addColumn<QString>("states");
        QTest::addColumn<bool>("isHostMainGuest"); // whether the host is the main guest after the check-ins
        QTest::newRow("both arrive together") << 0 << 0 << true << "II" << true;
        QTest::newRow("the sharer arrives tomorrow") << 0 << 1 << true << "IR" << true;
        QTest::newRow("the sharer arrives first") << 0 << 0 << false << "RI" << false;
        QTest::newRow("the sharer arrives a day earlier") << 1 << 0 << false << "RI" << false;
    }
    void firstArrivalBecomesMainGuest()
    {
        QFETCH(int, hostFrom);
        QFETCH(int, sharerFrom);
        QFETCH(bool, isHostCheckedIn);
        QFETCH(bool, isHostMainGuest);
        reserveSharedRoom(hostFrom, 3, sharerFrom, 4);
        auto nights = callAndWait(FMasterFacadeService::listRsvRate, mainGuestId, QString("SK"), QString("RACK"));
        for (auto &night : nights)
            night.realRate = "111";
        callAndWait(FMasterFacadeService::updateRsvRateList, QVariant::fromValue(nights));
        checkIn(isHostCheckedIn ? mainGuestId : sharerId);
        QTEST(stayStates(), "states");
        const auto mainGuest = isHostMainGuest ? mainGuestId : sharerId;
        const auto mainGuestQuery = "select group_concat(distinct master_id) from master_base where id in (?1, ?2)";
        QCOMPARE(queryValue(mainGuestQuery), mainGuest.toString());
        // The agreed price is kept when both guests have arrived.
        checkIn(isHostCheckedIn ? sharerId : mainGuestId);
        QCOMPARE(stayStates(), "II");
        QCOMPARE(queryValue(mainGuestQuery), mainGuest.toString());
        QCOMPARE(
            queryValue("select count(*) || ' ' || group_concat(distinct real_rate) from rsv_rate where rsv_src_id in "
                       "(?1, ?2)"),
            "4 111");
        QCOMPARE(queryValue("select group_concat(id) from overnight_stay where id in (?1, ?2)"), mainGuest.toString());
        // The other guest arrived first. The room board still opens the stay of the main guest.
        queryValue(
            "update master_base set arr = datetime(arr, '-1 day') where id in (?1, ?2) and id <> master_id returning "
            "1");
        QCOMPARE(callAndWait(FRoomFacadeService::findRoomToopTipByRoomNo, roomNumbers()).lrif.value(0).accntId,
                 mainGuest.toString());
    }

    // The main guest has changed to a day use. The sharer still pays the price for nights.
    void sharerKeepsPriceAfterHourlyMainGuest()
    {
        reserveSharedRoom(0, 3, 0, 3);
        const auto priceOfSharer = [&] {
            return queryValue("select ratecode || ' ' || real_rate from master_base where id = ?2");
        };
        const auto agreedPrice = priceOfSharer();
        queryValue(
            "update master_base set rsv_class = 'D', ratecode = 'DAY', real_rate = 120 where id = ?1 returning 1");
        checkIn(sharerId);
        QCOMPARE(priceOfSharer(), agreedPrice);
        QCOMPARE(
            queryValue("select count(*) || ' ' || group_concat(distinct ratecode) from rsv_rate where rsv_src_id = ?2"),
            "3 RACK");
    }

    void roomBoardSearchFindsSharer()
    {
        reserveSharedRoom(0, 3, 0, 3);
        checkIn(mainGuestId);
        queryValue("update master_guest set name2 = 'Gina Guest' where id = ?2 returning 1");
        const auto board =
            callAndWait(FRoomFacadeService::findRealTimeRoomSta, "1", 0, "gina g", RoomStaQueryDto(), "");
        QCOMPARE(board->rtrs.value(0).rmno, roomNumbers());
    }

    void roomStaysSoldUntilSharerLeaves()
    {
        const auto soldRooms = [&](int night) {
            return hotel->database
                .queryValue("select sold from free_room where rmtype = 'SK' and day = ?",
                            {timeOnDay(night, 0).toString("yyyy-MM-dd")})
                .toInt();
        };
        const int soldBefore = soldRooms(3);
        reserveSharedRoom(0, 1, 0, 3);
        checkIn(mainGuestId);
        QCOMPARE(soldRooms(3), soldBefore);
        // The price of the last night was agreed in the stay of the remaining guest.
        auto stay = *callAndWait(FMasterFacadeService::findByMasterId, sharerId);
        stay.masterBase.dep = timeOnDay(4, 12);
        RsvRate night;
        night.rsvDate = timeOnDay(3, 0);
        night.realRate = "222";
        stay.stayRsvRate = {night};
        callAndWait(FMasterFacadeService::updateMaster, stay);
        QCOMPARE(lastServerError, "");
        QCOMPARE(soldRooms(3), soldBefore + 1);
        QCOMPARE(queryValue("select real_rate from rsv_rate where rsv_src_id = ?1 order by rsv_date desc"), "222");

        const auto questions = callAndWait(AccountSubFacadeService::getCheckOutPromp,
                                           FolioOperationParameters{{mainGuestId}}.toAccountDto());
        QCOMPARE(questions.size(), 2);
        QVERIFY2(questions[1].contains(timeOnDay(4, 0).toString("yyyy-MM-dd")), qPrintable(questions[1]));
        // Before the main guest checks out early, the program also warns about a sharer who would have to leave early,
        // too.
        const auto countWarnings = [&](int mainGuestDay, int sharerDay) {
            hotel->database.run(
                "update master_base set dep = iif(id = ?, ?, ?) where id in (?1, ?)",
                {mainGuestId.toDouble(), timeOnDay(mainGuestDay, 12), timeOnDay(sharerDay, 12), sharerId.toDouble()});
            return callAndWait(AccountSubFacadeService::getCheckOutPromp,
                               FolioOperationParameters{{mainGuestId}}.toAccountDto())
                .size();
        };
        QCOMPARE(countWarnings(2, 2), 2);
        QCOMPARE(countWarnings(0, 0), 0);
        countWarnings(1, 4);

        // On the next evening, the main guest should have left, but the sharer still occupies the room.
        hotel->database.run("update business_day set biz_date = datetime(biz_date, '1 day')");
        for (const auto &row : callAndWait(FAuditFacadeService::findMasterNoLeave))
            QVERIFY(value(row, "accnt").toDouble() != mainGuestId.toDouble());
        QCOMPARE(queryValue("select group_concat(id) from overnight_stay where id in (?1, ?2)"),
                 mainGuestId.toString());
        hotel->database.run("update business_day set biz_date = datetime(biz_date, '-1 day')");
    }

    // The program also warns if the server can't return the dates of the other guests.
    void roomReservedForOthersLimitsExtension()
    {
        reserveSharedRoom(0, 1, 0, 1);
        checkIn(mainGuestId);
        hotel->database.run(
            "insert into master_base(id, master_id, rmno, sta, arr, dep) select 99003, 99003, rmno, 'R', "
            "dep, datetime(dep, '1 day') from master_base where id = ?",
            {mainGuestId.toDouble()});
        const auto savedStay = *callAndWait(FMasterFacadeService::findByMasterId, sharerId);
        auto extendedStay = savedStay;
        extendedStay.masterBase.dep = timeOnDay(2, 12);
        for (const bool areDatesKnown : {true, false}) {
            if (!areDatesKnown)
                failNextCall(*hotel, "findByMasterId");
            std::optional<QString> warning;
            checkRoomAvailability(extendedStay, savedStay, {this, [&](const QString &text, bool) { warning = text; }});
            QTRY_VERIFY(warning);
            QVERIFY2(warning->contains(roomNumbers()), qPrintable(*warning));
        }
        hotel->database.run("delete from master_base where id = 99003");
    }

    // The first guest checks out before the second one arrives. The second guest then becomes the main guest of the
    // room. The check-out can be undone until the second guest has checked in.
    void sharersMayStayOneAfterAnother()
    {
        reserveSharedRoom(0, 3, 1, 4);
        checkIn(mainGuestId);
        Account deposit; // the deposit of the guest who arrives later
        deposit.accnt = sharerId;
        deposit.taCode = TransactionCode::Cash;
        deposit.pay = 200;
        callAndWait(AccountFacadeService::saveAccount, deposit);
        QCOMPARE(lastServerError, "");
        const auto settlementId = callAndWait(AccountSubFacadeService::checkOut, Account(), mainGuestId.toString());
        QCOMPARE(lastServerError, "");
        QCOMPARE(stayStates(), "OR");
        QVERIFY(callAndWait(FMasterFacadeService::findByMasterId, sharerId)->isMainGuest());
        FolioOperationParameters settlement{{mainGuestId}};
        settlement.closeId = settlementId;
        callAndWait(AccountSubFacadeService::revocationCheckOut, settlement.toAccountDto());
        QCOMPARE(lastServerError, "");
        QCOMPARE(stayStates(), "IR");
        QVERIFY(callAndWait(FMasterFacadeService::findByMasterId, mainGuestId)->isMainGuest());

        callAndWait(AccountSubFacadeService::checkOut, Account(), mainGuestId.toString());
        checkIn(sharerId);
        QCOMPARE(stayStates(), "OI");
        callAndWait(FMasterFacadeService::reCheckin, mainGuestId);
        QVERIFY2(!lastServerError.isEmpty(), "another guest has the room now");
    }

    // Room counts include the room once, guest counts include both guests.
    void sharedRoomIsCountedOnce()
    {
        const auto countRoomsAndGuests = [&] {
            const auto house =
                callAndWait(FRoomFacadeService::findHouseStatus, QString(), timeOnDay(0, 0).toString("yyyy-MM-dd"));
            int rates = 0;
            for (const auto &category : callAndWait(FRoomFacadeService::selectCodeRateCodeCategoryIndex))
                rates += value(category, "rmno").toInt();
            const auto nights =
                hotel->database.queryValue("select total(nights) from stay_production where company_id = 1").toInt();
            const auto overnight = house.value(5);
            return QList<int>{rates, nights, overnight.value1.toInt(), overnight.value2.toInt()};
        };
        auto expected = countRoomsAndGuests();
        reserveSharedRoom(0, 2, 0, 3);
        hotel->database.run("update master_base set company_id = 1 where id in (?, ?)",
                            {mainGuestId.toDouble(), sharerId.toDouble()});
        checkIn(mainGuestId);
        const int increase[]{1, 3, 1, 2}; // a room, its nights, and this night a room with two guests
        for (int i = 0; i < 4; ++i)
            expected[i] += increase[i];
        QCOMPARE(countRoomsAndGuests(), expected);
    }

    void repairStartsOnDepartureDay()
    {
        reserveSharedRoom(0, 1, 0, 1);
        checkIn(mainGuestId);
        callAndWait(FRoomFacadeService::saveRoomStaOS, roomNumbers(), timeOnDay(1, 0), timeOnDay(2, 0), QString("OOO"),
                    QString("12"), QString());
        QCOMPARE(lastServerError, "");
        // Moves the stay and the repair back by a day, so that the guests leave today.
        queryValue(
            "update master_base set arr = datetime(arr, '-1 day'), dep = datetime(dep, '-1 day') where id in (?1, ?2) "
            "returning 1");
        hotel->database.run("update room_out set begin_date = datetime(begin_date, '-1 day')");
        const auto roomState = [&] {
            return queryValue("select room_sta from room_no where code = (select rmno from master_base where id = ?1)");
        };
        FolioOperationParameters settlement{{mainGuestId}};
        settlement.closeId = callAndWait(AccountSubFacadeService::checkOut, Account(), mainGuestId.toString());
        QCOMPARE(roomState(), "O");
        callAndWait(AccountSubFacadeService::revocationCheckOut, settlement.toAccountDto());
        QCOMPARE(lastServerError, "");
        QCOMPARE(roomState(), "D");
        hotel->database.run("delete from room_out");
    }

    // One of the two guests doesn't arrive. The room is then only reserved for the dates of the other one, until the
    // stay of the missing guest is restored.
    void noShowIsReinstated()
    {
        reserveSharedRoom(0, 2, 2, 4);
        const auto roomsAndNights = [&] {
            return queryValue(
                "select r.rmnum || ' ' || cast(julianday(date(r.dep)) - julianday(date(r.arr)) as int) from "
                "master_base r join master_base m on m.rsv_id = r.id where m.id = ?1");
        };
        callAndWait(FAuditFacadeService::noshowAndSettleNoArrCredit, QVariantList{mainGuestId.toDouble()});
        QCOMPARE(stayStates(), "NR");
        QCOMPARE(roomsAndNights(), "1 2");
        callAndWait(FMasterFacadeService::updateMaster, *callAndWait(FMasterFacadeService::findByMasterId, sharerId));
        QCOMPARE(lastServerError, "");
        callAndWait(FMasterFacadeService::recoverResrvDetail, QVariantList{mainGuestId.toDouble()});
        QCOMPARE(lastServerError, "");
        QCOMPARE(stayStates(), "RR");
        QCOMPARE(roomsAndNights(), "1 4");
        QCOMPARE(queryValue("select count(distinct rsv_date) from rsv_rate where rsv_src_id in (?1, ?2)"), "4");
    }

    // The last night in the room was sold to another guest meanwhile, so both sharers need another room.
    void reinstatedSharersLoseTakenRoomTogether()
    {
        reserveSharedRoom(2, 3, 2, 4);
        callAndWait(FMasterFacadeService::cancelResrvDetailSingle, sharerId, QString(), QString());
        hotel->database.run("update master_base set rmno = ?, arr = ?, dep = ? where id = (select min(id) from "
                            "master_base where sta = 'R' and rmno <> '')",
                            {roomNumbers(), timeOnDay(3, 15), timeOnDay(4, 12)});
        callAndWait(FMasterFacadeService::recoverResrvDetail, QVariantList{sharerId.toDouble()});
        QCOMPARE(lastServerError, "");
        QCOMPARE(stayStates(), "RR");
        QCOMPARE(roomNumbers(), "");
    }

    void roomChangesApplyToBothGuests()
    {
        reserveSharedRoom(2, 3, 2, 4);
        ResrvListDto row;
        row.id = mainGuestId;
        row.rmno = findFreeRoom();
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{row});
        QCOMPARE(lastServerError, "");
        QCOMPARE(roomNumbers(), row.rmno);
        callAndWait(FMasterFacadeService::cancelResrvDetailSingle, mainGuestId, QString(), QString());
        QCOMPARE(stayStates(), "XX");
        callAndWait(FMasterFacadeService::recoverResrvDetail, QVariantList{mainGuestId.toDouble()});
        QCOMPARE(lastServerError, "");
        QCOMPARE(stayStates(), "RR");
        // Only the stay of the second guest is cancelled. This guest is no longer listed with the room.
        callAndWait(FMasterFacadeService::cancelResrvDetailSingle, sharerId, QString(), QString());
        QCOMPARE(stayStates(), "RX");
        QVERIFY(callAndWait(FMasterFacadeService::findByMasterId, mainGuestId)->masterLiveList.isEmpty());
        // The restored guest returns to the room where the other guest is now.
        row.rmno = findFreeRoom();
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, QList{row});
        callAndWait(FMasterFacadeService::recoverResrvDetail, QVariantList{sharerId.toDouble()});
        QCOMPARE(stayStates(), "RR");
        QCOMPARE(roomNumbers(), row.rmno);
    }

    // The reservation has a single room, so both have the same guest. If the user edits the guest's name in the
    // reservation, it also changes in the room, and vice versa.
    void singleRoomSharesGuestNameWithReservation()
    {
        reserveSharedRoom(0, 2, 0, 2);
        const auto editGuest = [&](Num id, const auto &save, const char *name, const char *idNo) {
            auto stay = *callAndWait(FMasterFacadeService::findByMasterId, id);
            stay.masterGuest.name = name;
            stay.masterGuest.idNo = idNo;
            save(stay);
        };
        const auto savedGuest = [&] {
            return queryValue("select group_concat(distinct trim(g.name || ' ' || g.id_no)) from master_base m join "
                              "master_guest g on g.id in (m.id, m.rsv_id) where m.id = m.master_id and m.id in (?1, "
                              "?2)");
        };
        const auto saveInGuestList = [](const FMasterDto &stay) {
            callAndWait(FMasterFacadeService::saveOrUpdateCheckInPeople, stay, QString(), 1);
        };
        const auto saveInStayForm = [](const FMasterDto &stay) {
            callAndWait(FMasterFacadeService::updateMaster, stay);
        };
        const auto saveReservation = [](const FMasterDto &reservation) {
            callAndWait(FMasterFacadeService::updateReserve, reservation, QString("F"));
        };
        editGuest(mainGuestId, saveInGuestList, "Ann", "P801");
        QCOMPARE(savedGuest(), "Ann P801");
        const Num reservation = queryValue("select rsv_id from master_base where id = ?1").toDouble();
        editGuest(reservation, saveReservation, "Sue", "");
        QCOMPARE(savedGuest(), "Sue");
        checkIn(mainGuestId);
        editGuest(reservation, saveReservation, "Susan", "");
        QCOMPARE(savedGuest(), "Susan");
        editGuest(mainGuestId, saveInStayForm, "Tom", "P802");
        QCOMPARE(savedGuest(), "Tom P802");
        callAndWait(FMasterFacadeService::deleteMaster, mainGuestId);
        QCOMPARE(savedGuest(), "Harry Host");
    }
};

QTEST_GUILESS_MAIN(SharedRoomsTest)
#include "shared_rooms.moc"
