#include "journey.h"

class RoomsJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // A dirty room is cleaned and sold to who stands at the desk, without the mouse where keys are quicker.
    void fromDirtyToOccupied_data()
    {
        QTest::addColumn<QString>("language");
        QTest::newRow("Chinese") << "zh_CN";
        QTest::newRow("English") << "en_US";
    }
    void fromDirtyToOccupied()
    {
        QFETCH(QString, language);
        Journey journey("rooms-" + language, language);
        journey.type("zhou\tmivo\n");
        QVERIFY(journey.shows("R10108"));
        journey.key("F6");
        const auto dirty = journey.text("dirtyName") + u' ';
        QVERIFY(journey.shows(dirty + "11"));
        journey.picture("board");
        QVERIFY(journey.click(journey.text("board_filter")));
        journey.picture("filter");
        QVERIFY(journey.click(journey.text("board_filter")));

        QVERIFY(journey.click(journey.text("clean_house")));
        journey.type("602 504 ");
        QVERIFY(journey.shows("504,602"));
        journey.picture("picked");
        journey.key("Return");
        QVERIFY(journey.shows(dirty + "9"));

        // Out of order with its reason, and back.
        QVERIFY(journey.click(journey.text("board_states")));
        journey.picture("states");
        QVERIFY(journey.click(journey.text("maintain")));
        journey.type("602 \n");
        QVERIFY(journey.shows(journey.text("reason_not_null")));
        journey.type("11\t");
        journey.picture("out-of-order");
        QVERIFY(journey.click(journey.text("okLabel")));
        QVERIFY(journey.shows(journey.text("maintenanceName") + " 3"));
        journey.type("602 ");
        journey.picture("tip");

        journey.type("504\n");
        QVERIFY(journey.shows(journey.text("live_info_1")));
        QVERIFY(journey.shows("388.00")); // the price of this room
        journey.picture("check-in");
    }
};

QTEST_GUILESS_MAIN(RoomsJourney)
#include "rooms.moc"
