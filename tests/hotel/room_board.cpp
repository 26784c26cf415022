#include "hotel/room/room_board.h"
#include "hotel/room/room_chart.h"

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
            State state;
        } rooms[] = {{"R", "V", VacantClean},   {"D", "V", VacantDirty},   {"I", "V", Inspected},
                     {"R", "O", OccupiedClean}, {"I", "O", OccupiedClean}, {"D", "O", OccupiedDirty},
                     {"O", "V", OutOfOrder},    {"S", "O", OutOfService}};
        for (const auto &[sta, occupancy, state] : rooms) {
            RealTimeRoomSta room;
            room.roomSta = sta;
            room.occSta = occupancy;
            QCOMPARE(stateOf(room), state);
            // The six toggles divide the house: none is counted twice or left out.
            QCOMPARE(qPopulationCount(factsOf(room) & 0b111111), 1u);
        }
    }

    // Any of a category's codes, and something of every category.
    void filterCombines()
    {
        RealTimeRoomSta room;
        room.floor = "3";
        room.rmtype = "SK";
        room.feature = "LAK,WIN";
        room.roomSta = "D";
        room.isVip = "T";
        const auto facts = factsOf(room);
        Filter filter;
        QVERIFY(filter.passes(room, facts));
        filter.set(Filter::Floor, "2", true);
        QVERIFY(!filter.passes(room, facts));
        filter.set(Filter::Floor, "3", true);
        filter.set(Filter::Feature, "WIN", true);
        filter.set(Filter::Status, "vip", true);
        QVERIFY(filter.passes(room, facts));
        filter.set(Filter::Type, "ST", true);
        QVERIFY(!filter.passes(room, facts));
        filter.clear(Filter::Type);
        filter.clear(Filter::Status);
        filter.set(Filter::Status, "no such mark", true);
        QVERIFY(!filter.passes(room, facts));
    }

    void hotelsLookIsUsable()
    {
        RoomStaClass look;
        look.width = 70;
        look.height = 60;
        look.lLblSize = "abc";
        look.cleanBottom = "0x5E9A3A";
        look.dirtyBottom = "#D9A441";
        look.lockBottom = "green";
        correctLook(look);
        QCOMPARE(look.width, 80);
        QCOMPARE(look.height, 60);
        QCOMPARE(look.lLblSize, "13");
        QCOMPARE(colourOf(look, VacantClean), 0x5E9A3Au);
        QCOMPARE(colourOf(look, VacantDirty), 0xD9A441u);
        QVERIFY(!colourOf(look, OutOfService));
    }

    // Ten types of which one has no room and one no name: the others share the last bar.
    void chartsSumUpWhatHasNoPlace()
    {
        QVariantList rows;
        for (int i = 0; i < 12; ++i)
            rows << QVariantMap{{"names", i == 1 ? QString() : QStringLiteral("房%1").arg(i)},
                                {"descriptShortEn", i == 2 ? "Suite" : ""},
                                {"rmno", QString::number(i == 3 ? 0 : i)}};
        const auto bars = RoomChart::bars(rows, 8, false, "Other");
        QCOMPARE(bars.size(), 9);
        QCOMPARE(bars[1].name, "Suite");
        QCOMPARE(bars[2].share, 0.0);
        QCOMPARE(bars[7].share, 1.0);
        QCOMPARE(bars[8].count, 9 + 10 + 11);
        QCOMPARE(RoomChart::bars(rows.first(9), 8, true, "Other").size(), 8);
        QCOMPARE(RoomChart::slices(
                     rows, 9, [](const QString &code) { return code; }, "Other")
                     .last()
                     .count,
                 30.0);
    }
};

QTEST_GUILESS_MAIN(TestRoomBoard)
#include "room_board.moc"
