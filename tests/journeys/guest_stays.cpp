#include "hotel_database.h"
#include "journey.h"

class GuestStaysJourney : public QObject
{
    Q_OBJECT

    static bool searchAndOpenStay(Journey &journey, const QString &typed)
    {
        if (!journey.waitForSearchResult(typed))
            return false;
        journey.pressKey("Return");
        if (!journey.waitForText(journey.uiText("account_info_6")))
            return false;
        journey.pressKey("Alt+5");
        return journey.waitForText(journey.uiText("cyc_recieve_cost"));
    }

private Q_SLOTS:
    void guestChangesRoomAndGetsWakeUpCall_data() { addLanguageRows(); }
    void guestChangesRoomAndGetsWakeUpCall()
    {
        QFETCH(QString, language);
        Journey journey("stays-" + language, language);
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        QVERIFY(journey.logIn("lin"));
        QVERIFY(searchAndOpenStay(journey, "Lindq"));
        journey.takeScreenshot("board");

        journey.pressKey("Alt+M");
        QVERIFY(journey.waitForText(uiText("content_colon")));
        journey.type("Call home");
        journey.takeScreenshot("message");
        // The reply is lost, so the user checks in the list beside the form whether the message was saved.
        journey.sendHotelCommand("trouble?call=saveOrUpdateMsgLoc&kind=cut");
        journey.pressKey("Return");
        QVERIFY(journey.answerNotice(uiText("close_label")));
        QVERIFY(journey.click(uiText("okLabel")) &&
                journey.waitForText(uiText("again_in_doubt"))); // the message may exist twice
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(uiText("again_in_doubt")) && journey.click(uiText("cancelLabel")));
        QVERIFY(journey.waitForText(uiText("guest_message_told")));
        journey.takeScreenshot("messages");
        journey.pressKey("Escape");

        journey.pressKey("Alt+W");
        QVERIFY(journey.waitForText(uiText("wakeup_time")));
        // The alarm is due in three minutes, so that it appears during the test.
        const auto wakeUpTime = QDateTime::currentDateTime().addSecs(180);
        journey.type(wakeUpTime.toString("yyyyMMdd") + '\n' + wakeUpTime.toString("HHmm"));
        journey.takeScreenshot("wakeup");
        journey.type("\n\n\n"); // Enter is pressed once more than necessary
        QVERIFY(journey.waitForText(uiText("modify_label")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(hotel.queryValue("select count(*) from alarm_clock where body like '%Lindqvist'").toInt(), 1);
        journey.takeScreenshot("wakeups");
        journey.pressKey("Escape");
        const auto reminder =
            uiText("notice_reminder").section("{1}", 0, 0).replace("{0}", wakeUpTime.toString("MM-dd HH:mm")) +
            "205 Anna Lindqvist";
        QVERIFY(journey.waitForText(reminder));

        journey.pressKey("Alt+H");
        QVERIFY(journey.focusField(uiText("room_change_to")));
        journey.type("506\t2\t");
        journey.takeScreenshot("room");
        // A colleague has agreed on another rate meanwhile.
        hotel.run("update master_base set real_rate = 250 where rmno = '205' and sta = 'I'");
        journey.sendHotelCommand("trouble?call=updateMaster&kind=cut"); // the change is saved, but its reply is lost
        journey.pressKey("Alt+S");                                      // saving the screen includes the open form
        QVERIFY(journey.waitForText(uiText("form_not_saved")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(uiText("room_change_to")));
        QTRY_VERIFY(!journey.visibleTexts().filter("506 Anna Lindqvist").isEmpty());
        journey.takeScreenshot("moved");
        QCOMPARE(hotel.queryValue("select real_rate from master_base where rmno = '506' and sta = 'I'").toInt(), 250);

        // The wake-up call is still set, for the new room.
        journey.restart();
        journey.type("lin\tmivo\n");
        QVERIFY(journey.waitForText(QString(reminder).replace("205", "506")));
    }

    // A member's card is read for the second guest, and one of the two guests asks for another room.
    void roomChangeAsksAboutSharer()
    {
        Journey journey("shares");
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update master_base set rmno = '205', rmtype = 'ST', master_id = (select id from master_base where "
                  "rmno = '205' and "
                  "sta = 'I') where rmno = '201' and sta = 'I'");
        const auto guestsInRoom = [&](const char *room) {
            return hotel
                .queryValue(
                    "select group_concat(name, ', ') from (select name from master_base m join master_guest g on "
                    "g.id = "
                    "m.id where rmno = ? and sta = 'I' order by m.id)",
                    {room})
                .toString();
        };
        const auto names = guestsInRoom("205").split(", ");
        QCOMPARE(names.size(), 2);
        QVERIFY(journey.logIn("lin"));
        // The quick search would open the main guest's stay.
        QVERIFY(journey.click(uiText("today_arriving")) && journey.click(names[0]));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(uiText("account_info_6")));
        journey.pressKey("Alt+2");
        QVERIFY(journey.click(uiText("readCard")));
        QVERIFY(journey.waitForText(uiText("card_in_place").replace("{0}", "何雨桐").replace("{1}", names[0])));
        journey.takeScreenshot("card");
        QVERIFY(journey.click(uiText("noLabel")));

        journey.pressKey("Alt+5");
        QVERIFY(journey.waitForText(uiText("cyc_recieve_cost")));
        journey.pressKey("Alt+H");
        QVERIFY(journey.focusField(uiText("room_change_to")));
        journey.type("506\t2\t\n");
        const auto whoMovesQuestion =
            uiText("room_change_all").replace("{0}", "506") + '\n' + names[1] + '\n' + names[0];
        QVERIFY(journey.waitForText(whoMovesQuestion));
        journey.takeScreenshot("everybody");
        journey.pressKey("Return"); // by default, no guest is moved
        QVERIFY(journey.waitForTextGone(whoMovesQuestion));
        QCOMPARE(guestsInRoom("205"), names.join(", "));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(whoMovesQuestion) && journey.click(uiText("yesLabel")));
        QVERIFY(
            journey.waitForText(uiText("stay_moved").replace("{0}", names[1] + ", " + names[0]).replace("{1}", "506")));
        QCOMPARE(guestsInRoom("506"), names.join(", "));

        // One of the two guests extends the stay by two nights and has the room alone then.
        QTRY_VERIFY(!journey.visibleTexts().filter(uiText("room_is_of").replace("{0}", names[1])).isEmpty());
        journey.pressKey("Alt+1");
        QVERIFY(journey.focusField(uiText("inlive_days_colon")));
        journey.type("4\t");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(uiText("stay_longer_title")));
        journey.takeScreenshot("longer");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(uiText("comm_save_success")));
        QCOMPARE(hotel.queryValue("select count(*) from rsv_rate where rmno = '506' and type = 'RMFEE'").toInt(), 4);
        QCOMPARE(hotel.queryValue("select count(distinct date(dep)) from master_base where rmno = '506' and sta = 'I'")
                     .toInt(),
                 2);
    }

    // The user types on while a reminder appears and while the stay is being saved.
    void remindersAndSavesDoNotInterruptTyping()
    {
        Journey journey("typed-on");
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("update alarm_clock set times = datetime('now', 'localtime')");
        QVERIFY(journey.logIn("zhou"));
        journey.sendHotelCommand("slow?ms=300");
        journey.pressKey("F1");
        journey.type("Bo Nobody");
        QVERIFY(journey.waitForText(journey.uiText("list_nothing_found")));
        journey.takeScreenshot("nobody");
        journey.pressKey("Escape");
        journey.type("205\n");
        journey.pressKey("Alt+E");
        journey.type("2020\t85\n\n");
        QVERIFY(journey.waitForText("85.00 (1)"));
        journey.pressKey("Alt+A");
        journey.type("Bo Baker\t\t02\tP7001235\t");
        QVERIFY(journey.focusField(journey.uiText("address_colon")));
        journey.type("Low");
        QVERIFY(journey.waitForText(journey.uiText("yes_deal")));
        journey.type(" Ro");
        journey.pressKey("F10");
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("yes_deal")));
        journey.type("ad");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("stay_checked_in").replace("{0}", "205 Bo Baker")));
        journey.type(" 3");
        journey.pressKey("Alt+S");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QTRY_COMPARE(hotel.queryValue("select street from master_guest where name = 'Bo Baker'").toString(),
                     "Low Road 3");
        // The reply is lost, and the next save begins while the program is still checking the result.
        QVERIFY(journey.waitForText(journey.uiText("comm_save_success")));
        journey.type("4");
        journey.sendHotelCommand("trouble?call=updateMaster&kind=cut");
        journey.sendHotelCommand("slow?ms=1500");
        journey.pressKey("Alt+S");
        QVERIFY(journey.answerNotice(journey.uiText("okLabel")));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("comm_save_success")));
    }

    // The stay is extended by two nights at the agreed price, then by two more at the price of the rate code.
    void extendedStayIsPriced_data() { addLanguageRows(); }
    void extendedStayIsPriced()
    {
        QFETCH(QString, language);
        Journey journey("longer-" + language, language);
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        QVERIFY(journey.logIn("lin"));
        QVERIFY(searchAndOpenStay(journey, "Lindq"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        // A colleague has changed the price.
        hotel.run("update master_base set real_rate = 300 where rmno = '205' and sta = 'I'");
        for (const bool isRateCodePrice : {false, true}) {
            journey.pressKey("Alt+1");
            QVERIFY(journey.focusField(uiText("inlive_days_colon")));
            journey.pressKey("Ctrl+A");
            journey.type(isRateCodePrice ? "6" : "4\t1400"); // the first extension also ends later in the day
            journey.pressKey("Alt+S");
            QVERIFY(journey.waitForText(uiText("stay_longer_until")));
            if (!isRateCodePrice) { // the form says that nothing is saved yet
                journey.pressKey("Escape");
                QVERIFY(journey.waitForText(uiText("typed_not_saved")));
                journey.pressKey("Alt+S");
                QVERIFY(journey.waitForText(uiText("stay_longer_until")));
            }
            if (isRateCodePrice)
                QVERIFY(journey.click(uiText("stay_longer_code_rates")));
            journey.takeScreenshot(isRateCodePrice ? "by-code" : "one-rate");
            QVERIFY(journey.click(uiText("okLabel")));
            QVERIFY(journey.waitForTextGone(uiText("stay_longer_until")));
        }
        QTRY_COMPARE(
            hotel
                .queryValue("select group_concat(r.real_rate, ' ') from rsv_rate r join master_base m on m.id = "
                            "r.master_id where m.rmno = '205' and m.sta = 'I' and type = 'RMFEE'")
                .toString(),
            "300 300 300.00 300.00 291 291");
        QCOMPARE(hotel.queryValue("select time(dep) from master_base where rmno = '205' and sta = 'I'"), "14:00:00");

        // A later departure on the same day may also conflict with the next guest's arrival.
        hotel.run(
            "update master_base set rmno = '205', arr = date(s.dep) || ' 15:00:00', dep = date(s.dep, '+1 day') from "
            "(select dep from master_base where rmno = '205' and sta = 'I') s where rmno = '505' and sta = 'R'");
        journey.pressKey("Alt+1");
        QVERIFY(journey.focusField(uiText("inlive_days_colon")));
        journey.type("\t1900");
        journey.pressKey("Alt+S");
        QTRY_VERIFY(!journey.visibleTexts().filter(uiText("rooms_sold_out").right(5)).isEmpty());
        journey.pressKey("Return"); // the default answer is No, so the new departure isn't saved
        QVERIFY(journey.waitForText(uiText("typed_not_saved")));
    }

    // The guest gets a better room at the price of the reserved room type. If the stay is extended, the additional
    // nights have this price, too.
    void freeUpgradeKeepsPriceOfReservedRoom()
    {
        Journey journey("upgrade");
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto freeRoom = [&](const char *rmtype) {
            return hotel
                .queryValue(
                    "select code from room_no r where rmtype = ? and room_sta = 'R' and not exists (select 1 from "
                    "master_base m where m.rmno = r.code and m.sta in ('I', 'R'))",
                    {rmtype})
                .toString();
        };
        const auto savedStay = [&] {
            return hotel
                .queryValue(
                    "select m.rmtype || ' ' || m.up_rmtype || ' ' || printf('%.2f', m.real_rate) from master_base m "
                    "join master_guest g on g.id = m.id where g.name like '%Lindqvist' and m.sta = 'I'")
                .toString();
        };
        QVERIFY(journey.logIn("lin"));
        QVERIFY(searchAndOpenStay(journey, "Lindq"));
        for (const auto *rmtype : {"SU", "DK"}) {
            journey.pressKey("Alt+H");
            QVERIFY(journey.focusField(uiText("room_change_to")));
            journey.type(freeRoom(rmtype) + "\t2\t\n");
            QVERIFY(journey.waitForText(rmtype == QByteArray("SU") ? "666.00" : "366.00"));
            journey.takeScreenshot(rmtype);
            journey.type("\n\n"); // Enter isn't accepted as an answer
            QVERIFY(journey.click(uiText("master_upgrade_free")));
            QTRY_COMPARE(savedStay(), rmtype + QString(" ST 291.00"));
            QVERIFY(journey.waitForTextGone(uiText("room_change_to")));
        }
        journey.pressKey("Alt+1");
        QVERIFY(journey.focusField(uiText("inlive_days_colon")));
        journey.pressKey("Ctrl+A");
        journey.type("4");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(uiText("stay_longer_until")));
        QVERIFY(journey.click(uiText("okLabel")));
        QVERIFY(journey.waitForTextGone(uiText("stay_longer_until")));
        QTRY_COMPARE(savedStay(), "DK ST 291.00");

        // After a paid upgrade, moving back reduces the price.
        hotel.run("update room_no set room_sta = 'R' where code = '810'");
        for (const auto &[rmtype, answer, expectedStay] : {std::tuple("SU", "master_upgrade_paid", "SU  666.00"),
                                                           std::tuple("DK", "master_upgrade_keep", "DK  366.00")}) {
            journey.pressKey("Alt+5");
            journey.pressKey("Alt+H");
            QVERIFY(journey.focusField(uiText("room_change_to")));
            journey.type(freeRoom(rmtype) + "\t2\t\n");
            QVERIFY(journey.waitForText(uiText(answer)));
            journey.takeScreenshot(answer);
            if (rmtype == QByteArray("SU")) { // this question has no default; the second answer is selected
                journey.sendHotelCommand("trouble?call=findRateCodeDetailByCodeRmtypeDate&kind=slow");
                for (const auto *key : {"Right", "Right", "Return"})
                    journey.pressKey(key); // the next Return arrives while the price is being fetched
            }
            journey.pressKey("Return");
            QTRY_COMPARE(savedStay(), expectedStay);
            QVERIFY(journey.waitForTextGone(uiText("room_change_to")));
        }
    }

    // While the user is asked about the price of another room, a colleague moves the guest. Later, the colleague
    // cancels the stay, of which the user has changed the telephone number.
    void colleaguesChangesAreShownAfterRefusedSave()
    {
        Journey journey("colleague");
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QVERIFY(journey.logIn("lin"));
        QVERIFY(searchAndOpenStay(journey, "Lindq"));
        journey.pressKey("Alt+H");
        QVERIFY(journey.focusField(uiText("room_change_to")));
        journey.type("810\t2\t\n");
        QVERIFY(journey.waitForText(uiText("master_upgrade_free")));
        hotel.run("update master_base set rmno = '208', rmtype = 'DK' where rmno = '205' and sta = 'I'");
        QVERIFY(journey.click(uiText("master_upgrade_free")) && journey.answerNotice(uiText("noLabel")));
        QVERIFY(journey.waitForTextGone(uiText("room_change_to")));
        QTRY_VERIFY(!journey.visibleTexts().filter("208 Anna Lindqvist").isEmpty());

        journey.pressKey("Alt+2");
        QVERIFY(journey.focusField(uiText("cellphone_colon")));
        journey.type("1");
        hotel.run("update master_base set sta = 'X' where rmno = '208' and sta = 'I'");
        journey.pressKey("Alt+S");
        QVERIFY(journey.answerNotice(uiText("okLabel")));
        QVERIFY(journey.waitForTextGone(uiText("save"))); // a cancelled stay can't be saved
    }

    // A telephone number that isn't saved yet is saved with the check-in. The test also covers a stay that a colleague
    // has cancelled meanwhile.
    void checkInIncludesUnsavedChanges()
    {
        Journey journey("as-typed");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto savedStay =
            hotel
                .queryRows("select m.id, m.rmno, g.name from master_base m join master_guest g on g.id = m.id "
                           "where m.sta = 'R' and m.rmno <> '' and date(m.arr) = date('now', 'localtime')")
                .first();
        const auto stateAndPhone = [&] {
            return hotel.queryValue(
                "select m.sta || ' ' || g.mobile from master_base m join master_guest g on g.id = m.id where "
                "m.id = ?",
                {value(savedStay, "id")});
        };
        const auto checkedInNotice = journey.uiText("stay_checked_in");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(searchAndOpenStay(journey, "702"));
        hotel.run("update master_base set sta = 'X' where rmno = '702'");
        journey.pressKey("Alt+I");
        QVERIFY(journey.answerNotice(journey.uiText("okLabel")) && journey.waitForText(journey.uiText("re_in_live")));
        QVERIFY(journey.visibleTexts().filter(QString(checkedInNotice).remove("{0}")).isEmpty());

        QVERIFY(searchAndOpenStay(journey, value(savedStay, "rmno").toString()));
        journey.pressKey("Alt+2");
        QVERIFY(journey.focusField(journey.uiText("cellphone_colon")));
        journey.pressKey("Ctrl+A");
        journey.type("13800001111");
        journey.pressKey("Alt+I");
        QTRY_COMPARE_WITH_TIMEOUT(stateAndPhone(), "I 13800001111", 60000);
        QVERIFY(journey.waitForText(
            QString(checkedInNotice)
                .replace("{0}", value(savedStay, "rmno").toString() + ' ' + value(savedStay, "name").toString())));

        // The check-in of a guest who has checked out meanwhile can't be undone, so the reservation stays as it is.
        journey.pressKey("Alt+5");
        QVERIFY(journey.click(journey.uiText("cancel_inlive")));
        QVERIFY(journey.waitForText(journey.uiText("yesLabel")));
        hotel.run("update master_base set sta = 'O' where id = ?", {value(savedStay, "id")});
        QVERIFY(journey.answerNotice(journey.uiText("yesLabel")) && journey.waitForText(journey.uiText("re_in_live")));
        QCOMPARE(
            hotel.queryValue("select r.sta from master_base r join master_base m on m.rsv_id = r.id where m.id = ?",
                             {value(savedStay, "id")}),
            "R");
    }

    // The user changes the telephone number, checks the guest in and types a deposit, without waiting for the server.
    void depositTypedDuringCheckInIsPostedAfterwards()
    {
        Journey journey("deposit-at-check-in");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(searchAndOpenStay(journey, "505"));
        journey.pressKey("Alt+2");
        QVERIFY(journey.focusField(journey.uiText("cellphone_colon")));
        journey.type("13800001111");
        journey.sendHotelCommand("slow?ms=800");
        journey.pressKey("Alt+I");
        journey.pressKey("Alt+4");
        journey.type("300\n\n");
        QVERIFY(journey.waitForText(journey.uiText("deposit_taken").replace("{0}", "300.00")));
        QCOMPARE(HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                     .queryValue("select a.gen_date >= m.arr from account a join master_base m on m.id = a.accnt "
                                 "where m.rmno = '505' and m.sta = 'I'"),
                 1);
    }

    void stayChangesGroupAndRateClass()
    {
        Journey journey("kinds-of-stay");
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(searchAndOpenStay(journey, "Lindq"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto savedStayField = [&](const char *column) {
            return hotel
                .queryValue("select " + QLatin1String(column) + " from master_base where rmno = '205' and sta = 'I'")
                .toString();
        };
        QVERIFY(journey.click(uiText("in_group")));
        QVERIFY(journey.waitForText(uiText("accounts")));
        journey.pressKey("Down");
        journey.takeScreenshot("group");
        journey.type("\n");
        QVERIFY(journey.waitForText(uiText("out_group")));
        QVERIFY(savedStayField("grp_accnt").toInt() > 0);
        journey.takeScreenshot("in-group");
        QVERIFY(journey.click(uiText("out_group")));
        QVERIFY(journey.click(uiText("yesLabel")));
        QVERIFY(journey.focusField(uiText("room_rate_code_colon")));
        QCOMPARE(savedStayField("grp_accnt"), "0");

        journey.pressKey("Alt+5");
        journey.pressKey("Alt+D");
        QVERIFY(journey.focusField(uiText("room_rate_code_colon")));
        journey.type("DAY\t");
        QVERIFY(journey.waitForText("136.00"));
        journey.takeScreenshot("day-use");
        // The user can change the price only within a limit, and has to enter a reason.
        QVERIFY(journey.focusField(journey.uiText("house_price_colon")));
        journey.type("10\t");
        QVERIFY(journey.focusField(journey.uiText("reason")));
        journey.type("01\t\n");
        QVERIFY(journey.waitForText("Notice") &&
                journey.waitForText(uiText("price_not_allow_beyond"))); // the limit is also displayed beside the field
        journey.takeScreenshot("day-use-limit");
        QCOMPARE(savedStayField("rsv_class"), "F");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("136.00"));
        // A colleague adds a remark while the form is open.
        hotel.run("update master_base set remark = 'Late flight' where rmno = '205' and sta = 'I'");
        journey.type("\t\n");
        QTRY_COMPARE(savedStayField("rsv_class"), "D");
        QCOMPARE(savedStayField("remark"), "Late flight");
        QVERIFY(journey.waitForText(uiText("hourroom")));
        journey.takeScreenshot("by-the-hour");
    }

    // The form proposes another departure when the price arrives. This must not change what the typed time means.
    void dayUseEndsAtTypedTime()
    {
        Journey journey("day-use-time");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QVERIFY(journey.logIn("zhou"));
        journey.sendHotelCommand("slow?ms=800");
        for (const auto &[room, hours, isPriceMissing] :
             {std::tuple("205", 2, false), {"303", 23, false}, {"501", 2, true}}) {
            if (isPriceMissing) // until OK fetches it again
                journey.sendHotelCommand("trouble?call=findRoomDayuseDefineByRmtypeAndRateCode&kind=cut&times=2");
            const auto now = QDateTime::currentDateTime();
            hotel.run("update master_base set arr = ? where rmno = ? and sta = 'I'",
                      {now.toString("yyyy-MM-dd hh:mm:00"), room});
            QVERIFY(searchAndOpenStay(journey, room));
            journey.pressKey("Alt+D");
            journey.type('\t' + now.addSecs(hours * 3600).toString("hhmm") + "\t\t\t\n");
            if (hours > 12)
                QVERIFY(journey.answerNotice(journey.uiText("yesLabel")));
            QTRY_COMPARE(
                hotel.queryValue("select rsv_class || ' ' || round((julianday(dep) - julianday(arr)) * 24) from "
                                 "master_base where rmno = ? and sta = 'I'",
                                 {room}),
                QStringLiteral("D %1.0").arg(hours));
        }
        // If the user has typed the day, too, the stay doesn't end on the next one.
        const auto arrival = QDateTime::currentDateTime();
        hotel.run("update master_base set arr = ? where rmno = '203' and sta = 'I'",
                  {arrival.toString("yyyy-MM-dd hh:mm:00")});
        QVERIFY(searchAndOpenStay(journey, "203"));
        journey.pressKey("Alt+D");
        journey.type(arrival.toString("yyyyMMdd\thhmm") + "\t\t\t\n");
        QVERIFY(journey.waitForText(journey.uiText("outhotel_no_lg_inlivetime")));
    }

    // Enter selects the default answer of each question, which must not change the stay. "Yes" changes it.
    void defaultAnswersTakeNoRoomFromOthers_data()
    {
        QTest::addColumn<QString>("room");
        QTest::addColumn<QString>("button");
        QTest::addColumn<QString>("questionKey");
        QTest::addColumn<QString>("stateBefore"); // state and class of the stay
        QTest::addColumn<QString>("stateAfter");
        QTest::newRow("early check-in") << "306"
                                        << "in_live"
                                        << "check_in_early"
                                        << "RF"
                                        << "IF";
        QTest::newRow("undone check-in of a reserved guest") << "702"
                                                             << "cancel_inlive"
                                                             << "ok_cancel_inlive_reserved"
                                                             << "IF"
                                                             << "XF";
        QTest::newRow("nights become a day use") << "205"
                                                 << "stay_day_use"
                                                 << "stay_to_hours_ask"
                                                 << "IF"
                                                 << "ID";
        QTest::newRow("partner in house stays longer") << "205"
                                                       << "stay_day_use"
                                                       << "stay_to_hours_ask"
                                                       << "IF"
                                                       << "ID";
        QTest::newRow("expected partner stays longer") << "205"
                                                       << "stay_day_use"
                                                       << "stay_to_hours_ask"
                                                       << "RF"
                                                       << "RD";
    }
    void defaultAnswersTakeNoRoomFromOthers()
    {
        QFETCH(QString, room);
        QFETCH(QString, button);
        QFETCH(QString, questionKey);
        QFETCH(QString, stateBefore);
        QFETCH(QString, stateAfter);
        Journey journey("hurry-" + room);
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update master_base set arr = datetime(arr, '+4 days'), dep = datetime(dep, '+4 days') where rmno = "
                  "'306'");
        hotel.run("update master_base set sta = 'I' where rmno = '702'");
        // The guest who arrives later shares the room of the first one.
        hotel.run("update master_base set (rmno, master_id, rsv_id) = (select rmno, id, rsv_id from master_base where "
                  "rmno = '702') where rmno = '809'");
        // In some cases, a second guest shares the room and stays longer.
        const bool isRoomShared = QByteArray(QTest::currentDataTag()).contains("partner");
        if (isRoomShared) {
            hotel.run("update master_base set (rmno, master_id) = ('205', 10005), dep = datetime(dep, '+9 days') where "
                      "rmno = '302'");
            hotel.run("update master_base set sta = ? where rmno = '205'", {stateBefore.first(1)});
        }
        const auto currentStayState = [&] {
            return hotel.queryValue("select sta || rsv_class from master_base where rmno = ? order by id", {room})
                .toString();
        };
        const auto question = journey.uiText(questionKey.toLatin1()).section(u'{', 0, 0);
        const auto waitForQuestion = [&](bool isVisible) {
            return journey.waitUntil([&] { return journey.visibleTexts().filter(question).isEmpty() != isVisible; });
        };
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(searchAndOpenStay(journey, room));
        const bool isPriceSlow = button == "stay_day_use" && !isRoomShared;
        const QString priceTrouble = "trouble?call=findRoomDayuseDefineByRmtypeAndRateCode&kind=";
        if (isPriceSlow)
            journey.sendHotelCommand(priceTrouble + "fail");
        QVERIFY(journey.click(journey.uiText(button.toLatin1())));
        if (isPriceSlow) { // OK fetches the missing price again
            QVERIFY(journey.waitForNotice("Trouble, as ordered"));
            journey.pressKey("Return");
            journey.sendHotelCommand(priceTrouble + "slow");
        }
        if (button == "stay_day_use")
            QVERIFY((isPriceSlow || journey.waitForText("136.00")) && journey.click(journey.uiText("okLabel")));
        if (isPriceSlow)
            journey.pressKey("Escape"); // must not close the form while the stay is being changed
        QVERIFY(waitForQuestion(true));
        if (room == "702" || isRoomShared)
            QVERIFY(journey.visibleTexts().filter(question).first().endsWith(isRoomShared ? "\n张思远" : "\n赵小雨"));
        journey.takeScreenshot("asked");
        QTest::qWait(500); // a new question ignores keys for a moment
        journey.pressKey("Return");
        QVERIFY(waitForQuestion(false));
        QCOMPARE(currentStayState(), stateBefore);
        if (isRoomShared) { // typing a letter doesn't confirm the question either
            QVERIFY(journey.focusField(journey.uiText("room_rate_code_colon")));
            journey.type("DAY\t");
        } else if (button == "stay_day_use") {
            QVERIFY(journey.focusField(journey.uiText("leaving_colon")));
            journey.type(QDate::currentDate().addDays(4).toString("yyyy-MM-dd") + '\t');
        }
        QVERIFY(journey.click(journey.uiText(button == "stay_day_use" ? "okLabel" : button.toLatin1())));
        QVERIFY(journey.answerNotice(journey.uiText("yesLabel")));
        QTRY_COMPARE(currentStayState(), stateAfter);
    }

    // At the end, a file is attached to the stay.
    void memberUsesCouponAndPoints()
    {
        Journey journey("member-in-house");
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto hotelCell = [&](const char *column, const char *from) {
            return hotel.queryValue(QStringLiteral("select %1 from %2").arg(QLatin1String(column), QLatin1String(from)))
                .toString();
        };
        hotel.run("update master_base set dep = datetime(dep, '+1 day') where id = 10004");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(searchAndOpenStay(journey, "204"));
        journey.pressKey("Alt+Q");
        QVERIFY(journey.click("C8002"));
        journey.takeScreenshot("coupons");
        QVERIFY(journey.click(uiText("coupon_use")));
        QVERIFY(journey.waitForTextGone("C8002"));
        QVERIFY(!hotelCell("used", "coupon where coupon_no = 'C8002'").isEmpty());
        journey.pressKey("Escape");

        QVERIFY(journey.click(uiText("list_mem_point_label")));
        QVERIFY(journey.waitForText("M10004"));
        journey.takeScreenshot("points");
        QVERIFY(journey.click(uiText("okLabel")));
        const auto payWithPointsQuestion =
            uiText("points_pay_nights").replace("{0}", "M10004 赵建国").replace("{1}", "900000.00");
        QVERIFY(journey.waitForText(payWithPointsQuestion));
        QVERIFY(journey.click(uiText("yesLabel")));
        QTRY_COMPARE(
            hotelCell("price", "night_price join business_day where rsv_src_id = 10004 and night = date(biz_date)"),
            "0");

        QFile letter(journey.temporaryFolder.filePath("letter.txt"));
        QVERIFY(letter.open(QFile::WriteOnly));
        letter.write("Dear guest");
        letter.close();
        journey.pressKey("Alt+U");
        QVERIFY(journey.focusField(uiText("file_name")));
        journey.type(letter.fileName() + '\n');
        QVERIFY(journey.waitForText("letter.txt"));
        journey.takeScreenshot("files");
        QTRY_COMPARE(hotelCell("substr(extra_flag, 1, 1)", "master_base where id = 10004"), "1");
    }

    // The market code of three rooms is changed at once.
    void linkedRoomsAreChangedTogether()
    {
        Journey journey("party");
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(searchAndOpenStay(journey, "201"));
        journey.pressKey("Alt+N");
        QVERIFY(journey.focusField(uiText("market")));
        journey.type("COR\t");
        journey.takeScreenshot("change");
        journey.type("\n");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QTRY_COMPARE(
            hotel.queryValue("select count(*) from master_base where link_id = 10001 and market = 'COR'").toInt(), 3);

        // Two guests want to stay longer, but only one room of their type is free.
        QVERIFY(journey.waitForTextGone(uiText("okLabel")));
        const auto dateTextInDays = [](int days) { return QDate::currentDate().addDays(days).toString("yyyy-MM-dd"); };
        hotel.run("update rsv_src set rmtype = 'SK', rsv_arr_date = ?, rsv_dep_date = ?, rmnum = (select count(*) from "
                  "room_no where rmtype = 'SK') - 2 where accnt = 10124",
                  {dateTextInDays(20), dateTextInDays(21)});
        journey.pressKey("Alt+5");
        QVERIFY(journey.click(uiText("linked_change")));
        QVERIFY(journey.focusField(uiText("leaving_colon")));
        journey.type(QDate::currentDate().addDays(21).toString("yyyyMMdd"));
        QVERIFY(journey.click(uiText("okLabel")));
        QVERIFY(journey.waitForText("803 郭建国: " + uiText("rmtype_full").replace("{0}", "SK")));
        const auto countExtendedStays = [&] {
            return hotel
                .queryValue("select count(*) from master_base where link_id = 10001 and dep > ?", {dateTextInDays(21)})
                .toInt();
        };
        QTRY_COMPARE(countExtendedStays(), 2);
        QVERIFY(journey.click(uiText("okLabel")));

        // The user can change the rate only within a limit, and has to enter a reason.
        QVERIFY(journey.waitForTextGone(uiText("okLabel")));
        journey.pressKey("Alt+5");
        QVERIFY(journey.click(uiText("linked_change")));
        QVERIFY(journey.focusField(uiText("house_price_colon")));
        journey.type("0\t");
        QVERIFY(journey.focusField(uiText("preferential_reason")));
        journey.type("02\t");
        journey.takeScreenshot("rate");
        QVERIFY(journey.click(uiText("okLabel")));
        QVERIFY(journey.waitForTextGone(uiText("preferential_reason")));
        journey.takeScreenshot("refused");
        QCOMPARE(hotel.queryValue("select count(*) from master_base where link_id = 10001 and real_rate = 0").toInt(),
                 0);
    }

    void overbookingLimitIsSet_data() { addLanguageRows(); }
    void overbookingLimitIsSet()
    {
        QFETCH(QString, language);
        Journey journey("over-booking-" + language, language);
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto overbookingLimits = [&] {
            return hotel.queryValue("select group_concat(overbook_num) from rsv_limit").toString();
        };
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F4");
        QVERIFY(journey.click(uiText("availability_limits")));
        QVERIFY(journey.waitForText(uiText("list_nothing_found")));
        QVERIFY(journey.click(uiText("add_label")));
        QVERIFY(journey.waitForText(uiText("cancelLabel")));
        QVERIFY(journey.focusField(uiText("end_date")));
        journey.type(QDate::currentDate().addDays(13).toString("yyyyMMdd") + '\t');
        QVERIFY(journey.focusField(uiText("room_type")));
        journey.type("ST\t");
        QVERIFY(journey.focusField(uiText("super_res")));
        journey.type("2");
        journey.takeScreenshot("limit");
        journey.type("\n");
        QVERIFY(journey.waitForTextGone(uiText("cancelLabel")));
        QVERIFY(overbookingLimits().startsWith("2,2,2,2"));
        QVERIFY(journey.waitForText("11.11%"));
        journey.takeScreenshot("limits");
        QVERIFY(journey.click(uiText("delete_label")));
        QVERIFY(journey.waitForText(uiText("end_date")));
        journey.takeScreenshot("delete");
        const auto daysWithLimitBefore = overbookingLimits().split(',').size();
        QVERIFY(journey.click(uiText("okLabel")));
        QTRY_COMPARE(overbookingLimits().split(',').size(), daysWithLimitBefore - 1);

        QVERIFY(journey.click(uiText("super_res_set")));
        QVERIFY(journey.waitForText(uiText("overbooking_house")));
        journey.takeScreenshot("quantities");
        // Meanwhile a colleague changes two room types. The program asks before it overwrites one of them; the other
        // keeps the colleague's value.
        hotel.run("update room_type set over_quan = case code when 'SK' then 4 when 'ST' then 5 else 0 end");
        journey.type("3\n");
        QVERIFY(journey.click(uiText("okLabel")));
        QVERIFY(journey.click(uiText("yesLabel")));
        QVERIFY(journey.waitForTextGone(uiText("overbooking_house")));
        QCOMPARE(hotel.queryValue("select group_concat(over_quan) from room_type where code in ('SK', 'ST')"), "3,5");

        // "Cancel" updates the availability, too. The simulated failure shows that the request is sent.
        QVERIFY(journey.click(uiText("super_res_set")));
        QVERIFY(journey.waitForText(uiText("overbooking_house")));
        journey.sendHotelCommand("trouble?call=updateRsvLimitToRsvRmtypeTotal&kind=fail");
        QVERIFY(journey.click(uiText("cancelLabel")));
        QVERIFY(journey.waitForText("Trouble, as ordered"));
    }

    void houseAccountIsOpenedOnce()
    {
        Journey journey("house-accounts");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.click(journey.uiText("more")));
        QVERIFY(journey.click(journey.uiText("exp_acc_model")));
        QVERIFY(journey.waitForText("晨光科技"));
        journey.takeScreenshot("shown");
        QVERIFY(journey.click(journey.uiText("add_label")));
        journey.type("Lakeside Golf Club\t9000\t");
        journey.takeScreenshot("new");
        // The reply is lost, and the program can't check the result at once. Pressing the key again doesn't create a
        // second account.
        journey.sendHotelCommand("trouble?call=saveHMaster&kind=cut");
        journey.sendHotelCommand("trouble?call=listBySyslistMeta&kind=fail");
        journey.sendHotelCommand(
            "trouble?call=listBySyslistMeta&kind=slow"); // delays the query that runs before the failing one
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("underway_look")));
        journey.takeScreenshot("unknown");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("modify_label")));
        QVERIFY(journey.waitForText("Lakeside Golf Club"));
        journey.takeScreenshot("saved");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(hotel.queryValue("select count(*) from master_guest where name = 'Lakeside Golf Club'"), 1);
        QVERIFY(journey.click(journey.uiText("modify_label")));
        journey.type("Somebody else");
        QVERIFY(journey.click(journey.uiText("cancelLabel")));
        QVERIFY(journey.waitForTextGone("Somebody else"));
    }

    void availabilityIsShown_data() { addLanguageRows(); }
    void availabilityIsShown()
    {
        QFETCH(QString, language);
        Journey journey("availability-" + language, language);
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("F4");
        QVERIFY(journey.waitForText(journey.uiText("availability_house")));
        journey.pressKey("Right");
        QVERIFY(journey.waitForText(journey.uiText("availability_over")));
        journey.takeScreenshot("rooms");
    }

    // Opens all forms of a stay with linked rooms.
    void linkedRoomsAreShownTogether_data() { addLanguageRows(); }
    void linkedRoomsAreShownTogether()
    {
        QFETCH(QString, language);
        Journey journey("linked-" + language, language);
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(searchAndOpenStay(journey, "Lindq"));
        journey.pressKey("Alt+2");
        QVERIFY(journey.focusField(uiText("address_colon")));
        journey.type("Low Road");
        journey.pressKey("Alt+5");
        journey.pressKey("Alt+L");
        QVERIFY(journey.focusField(uiText("room_link_with")));
        journey.type("201\t");
        journey.takeScreenshot("link");
        journey.pressKey("Alt+S"); // saves the changed address and the open form
        QVERIFY(journey.waitForText(uiText("form_not_saved")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(uiText("comm_save_success")) && journey.waitForText(uiText("delete_label")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QTRY_COMPARE(
            hotel.queryValue(
                "select street from master_guest join master_base using (id) where link_id > 0 and rmno = '205'"),
            "Low Road");
        journey.takeScreenshot("links");
        journey.pressKey("Escape");
        journey.takeScreenshot("board");
        journey.pressKey("Alt+N");
        QVERIFY(journey.waitForText(uiText("leaving_colon")));
        journey.takeScreenshot("change");
        journey.pressKey("Escape");
        for (const auto *key : {"Alt+U", "Alt+D", "Alt+R", "Alt+K", "Alt+Y", "Alt+C"}) {
            journey.pressKey(key);
            QVERIFY(journey.waitForText(uiText("cancelLabel")));
            journey.takeScreenshot(key);
            if (QLatin1String(key) == "Alt+D") { // this form changes the dates at once, so it has unsaved input
                journey.pressKey("Alt+S");
                QVERIFY(journey.waitForText(uiText("form_not_saved")));
                journey.pressKey("Escape"); // closes the message; the next Escape closes the form
            }
            // The first Escape may only close a drop-down list.
            for (int i = 0; i < 2 && journey.visibleTexts().contains(uiText("cancelLabel")); ++i)
                journey.pressKey("Escape");
            QVERIFY(journey.waitForTextGone(uiText("cancelLabel")));
        }
        journey.pressKey("Alt+F2");
        QVERIFY(journey.waitForText(uiText("log_before")));
        journey.takeScreenshot("log");
        journey.pressKey("Escape");
        // Both folios are shown as one.
        journey.pressKey("Alt+6");
        QVERIFY(journey.waitForText("201"));
        journey.takeScreenshot("folio");
    }
};

QTEST_GUILESS_MAIN(GuestStaysJourney)
#include "guest_stays.moc"
