#include "journey.h"

// A receptionist looks through all stays and reservations.
class FrontDeskJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void looksThroughTheLists_data() { inTwoLanguages(); }
    void looksThroughTheLists()
    {
        QFETCH(QString, language);
        Journey journey("front-desk-" + language, language);
        QVERIFY(journey.logIn("lin"));
        journey.key("F2");
        QVERIFY(journey.shows(journey.text("res_person_vy_all_prebook")));
        journey.picture("reservations");
        journey.type("Patrick\n");
        QVERIFY(journey.hides("R10106"));
        QVERIFY(journey.shows("R10111"));
        journey.picture("found");
        journey.key("F3");
        QVERIFY(journey.shows(journey.text("join_house_vy_all_checkin")));
        journey.picture("registered");
        journey.key("F2"); // what was searched for is over
        QVERIFY(journey.shows("R10106"));
        journey.key("F3");
        QVERIFY(journey.click("303"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("detail")));
        journey.key("Alt+1"); // the folio has a button of that name, too
        QVERIFY(journey.shows(journey.text("arriving_colon")));
        QVERIFY(journey.click(journey.text("detail")));
        QVERIFY(journey.shows(journey.text("mem_channel")));
        journey.picture("stay");
        journey.key("Return"); // back
        QVERIFY(journey.hides(journey.text("mem_channel")));
        journey.key("F3");
        const QList<std::pair<const char *, const char *>> lists{
            {"now_arrive", "rmno_gridColumn_vy_now_arrive"},
            {"tom_arrive", "rmno_gridColumn_vy_tom_arrive"},
            {"today_leave", "vip_vy_today_leave"},
            {"now_sta_in_S", "vip_vy_all_checkin"},
            {"now_team", "room_situation_vy_now_team"},
            {"history_note", "dep_time_gridColumn_vy_history_note"},
            {"now_inlive", "remark_gridColumn_vy_now_inlive"}};
        for (const auto &[list, column] : lists) {
            QVERIFY(journey.click(journey.text(list)));
            QVERIFY(journey.shows(journey.text(column)));
            journey.picture(list);
        }
        QVERIFY(journey.click(journey.text("tom_arrive")));
        QVERIFY(journey.click("R10109"));
        journey.key("Alt+R");
        QVERIFY(journey.shows(journey.text("resrv_arrange_all")));
        journey.picture("arrange");
        QVERIFY(journey.click(journey.text("resrv_arrange_all")));
        QVERIFY(journey.hides(journey.text("resrv_arrange_all")));
        QVERIFY(journey.click(journey.text("now_inlive")));
        journey.key("Alt+A");
        QVERIFY(journey.shows(journey.text("account_info_6")));
        journey.picture("folio");
    }
};

QTEST_GUILESS_MAIN(FrontDeskJourney)
#include "front_desk.moc"
