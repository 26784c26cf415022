#include "hotel_fixture.h"

#include "hotel/audit/audit_service.h"
#include "hotel/folio/folio_request.h"
#include "hotel/folio/folio_service.h"
#include "hotel/reservation/reservation.h"
#include "hotel/room/room_demand.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_service.h"

#include <QTemporaryDir>

// Guests who share a room may have different dates. The room is taken from the first arrival to the last departure.
class SharedRoomsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeHotel> hotel;
    Num host, guest; // the first main guest, and the guest who shares the room

    QString cell(const QString &sql) { return hotel->store.cell(sql, {host.toDouble(), guest.toDouble()}).toString(); }
    QString states()
    {
        return cell("select group_concat(sta, '') from (select sta from master_base where id in (?1, ?2) order by id)");
    }
    QString rooms() { return cell("select group_concat(distinct rmno) from master_base where id in (?1, ?2)"); }
    QString freeRoom()
    {
        return cell(
            "select code from room_now where occ_sta = 'V' and room_sta in ('R', 'D') and rmtype = 'SK' and code "
            "not in (select rmno from master_base where sta = 'R')");
    }
    QDateTime day(int n, int hour) { return hotel->businessDate().addDays(n).addSecs(hour * 3600); }

    // Reserves a room for some nights, with a second guest on other dates.
    void reserve(int from, int to, int guestFrom, int guestTo)
    {
        auto reservation = makeReservation("Harry Host", 1);
        auto &block = reservation.rsvSrcList[0];
        block.rmtype = "SK";
        block.ratecode = "RACK";
        block.ratecodeCategory = "R";
        reservation.masterBase.arr = block.rsvArrDate = day(from, 15);
        reservation.masterBase.dep = block.rsvDepDate = day(to, 12);
        reservation = callAndWait(FMasterFacadeService::saveReserve, HotelIds(), reservation, QString("F"));
        ResrvListDto row;
        row.masterRsvSrcId = reservation.rsvSrcList.value(0).id.toString();
        row.rmno = freeRoom();
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, HotelIds(), QList{row});
        QCOMPARE(lastRefusal, "");
        host = hotel->store.cell("select max(id) from master_base").toDouble();
        auto stay = *callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), host);
        auto other = stay.cloneEx();
        other.masterBase.arr = day(guestFrom, 15);
        other.masterBase.dep = day(guestTo, 12);
        stay.masterLiveList = {other};
        stay = callAndWait(FMasterFacadeService::updateMaster, HotelIds(), stay);
        QCOMPARE(lastRefusal, "");
        guest = stay.masterLiveList.value(0).masterBase.id;
    }
    void checkIn(Num stay)
    {
        callAndWait(FMasterFacadeService::checkIn, HotelIds(), Num(), QStringList{stay.toString()});
        QCOMPARE(lastRefusal, "");
    }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(folder.path())); }
    void cleanup() { cell("update master_base set sta = 'D' where id in (?1, ?2) returning 1"); }

    void firstArrivalBecomesMainGuest_data()
    {
        QTest::addColumn<int>("hostFrom");
        QTest::addColumn<int>("guestFrom");
        QTest::addColumn<bool>("isHost"); // whether the host is checked in
        QTest::addColumn<QString>("states");
        QTest::addColumn<bool>("leads"); // whether the host is the main guest afterwards
        QTest::newRow("both") << 0 << 0 << true << "II" << true;
        QTest::newRow("one is due tomorrow") << 0 << 1 << true << "IR" << true;
        QTest::newRow("one comes first") << 0 << 0 << false << "RI" << false;
        QTest::newRow("one comes a day before") << 1 << 0 << false << "RI" << false;
    }
    void firstArrivalBecomesMainGuest()
    {
        QFETCH(int, hostFrom);
        QFETCH(int, guestFrom);
        QFETCH(bool, isHost);
        QFETCH(bool, leads);
        reserve(hostFrom, 3, guestFrom, 4);
        auto nights = callAndWait(FMasterFacadeService::listRsvRate, HotelIds(), host, QString("SK"), QString("RACK"));
        for (auto &night : nights)
            night.realRate = "111";
        callAndWait(FMasterFacadeService::updateRsvRateList, HotelIds(), QVariant::fromValue(nights));
        checkIn(isHost ? host : guest);
        QTEST(states(), "states");
        const auto main = leads ? host : guest;
        const auto leader = "select group_concat(distinct master_id) from master_base where id in (?1, ?2)";
        QCOMPARE(cell(leader), main.toString());
        // The agreed price is kept when both guests have arrived.
        checkIn(isHost ? guest : host);
        QCOMPARE(states(), "II");
        QCOMPARE(cell(leader), main.toString());
        QCOMPARE(cell("select count(*) || ' ' || group_concat(distinct real_rate) from rsv_rate where rsv_src_id in "
                      "(?1, ?2)"),
                 "4 111");
        QCOMPARE(cell("select group_concat(id) from overnight_stay where id in (?1, ?2)"), main.toString());
        // The room opens the stay of its main guest, even if the other guest arrived first.
        cell("update master_base set arr = datetime(arr, '-1 day') where id in (?1, ?2) and id <> master_id returning "
             "1");
        QCOMPARE(callAndWait(FRoomFacadeService::findRoomToopTipByRoomNo, rooms(), HotelIds()).lrif.value(0).accntId,
                 main.toString());
    }

    // The second guest takes over the room, at the price for nights.
    void hourlyMainGuestLeavesNoPriceToSharer()
    {
        reserve(0, 3, 0, 3);
        const auto price = [&] { return cell("select ratecode || ' ' || real_rate from master_base where id = ?2"); };
        const auto agreed = price();
        cell("update master_base set rsv_class = 'D', ratecode = 'DAY', real_rate = 120 where id = ?1 returning 1");
        checkIn(guest);
        QCOMPARE(price(), agreed);
        QCOMPARE(cell("select count(*) || ' ' || group_concat(distinct ratecode) from rsv_rate where rsv_src_id = ?2"),
                 "3 RACK");
    }

    void theBoardFindsBoth()
    {
        reserve(0, 3, 0, 3);
        checkIn(host);
        cell("update master_guest set name2 = 'Gina Guest' where id = ?2 returning 1");
        const auto board =
            callAndWait(FRoomFacadeService::findRealTimeRoomSta, "1", 0, "gina g", RoomStaQueryDto(), "", HotelIds());
        QCOMPARE(board->rtrs.value(0).rmno, rooms());
    }

    void longerStayKeepsRoom()
    {
        const auto sold = [&](int night) {
            return hotel->store
                .cell("select sold from free_room where rmtype = 'SK' and day = ?",
                      {day(night, 0).toString("yyyy-MM-dd")})
                .toInt();
        };
        const int before = sold(3);
        reserve(0, 1, 0, 3);
        checkIn(host);
        QCOMPARE(sold(3), before);
        // The price of the last night was agreed in the stay of the remaining guest.
        auto stay = *callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), guest);
        stay.masterBase.dep = day(4, 12);
        RsvRate night;
        night.rsvDate = day(3, 0);
        night.realRate = "222";
        stay.stayRsvRate = {night};
        callAndWait(FMasterFacadeService::updateMaster, HotelIds(), stay);
        QCOMPARE(lastRefusal, "");
        QCOMPARE(sold(3), before + 1);
        QCOMPARE(cell("select real_rate from rsv_rate where rsv_src_id = ?1 order by rsv_date desc"), "222");

        const auto questions = callAndWait(AccountSubFacadeService::getCheckOutPromp, FolioRequest{{host}}.toDto());
        QCOMPARE(questions.size(), 2);
        QVERIFY2(questions[1].contains(day(4, 0).toString("yyyy-MM-dd")), qPrintable(questions[1]));
        // The warning also includes a guest who has to leave with the main guest earlier than booked.
        const auto leaves = [&](int hosts, int guests) {
            hotel->store.run("update master_base set dep = iif(id = ?, ?, ?) where id in (?1, ?)",
                             {host.toDouble(), day(hosts, 12), day(guests, 12), guest.toDouble()});
            return callAndWait(AccountSubFacadeService::getCheckOutPromp, FolioRequest{{host}}.toDto()).size();
        };
        QCOMPARE(leaves(2, 2), 2);
        QCOMPARE(leaves(0, 0), 0);
        leaves(1, 4);

        // On the next evening, one guest is due to leave, but the room stays occupied.
        hotel->store.run("update business_day set biz_date = datetime(biz_date, '1 day')");
        for (const auto &row : callAndWait(FAuditFacadeService::findMasterNoLeave, HotelIds()))
            QVERIFY(value(row, "accnt").toDouble() != host.toDouble());
        QCOMPARE(cell("select group_concat(id) from overnight_stay where id in (?1, ?2)"), host.toString());
        hotel->store.run("update business_day set biz_date = datetime(biz_date, '-1 day')");
    }

    // The server can't return the dates of the other guests.
    void roomReservedForOthersLimitsExtension()
    {
        reserve(0, 1, 0, 1);
        checkIn(host);
        hotel->store.run("insert into master_base(id, master_id, rmno, sta, arr, dep) select 99003, 99003, rmno, 'R', "
                         "dep, datetime(dep, '1 day') from master_base where id = ?",
                         {host.toDouble()});
        const auto now = *callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), guest);
        auto longer = now;
        longer.masterBase.dep = day(2, 12);
        for (const bool isKnown : {true, false}) {
            if (!isKnown)
                simulateFailure(*hotel, "findByMasterId");
            std::optional<QString> told;
            checkAvailability(longer, now, {this, [&](const QString &full, bool) { told = full; }});
            QTRY_VERIFY(told);
            QVERIFY2(told->contains(rooms()), qPrintable(*told));
        }
        hotel->store.run("delete from master_base where id = 99003");
    }

    // The second guest arrives after the first has left, and gets the room as reserved. An undone check-out returns the
    // first guest to it.
    void sharersMayStayOneAfterAnother()
    {
        reserve(0, 3, 1, 4);
        checkIn(host);
        Account deposit; // the deposit of the guest who arrives later
        deposit.accnt = guest;
        deposit.taCode = "9000";
        deposit.pay = 200;
        callAndWait(AccountFacadeService::saveAccount, deposit);
        QCOMPARE(lastRefusal, "");
        const auto number = callAndWait(AccountSubFacadeService::checkOut, Account(), host.toString());
        QCOMPARE(lastRefusal, "");
        QCOMPARE(states(), "OR");
        QVERIFY(callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), guest)->isMainGuest());
        FolioRequest back{{host}};
        back.closeId = number;
        callAndWait(AccountSubFacadeService::revocationCheckOut, back.toDto());
        QCOMPARE(lastRefusal, "");
        QCOMPARE(states(), "IR");
        QVERIFY(callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), host)->isMainGuest());

        callAndWait(AccountSubFacadeService::checkOut, Account(), host.toString());
        checkIn(guest);
        QCOMPARE(states(), "OI");
        callAndWait(FMasterFacadeService::reCheckin, HotelIds(), host);
        QVERIFY2(!lastRefusal.isEmpty(), "another guest has the room now");
    }

    // Room counts include the room once, guest counts include both guests.
    void sharedRoomIsCountedOnce()
    {
        const auto figures = [&] {
            const auto house = callAndWait(FRoomFacadeService::findHouseStatus, QString(),
                                           day(0, 0).toString("yyyy-MM-dd"), HotelIds());
            int rates = 0;
            for (const auto &category : callAndWait(FRoomFacadeService::selectCodeRateCodeCategoryIndex, HotelIds()))
                rates += value(category, "rmno").toInt();
            const auto nights =
                hotel->store.cell("select total(nights) from stay_production where company_id = 1").toInt();
            const auto overnight = house.value(5);
            return QList<int>{rates, nights, overnight.value1.toInt(), overnight.value2.toInt()};
        };
        auto expected = figures();
        reserve(0, 2, 0, 3);
        hotel->store.run("update master_base set company_id = 1 where id in (?, ?)",
                         {host.toDouble(), guest.toDouble()});
        checkIn(host);
        const int more[]{1, 3, 1, 2};
        for (int i = 0; i < 4; ++i)
            expected[i] += more[i];
        QCOMPARE(figures(), expected);
    }

    void repairStartsOnDepartureDay()
    {
        reserve(0, 1, 0, 1);
        checkIn(host);
        callAndWait(FRoomFacadeService::saveRoomStaOS, rooms(), day(1, 0), day(2, 0), QString("OOO"), QString("12"),
                    QString());
        QCOMPARE(lastRefusal, "");
        // Moves the test to the next day.
        cell("update master_base set arr = datetime(arr, '-1 day'), dep = datetime(dep, '-1 day') where id in (?1, ?2) "
             "returning 1");
        hotel->store.run("update room_out set begin_date = datetime(begin_date, '-1 day')");
        const auto state = [&] {
            return cell("select room_sta from room_no where code = (select rmno from master_base where id = ?1)");
        };
        FolioRequest back{{host}};
        back.closeId = callAndWait(AccountSubFacadeService::checkOut, Account(), host.toString());
        QCOMPARE(state(), "O");
        callAndWait(AccountSubFacadeService::revocationCheckOut, back.toDto());
        QCOMPARE(lastRefusal, "");
        QCOMPARE(state(), "D");
        hotel->store.run("delete from room_out");
    }

    // While one guest is a no-show, the room has only the dates of the other one.
    void noShowIsReinstated()
    {
        reserve(0, 2, 2, 4);
        const auto reservation = [&] {
            return cell("select r.rmnum || ' ' || cast(julianday(date(r.dep)) - julianday(date(r.arr)) as int) from "
                        "master_base r join master_base m on m.rsv_id = r.id where m.id = ?1");
        };
        callAndWait(FAuditFacadeService::noshowAndSettleNoArrCredit, HotelIds(), QVariantList{host.toDouble()});
        QCOMPARE(states(), "NR");
        QCOMPARE(reservation(), "1 2");
        callAndWait(FMasterFacadeService::updateMaster, HotelIds(),
                    *callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), guest));
        QCOMPARE(lastRefusal, "");
        callAndWait(FMasterFacadeService::recoverResrvDetail, HotelIds(), QVariantList{host.toDouble()});
        QCOMPARE(lastRefusal, "");
        QCOMPARE(states(), "RR");
        QCOMPARE(reservation(), "1 4");
        QCOMPARE(cell("select count(distinct rsv_date) from rsv_rate where rsv_src_id in (?1, ?2)"), "4");
    }

    // The last night was sold to another guest meanwhile, so both guests get another room.
    void reinstatedSharersMoveTogether()
    {
        reserve(2, 3, 2, 4);
        callAndWait(FMasterFacadeService::cancelResrvDetailSingle, HotelIds(), guest, QString(), QString());
        hotel->store.run("update master_base set rmno = ?, arr = ?, dep = ? where id = (select min(id) from "
                         "master_base where sta = 'R' and rmno <> '')",
                         {rooms(), day(3, 15), day(4, 12)});
        callAndWait(FMasterFacadeService::recoverResrvDetail, HotelIds(), QVariantList{guest.toDouble()});
        QCOMPARE(lastRefusal, "");
        QCOMPARE(states(), "RR");
        QCOMPARE(rooms(), "");
    }

    void roomChangesApplyToBothGuests()
    {
        reserve(2, 3, 2, 4);
        ResrvListDto row;
        row.id = host;
        row.rmno = freeRoom();
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, HotelIds(), QList{row});
        QCOMPARE(lastRefusal, "");
        QCOMPARE(rooms(), row.rmno);
        callAndWait(FMasterFacadeService::cancelResrvDetailSingle, HotelIds(), host, QString(), QString());
        QCOMPARE(states(), "XX");
        callAndWait(FMasterFacadeService::recoverResrvDetail, HotelIds(), QVariantList{host.toDouble()});
        QCOMPARE(lastRefusal, "");
        QCOMPARE(states(), "RR");
        // A guest who is cancelled separately doesn't belong to the room any more.
        callAndWait(FMasterFacadeService::cancelResrvDetailSingle, HotelIds(), guest, QString(), QString());
        QCOMPARE(states(), "RX");
        QVERIFY(callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), host)->masterLiveList.isEmpty());
        // The restored guest returns to the room where the other guest is now.
        row.rmno = freeRoom();
        callAndWait(FMasterFacadeService::saveOrUpdateArrangedRooms, HotelIds(), QList{row});
        callAndWait(FMasterFacadeService::recoverResrvDetail, HotelIds(), QVariantList{guest.toDouble()});
        QCOMPARE(states(), "RR");
        QCOMPARE(rooms(), row.rmno);
    }

    // The name may be edited in the room or in the reservation.
    void singleRoomSharesGuestNameWithReservation()
    {
        reserve(0, 2, 0, 2);
        const auto name = [&](Num id, const auto &save, const char *name, const char *idNo) {
            auto stay = *callAndWait(FMasterFacadeService::findByMasterId, HotelIds(), id);
            stay.masterGuest.name = name;
            stay.masterGuest.idNo = idNo;
            save(stay);
        };
        const auto named = [&] {
            return cell("select group_concat(distinct g.name || g.id_no) from master_base m join master_guest g on "
                        "g.id in (m.id, m.rsv_id) where m.id = m.master_id and m.id in (?1, ?2)");
        };
        const auto inList = [](const FMasterDto &stay) {
            callAndWait(FMasterFacadeService::saveOrUpdateCheckInPeople, HotelIds(), stay, QString(), 1);
        };
        const auto inForm = [](const FMasterDto &stay) {
            callAndWait(FMasterFacadeService::updateMaster, HotelIds(), stay);
        };
        const auto booked = [](const FMasterDto &reservation) {
            callAndWait(FMasterFacadeService::updateReserve, HotelIds(), reservation, QString("F"));
        };
        name(host, inList, "Ann", "P801");
        QCOMPARE(named(), "AnnP801");
        const Num reservation = cell("select rsv_id from master_base where id = ?1").toDouble();
        name(reservation, booked, "Sue", "");
        QCOMPARE(named(), "Sue");
        checkIn(host);
        name(reservation, booked, "Susan", "");
        QCOMPARE(named(), "Susan");
        name(host, inForm, "Tom", "P802");
        QCOMPARE(named(), "TomP802");
        callAndWait(FMasterFacadeService::deleteMaster, HotelIds(), host);
        QCOMPARE(named(), "Harry Host");
    }
};

QTEST_GUILESS_MAIN(SharedRoomsTest)
#include "shared_rooms.moc"
