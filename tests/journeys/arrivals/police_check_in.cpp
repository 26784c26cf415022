#include "hotel_database.h"
#include "journeys/journey.h"

// Guests register in the police system first. The program then checks them in with the data from there.
class PoliceCheckInJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void registeredGuestIsCheckedIn_data() { addLanguageRows(); }
    void registeredGuestIsCheckedIn()
    {
        QFETCH(QString, language);
        Journey journey("police-" + language, language);
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(journey.uiText("dirtyName") + " 11"));
        const auto checkedInNotice = journey.uiText("police_checked_in");

        // The police system doesn't work.
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POLICE, "fail"));
        QVERIFY(journey.click(journey.uiText("board_police_check_in")));
        QVERIFY(journey.waitForText("设备故障"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("okLabel")));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(journey.uiText("police_confirm")));

        // No guest is registered.
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POLICE, "empty"));
        QVERIFY(journey.click(journey.uiText("board_police_check_in")));
        QVERIFY(journey.waitForText(journey.uiText("list_nothing_found")));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(journey.uiText("police_confirm")));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POLICE, "works"));

        // A couple pays a deposit.
        QVERIFY(journey.click(journey.uiText("board_police_check_in")));
        QVERIFY(journey.waitForText("周敏"));
        QVERIFY(journey.waitForText(journey.uiText("police_companions")));
        QVERIFY(journey.waitForText("388.00"));
        journey.takeScreenshot("list");

        // Both have profiles, whose telephone numbers the police system doesn't know.
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        for (const auto &[profile, name, idNo] :
             {std::tuple(20002, "周敏", "990101199005170220"), {20003, "郑伟", "990101198509230130"}})
            hotelDatabase.run("update guest_base set name = ?, birth = null, id_no = ? where id = ?",
                              {name, idNo, profile});

        // One guest of the couple is already checked in elsewhere.
        const QString setDocumentOfGuestIn501(
            "update master_guest set id_no = ? where id = (select id from master_base where rmno = "
            "'501' and sta = 'I')");
        hotelDatabase.run(setDocumentOfGuestIn501, {"990101198509230130"});
        QVERIFY(journey.click(journey.uiText("police_confirm")));
        QVERIFY(journey.waitForText(journey.uiText("no_one_ucard_to_more_house")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("okLabel")));
        hotelDatabase.run(setDocumentOfGuestIn501, {""});

        // The guest can't arrive in the future or leave before the arrival.
        QVERIFY(journey.focusField(journey.uiText("arriving_colon")));
        journey.type(QDate::currentDate().addMonths(2).toString("yyyyMMdd\t"));
        QVERIFY(journey.click(journey.uiText("police_confirm")) &&
                journey.waitForText(journey.uiText("date_is_former")));
        QVERIFY(journey.focusField(journey.uiText("leaving_colon")));
        journey.type("20200101\t");
        QVERIFY(journey.click(journey.uiText("police_confirm")));
        QVERIFY(journey.waitForText(journey.uiText("outhotel_no_lg_inlivetime")));

        // The user types an invalid hour of departure. Changing the stay to a day use, which lasts only some hours, and
        // back discards it.
        QVERIFY(journey.focusField(journey.uiText("leaving_colon")));
        journey.type("\t25\t");
        const auto reservedRoomField = journey.uiText("police_reserved_room");
        QVERIFY(journey.focusField(reservedRoomField));
        journey.pressKey("Tab");
        journey.pressKey("Space");
        QVERIFY(journey.waitForTextGone("388.00"));
        QVERIFY(journey.waitForText(journey.uiText("hour_colon")));
        journey.takeScreenshot("hours");
        QVERIFY(journey.focusField(reservedRoomField));
        journey.pressKey("Tab");
        journey.pressKey("Space");
        QVERIFY(journey.waitForText("388.00"));
        // The reply is lost. Confirming again must not check in the guests twice.
        journey.sendHotelCommand("trouble?call=quickCheckIn&kind=cut");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.type("300\n\n");
        QVERIFY(journey.waitForText(checkedInNotice));
        journey.takeScreenshot("in");
        QVERIFY(journey.click(journey.uiText("noLabel")));
        QVERIFY(journey.waitForTextGone("周敏"));

        // The guest is a member whose reservation has her name in Latin letters. A remark is typed for her and isn't
        // lost when the user tries to leave the screen.
        hotelDatabase.run(
            "update master_guest set name = 'Shen Ruolan', name2 = '' where id = (select id from master_base "
            "where rmno = '702' and sta = 'R')");
        QVERIFY(journey.click("沈若兰"));
        QVERIFY(journey.focusField(journey.uiText("remark")));
        journey.type("late\t");
        const auto doneButton = journey.uiText("police_done"), unsavedWarning = journey.uiText("typed_not_saved");
        QVERIFY(journey.click(doneButton) && journey.waitForText(unsavedWarning));
        QVERIFY(journey.answerNotice(journey.uiText("cancelLabel")) && journey.waitForTextGone(unsavedWarning));
        QVERIFY(journey.click(doneButton) && journey.waitForText("沈若兰"));
        QVERIFY(journey.focusField(journey.uiText("police_reserved_room")));
        journey.pressKey("Down");
        QVERIFY(journey.waitForText("Shen Ruolan"));
        journey.takeScreenshot("reserved");
        journey.pressKey("Return");
        journey.sendHotelCommand("trouble?call=arrangeAndCheckIn&kind=cut");
        // The user cancels the warning about the dirty room and checks in again. No warning about unsaved data may
        // remain.
        hotelDatabase.run("update room_no set room_sta = 'D' where code = '703'");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.pressKey("Return");
        QVERIFY(journey.answerNotice(journey.uiText("cancelLabel")) && journey.waitForText(unsavedWarning));
        journey.pressKey("Return");
        QVERIFY(journey.answerNotice(journey.uiText("yesLabel")) && journey.waitForText(checkedInNotice));
        QVERIFY(!journey.visibleTexts().contains(unsavedWarning));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("沈若兰"));
        journey.takeScreenshot("stay");

        // A visitor is checked in as co-guest of the stay that is open.
        journey.pressKey("F1");
        journey.type("302");
        QTest::qWait(1500);
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone("沈若兰"));
        journey.pressKey("Alt+2");
        QVERIFY(journey.waitForText(journey.uiText("board_police_check_in")));
        journey.takeScreenshot("guest");
        QVERIFY(journey.click(journey.uiText("board_police_check_in")));
        const auto joinButton = journey.uiText("police_join").replace("{0}", "302");
        QVERIFY(journey.waitForText(joinButton));
        journey.takeScreenshot("join");
        QVERIFY(journey.click(joinButton));
        journey.pressKey("Alt+4"); // the user doesn't wait until the stay opens again
        journey.type("200\n\n");
        QVERIFY(journey.waitForText(journey.uiText("deposit_taken").replace("{0}", "200.00")));
        QVERIFY(journey.waitForTextGone(joinButton));
        QVERIFY(journey.waitForText("SMITH JOHN"));

        const auto guests = hotelDatabase.queryValue(
            "select group_concat(x) from (select m.rmno || '/' || g.name || '/' || g.name2 || '/' || g.id_no || '/' || "
            "g.mobile as x from master_base m join master_guest g on g.id = m.id where m.sta = 'I' and m.is_send = 'T' "
            "and (select count(*) from checked_in_police_record) = 4 order by m.rmno, m.id)");
        QCOMPARE(guests.toString(), "302/SMITH JOHN/Smith John/P5123456/,"
                                    "506/周敏/Zhou Min/990101199005170220/13900020002,"
                                    "506/郑伟/Zheng Wei/990101198509230130/13900020003,"
                                    "703/沈若兰/Shen Ruolan/990101198803121226/13900020001");
        QCOMPARE(hotelDatabase.queryValue(
                     "select is_resrv || ' ' || remark || ' ' || strftime('%H', due_arr) from master_base where rmno = "
                     "'703' and sta = 'I'"),
                 "T late 19");
        QCOMPARE(hotelDatabase.queryValue(
                     "select a.pay || ' ' || m.pay_code from account a join master_base m on m.id = a.accnt where "
                     "a.rmno = '506'"),
                 "300 9000"); // the stay records the payment method
        QCOMPARE(hotelDatabase.queryValue("select count(*) from police_report").toInt(), 0);
    }

    // The guest was checked in under a name in Latin letters. The police system has her Chinese name, and also
    // registered a second guest. Both are assigned to her room, even if the server can't transliterate the second name.
    void guestTypedInPinyinIsMatched()
    {
        Journey journey("police-pinyin");
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(journey.uiText("dirtyName") + " 11"));
        QVERIFY(journey.click(journey.uiText("quick_reg_model")));
        journey.type("506 ");
        QVERIFY(journey.waitForText("388.00"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("arriving_colon")));
        journey.type("Zhou Min");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("stay_checked_in").replace("{0}", "506 Zhou Min")));
        QVERIFY(journey.focusField(journey.uiText("money_colon"))); // the deposit appears a moment later
        journey.pressKey("F6");
        QVERIFY(journey.click(journey.uiText("board_police_check_in")));

        // The program finds the reservation of a guest with a name in Latin letters, and asks once whether to use it.
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        hotelDatabase.run(
            "update master_guest set name = 'Shen Ruolan', name2 = '', id_no = '' where id = (select id from "
            "master_base where rmno = '505' and sta = 'R')");
        QVERIFY(journey.click("沈若兰"));
        journey.sendHotelCommand("trouble?call=findSearchCondition&kind=slow");
        journey.type("\n\n");
        QTest::qWait(500);
        journey.pressKey("Return"); // the user presses Enter again during the search
        const auto reservedWarning = journey.uiText("check_in_reserved");
        QVERIFY(journey.waitForText(reservedWarning) && journey.answerNotice(journey.uiText("cancelLabel")));
        QVERIFY(journey.waitForTextGone(reservedWarning));

        // Since the list was loaded, a colleague has checked in another guest, whose room can be shared.
        hotelDatabase.run("update master_base set rmno = '703' where rmno = '501' and sta = 'I'");
        QVERIFY(journey.focusField(journey.uiText("remark")));
        journey.type("late\t");
        QVERIFY(journey.click(journey.uiText("police_confirm")) && journey.waitForText(reservedWarning));
        QVERIFY(journey.answerNotice(journey.uiText("check_in")) && journey.answerNotice(journey.uiText("okLabel")));
        QVERIFY(journey.answerNotice(journey.uiText("tray_give_up")));
        QVERIFY(journey.waitForText(journey.uiText("police_join").replace("{0}", "703")));

        for (const auto *guest : {"周敏", "郑伟"}) {
            QVERIFY(journey.click(guest));
            QVERIFY(journey.click(journey.uiText("police_join").replace("{0}", "506")));
            QVERIFY(journey.waitForText(journey.uiText("police_checked_in")));
            QVERIFY(journey.click(journey.uiText("noLabel")));
            QVERIFY(journey.waitForTextGone(guest));
            journey.sendHotelCommand("trouble?call=splitName&kind=stall");
        }
        QCOMPARE(hotelDatabase.queryValue(
                     "select group_concat(g.name) from master_base m join master_guest g on g.id = m.id where "
                     "m.rmno = '506' and m.sta = 'I'"),
                 "周敏,郑伟");
    }

    // The user has entered a deposit and then opens the guest's reservation, which closes the police check-in.
    void openingReservationReportsUnpaidDeposit()
    {
        Journey journey("police-reservation");
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        hotelDatabase.run("update master_guest set name = '沈若兰', id_no = '' where id = (select id from master_base "
                          "where rmno = '505' and sta = 'R')");
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F6");
        QVERIFY(journey.click(journey.uiText("board_police_check_in")) && journey.click("沈若兰"));
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.type("300\t");
        QVERIFY(journey.click(journey.uiText("police_confirm")) && journey.click(journey.uiText("self_reservation")));
        QVERIFY(journey.waitForText(journey.uiText("in_group")));
        QVERIFY(journey.waitForText(journey.uiText("deposit_not_taken").replace("{0}", "300.00")));
    }

    // The hotel has closed the business day before midnight, so its guests already arrive on the next one.
    void arrivalOnNextBusinessDateIsAccepted()
    {
        Journey journey("police-business-date");
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        const auto today = QDate::currentDate(), businessDate = today.addDays(1);
        hotelDatabase.run("update business_day set biz_date = ?", {businessDate.toString("yyyy-MM-dd 00:00:00")});
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F6");
        QVERIFY(journey.click(journey.uiText("board_police_check_in")) && journey.waitForText("周敏"));

        // The user types a wrong date and corrects it.
        QVERIFY(journey.focusField(journey.uiText("arriving_colon")));
        journey.type(today.toString("yyyyMMdd\t"));
        journey.pressKey("Shift+Tab");
        journey.type(businessDate.toString("yyyyMMdd\t"));
        QVERIFY(journey.click(journey.uiText("police_confirm")));
        QVERIFY(journey.waitForText(journey.uiText("police_checked_in")));
        QCOMPARE(hotelDatabase.queryValue("select date(arr) from master_base where rmno = '506' and sta = 'I'"),
                 businessDate.toString(Qt::ISODate));
    }
};

QTEST_GUILESS_MAIN(PoliceCheckInJourney)
#include "police_check_in.moc"
