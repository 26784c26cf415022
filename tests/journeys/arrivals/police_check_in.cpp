#include "journeys/journey.h"
#include "store.h"

// Whom the police have registered is checked in from their record.
class PoliceCheckInJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void fromTheRecordIntoTheRoom_data() { inTwoLanguages(); }
    void fromTheRecordIntoTheRoom()
    {
        QFETCH(QString, language);
        Journey journey("police-" + language, language);
        QVERIFY(journey.logIn("zhou"));
        journey.key("F6");
        QVERIFY(journey.shows(journey.text("dirtyName") + " 11"));
        const auto ask = journey.text("police_checked_in");

        // The police system is out of order.
        QVERIFY(journey.tellDevice("210", "fail"));
        QVERIFY(journey.click(journey.text("board_police_check_in")));
        QVERIFY(journey.shows("设备故障"));
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("okLabel")));
        journey.key("Escape");
        QVERIFY(journey.hides(journey.text("police_confirm")));

        // Nobody is registered.
        QVERIFY(journey.tellDevice("210", "empty"));
        QVERIFY(journey.click(journey.text("board_police_check_in")));
        QVERIFY(journey.shows(journey.text("list_nothing_found")));
        journey.key("Escape");
        QVERIFY(journey.hides(journey.text("police_confirm")));
        QVERIFY(journey.tellDevice("210", "works"));

        // A couple, with a deposit.
        QVERIFY(journey.click(journey.text("board_police_check_in")));
        QVERIFY(journey.shows("周敏"));
        QVERIFY(journey.shows(journey.text("police_companions")));
        QVERIFY(journey.shows("388.00"));
        journey.picture("list");

        // One of them has a room already.
        Store store(journey.folder.filePath("hotel.db"));
        const QString lives("update master_guest set id_no = ? where id = (select id from master_base where rmno = "
                            "'501' and sta = 'I')");
        store.run(lives, {"990101198509230130"});
        QVERIFY(journey.click(journey.text("police_confirm")));
        QVERIFY(journey.shows(journey.text("no_one_ucard_to_more_house")));
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("okLabel")));
        store.run(lives, {""});

        // Only for some hours after all? No, for the night. What was no hour to leave at is gone then.
        QVERIFY(journey.goTo(journey.text("leaving_colon")));
        journey.type("\t25\t");
        const auto beside = journey.text("police_reserved_room");
        QVERIFY(journey.goTo(beside));
        journey.key("Tab");
        journey.key("Space");
        QVERIFY(journey.hides("388.00"));
        QVERIFY(journey.shows(journey.text("hour_colon")));
        journey.picture("hours");
        QVERIFY(journey.goTo(beside));
        journey.key("Tab");
        journey.key("Space");
        QVERIFY(journey.shows("388.00"));
        // The answer gets lost, and nobody is checked in twice.
        journey.tellHotel("trouble?call=quickCheckIn&kind=cut");
        QVERIFY(journey.goTo(journey.text("money_colon")));
        journey.type("300\n\n");
        QVERIFY(journey.shows(ask));
        journey.picture("in");
        QVERIFY(journey.click(journey.text("noLabel")));
        QVERIFY(journey.hides("周敏"));

        // A member has reserved in Latin letters, and what is typed for her outlives a look at who is in already.
        store.run("update master_guest set name = 'Shen Ruolan', name2 = '' where id = (select id from master_base "
                  "where rmno = '702' and sta = 'R')");
        QVERIFY(journey.click("沈若兰"));
        QVERIFY(journey.goTo(journey.text("remark")));
        journey.type("late\t");
        const auto done = journey.text("police_done"), asked = journey.text("typed_not_saved");
        QVERIFY(journey.click(done) && journey.shows(asked));
        QVERIFY(journey.answer(journey.text("cancelLabel")) && journey.hides(asked));
        QVERIFY(journey.click(done) && journey.shows("沈若兰"));
        QVERIFY(journey.goTo(journey.text("police_reserved_room")));
        journey.key("Down");
        QVERIFY(journey.shows("Shen Ruolan"));
        journey.picture("reserved");
        journey.key("Return");
        journey.tellHotel("trouble?call=arrangeAndCheckIn&kind=cut");
        // A no to the dirty room is forgotten once the guest is in.
        store.run("update room_no set room_sta = 'D' where code = '703'");
        QVERIFY(journey.click(journey.text("police_confirm")));
        QVERIFY(journey.answer(journey.text("cancelLabel")) && journey.shows(asked));
        QVERIFY(journey.click(journey.text("police_confirm")));
        QVERIFY(journey.answer(journey.text("yesLabel")) && journey.shows(ask));
        QVERIFY(!journey.texts().contains(asked));
        journey.key("Return");
        QVERIFY(journey.shows("沈若兰"));
        journey.picture("stay");

        // Somebody joins a guest of the house, whose stay is on the screen.
        journey.key("F1");
        journey.type("302");
        QTest::qWait(1500);
        journey.key("Return");
        QVERIFY(journey.hides("沈若兰"));
        journey.key("Alt+2");
        QVERIFY(journey.shows(journey.text("board_police_check_in")));
        journey.picture("guest");
        QVERIFY(journey.click(journey.text("board_police_check_in")));
        const auto join = journey.text("police_join").replace("{0}", "302");
        QVERIFY(journey.shows(join));
        journey.picture("join");
        QVERIFY(journey.click(join));
        QVERIFY(journey.hides(join));
        QVERIFY(journey.shows("SMITH JOHN"));

        const auto guests =
            store.cell("select group_concat(x) from (select m.rmno || g.name || g.name2 || m.is_send as x from "
                       "master_base m join master_guest g on g.id = m.id where m.sta = 'I' and g.id_no in "
                       "(select id_no from police_guest where is_done = 'T') order by m.rmno, m.id)");
        QCOMPARE(guests.toString(),
                 "302SMITH JOHNSmith JohnT,506周敏Zhou MinT,506郑伟Zheng WeiT,703沈若兰Shen RuolanT");
        QCOMPARE(store.cell("select is_resrv || remark || strftime('%H', due_arr) from master_base where rmno = '703' "
                            "and sta = 'I'"),
                 "Tlate19");
        QCOMPARE(store.cell("select a.pay || m.pay_code from account a join master_base m on m.id = a.accnt where "
                            "a.rmno = '506'"),
                 "3009000"); // the stay knows how it was paid
        QCOMPARE(store.cell("select count(*) from police_report").toInt(), 0);
    }

    // She was checked in by a name in Latin letters. Whoever joins her gets in, too, where the hotel can't say theirs.
    void whoWasTypedInPinyinIsThere()
    {
        Journey journey("police-pinyin");
        QVERIFY(journey.logIn("zhou"));
        journey.key("F6");
        QVERIFY(journey.shows(journey.text("dirtyName") + " 11"));
        QVERIFY(journey.click(journey.text("quick_reg_model")));
        journey.type("506 ");
        QVERIFY(journey.shows("388.00"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("arriving_colon")));
        journey.type("Zhou Min");
        journey.key("Alt+S");
        QVERIFY(journey.shows(journey.text("stay_checked_in").replace("{0}", "506 Zhou Min")));
        journey.key("F6");
        QVERIFY(journey.click(journey.text("board_police_check_in")));

        // Who has reserved in such letters is no walk-in, and is asked about once.
        Store store(journey.folder.filePath("hotel.db"));
        store.run("update master_guest set name = 'Shen Ruolan', name2 = '', id_no = '' where id = (select id from "
                  "master_base where rmno = '505' and sta = 'R')");
        QVERIFY(journey.click("沈若兰"));
        journey.type("\n\n\n");
        const auto isReserved = journey.text("check_in_reserved");
        QVERIFY(journey.shows(isReserved) && journey.answer(journey.text("cancelLabel")));
        QVERIFY(journey.hides(isReserved));

        // A colleague has let somebody else into the room since the list was read, who may be joined.
        store.run("update master_base set rmno = '703' where rmno = '501' and sta = 'I'");
        QVERIFY(journey.goTo(journey.text("remark")));
        journey.type("late\t");
        QVERIFY(journey.click(journey.text("police_confirm")) && journey.shows(isReserved));
        QVERIFY(journey.answer(journey.text("check_in")) && journey.answer(journey.text("okLabel")));
        QVERIFY(journey.answer(journey.text("tray_give_up")));
        QVERIFY(journey.shows(journey.text("police_join").replace("{0}", "703")));

        for (const auto *guest : {"周敏", "郑伟"}) {
            QVERIFY(journey.click(guest));
            QVERIFY(journey.click(journey.text("police_join").replace("{0}", "506")));
            QVERIFY(journey.shows(journey.text("police_checked_in")));
            QVERIFY(journey.click(journey.text("noLabel")));
            QVERIFY(journey.hides(guest));
            journey.tellHotel("trouble?call=splitName&kind=stall");
        }
        QCOMPARE(store.cell("select group_concat(g.name) from master_base m join master_guest g on g.id = m.id where "
                            "m.rmno = '506' and m.sta = 'I'"),
                 "周敏,郑伟");
    }
};

QTEST_GUILESS_MAIN(PoliceCheckInJourney)
#include "police_check_in.moc"
