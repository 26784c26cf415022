#include "hotel_database.h"
#include "journey.h"

class RoomsJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void dirtyRoomIsCleanedAndSold_data() { addLanguageRows(); }
    void dirtyRoomIsCleanedAndSold()
    {
        QFETCH(QString, language);
        // Replaces the sound player to record the alarm sounds.
        const QTemporaryDir soundFolder;
        QFile fakeSoundPlayer(soundFolder.filePath("pw-play"));
        QVERIFY(fakeSoundPlayer.open(QFile::WriteOnly));
        fakeSoundPlayer.write("#!/bin/sh\nbasename $1 >> " + soundFolder.filePath("heard").toUtf8() + '\n');
        fakeSoundPlayer.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        fakeSoundPlayer.close();
        qputenv("PATH", soundFolder.path().toUtf8() + ":/usr/bin:/bin");
        Journey journey("rooms-" + language, language);
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F6");
        const auto dirtyButtonPrefix = journey.uiText("dirtyName") + u' ';
        QVERIFY(journey.waitForText(dirtyButtonPrefix + "11"));
        journey.takeScreenshot("board");
        QVERIFY(journey.click(journey.uiText("board_filter")));
        journey.takeScreenshot("filter");
        const QString goldLevelName = language == "en_US" ? "Gold" : "金卡";
        QVERIFY(journey.click(goldLevelName));
        journey.takeScreenshot("card-level");
        QVERIFY(journey.click(journey.uiText("board_filter")));

        QVERIFY(journey.click(journey.uiText("clean_house")));
        journey.type("602 504 ");
        QVERIFY(journey.waitForText("504,602"));
        journey.takeScreenshot("picked");
        journey.type("\n\n"); // Enter is pressed once more than necessary
        QVERIFY(journey.waitForText(dirtyButtonPrefix + "9"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(
            hotel.queryValue("select count(*) from house_keeping_log where coalesce(house_keeper, '') = ''").toInt(),
            2);

        // Two rooms are taken out of order and returned. The user is warned about the guest who is expected in one of
        // them.
        QVERIFY(journey.click(journey.uiText("board_states")));
        journey.takeScreenshot("states");
        QVERIFY(journey.click(journey.uiText("maintain")));
        journey.type("602 306 \n");
        QVERIFY(journey.waitForText(journey.uiText("reason_not_null")));
        journey.type("11\t");
        journey.takeScreenshot("out-of-order");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("maintenanceName") + " 4"));
        QVERIFY(journey.answerNotice(journey.uiText("okLabel")));
        journey.type("602 ");
        journey.takeScreenshot("tip");

        // Housekeeping handles the requested rooms.
        QVERIFY(journey.click(journey.uiText("home")));
        QVERIFY(journey.click(journey.uiText("more")));
        QVERIFY(journey.click(journey.uiText("check_rooms")));
        QVERIFY(journey.waitForText(journey.uiText("queue_accept")));
        journey.takeScreenshot("queue");
        QFile playedSounds(soundFolder.filePath("heard"));
        const QByteArray expectedSounds = "check_in.wav\ncheck_out.wav\nquick_room.wav\n";
        QTRY_VERIFY(playedSounds.size() >= expectedSounds.size());
        QVERIFY(playedSounds.open(QFile::ReadOnly));
        QVERIFY(playedSounds.readAll().startsWith(expectedSounds));
        QVERIFY(journey.click(journey.uiText("queue_accept")));
        QVERIFY(journey.waitForText("ZHOU"));
        QVERIFY(journey.click(journey.uiText("queue_finish")));
        QVERIFY(journey.waitForTextGone("ZHOU"));

        // Three key presses check a guest into a free room.
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(dirtyButtonPrefix + "9"));
        QVERIFY(journey.click(journey.uiText("quick_reg_model")));
        journey.type("504 ");
        QVERIFY(journey.waitForText("ST*1"));
        journey.takeScreenshot("quick");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("live_info_1")));
        journey.takeScreenshot("guest");

        // A member's card identifies the guest.
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(journey.uiText("inCleanName") + " 28"));
        QVERIFY(journey.click(journey.uiText("quick_reg_model")));
        journey.type("802 ");
        QVERIFY(journey.waitForText("SK*1"));
        QVERIFY(journey.click(journey.uiText("vip_no")));
        journey.type("13900020002\t");
        QVERIFY(journey.waitForText("V80002"));
        journey.takeScreenshot("card");
        journey.type("\n");
        QVERIFY(journey.waitForText("341.00"));
        journey.takeScreenshot("member");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("live_info_1")));
        journey.takeScreenshot("member-in");
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(journey.uiText("inCleanName") + " 29"));
        journey.type("802 ");
        journey.takeScreenshot("member-tip");

        journey.pressKey("F6");
        QVERIFY(journey.click(journey.uiText("board_states")));
        journey.pressKey("Escape"); // digits select a room again afterwards
        journey.type("801\n");
        QVERIFY(journey.waitForText(journey.uiText("live_info_1")));
        QVERIFY(journey.waitForText("388")); // the price of the selected room
        journey.takeScreenshot("check-in");

        // A guest uses a room only during the day, which has its own price.
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(journey.uiText("inCleanName") + " 29"));
        QVERIFY(journey.click(journey.uiText("quick_reg_model")));
        journey.type("801 ");
        QVERIFY(journey.click(language == "en_US" ? "Full day" : "全日房"));
        journey.pressKey("Right");
        QVERIFY(journey.waitForText("136.00"));
        journey.takeScreenshot("hours");
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QVERIFY(journey.waitForText("136.00"));
        QVERIFY(journey.waitForText(journey.uiText("live_info_1")));
        journey.takeScreenshot("name");

        // A guest who checks in with friends gets the cards for all their rooms.
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(journey.uiText("inCleanName") + " 30"));
        QVERIFY(journey.click(journey.uiText("quick_reg_model")));
        journey.type("307 308 ");
        QVERIFY(journey.waitForText("DK*2"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("live_info_1")));
        journey.takeScreenshot("friends");
        QVERIFY(journey.click(journey.uiText("door_card")));
        QVERIFY(journey.waitForText(journey.uiText("door_card_figures").replace("{0}", "2").replace("{1}", "0")));
        journey.takeScreenshot("cards");
    }

    void roomBoardHandlesLargeHotel_data() { addLanguageRows(); }
    void roomBoardHandlesLargeHotel()
    {
        QFETCH(QString, language);
        Journey journey("rooms-1000-" + language, language);
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("with recursive wing(n) as (select 1 union all select n + 1 from wing where n < 16) insert into "
                 "room_no(code, code_inner, building, floor, rmtype, feature, room_sta) select (floor + n * 10) || "
                 "substr(code, 2), code, building, floor + n * 10, rmtype, feature, room_sta from room_no, wing");
        journey.type("zhou\tmivo\n");
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(journey.uiText("dirtyName") + " 299"));
        journey.takeScreenshot("board");
        QVERIFY(journey.click(journey.uiText("board_overview")));
        journey.takeScreenshot("overview");
        QVERIFY(journey.click(journey.uiText("board_legend")));
        journey.takeScreenshot("legend");
    }
};

QTEST_GUILESS_MAIN(RoomsJourney)
#include "rooms.moc"
