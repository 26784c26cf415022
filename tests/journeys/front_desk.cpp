#include "journey.h"

class FrontDeskJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void stayListsAreFiltered_data() { addLanguageRows(); }
    void stayListsAreFiltered()
    {
        QFETCH(QString, language);
        Journey journey("front-desk-" + language, language);
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("F2");
        QVERIFY(journey.waitForText(journey.uiText("res_person_vy_all_prebook")));
        journey.takeScreenshot("reservations");
        journey.type("Patrick\n");
        QVERIFY(journey.waitForTextGone("R10106"));
        QVERIFY(journey.waitForText("R10111"));
        journey.takeScreenshot("found");
        journey.pressKey("F3");
        QVERIFY(journey.waitForText(journey.uiText("join_house_vy_all_checkin")));
        journey.takeScreenshot("registered");
        journey.pressKey("F2"); // opening the screen again resets the search
        QVERIFY(journey.waitForText("R10106"));
        journey.pressKey("F3");
        QVERIFY(journey.click("303"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("detail")));
        journey.pressKey("Alt+1"); // not click(), because the folio has a button with the same name
        QVERIFY(journey.waitForText(journey.uiText("arriving_colon")));
        QVERIFY(journey.click(journey.uiText("detail")));
        QVERIFY(journey.waitForText(journey.uiText("mem_channel")));
        journey.takeScreenshot("stay");
        journey.pressKey("Return"); // Return on the Back button leads to the list
        QVERIFY(journey.waitForTextGone(journey.uiText("mem_channel")));
        journey.pressKey("F3");
        const QList<std::pair<const char *, const char *>> lists{
            {"now_arrive", "rmno_gridColumn_vy_now_arrive"},
            {"tom_arrive", "rmno_gridColumn_vy_tom_arrive"},
            {"today_leave", "vip_vy_today_leave"},
            {"now_sta_in_S", "vip_vy_all_checkin"},
            {"now_team", "room_situation_vy_now_team"},
            {"history_note", "dep_time_gridColumn_vy_history_note"},
            {"now_inlive", "remark_gridColumn_vy_now_inlive"}};
        for (const auto &[list, column] : lists) {
            QVERIFY(journey.click(journey.uiText(list)));
            QVERIFY(journey.waitForText(journey.uiText(column)));
            journey.takeScreenshot(list);
        }
        QVERIFY(journey.click(journey.uiText("tom_arrive")));
        QVERIFY(journey.click("R10109"));
        journey.pressKey("Alt+R");
        QVERIFY(journey.waitForText(journey.uiText("resrv_arrange_all")));
        journey.takeScreenshot("arrange");
        QVERIFY(journey.click(journey.uiText("resrv_arrange_all")));
        QVERIFY(journey.waitForTextGone(journey.uiText("resrv_arrange_all")));
        QVERIFY(journey.click(journey.uiText("now_inlive")));
        journey.pressKey("Alt+A");
        QVERIFY(journey.waitForText(journey.uiText("account_info_6")));
        journey.takeScreenshot("folio");
    }

    // A colleague assigns another room to a guest while the window for assigning rooms is open.
    void colleaguesRoomNumberIsKept()
    {
        Journey journey("moved-guest");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("F3");
        QVERIFY(journey.click(journey.uiText("now_arrive")));
        for (const auto &[button, shownNumber] :
             {std::pair("save", "306"), {"resrv_arrange_all", ""}, {"resrv_arrange_all", "306"}}) {
            hotel.run("update master_base set rmno = ? where id = 10016", {shownNumber});
            QVERIFY(journey.click("黄子轩"));
            journey.pressKey("Alt+R");
            QVERIFY(journey.waitForText(journey.uiText("resrv_arrange_all")));
            hotel.run("update master_base set rmno = '305' where id = 10016");
            QVERIFY(journey.click(journey.uiText(button)));
            if (!*shownNumber) { // the window first shows the colleague's number
                QVERIFY(journey.waitForText(journey.uiText("rooms_changed_meanwhile")));
                QVERIFY(journey.answerNotice(journey.uiText("okLabel")));
                QVERIFY(journey.click(journey.uiText("save")));
            }
            QVERIFY(journey.waitForTextGone(journey.uiText("resrv_arrange_all")));
            QCOMPARE(hotel.queryValue("select rmno from master_base where id = 10016"), "305");
        }
    }
};

QTEST_GUILESS_MAIN(FrontDeskJourney)
#include "front_desk.moc"
