#include "hotel/room/room_board.h"
#include "hotel/room/room_chart.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/housekeeping/room_check_queue.h"
#include "hotel/room/quick_stays.h"

#include <QTest>

using namespace RoomBoard;

class TestRoomBoard : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void everyRoomHasOneState()
    {
        const struct
        {
            const char *room, *occupancy;
            RoomState state;
        } rooms[] = {{"R", "V", VacantClean},   {"D", "V", VacantDirty},   {"I", "V", Inspected},
                     {"R", "O", OccupiedClean}, {"I", "O", OccupiedClean}, {"D", "O", OccupiedDirty},
                     {"O", "V", OutOfOrder},    {"S", "O", OutOfService}};
        for (const auto &[sta, occupancy, state] : rooms) {
            RealTimeRoomSta room;
            room.roomSta = sta;
            room.occSta = occupancy;
            QCOMPARE(stateOf(room), state);
            // Each room belongs to exactly one of the first six filters.
            QCOMPARE(qPopulationCount(flagBits(room) & 0b111111), 1u);
        }
    }

    // A room must match one code in each category of the filter.
    void roomMustMatchEveryFilterCategory()
    {
        RealTimeRoomSta room;
        room.floor = "3";
        room.rmtype = "SK";
        room.feature = "LAK,WIN";
        room.roomSta = RoomSta::DIRTY;
        room.isVip = "T";
        const auto flags = flagBits(room);
        Filter filter;
        QVERIFY(filter.matchesRoom(room, flags));
        filter.setSelected(Filter::Floor, "2", true);
        QVERIFY(!filter.matchesRoom(room, flags));
        filter.setSelected(Filter::Floor, "3", true);
        filter.setSelected(Filter::Feature, "WIN", true);
        filter.setSelected(Filter::RoomFlags, "vip", true);
        QVERIFY(filter.matchesRoom(room, flags));
        filter.setSelected(Filter::RoomType, "ST", true);
        QVERIFY(!filter.matchesRoom(room, flags));
        filter.clearSelection(Filter::RoomType);
        filter.clearSelection(Filter::RoomFlags);
        filter.setSelected(Filter::RoomFlags, "no such mark", true);
        QVERIFY(!filter.matchesRoom(room, flags));
    }

    void invalidTileStylesAreCorrected()
    {
        RoomStaClass style;
        style.width = 70;
        style.height = 60;
        style.lLblSize = "abc";
        style.cleanBottom = "0x5E9A3A";
        style.dirtyBottom = "#D9A441";
        style.lockBottom = "green";
        replaceInvalidTileSizes(style);
        QCOMPARE(style.width, 80);
        QCOMPARE(style.height, 60);
        QCOMPARE(style.lLblSize, "13");
        QCOMPARE(stateColour(style, VacantClean), 0x5E9A3Au);
        QCOMPARE(stateColour(style, VacantDirty), 0xD9A441u);
        QVERIFY(!stateColour(style, OutOfService));
    }

    // Twelve room types, of which one has no rooms and one has no name.
    void smallestChartBarsAreCombined()
    {
        QVariantList rows;
        for (int i = 0; i < 12; ++i)
            rows << QVariantMap{{"names", i == 1 ? QString() : QStringLiteral("房%1").arg(i)},
                                {"descriptShortEn", i == 2 ? "Suite" : ""},
                                {"rmno", QString::number(i == 3 ? 0 : i)}};
        Language::setLocale("zh_TW");
        QCOMPARE(RoomChart::createRoomCountBarsByType(rows, 8, "其他")[1].name, "房2");
        Language::setLocale("en_US");
        const auto bars = RoomChart::createRoomCountBarsByType(rows, 8, "Other");
        QCOMPARE(bars.size(), 9);
        QCOMPARE(bars[1].name, "Suite");
        QCOMPARE(bars[2].lengthRelativeToLongest, 0.0);
        QCOMPARE(bars[7].lengthRelativeToLongest, 1.0);
        QCOMPARE(bars[8].count, 9 + 10 + 11);
        QCOMPARE(RoomChart::createRoomCountBarsByType(rows.first(9), 8, "Other").size(), 8);
        QCOMPARE(RoomChart::createPieChartSlices(
                     rows, 9, [](const QString &code) { return code; }, "Other")
                     .last()
                     .count,
                 30.0);
    }

    // Each stay has the rate of its room type and the usual departure time.
    void groupCheckInCreatesOneStayPerRoom()
    {
        const auto now = DateUtils::serverTime();
        FMasterDto commonStay;
        commonStay.masterBase.rsvClass = StayClass::ORDINARY;
        commonStay.masterBase.dep = QDateTime(now.date().addDays(9), QTime(12, 0));
        const QList<QuickStays::SelectedRoom> rooms{{"201", "SK"}, {"202", "SK"}, {"207", "DK"}};
        const QHash<QString, QuickStays::RoomTypeRate> rates{{"SK", {300, 280}}, {"DK", {400, 400}}};
        const auto stays = QuickStays::createWalkInStays(commonStay, 2, rooms, rates);
        QCOMPARE(stays.size(), 3);
        QVERIFY(stays[0].localId() != stays[1].localId());
        QCOMPARE(stays[1].masterBase.rmno, "202");
        QCOMPARE(stays[1].masterBase.realRate, Money(280));
        QCOMPARE(stays[2].masterBase.rackRate, Money(400));
        QCOMPARE(stays[2].masterBase.dep, QDateTime(now.date().addDays(2), QTime(12, 0)));

        // The usual departure time of midnight is before the arrival, so the departure is moved.
        commonStay.masterBase.dep.setTime(QTime(0, 0));
        QVERIFY(QuickStays::createWalkInStays(commonStay, 0, rooms, rates)[0].masterBase.dep > now);

        commonStay.masterBase.rsvClass = StayClass::DAY_USE;
        const auto base = QuickStays::createWalkInStays(commonStay, 3, rooms, rates)[0].masterBase;
        QCOMPARE(base.arr.secsTo(base.dep), 3 * 3600);
    }

    void roomIsQueuedOnceForCheck()
    {
        using namespace RoomCheckQueue;
        const auto createCheckRequest = [](const char *type, const char *rmno, const char *sta,
                                           QLatin1String rsvClass = StayClass::ORDINARY) {
            RoomCheckReportInfoDto request;
            request.checkType = type;
            request.rmno = rmno;
            request.sta = sta;
            request.rsvClass = rsvClass;
            return request;
        };
        const QList<RoomCheckReportInfoDto> requests{
            createCheckRequest("CO", "201", "0"),                    // before a check-out, not answered yet
            createCheckRequest("CO2", "201", "9"),                   // before a check-out, done
            createCheckRequest("CO", "202", "1"),                    // before a check-out, answered
            createCheckRequest("CI", "201", "9"),                    // before a check-in, done
            createCheckRequest("QR", "301", "I"),                    // a guest is waiting for the room
            createCheckRequest("QR", "302", "O", StayClass::GROUP)}; // the room is ready for the waiting group
        const auto counts = countRoomsByKind(requests, Anybody);
        QCOMPARE(counts[Departure].waiting, 2);
        QCOMPARE(counts[Departure].all, 2);
        QCOMPARE(counts[Arrival].waiting, 0);
        QCOMPARE(counts[GuestWaitingForRoom].waiting, 1);
        QCOMPARE(counts[GuestWaitingForRoom].all, 2);
        QCOMPARE(countRoomsByKind(requests, Anybody, true)[Departure].waiting, 1);
        QCOMPARE(countRoomsByKind(requests, Group)[GuestWaitingForRoom].waiting, 0);

        // The waiting time grows until a housekeeper has answered the request.
        const QDateTime requestedAt({2024, 5, 1}, {10, 0});
        auto checkRequest = createCheckRequest("CO", "201", "0");
        checkRequest.createDatetime = requestedAt;
        QCOMPARE(waitingTimeText(checkRequest, requestedAt.addSecs(100 * 3600 + 61)), "100:01:01");
        QCOMPARE(waitingTimeText(checkRequest, requestedAt.addSecs(-5)), "00:00:00");
        checkRequest.sta = RoomCheck::Done;
        QCOMPARE(waitingTimeText(checkRequest, requestedAt.addSecs(60)), "00:00:00");
        checkRequest.answerDatetime = requestedAt.addSecs(90);
        QCOMPARE(waitingTimeText(checkRequest, requestedAt.addSecs(600)), "00:01:30");
    }
};

QTEST_GUILESS_MAIN(TestRoomBoard)
#include "room_board.moc"
