#include "hotel/stay/stay_desk.h"
#include "base/date_utils.h"
#include "hotel/guest/name_split.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/room/room_demand.h"

#include <QTest>

class StayDeskTest : public QObject
{
    Q_OBJECT

    static QDateTime dayInMay(int day, int hour = 0) { return QDate(2024, 5, day).startOfDay().addSecs(hour * 3600); }

    static FMasterDto createStayInHouse()
    {
        FMasterDto stay;
        stay.masterBase.id = stay.masterBase.masterId = 7;
        stay.masterBase.sta = StaySta::IN_HOUSE;
        stay.masterBase.rmno = "301";
        stay.masterBase.rmtype = "SK";
        stay.masterBase.arr = dayInMay(1, 15);
        stay.masterBase.dep = dayInMay(3, 12);
        stay.masterBase.realRate = 388;
        stay.masterBase.charge = 1000;
        stay.masterBase.memberNo = "M1";
        stay.masterBase.isSend = "T";
        stay.masterGuest.id = 7;
        stay.masterGuest.name = "Amy";
        stay.masterGuest.idNo = "P1";
        stay.masterGuest.profileId = 99;
        stay.masterGuest.photoPic = 12;
        stay.masterGuest.visaNo = "V1";
        stay.masterGuest.nation = "SE";
        return stay;
    }
    static FMasterDto createSharedStay()
    {
        auto stay = createStayInHouse();
        auto sharer = StayDesk::createSharer(stay);
        sharer.masterBase.id = 8;
        sharer.masterGuest.name = "Bo Baker";
        sharer.masterGuest.idNo = "P2";
        sharer.masterBase.isSend = "T";
        stay.masterLiveList.append(sharer);
        stay.rsvSrcList.append(RsvSrc());
        return stay;
    }

private Q_SLOTS:
    void changesToStayAreDetected_data()
    {
        using Change = std::function<void(FMasterDto &)>;
        QTest::addColumn<Change>("change");
        QTest::addColumn<bool>("changed");
        const auto addRow = [](const char *name, bool changed, Change change) {
            QTest::newRow(name) << change << changed;
        };
        addRow("nothing", false, [](FMasterDto &) {});
        addRow("missing text left empty", false, [](FMasterDto &stay) { stay.masterBase.ratecodeCategory = ""; });
        addRow("deposit posted", false, [](FMasterDto &stay) { stay.masterBase.pay = 500; });
        addRow("departure", true, [](FMasterDto &stay) { stay.masterBase.dep = dayInMay(3, 13); });
        addRow("document", true, [](FMasterDto &stay) { stay.masterGuest.idNo = "P9"; });
        addRow("another guest", true,
               [](FMasterDto &stay) { stay.masterLiveList.append(StayDesk::createSharer(stay)); });
        addRow("name of a sharer", true, [](FMasterDto &stay) { stay.masterLiveList[0].masterGuest.name = "Bo"; });
        addRow("a block of the reservation", true, [](FMasterDto &stay) { stay.rsvSrcList[0].rmnum = 3; });
        addRow("a new block", true, [](FMasterDto &stay) { stay.rsvSrcList.append(RsvSrc()); });
        addRow("price loaded again", false, [](FMasterDto &stay) { stay.rsvSrcList[0].oldRate = 300; });
        addRow("checked out", false, [](FMasterDto &stay) {
            stay.masterBase.sta = StaySta::CHECKED_OUT;
            stay.masterBase.remark = "x";
        });
    }
    void changesToStayAreDetected()
    {
        QFETCH(std::function<void(FMasterDto &)>, change);
        auto stay = createSharedStay();
        change(stay);
        QTEST(StayDesk::isStayEdited(stay, createSharedStay()), "changed");
    }

    void linkedRoomsAreNamedOnce()
    {
        auto stay = createSharedStay();
        QVERIFY(StayDesk::ownAndLinkedRooms(stay).isEmpty());
        const auto addLinkedStay = [&](double id, double main, const char *room, QLatin1String sta) {
            FMasterDto other;
            other.masterBase.id = id;
            other.masterBase.masterId = main;
            other.masterBase.rmno = room;
            other.masterBase.sta = sta;
            stay.masterLinkList.append(other);
        };
        addLinkedStay(20, 20, "210", StaySta::CHECKED_OUT);
        addLinkedStay(30, 30, "305", StaySta::IN_HOUSE);
        addLinkedStay(31, 30, "305", StaySta::IN_HOUSE); // shares room 305
        QStringList rooms;
        for (const auto &room : StayDesk::ownAndLinkedRooms(stay))
            rooms.append(room.rmno + ' ' + room.sta);
        QCOMPARE(rooms, (QStringList{"301 I", "305 I", "210 O"}));
    }

    void newSharerCopiesRoomButNoGuestData()
    {
        const auto sharer = StayDesk::createSharer(createStayInHouse());
        QVERIFY(sharer.isNew());
        QCOMPARE(sharer.masterBase.rmno, "301");
        QCOMPARE(sharer.masterBase.linkId, Num(7));
        QCOMPARE(sharer.masterBase.realRate, Money(388));
        QCOMPARE(sharer.masterBase.dep, dayInMay(3, 12));
        QCOMPARE(sharer.masterGuest.nation, "SE");
        QCOMPARE(sharer.masterBase.charge, Money(0));
        QVERIFY(sharer.masterBase.memberNo.isEmpty() && sharer.masterGuest.name.isEmpty() &&
                sharer.masterGuest.idNo.isEmpty() && sharer.masterGuest.visaNo.isEmpty());
        QCOMPARE(sharer.masterGuest.profileId, Num(0));
        QVERIFY(!sharer.masterGuest.photoPic.hasValue());
    }

    // The main guest changes the room, price and departure. The expected values are those of the sharer, a second guest
    // in the same room.
    void sharerFollowsChangesOfMainGuest_data()
    {
        using Change = std::function<void(MasterBase & sharer)>;
        QTest::addColumn<Change>("agreed");
        QTest::addColumn<QString>("expected");
        const auto addRow = [](const char *name, const char *expected, Change agreed) {
            QTest::newRow(name) << agreed << expected;
        };
        addRow("sharer has the same dates and price", "302 SU 05-05 14 427.00", [](MasterBase &) {});
        addRow("sharer leaves earlier", "302 SU 05-02 12 427.00",
               [](MasterBase &sharer) { sharer.dep = dayInMay(2, 12); });
        addRow("sharer leaves at another hour", "302 SU 05-05 9 427.00",
               [](MasterBase &sharer) { sharer.dep = dayInMay(3, 9); });
        addRow("sharer pays another price", "302 SU 05-05 14 427.00",
               [](MasterBase &sharer) { sharer.realRate = 377; });
        addRow("sharer pays nothing", "302 SU 05-05 14 0.00", [](MasterBase &sharer) { sharer.realRate = 0; });
        addRow("sharer joined on the day of departure", "302 SU 05-05 14 427.00",
               [](MasterBase &sharer) { sharer.arr = sharer.dep = dayInMay(3, 13); });
        addRow("sharer hasn't arrived", "302 SU 05-05 14 427.00",
               [](MasterBase &sharer) { sharer.sta = StaySta::RESERVED; });
        addRow("sharer has left", "301 SK 05-03 12 388.00",
               [](MasterBase &sharer) { sharer.sta = StaySta::CHECKED_OUT; });
    }
    void sharerFollowsChangesOfMainGuest()
    {
        QFETCH(std::function<void(MasterBase &)>, agreed);
        auto before = createSharedStay();
        agreed(before.masterLiveList[0].masterBase);
        auto stay = before;
        stay.masterBase.rmno = "302";
        stay.masterBase.rmtype = "SU";
        stay.masterBase.realRate = 427;
        stay.masterBase.dep = dayInMay(5, 14);
        const auto coGuest = [](const FMasterDto &stay) {
            const auto &sharer = stay.masterLiveList[0].masterBase;
            return QStringList{sharer.rmno, sharer.rmtype, sharer.dep.toString("MM-dd H"), sharer.realRate.toString()}
                .join(' ');
        };
        auto stayOfSharer = stay; // the stay of a sharer, whose changes don't apply to the others
        stayOfSharer.masterBase.masterId = 6;
        StayDesk::applyChangesToSharers(stay, before);
        QTEST(coGuest(stay), "expected");
        StayDesk::applyChangesToSharers(stayOfSharer, before);
        QCOMPARE(coGuest(stayOfSharer), coGuest(before));
    }

    // "5-8" is a stay from the 5th to the 8th. The main guest's days are changed, and the sharer's are adjusted to
    // them.
    void sharerKeepsOwnDates_data()
    {
        QTest::addColumn<QString>("mainBefore");
        QTest::addColumn<QString>("mainNow");
        QTest::addColumn<QString>("sharerBefore");
        QTest::addColumn<QString>("expected");
        const auto addRow = [](const char *name, const char *mainBefore, const char *mainNow, const char *sharerBefore,
                               const char *expected) {
            QTest::newRow(name) << QString(mainBefore) << QString(mainNow) << QString(sharerBefore)
                                << QString(expected);
        };
        addRow("stay is moved, sharer had the same dates", "5-8", "12-15", "5-8", "12-15");
        addRow("stay is moved, sharer left earlier", "5-8", "12-15", "5-7", "12-15");
        addRow("stay is moved, sharer arrived later", "5-8", "12-15", "6-8", "12-15");
        addRow("stay is moved to earlier days, sharer left later", "16-18", "2-4", "16-19", "2-4");
        addRow("main guest stays longer, sharer leaves earlier", "5-8", "5-10", "5-7", "5-7");
        addRow("main guest stays longer, sharer left on the same day", "5-8", "5-10", "6-8", "6-10");
        addRow("main guest arrives earlier, sharer arrives later", "5-8", "4-8", "6-8", "6-8");
        addRow("main guest leaves on the day when the sharer arrives", "5-8", "5-6", "6-8", "6-8");
        addRow("main guest leaves earlier, sharer stays longer", "5-8", "5-7", "5-9", "5-9");
    }
    void sharerKeepsOwnDates()
    {
        auto stay = createSharedStay();
        stay.masterBase.sta = stay.masterLiveList[0].masterBase.sta = StaySta::RESERVED;
        const auto setDays = [](FMasterDto &guest, const QString &days) {
            guest.masterBase.arr = dayInMay(days.section('-', 0, 0).toInt(), 15);
            guest.masterBase.dep = dayInMay(days.section('-', 1).toInt(), 12);
        };
        QFETCH(QString, mainBefore);
        QFETCH(QString, mainNow);
        QFETCH(QString, sharerBefore);
        setDays(stay, mainBefore);
        setDays(stay.masterLiveList[0], sharerBefore);
        const auto before = stay;
        setDays(stay, mainNow);
        StayDesk::applyChangesToSharers(stay, before);
        const auto &base = stay.masterLiveList[0].masterBase;
        QTEST(base.arr.toString("d-") + base.dep.toString("d"), "expected");
    }

    // The main guest is booked from the 27th to the 31st, but leaves on the 28th.
    void laterSharerKeepsNightsAfterMainGuestLeaves_data()
    {
        QTest::addColumn<bool>("byHour");
        QTest::addColumn<QString>("sta");
        QTest::addColumn<int>("arr");
        QTest::addColumn<int>("dep");
        QTest::addColumn<QString>("expected");     // days, hour of departure, class and price of the sharer
        QTest::addColumn<bool>("followsNewPrice"); // if the main guest's price is changed afterwards
        const auto addRow = [](const char *name, bool byHour, QLatin1String sta, int arr, int dep, const char *expected,
                               bool followsNewPrice) {
            QTest::newRow(name) << byHour << QString(sta) << arr << dep << expected << followsNewPrice;
        };
        addRow("sharer arrives after the new departure", false, StaySta::RESERVED, 29, 31, "29-31 12 F 388.00", true);
        addRow("sharer arrived after the main guest", false, StaySta::IN_HOUSE, 28, 31, "28-31 12 F 388.00", true);
        addRow("day use, sharer is in house", true, StaySta::IN_HOUSE, 27, 30, "27-28 18 D 120.00", true);
        addRow("day use, sharer leaves before", true, StaySta::IN_HOUSE, 27, 28, "27-28 12 D 120.00", true);
        addRow("day use, sharer arrives after it", true, StaySta::RESERVED, 29, 31, "29-31 12 F 388.00", false);
    }
    void laterSharerKeepsNightsAfterMainGuestLeaves()
    {
        QFETCH(bool, byHour);
        QFETCH(QString, sta);
        QFETCH(int, arr);
        QFETCH(int, dep);
        auto before = createSharedStay();
        auto &main = before.masterBase, &sharer = before.masterLiveList[0].masterBase;
        main.rsvClass = sharer.rsvClass = StayClass::ORDINARY;
        main.arr = dayInMay(27, 15);
        main.dep = dayInMay(31, 12);
        sharer.sta = sta;
        sharer.arr = dayInMay(arr, 15);
        sharer.dep = dayInMay(dep, 12);
        auto stay = before;
        stay.masterBase.dep = dayInMay(28, byHour ? 18 : 12);
        if (byHour) {
            stay.masterBase.arr = dayInMay(28, 10);
            stay.masterBase.rsvClass = StayClass::DAY_USE;
            stay.masterBase.realRate = 120;
        }
        const auto coGuest = [&] {
            const auto &base = stay.masterLiveList[0].masterBase;
            return base.arr.toString("d-") + base.dep.toString("d H ") + base.rsvClass + ' ' + base.realRate.toString();
        };
        StayDesk::applyChangesToSharers(stay, before);
        QTEST(coGuest(), "expected");
        before = stay;
        stay.masterBase.realRate = 150;
        StayDesk::applyChangesToSharers(stay, before);
        QTEST(coGuest().endsWith("150.00"), "followsNewPrice");
        // A price for nights doesn't apply to hours, and vice versa.
        QTEST(stay.masterLiveList[0].masterBase.rsvClass == stay.masterBase.rsvClass, "followsNewPrice");
    }

    void savedStayCreatesFollowUps_data()
    {
        using Change = std::function<void(FMasterDto & loaded, FMasterDto & saved)>;
        QTest::addColumn<Change>("change");
        QTest::addColumn<QString>("serverPoliceReports");
        QTest::addColumn<int>("localPoliceReports");
        const auto addRow = [](const char *name, const char *serverPoliceReports, int localPoliceReports,
                               Change change) {
            QTest::newRow(name) << change << serverPoliceReports << localPoliceReports;
        };
        addRow("nothing new", "", 0, [](FMasterDto &, FMasterDto &) {});
        addRow("walk-in", "CHECKIN 7,CHECKIN 8", 2, [](FMasterDto &loaded, FMasterDto &saved) {
            loaded = FMasterDto();
            saved.masterBase.isSend = saved.masterLiveList[0].masterBase.isSend = "F";
        });
        addRow("guests of a sold room are named", "CHECKIN 7,CHECKIN 8", 0, [](FMasterDto &loaded, FMasterDto &) {
            loaded.masterGuest.name = loaded.masterGuest.idNo = "";
            loaded.masterLiveList.clear();
        });
        addRow("room is sold before its guest is named", "", 0, [](FMasterDto &loaded, FMasterDto &saved) {
            loaded = FMasterDto();
            saved.masterGuest.name = saved.masterGuest.idNo = "";
            saved.masterLiveList.clear();
        });
        addRow("sharer added", "CHECKIN 8", 0, [](FMasterDto &loaded, FMasterDto &) { loaded.masterLiveList.clear(); });
        addRow("sharer added to a reservation", "", 0, [](FMasterDto &loaded, FMasterDto &saved) {
            loaded.masterLiveList.clear();
            saved.masterBase.sta = saved.masterLiveList[0].masterBase.sta = StaySta::RESERVED;
        });
        addRow("another document", "GUESTCHGIN 8", 0,
               [](FMasterDto &, FMasterDto &saved) { saved.masterLiveList[0].masterGuest.idNo = "P3"; });
        addRow("guest replaced after the former one was reported", "GUESTCHGIN 8", 1,
               [](FMasterDto &, FMasterDto &saved) {
                   saved.masterLiveList[0].masterGuest.idNo = "P3";
                   saved.masterLiveList[0].masterGuest.name = "Eva Lund";
               });
        addRow("another room", "", 2, [](FMasterDto &, FMasterDto &saved) { saved.masterBase.rmno = "302"; });
    }
    void savedStayCreatesFollowUps()
    {
        QFETCH(std::function<void(FMasterDto &, FMasterDto &)>, change);
        auto loaded = createSharedStay(), saved = createSharedStay();
        change(loaded, saved);
        const auto todo = StayDesk::findFollowUpTasks(loaded, saved, RateFlag::RACK, dayInMay(1).date());
        QStringList serverReports;
        for (const auto &report : todo.serverPoliceReports)
            serverReports << report.eventCode + ' ' + report.guest.masterBase.id.toString();
        QTEST(serverReports.join(','), "serverPoliceReports");
        QTEST(int(todo.guestsForLocalPoliceReport.size()), "localPoliceReports");
        QCOMPARE(todo.hasCheckedIn, serverReports.value(0) == u"CHECKIN 7");
    }

    void saveReportsRequiredDepositAndFreeNights()
    {
        auto loaded = createStayInHouse(), saved = createStayInHouse();
        saved.masterBase.extraFlag[0] = '1';
        QVERIFY(StayDesk::findFollowUpTasks(loaded, saved, RateFlag::FREE, {}).needsDeposit);
        QVERIFY(!StayDesk::findFollowUpTasks(loaded, saved, RateFlag::FREE, {}).needsNightPriceCheck);
        QVERIFY(!StayDesk::findFollowUpTasks(saved, saved, RateFlag::RACK, {}).needsDeposit);
        QVERIFY(StayDesk::findFollowUpTasks(saved, saved, RateFlag::RACK, {}).needsNightPriceCheck);
    }

private:
    // The versions of a stay that both the user and a colleague have edited.
    struct EditedStay
    {
        FMasterDto loaded, edited, server;
    };
    static EditedStay createStayWithPhoneConflict()
    {
        const auto loaded = createStayInHouse();
        EditedStay stay{loaded, loaded, loaded};
        stay.edited.masterGuest.mobile = "2";
        stay.edited.masterBase.remark = "quiet";
        stay.server.masterGuest.mobile = "1";
        stay.server.masterBase.rmno = "302";
        return stay;
    }
    // The user raises the number of rooms in a block from three to five. Meanwhile, a colleague adds a fourth room and
    // enters its guest. `rmnum` only counts the rooms without a guest.
    static EditedStay createReservationWithRoomCountConflict()
    {
        auto loaded = createStayInHouse();
        loaded.rsvSrcList = {RsvSrc()};
        loaded.rsvSrcList[0].id = 5;
        loaded.rsvSrcList[0].rmnum = 3;
        EditedStay reservation{loaded, loaded, loaded};
        reservation.edited.rsvSrcList[0].rmnum = 5;
        reservation.server.masterLinkList = {createStayInHouse()};
        reservation.server.masterLinkList[0].masterBase.masterRsvSrcId = 5;
        return reservation;
    }

private Q_SLOTS:
    void mergeKeepsOtherTypedFields()
    {
        const auto [loaded, edited, server] = createStayWithPhoneConflict();
        for (const auto &[preferred, mobile] :
             {std::pair(MergePreference::Mine, "2"), {MergePreference::Theirs, "1"}}) {
            const auto stay = StayDesk::mergeUserEdits(server, edited, loaded, preferred);
            QCOMPARE(stay.masterGuest.mobile, mobile);
            QCOMPARE(stay.masterBase.remark, "quiet");
            QCOMPARE(stay.masterBase.rmno, "302");
        }
    }
    void mergeDiscardsEditsOfEndedStay()
    {
        auto [loaded, edited, server] = createStayWithPhoneConflict();
        for (const auto &sta : {StaySta::CANCELLED, StaySta::CHECKED_OUT}) {
            server.masterBase.sta = sta;
            QCOMPARE(StayDesk::mergeUserEdits(server, edited, loaded, MergePreference::Mine).masterGuest.mobile, "1");
        }
    }
    void mergeCountsRoomThatColleagueAdded()
    {
        const auto [loaded, edited, server] = createReservationWithRoomCountConflict();
        for (const auto &[preferred, roomsWithoutGuest] :
             {std::pair(MergePreference::Mine, 4), {MergePreference::Theirs, 3}}) {
            const auto stay = StayDesk::mergeUserEdits(server, edited, loaded, preferred);
            QCOMPARE(stay.rsvSrcList[0].rmnum, roomsWithoutGuest);
            QCOMPARE(stay.masterBase.rmnum, roomsWithoutGuest + 1);
        }
    }
    // Both have also changed the price, so the next save must ask again. But if the colleague has already given one of
    // the rooms to a guest, only the number of rooms is still in conflict.
    void nextMergeFindsConflictInBlockAgain()
    {
        auto [loaded, edited, server] = createReservationWithRoomCountConflict();
        edited.rsvSrcList[0].realRate = 450;
        server.rsvSrcList[0].realRate = 600;
        const auto block = StayDesk::createBaseForNextMerge(server, edited, loaded).rsvSrcList[0];
        QCOMPARE(block.rmnum, 2);             // one of the three loaded rooms now has a guest
        QCOMPARE(block.realRate, Money(600)); // the colleague's price
        server.masterLinkList.clear();
        QCOMPARE(StayDesk::createBaseForNextMerge(server, edited, loaded).rsvSrcList[0].realRate,
                 loaded.rsvSrcList[0].realRate);
    }
    // The form shows the merged values, but the next save must still find that both have changed the phone number.
    void nextMergeFindsConflictInPhoneNumberAgain()
    {
        const auto [loaded, edited, server] = createStayWithPhoneConflict();
        const auto received = StayDesk::createBaseForNextMerge(server, edited, loaded);
        QCOMPARE(received.masterGuest.mobile, loaded.masterGuest.mobile);
        QCOMPARE(received.masterBase.rmno, "302");
    }
    void sharerAddedByUserAndColleagueAppearsOnce()
    {
        auto [loaded, edited, server] = createStayWithPhoneConflict();
        for (const auto &[name, idNo] : {std::pair("", "P1"), {"Ben", ""}}) {
            auto sharer = StayDesk::createSharer(loaded);
            sharer.masterGuest.name = name;
            sharer.masterGuest.idNo = idNo;
            edited.masterLiveList = {sharer};
            sharer.masterBase.id = 9;
            server.masterLiveList = {sharer};
            QCOMPARE(StayDesk::mergeUserEdits(server, edited, loaded, MergePreference::Mine).masterLiveList.size(), 1);
        }
    }

    // The user chooses a company, and a colleague an agency.
    void mergeKeepsOneCompany()
    {
        const auto loaded = createStayInHouse();
        auto editedStay = loaded, serverStay = loaded;
        editedStay.masterBase.companyId = 5;
        serverStay.masterBase.agentId = 7;
        for (const auto &[preferred, company, agent] :
             {std::tuple(MergePreference::Mine, 5, 0), {MergePreference::Theirs, 0, 7}}) {
            const auto base = StayDesk::mergeUserEdits(serverStay, editedStay, loaded, preferred).masterBase;
            QCOMPARE(base.companyId, Num(company));
            QCOMPARE(base.agentId, Num(agent));
        }
        // The next merge must find the conflict again, so that the user is asked which company to keep.
        QCOMPARE(StayDesk::createBaseForNextMerge(serverStay, editedStay, loaded).masterBase.agentId, Num(0));
    }

    // Bo Baker shares a room with Amy. The user and a colleague each replace Bo or change his phone number.
    void mergeReplacesGuestAsAWhole_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("colleague");
        QTest::addColumn<QString>("mine");
        QTest::addColumn<QString>("theirs"); // if the user prefers the colleague's changes
        const auto row = [](const char *typed, const char *colleague, const char *mine, const char *theirs = nullptr) {
            QTest::addRow("%s, %s", typed, colleague)
                << QString(typed) << colleague << mine << (theirs ? theirs : mine);
        };
        row("Eva P3 33", "Bo Baker P2 22", "Eva P3 33");
        row("Eva P3", "Bo Baker P2 22", "Eva P3");
        row("Eva P3", "", "Eva P3 new");
        row("Eva P3", "Ida P4 44", "Eva P3 new, Ida P4 44");
        row("Eva P3", "Eva P3 33", "Eva P3 33");
        row("Bo Baker P2", "Ida P4 44", "Ida P4 44");
        row("Bo Baker P2 22", "Ida P4", "Bo Baker P2 22", "Ida P4");
        row("Bo Baker P2 22", "", "");
        row("Bo Barker P2", "Bo Baker P2 22", "Bo Barker P2 22");
    }
    void mergeReplacesGuestAsAWhole()
    {
        // Sets name, document number and phone from a text such as "Bo Baker P2 22".
        const auto setGuestData = [](FMasterDto &guest, const QString &data) {
            auto &person = guest.masterGuest;
            const auto words = data.split(u' ');
            const auto number = words.indexOf(QRegularExpression("P\\d"));
            person.name = words.first(number).join(u' ');
            person.idNo = words[number];
            person.mobile = words.value(number + 1);
        };
        QFETCH(QString, typed);
        QFETCH(QString, colleague);
        QFETCH(QString, mine);
        QFETCH(QString, theirs);
        const auto loaded = createSharedStay();
        auto stay = loaded, now = loaded;
        setGuestData(stay.masterLiveList[0], typed);
        if (colleague.isEmpty())
            now.masterLiveList.clear();
        else
            setGuestData(now.masterLiveList[0], colleague);
        const auto mergedGuests = [&](const FMasterDto &typed, const FMasterDto &loaded, MergePreference preferred) {
            QStringList guests;
            for (const auto &guest : StayDesk::mergeUserEdits(now, typed, loaded, preferred).masterLiveList) {
                const auto &person = guest.masterGuest;
                const QStringList data{person.name, person.idNo, person.mobile, guest.isNew() ? "new" : ""};
                guests << data.join(u' ').simplified();
            }
            return guests.join(", ");
        };
        // The form now shows the merged values. If the user saves them, they are merged with the server's record once
        // more, which must give the same result.
        const auto shown = StayDesk::mergeUserEdits(now, stay, loaded),
                   received = StayDesk::createBaseForNextMerge(now, stay, loaded);
        for (const auto &[preferred, expected] :
             {std::pair(MergePreference::Mine, mine), {MergePreference::Theirs, theirs}}) {
            QCOMPARE(mergedGuests(stay, loaded, preferred), expected);
            QCOMPARE(mergedGuests(shown, received, preferred), expected);
        }
    }

private:
    // Rooms of one type. The days are counted from today, which is 0.
    struct BookedRooms
    {
        int rooms = 1;
        QString rmtype = "ST";
        int from = 0, until = 0;
        int sharerUntil = 0; // departure of a sharer who is in the house; 0 if there is none
        bool operator==(const BookedRooms &) const = default;
    };
    static QDateTime dayFromToday(int days) { return dayInMay(1).addDays(days); }
    static FMasterDto createStayInRoom(const BookedRooms &room)
    {
        FMasterDto stay;
        stay.masterBase.id = 7;
        stay.masterBase.rmtype = room.rmtype;
        stay.masterBase.arr = dayFromToday(room.from);
        stay.masterBase.dep = dayFromToday(room.until);
        if (room.sharerUntil > 0) {
            FMasterDto sharer;
            sharer.masterBase.id = 8;
            sharer.masterBase.sta = StaySta::IN_HOUSE;
            sharer.masterBase.arr = dayFromToday(0);
            sharer.masterBase.dep = dayFromToday(room.sharerUntil);
            stay.masterLiveList = {sharer};
        }
        return stay;
    }
    static FMasterDto createReservation(const QList<BookedRooms> &blocks)
    {
        auto stay = createStayInRoom(blocks.last());
        for (const auto &rooms : blocks) {
            RsvSrc block;
            block.id = double(stay.rsvSrcList.size() + 1);
            block.rmtype = rooms.rmtype;
            block.rsvArrDate = dayFromToday(rooms.from);
            block.rsvDepDate = dayFromToday(rooms.until);
            block.rmnum = rooms.rooms;
            stay.rsvSrcList << block;
        }
        return stay;
    }

private Q_SLOTS:
    void onlyAddedNightsAreCheckedForAvailability_data()
    {
        QTest::addColumn<FMasterDto>("saved");
        QTest::addColumn<FMasterDto>("edited");
        QTest::addColumn<QList<BookedRooms>>("additionalRooms");
        QTest::addColumn<int>("mainGuestUntil"); // 0 if the edited stay is the main guest's
        const auto addRow = [](const char *name, const FMasterDto &saved, const FMasterDto &edited,
                               const QList<BookedRooms> &additionalRooms, int mainGuestUntil = 0) {
            QTest::newRow(name) << saved << edited << additionalRooms << mainGuestUntil;
        };
        const auto untilDay2 = createStayInRoom({.until = 2});
        addRow("walk-in", {}, untilDay2, {{.until = 2}});
        addRow("nothing", untilDay2, untilDay2, {});
        addRow("more nights", untilDay2, createStayInRoom({.until = 4}), {{.from = 2, .until = 4}});
        addRow("as long as the main guest", untilDay2, createStayInRoom({.until = 4}), {}, 4);
        addRow("longer than the main guest", untilDay2, createStayInRoom({.until = 5}), {{.from = 4, .until = 5}}, 4);
        const auto withLongerSharer = createStayInRoom({.until = 2, .sharerUntil = 4});
        addRow("as long as a sharer", withLongerSharer, createStayInRoom({.until = 4, .sharerUntil = 4}), {});
        addRow("longer than a sharer", withLongerSharer, createStayInRoom({.until = 5, .sharerUntil = 4}),
               {{.from = 4, .until = 5}});
        addRow("another room type", untilDay2, createStayInRoom({.rmtype = "SU", .until = 2}),
               {{.rmtype = "SU", .until = 2}});

        const auto threeRooms = createReservation({{.rooms = 3, .from = 1, .until = 3}});
        addRow("one day later", threeRooms, createReservation({{.rooms = 3, .from = 2, .until = 4}}),
               {{.rooms = 3, .from = 3, .until = 4}});
        addRow("more rooms", threeRooms, createReservation({{.rooms = 5, .from = 1, .until = 4}}),
               {{.rooms = 2, .from = 1, .until = 3}, {.rooms = 5, .from = 3, .until = 4}});
        addRow("fewer rooms", threeRooms, createReservation({{.rooms = 1, .from = 1, .until = 3}}), {});
        addRow("two blocks", {},
               createReservation({{.rooms = 1, .from = 1, .until = 3}, {.rooms = 2, .from = 1, .until = 3}}),
               {{.rooms = 3, .from = 1, .until = 3}});
        addRow("blocks that overlap", {},
               createReservation({{.rooms = 1, .from = 1, .until = 3}, {.rooms = 2, .from = 2, .until = 4}}),
               {{.rooms = 1, .from = 1, .until = 2},
                {.rooms = 3, .from = 2, .until = 3},
                {.rooms = 2, .from = 3, .until = 4}});
        addRow("from one block to another", createReservation({{.rooms = 5, .from = 1, .until = 3}}),
               createReservation({{.rooms = 3, .from = 1, .until = 3}, {.rooms = 2, .from = 1, .until = 3}}), {});
    }
    void onlyAddedNightsAreCheckedForAvailability()
    {
        const auto before = DateUtils::bizDate.value();
        const auto restore = qScopeGuard([=] { DateUtils::bizDate = before; });
        const auto today = dayFromToday(0);
        DateUtils::bizDate = today;
        QFETCH(FMasterDto, saved);
        QFETCH(FMasterDto, edited);
        QFETCH(int, mainGuestUntil);
        StayPeriod mainGuestPeriod;
        if (mainGuestUntil > 0)
            mainGuestPeriod = {today, dayFromToday(mainGuestUntil)};
        QList<BookedRooms> additionalRooms;
        for (const auto &demand : additionalRoomDemand(edited, saved, mainGuestPeriod))
            additionalRooms.append({.rooms = demand.rooms,
                                    .rmtype = demand.rmtype,
                                    .from = int(today.date().daysTo(demand.from)),
                                    .until = int(today.date().daysTo(demand.to))});
        QTEST(additionalRooms, "additionalRooms");
    }

    void payerLimitsRateCodes_data()
    {
        QTest::addColumn<QString>("flag");
        QTest::addColumn<QString>("partner"); // card, company, booking centre
        QTest::addRow("rack") << QString(RateFlag::RACK) << "||";
        QTest::addRow("company") << QString(RateFlag::COMPANY) << "|1234567|";
        QTest::addRow("booking centre") << QString(RateFlag::BOOKING_CENTRE) << "||1234567";
        QTest::addRow("member") << QString(RateFlag::MEMBER) << "M1||";
    }
    void payerLimitsRateCodes()
    {
        QFETCH(QString, flag);
        DateUtils::bizDate = dayInMay(2);
        const auto query = makeRatecodeSearchQuery(createStayInHouse(), {flag, "M1", 1234567, true});
        QTEST((QStringList{query.cardNo, query.corCode, query.centerCode}.join('|')), "partner");
        QCOMPARE(query.dateDayCount, Num(1));
        QVERIFY(query.isGroupCompany);
        auto reserved = createStayInHouse();
        reserved.masterBase.sta = StaySta::RESERVED;
        QCOMPARE(makeRatecodeSearchQuery(reserved, {}).dateDayCount, Num(2));
    }

    // The business date stays the 2nd until the night audit, even after midnight. So a guest who arrives on the 3rd at
    // 0:20 and leaves on the same day gets the rate codes of the 2nd.
    void rateCodesFollowBusinessDate()
    {
        DateUtils::bizDate = dayInMay(2);
        auto late = createStayInHouse();
        QCOMPARE(makeRatecodeSearchQuery(late, {}).arr.date(), dayInMay(2).date());
        late.masterBase.arr = dayInMay(3).addSecs(1200);
        QCOMPARE(makeRatecodeSearchQuery(late, {}).arr.date(), dayInMay(2).date());
        late.masterBase.dep = dayInMay(4, 12);
        QCOMPARE(makeRatecodeSearchQuery(late, {}).arr.date(), dayInMay(3).date());
    }

    void addedNightsUsePriceOfTheirDay()
    {
        CodeRatecodeDetail friday;
        friday.date = dayInMay(4);
        friday.rate1 = 427.5;
        const auto nights = createRatesForAddedNights(dayInMay(3, 12), dayInMay(5, 18), 388, {friday});
        QCOMPARE(nights.size(), 2);
        QCOMPARE(nights[0].rsvDate, dayInMay(3));
        QCOMPARE(nights[0].realRate, "388.00");
        QCOMPARE(nights[1].realRate, "427.5");
        QVERIFY(createRatesForAddedNights(dayInMay(3, 12), dayInMay(3, 18), 388).isEmpty());
    }

    void nightWithoutPriceIsReported()
    {
        const auto createNight = [](int date, const char *rate) {
            return QVariantMap{{"rsvDate", dayInMay(date)}, {"realRate", rate}};
        };
        const StayPeriod days{dayInMay(3, 15), dayInMay(6, 12)};
        const auto today = dayInMay(4).date();
        QCOMPARE(firstUnpricedNight({createNight(3, "0"), createNight(4, "388"), createNight(5, "427")}, days, today),
                 QDate());
        QCOMPARE(firstUnpricedNight({createNight(4, "388"), createNight(5, "0")}, days, today), dayInMay(5).date());
        QCOMPARE(firstUnpricedNight({createNight(3, "388"), createNight(4, "388")}, days, today),
                 dayInMay(5).date()); // the rate code ends before the last night
        QCOMPARE(firstUnpricedNight({}, days, today), QDate());
    }

    // A guest who already pays less than the rate may keep that price.
    void onlyPriceBelowRateNeedsConfirmation_data()
    {
        QTest::addColumn<double>("rate");
        QTest::addColumn<double>("paidNow");
        QTest::addColumn<bool>("needsConfirmation");
        QTest::addRow("price of the dearest night") << 427. << 388. << false;
        QTest::addRow("unchanged price below the dearest night") << 388. << 388. << false;
        QTest::addRow("unchanged discount") << 300. << 300. << false;
        QTest::addRow("unchanged free stay") << 0. << 0. << false;
        QTest::addRow("lower price than before") << 299.99 << 300. << true;
    }
    void onlyPriceBelowRateNeedsConfirmation()
    {
        CodeRatecodeDetail thursday, friday;
        thursday.rate1 = 388;
        friday.rate1 = 427;
        friday.date = dayInMay(4);
        QFETCH(double, rate);
        QFETCH(double, paidNow);
        const auto night = mostExpensiveNightToApprove(rate, paidNow, {thursday, friday});
        QTEST(night.has_value(), "needsConfirmation");
        QVERIFY(!night || night->date == dayInMay(4));
        QVERIFY(!mostExpensiveNightToApprove(rate, paidNow, {}));
    }

    void latinNamesAreSplitLocally_data()
    {
        QTest::addColumn<QString>("second");
        QTest::addRow("JOHN SMITH") << "John Smith";
        QTest::addRow("JOHN  PAUL SMITH") << "John Paul Smith";
        QTest::addRow("JOHN") << "John ";
        QTest::addRow("kate o'neill-taylor") << "Kate O'Neill-Taylor";
    }
    void latinNamesAreSplitLocally()
    {
        QString second;
        NameSplitUtil::splitName(QTest::currentDataTag(),
                                 {this, [&](const TextInputEvent &name) { second = name.name2(); }});
        QTEST(second, "second");
    }
};

QTEST_GUILESS_MAIN(StayDeskTest)
#include "stay_desk.moc"
