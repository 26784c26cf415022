/*
 * Saves and deletes floors, room types and rooms through the hotel's remote services and checks
 * the refusals as well as the rows that result in the database. callAndGetResult() turns the
 * asynchronous replies into a text that can be compared. The two tests build on each other: the
 * second one deletes the floor and the rooms that the first has created, so their order matters.
 */
#include "hotel_fixture.h"

#include "hotel/room/room_inventory.h"
#include "hotel/room/room_inventory_service.h"
#include "hotel/system/code_service.h"

#include <QTemporaryDir>

class CataloguesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;

    // Returns "done" or the hotel's error message.
    template <class... A, class... B>
    QString callAndGetResult(const Remote<void(A...)> &call, const B &...arguments)
    {
        // Stays empty until one of the two handlers runs, which is what ends the wait below.
        QString result;
        call(arguments..., {this, [&] { result = "done"; }},
             {this, [&](const Fault &fault) { result = faultText(fault); }});
        return QTest::qWaitFor([&] { return !result.isEmpty(); }, 60000) ? result : "no reply";
    }
    QVariant queryValue(const char *sql) { return hotel->database.queryValue(sql); }

private Q_SLOTS:
    void initTestCase() { QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path())); }

    void newFloorAndRoomTypeAreSaved()
    {
        RoomFloor floor;
        floor.code = "9";
        floor.descript = "9楼";
        QCOMPARE(callAndGetResult(CodeFacadeService::saveCode, QVariant::fromValue(floor)), "done");
        // Saving the same floor again is refused, and the message names the code that is already
        // in use.
        QVERIFY(callAndGetResult(CodeFacadeService::saveCode, QVariant::fromValue(floor)).contains("9"));

        RoomType type;
        type.code = "LOFT";
        type.descript = "阁楼";
        type.rmclass = "N";
        type.rate = 520;
        QCOMPARE(callAndGetResult(RoomFacadeService::saveOrUpdateRoomTypeByPms, type, Num(hotelId), Num(groupId)),
                 "done");
        MultiAddRoomNoDto newRooms;
        newRooms.building = "A";
        newRooms.floor = "9";
        newRooms.rmtype = "LOFT";
        newRooms.rmnoPrefix = "9";
        newRooms.rmnoBegin = "01";
        newRooms.rmnoEnd = "22";
        newRooms.rmnoFilter = "4";
        QCOMPARE(callAndGetResult(RoomFacadeService::updateMultiAddRoomNo, newRooms), "done");
        QCOMPARE(queryValue("select quantity from room_type where code = 'LOFT'").toInt(),
                 20); // rooms 904 and 914 are skipped
        QVERIFY(queryValue("select 1 from room_no where code = '904'").isNull());
        // The lock number is the room number without the prefix: room 901 gets "01".
        QCOMPARE(queryValue("select lock_no from doorcard_map where rmno = '901'").toString(), QString("01"));
        // The rate of the new type is also entered for the rate code RACK.
        QCOMPARE(queryValue("select rate1 from code_ratecode_detail where code = 'RACK' and rmtype = 'LOFT'").toInt(),
                 520);
    }

    void usedCodeCannotBeDeleted()
    {
        const auto floor = hotel->database.first<RoomFloor>("code = '9'");
        // The 20 rooms left by the previous test. The refusal must state their number.
        const auto roomsOnFloor = "20";
        QVERIFY(callAndGetResult(CodeFacadeService::deleteCode, QVariant::fromValue(*floor)).contains(roomsOnFloor));
        auto room = hotel->database.first<RoomNo>("code = '201'"); // a guest is in this room
        QVERIFY(callAndGetResult(RoomFacadeService::deleteRoomNo, *room) != "done");
        // An occupied room can't change its type either.
        room->rmtype = "SU";
        QVERIFY(callAndGetResult(RoomFacadeService::updateRoomNo, *room) != "done");
        // Once its rooms are gone, the floor is no longer in use and can be deleted.
        QCOMPARE(callAndGetResult(RoomFacadeService::deleteRoomNos, hotel->database.find<RoomNo>("floor = '9'")),
                 "done");
        QCOMPARE(callAndGetResult(CodeFacadeService::deleteCode, QVariant::fromValue(*floor)), "done");
    }
};

QTEST_GUILESS_MAIN(CataloguesTest)
#include "catalogues.moc"
