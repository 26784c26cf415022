#include "journey.h"
#include "store.h"

class RoomsJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // A dirty room is cleaned and sold to who stands at the desk, without the mouse where keys are quicker.
    void fromDirtyToOccupied_data() { inTwoLanguages(); }
    void fromDirtyToOccupied()
    {
        QFETCH(QString, language);
        // In place of a loudspeaker.
        const QTemporaryDir ears;
        QFile player(ears.filePath("pw-play"));
        QVERIFY(player.open(QFile::WriteOnly));
        player.write("#!/bin/sh\nbasename $1 >> " + ears.filePath("heard").toUtf8() + '\n');
        player.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        player.close();
        qputenv("PATH", ears.path().toUtf8() + ":/usr/bin:/bin");
        Journey journey("rooms-" + language, language);
        QVERIFY(journey.logIn("zhou"));
        journey.key("F6");
        const auto dirty = journey.text("dirtyName") + u' ';
        QVERIFY(journey.shows(dirty + "11"));
        journey.picture("board");
        QVERIFY(journey.click(journey.text("board_filter")));
        journey.picture("filter");
        const QString level = language == "en_US" ? "Gold" : "金卡";
        QVERIFY(journey.click(level));
        journey.picture("card-level");
        QVERIFY(journey.click(journey.text("board_filter")));

        QVERIFY(journey.click(journey.text("clean_house")));
        journey.type("602 504 ");
        QVERIFY(journey.shows("504,602"));
        journey.picture("picked");
        journey.type("\n\n"); // once more than it takes
        QVERIFY(journey.shows(dirty + "9"));
        Store hotel(journey.folder.filePath("hotel.db"));
        QCOMPARE(hotel.cell("select count(*) from house_keeping_log where coalesce(house_keeper, '') = ''").toInt(), 2);

        // Out of order with its reason, and back. The desk hears who was due in one of them.
        QVERIFY(journey.click(journey.text("board_states")));
        journey.picture("states");
        QVERIFY(journey.click(journey.text("maintain")));
        journey.type("602 306 \n");
        QVERIFY(journey.shows(journey.text("reason_not_null")));
        journey.type("11\t");
        journey.picture("out-of-order");
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("maintenanceName") + " 4"));
        QVERIFY(journey.answer(journey.text("okLabel")));
        journey.type("602 ");
        journey.picture("tip");

        // Housekeeping looks after the rooms that are asked for.
        QVERIFY(journey.click(journey.text("home")));
        QVERIFY(journey.click(journey.text("more")));
        QVERIFY(journey.click(journey.text("check_rooms")));
        QVERIFY(journey.shows(journey.text("queue_accept")));
        journey.picture("queue");
        QFile heard(ears.filePath("heard"));
        QTRY_VERIFY(heard.size() >= 42);
        QVERIFY(heard.open(QFile::ReadOnly));
        QVERIFY(heard.readAll().startsWith("check_in.wav\ncheck_out.wav\nquick_room.wav\n"));
        QVERIFY(journey.click(journey.text("queue_accept")));
        QVERIFY(journey.shows("ZHOU"));
        QVERIFY(journey.click(journey.text("queue_finish")));
        QVERIFY(journey.hides("ZHOU"));

        // Three presses from the free room to a guest in it.
        journey.key("F6");
        QVERIFY(journey.shows(dirty + "9"));
        QVERIFY(journey.click(journey.text("quick_reg_model")));
        journey.type("504 ");
        QVERIFY(journey.shows("ST*1"));
        journey.picture("quick");
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("live_info_1")));
        journey.picture("guest");

        // A member's card tells who is in the room.
        journey.key("F6");
        QVERIFY(journey.shows(journey.text("inCleanName") + " 28"));
        QVERIFY(journey.click(journey.text("quick_reg_model")));
        journey.type("802 ");
        QVERIFY(journey.shows("SK*1"));
        QVERIFY(journey.click(journey.text("vip_no")));
        journey.type("13900020002\t");
        QVERIFY(journey.shows("V80002"));
        journey.picture("card");
        journey.type("\n");
        QVERIFY(journey.shows("341.00"));
        journey.picture("member");
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("live_info_1")));
        journey.picture("member-in");
        journey.key("F6");
        QVERIFY(journey.shows(journey.text("inCleanName") + " 29"));
        journey.type("802 ");
        journey.picture("member-tip");

        journey.key("F6");
        QVERIFY(journey.click(journey.text("board_states")));
        journey.key("Escape"); // and the number is that of a room again
        journey.type("801\n");
        QVERIFY(journey.shows(journey.text("live_info_1")));
        QVERIFY(journey.shows("388")); // the price of this room
        journey.picture("check-in");

        // For some hours, at the price of that.
        journey.key("F6");
        QVERIFY(journey.shows(journey.text("inCleanName") + " 29"));
        QVERIFY(journey.click(journey.text("quick_reg_model")));
        journey.type("801 ");
        QVERIFY(journey.click(language == "en_US" ? "Full day" : "全日房"));
        journey.key("Right");
        QVERIFY(journey.shows("136.00"));
        journey.picture("hours");
        QVERIFY(journey.click(journey.text("okLabel")));
        QVERIFY(journey.shows("136.00"));
        QVERIFY(journey.shows(journey.text("live_info_1")));
        journey.picture("name");

        // Who comes with friends gets the cards of all their rooms.
        journey.key("F6");
        QVERIFY(journey.shows(journey.text("inCleanName") + " 30"));
        QVERIFY(journey.click(journey.text("quick_reg_model")));
        journey.type("307 308 ");
        QVERIFY(journey.shows("DK*2"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("live_info_1")));
        journey.picture("friends");
        QVERIFY(journey.click(journey.text("door_card")));
        QVERIFY(journey.shows(journey.text("door_card_figures").replace("{0}", "2").replace("{1}", "0")));
        journey.picture("cards");
    }

    void aLargeHouse_data() { fromDirtyToOccupied_data(); }
    void aLargeHouse()
    {
        QFETCH(QString, language);
        Journey journey("rooms-1000-" + language, language);
        Store(journey.folder.filePath("hotel.db"))
            .run("with recursive wing(n) as (select 1 union all select n + 1 from wing where n < 16) insert into "
                 "room_no(code, code_inner, building, floor, rmtype, feature, room_sta) select (floor + n * 10) || "
                 "substr(code, 2), code, building, floor + n * 10, rmtype, feature, room_sta from room_no, wing");
        journey.type("zhou\tmivo\n");
        journey.key("F6");
        QVERIFY(journey.shows(journey.text("dirtyName") + " 299"));
        journey.picture("board");
        QVERIFY(journey.click(journey.text("board_overview")));
        journey.picture("overview");
        QVERIFY(journey.click(journey.text("board_legend")));
        journey.picture("legend");
    }
};

QTEST_GUILESS_MAIN(RoomsJourney)
#include "rooms.moc"
