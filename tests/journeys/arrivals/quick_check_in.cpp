#include "hotel_database.h"
#include "journeys/journey.h"

// Group check-ins: all selected rooms are checked in at once, and the names of the guests are entered afterwards.
class QuickCheckInJourney : public QObject
{
    Q_OBJECT

    const QString numbersOfTenRooms = "206 208 307 308 506 605 703 801 802 810 ";

private Q_SLOTS:
    void tenGuestsCheckInOneAfterAnother_data() { addLanguageRows(); }
    void tenGuestsCheckInOneAfterAnother()
    {
        QFETCH(QString, language);
        Journey journey("quick-" + language, language);
        const auto text = [&](const char *key) { return journey.uiText(key); };
        logInAndSelectRooms(journey, "quick_reg_model", numbersOfTenRooms);
        QVERIFY(journey.waitForText(text("arriving_colon")));
        journey.takeScreenshot("empty");

        checkIn(journey, {"206 周敏", "208 郑伟", "307 SMITH JOHN", "308 陈晓峰", "506 陈雨桐", "605 高建军",
                          "703 林婉清", "801 马志远", "802 唐静怡", "810 徐海波"});

        QVERIFY(journey.waitForText(text("deposit_take")));
        QVERIFY(journey.waitForText(text("quick_deposit_of").replace("{0}", "206 周敏")));
        journey.takeScreenshot("deposit");
        journey.type("500\n\n");
        QVERIFY(journey.waitForText(text("deposit_taken").replace("{0}", "500.00")));
        journey.takeScreenshot("paid");
    }

    void documentsAreAssignedDespiteLostReply()
    {
        Journey journey("quick-family");
        const auto text = [&](const char *key) { return journey.uiText(key); };
        journey.setHotelOption("reserve/allow_dirty_checkin", "F");
        logInAndSelectRooms(journey, "quick_reg_model", "307 308 206 ");
        QVERIFY(journey.waitForText("206: " + text("dirty_house_ban_inlive")));
        journey.pressKey("Escape");
        journey.type("206 \n");
        QVERIFY(journey.waitForText(text("arriving_colon")));
        for (int i = 0; i < 3; ++i)
            QVERIFY(journey.click(text("scan_document")));
        QVERIFY(journey.waitForText("307 SMITH JOHN"));
        journey.takeScreenshot("three");
        journey.sendHotelCommand("trouble?call=saveOrUpdateCheckInPeople&kind=cut");
        journey.pressKey("Alt+S");
        // The next guest's document is scanned before the reply arrives.
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::SCAN, "lay"));
        QVERIFY(journey.waitForText("308 陈晓峰"));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("quick_deposit_of").replace("{0}", "307 周敏")));
        QCOMPARE(inHouseGuests(journey), "307 周敏,307 郑伟,307 SMITH JOHN,308 陈晓峰");

        // One of the guests is removed from room 307, and another one becomes its main guest.
        journey.pressKey("Alt+2");
        QVERIFY(journey.waitForText("307 周敏"));
        QVERIFY(journey.click(text("delete_label")));
        QVERIFY(journey.waitForText(text("u_ok_delete_com_p").replace("{0}", "周敏")));
        journey.takeScreenshot("leaves");
        QVERIFY(journey.click(text("yesLabel")));
        QVERIFY(journey.waitForText("307 郑伟"));
        QVERIFY(journey.waitForTextGone("周敏")); // also in the list of rooms
        QCOMPARE(inHouseGuests(journey), "307 郑伟,307 SMITH JOHN,308 陈晓峰");

        // Cancel discards text that was typed by mistake.
        journey.type("Amy");
        QVERIFY(journey.click(text("cancelLabel")));
        QVERIFY(journey.waitForText(text("deposit_take")));
        journey.pressKey("Alt+2");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("no_find_any_modify")));
    }

    void depositIsTakenFromFirstCheckedInGuest()
    {
        Journey journey("quick-late");
        logInAndSelectRooms(journey, "quick_reg_model", "307 308 506 ");
        QVERIFY(journey.waitForText(journey.uiText("arriving_colon")));
        // The user types the name of a guest who has a reservation. She is checked in to the room that she has
        // reserved, so the first of the selected rooms stays without a guest.
        journey.type("Anna Lindqvist");
        journey.pressKey("Alt+S");
        QVERIFY(journey.click(journey.uiText("self_reservation")));
        QVERIFY(journey.waitForText(journey.uiText("stay_nameless").replace("{0}", "307")));
        QVERIFY(journey.waitForText(journey.uiText("resrv_arrange_all")) && journey.click(journey.uiText("back")));
        QVERIFY(journey.waitForText(journey.uiText("add_one_house")));
        journey.pressKey("Alt+PgDown");
        QVERIFY(journey.waitForText("308"));
        journey.type("周敏");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("stay_checked_in").replace("{0}", "308 周敏")));
        // The document of the guest in 308 is scanned later. It must not assign the next room to her, too.
        QVERIFY(journey.click(journey.uiText("scan_document")));
        QVERIFY(journey.waitForText("308 周敏"));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForTextGone("308 周敏"));
        journey.type("Amy");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("quick_deposit_of").replace("{0}", "308 周敏")));
        QCOMPARE(inHouseGuests(journey), "307 ,308 周敏,506 Amy");
        QVERIFY(journey.click("307"));
        QVERIFY(journey.waitForText(journey.uiText("add_one_house")));
    }

    // Documents and keys arrive faster than the program can process them, and several steps fail.
    void fastInputAndErrorsLoseNoGuest_data() { addLanguageRows(); }
    void fastInputAndErrorsLoseNoGuest()
    {
        QFETCH(QString, language);
        Journey journey("quick-rain-" + language, language);
        const auto text = [&](const char *key) { return journey.uiText(key); };
        journey.setHotelOption("walkin/print_master_auto", "T");
        logInAndSelectRooms(journey, "quick_reg_model", "206 208 307 308 506 ");
        QVERIFY(journey.waitForText(text("arriving_colon")));
        QVERIFY(journey.click(text("scan_document")));
        journey.pressKey("Return");
        for (int i = 0; i < 2; ++i) {
            QVERIFY(QTest::qWaitFor([&] { return journey.setDeviceBehaviour(IntSocketUtil::SCAN, "lay"); }, 60000));
            QTest::qWait(100);
            journey.pressKey("Return");
        }
        QVERIFY(journey.waitForText(text("stay_checked_in").replace("{0}", "307 SMITH JOHN")));
        journey.takeScreenshot("fast");
        QCOMPARE(inHouseGuests(journey), "206 周敏,208 郑伟,307 SMITH JOHN,308 ,506 ");
        QTRY_COMPARE(journey.printedFiles().size(), 3);

        // A document is scanned while a name is being typed. It replaces the name, and the blank in the rest of the
        // name must not press a button. Then the document of the wrong guest is removed.
        journey.type("Ch");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::SCAN, "lay"));
        QTest::qWait(100);
        journey.type("en Xiao");
        QVERIFY(journey.waitForText("308 陈晓峰"));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::SCAN, "lay"));
        QVERIFY(journey.waitForText("308 陈雨桐"));
        journey.takeScreenshot("wrong");
        QVERIFY(journey.click("1"));
        QVERIFY(journey.waitForText("308 陈晓峰"));
        QVERIFY(journey.click(text("delete_label")));
        QVERIFY(journey.click(text("yesLabel")));
        QVERIFY(journey.waitForText("308 陈雨桐"));
        journey.takeScreenshot("right");

        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("stay_checked_in").replace("{0}", "308 陈雨桐")));

        // The scanner fails, so the last guest is typed. Meanwhile a colleague gives the room to another guest.
        journey.setDeviceBehaviour(IntSocketUtil::SCAN, "fail");
        QVERIFY(journey.click(text("scan_document")));
        QTest::qWait(3000);
        journey.takeScreenshot("unplugged");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const QString renameLastGuest =
            "update master_guest set name = ? where id = (select max(id) from master_base where rmno = '506')";
        hotel.run(renameLastGuest, {"Amy"});
        journey.type("马志远");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("stay_given_meanwhile").replace("{0}", "506").replace("{1}", "Amy")));
        journey.takeScreenshot("taken");
        hotel.run(renameLastGuest, {""});
        journey.pressKey("Return");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("deposit_take")));
        QCOMPARE(inHouseGuests(journey), "206 周敏,208 郑伟,307 SMITH JOHN,308 陈雨桐,506 马志远");
        QTRY_COMPARE(journey.printedFiles().size(), 5);
    }

    // The replies to the check-in and to the query for its result are lost, and the server returns one of the two stays
    // only later. Each guest is still reported to the police once.
    void lostRepliesSellNoRoomTwice()
    {
        Journey journey("quick-unheard");
        journey.setHotelOption("walkin/allow_same_idno_f", "T");
        const auto text = [&](const char *key) { return journey.uiText(key); };
        checkInWithLostReply(journey, {"307", "308"});
        journey.takeScreenshot("unheard");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const QString setStateOfRoom308 = "update master_base set sta = ? where rmno = '308' and create_user = 'ZHOU'";
        hotel.run(setStateOfRoom308, {"X"});

        // Pressing OK again must not check in the guests again.
        QVERIFY(journey.answerNotice(text("close_label")));
        QVERIFY(journey.click(text("okLabel")));
        QVERIFY(journey.waitForText(text("live_info_1")));
        QVERIFY(journey.waitForText(text("underway_look")));
        journey.takeScreenshot("late");
        hotel.run(setStateOfRoom308, {"I"});
        QVERIFY(journey.answerNotice(text("underway_look")));
        QVERIFY(journey.waitForTextGone(text("underway_look")));
        QVERIFY(journey.waitForText("307"));
        QVERIFY(journey.waitForText("308"));
        journey.takeScreenshot("both");
        QTRY_COMPARE(
            hotel.queryValue("select group_concat(rmno) from (select m.rmno from master_base m join police_report p "
                             "on p.accnt = m.id order by m.rmno)"),
            "307,308");
        QCOMPARE(inHouseGuests(journey), "307 程立,308 程立");
    }

    // The reply is lost, and the user saves the guest again.
    void guestIsReportedOnceAfterRepeatedSave()
    {
        Journey journey("quick-again");
        logInAndSelectRooms(journey, "quick_reg_model", "307 308 ");
        QVERIFY(journey.click(journey.uiText("scan_document")) && journey.waitForText("307 周敏"));
        journey.sendHotelCommand("trouble?call=saveOrUpdateCheckInPeople&kind=cut");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("fault_in_doubt")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("fault_in_doubt")));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("stay_checked_in").replace("{0}", "307 周敏")));
        QTRY_COMPARE(HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                         .queryValue("select count(*) from police_report"),
                     1);
    }

    // After a lost reply, another guest is selected for the room.
    void lostReplyKeepsRoomForFirstGuest()
    {
        Journey journey("quick-sold-again");
        const auto text = [&](const char *key) { return journey.uiText(key); };
        checkInWithLostReply(journey, {"307"});
        QVERIFY(journey.answerNotice(text("close_label")));
        QVERIFY(journey.click("V80002"));
        journey.pressKey("Ctrl+A");
        journey.type("13900020001\t");
        QVERIFY(journey.waitForText("沈若兰"));
        journey.sendHotelCommand("trouble?call=listByMemberQueryDto&kind=slow");
        journey.type("\n");
        QVERIFY(journey.waitForTextGone("沈若兰"));
        QVERIFY(journey.click(text("okLabel")));
        QVERIFY(journey.waitForText(text("stay_given_meanwhile").replace("{0}", "307").replace("{1}", "程立")));
        journey.takeScreenshot("given");
        QTRY_COMPARE(HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                         .queryValue("select count(*) from police_report"),
                     1);
        QCOMPARE(inHouseGuests(journey), "307 程立");
    }

    // The user has read a member's card and types the name of another guest before the server has found the member.
    void nameTypedDuringMemberQueryIsComplete()
    {
        Journey journey("quick-member");
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F6");
        QVERIFY(journey.click(journey.uiText("quick_reg_model")));
        journey.type("307 ");
        QVERIFY(journey.waitForText("DK*1"));
        journey.sendHotelCommand("trouble?call=listByMemberQueryDto&kind=slow");
        QVERIFY(journey.click(journey.uiText("readCard")));
        QTest::qWait(1500);
        journey.type("\nAnn Able");
        QVERIFY(journey.waitForText("Ann Able"));
    }

    // It is after midnight, and the previous day isn't closed yet. The user selects an hourly stay, and then a travel
    // agent. Agents have no hourly stays, so the room is sold for the rest of the night at the agent's rate.
    void roomSoldAfterMidnightGetsAgentRate()
    {
        Journey journey("quick-agent");
        journey.setHotelOption("ratemode/morning_time_half_rmrate", "23:59:59");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update business_day set biz_date = datetime(biz_date, '-1 day')");
        const auto text = [&](const char *key) { return journey.uiText(key); };
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(text("dirtyName") + " 11"));
        QVERIFY(journey.click(text("quick_reg_model")));
        journey.type("307 ");
        QVERIFY(journey.waitForText("DK*1") && journey.focusField(text("inlive_days_colon")));
        journey.pressKey("Shift+Tab");
        journey.pressKey("Right");
        QVERIFY(journey.waitForText("171.00"));
        QVERIFY(journey.click(text("simple_m_agent")));
        journey.type("4\n");
        QVERIFY(journey.waitForText("AGENT"));
        journey.takeScreenshot("agent");
        QVERIFY(journey.click(text("okLabel")));
        QTRY_COMPARE(
            hotel.queryValue("select (date(dep, '-2 hours') = date(arr)) || ' ' || ratecode || ' ' || source_id from "
                             "master_base where rmno = '307' and sta = 'I'"),
            "1 AGENT 4");
    }

    // The server has lost the session, so the program asks for the password and then continues.
    void checkInContinuesAfterServerRestart()
    {
        Journey journey("quick-server-back");
        const auto text = [&](const char *key) { return journey.uiText(key); };
        logInAndSelectRooms(journey, "quick_reg_model", "206 208 ");
        QVERIFY(journey.waitForText(text("arriving_colon")));
        journey.type("Amy");
        journey.stopHotel();
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("fault_cannot_connect") + " - Channel.Call.Failed"));
        journey.pressKey("Return");
        journey.startHotel();
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForPasswordPrompt());
        journey.type("mivo\n");
        QVERIFY(journey.waitForTextGone(text("lock_screen_window")));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("stay_checked_in").replace("{0}", "206 Amy")));
    }

    // All rooms are reserved under one name. Each document adds the real guest.
    void documentsReplaceNameOfReservedGroup_data() { addLanguageRows(); }
    void documentsReplaceNameOfReservedGroup()
    {
        QFETCH(QString, language);
        Journey journey("quick-group-" + language, language);
        const auto text = [&](const char *key) { return journey.uiText(key); };
        logInAndSelectRooms(journey, "res_model", numbersOfTenRooms);
        QVERIFY(journey.waitForText(text("resrv_add_block")));
        journey.takeScreenshot("blocks");
        reserveSelectedRooms(journey);
        QVERIFY(journey.waitForText("208"));
        // The group has paid a deposit, and a colleague edits one of the guests.
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto reservation = hotel.queryValue("select max(rsv_id) from master_base where create_user = 'ZHOU'");
        hotel.run("insert into account(accnt, charge, pay, biz_date, create_user) values (?, 0, 700, date(), 'ZHOU')",
                  {reservation});
        hotel.run("update master_base set pay = 700 where id = ?", {reservation});
        // The document number of the person who booked doesn't make them a guest of each room.
        hotel.run("update master_guest set id_no = 'P777' where name = 'Lake Tours'");
        journey.pressKey("Ctrl+A");
        journey.takeScreenshot("reserved");
        QVERIFY(journey.click(text("quick_reg_model")));
        QVERIFY(journey.waitForText("208 Lake Tours"));
        // If a document can't be read, no guest is checked in under the name of the person who booked.
        journey.setDeviceBehaviour(IntSocketUtil::SCAN, "fail");
        QVERIFY(journey.click(text("scan_document")));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("no_document_check_in").replace("{0}", "208 Lake Tours")));
        journey.takeScreenshot("nobody");
        journey.pressKey("Return");
        journey.setDeviceBehaviour(IntSocketUtil::SCAN, "works");
        // The warning about a dirty room also appears for reserved guests, until the room is clean.
        scanDocuments(journey, {"208 周敏", "307 郑伟", "308 SMITH JOHN", "703 陈晓峰", "801 陈雨桐"});
        openRoomBoardAndReturn(journey, "802 Lake Tours");
        scanDocuments(journey, {"802 高建军"});
        QVERIFY(journey.click(text("scan_document")));
        QVERIFY(journey.waitForText("206 林婉清"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("206" + text("dirty_room_live")));
        journey.takeScreenshot("dirty");
        QVERIFY(journey.answerNotice(text("cancelLabel")));
        QVERIFY(journey.waitForText(text("typed_not_saved")));
        hotel.run("update room_no set room_sta = 'R' where code = '206'");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("stay_checked_in").replace("{0}", "206 林婉清")));
        scanDocuments(journey, {"506 马志远", "605 唐静怡", "810 徐海波"});
        QCOMPARE(
            hotel.queryValue("select count(*) from master_guest where mobile = '13900011122' and name <> 'Lake Tours'"),
            0);
        QVERIFY(journey.waitForText(text("vad_if_together")));
        journey.takeScreenshot("in");
        journey.type("\n\n"); // the second Enter must not choose the first guest
        QVERIFY(journey.waitForText(text("trans_account_lable")));
        journey.takeScreenshot("deposit");
        // The deposit is transferred although the reply is lost.
        journey.sendHotelCommand("trouble?call=transAccountCreditToMB&kind=cut");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("700.00"));
    }

    // The documents of reserved guests are scanned in any order. Each guest gets the reserved room, even if the name in
    // the reservation is incomplete. A guest who wasn't expected replaces the one in the selected room.
    void scannedDocumentFindsReservedRoom()
    {
        Journey journey("quick-any-order");
        logInAndSelectRooms(journey, "res_model", "703 307 308 ");
        QVERIFY(journey.waitForText(journey.uiText("resrv_add_block")));
        reserveSelectedRooms(journey);
        QVERIFY(journey.waitForText("703"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        for (const auto &[room, guest] : {std::pair("307", "Amy"), {"308", "周女士"}, {"703", "SMITH JOHN"}})
            hotel.run("update master_guest set name = ? where id = (select max(id) from master_base where rmno = ?)",
                      {guest, room});
        hotel.run("update master_guest set id_no = 'P777' where name = 'Amy'");
        // Of this guest, the reservation has only the document number. The other data is read from the document.
        hotel.run("update master_guest set id_no = 'P5123456' where name = 'SMITH JOHN'");
        // Adds a second guest to room 703.
        const auto mainGuestId = hotel.queryValue("select max(id) from master_base where rmno = '703'");
        const auto nextGuestId = hotel.queryValue("select max(id) + 1 from master_base");
        for (const QString table : {"master_base", "master_guest"}) {
            hotel.run("create table sharer as select * from " + table + " where id = ?", {mainGuestId});
            hotel.run("update sharer set id = ?", {nextGuestId});
            hotel.run("insert into " + table + " select * from sharer");
            hotel.run("drop table sharer");
        }
        hotel.run("update master_guest set name = '陈先生', id_no = '' where id = ?", {nextGuestId});
        journey.pressKey("Ctrl+A");
        QVERIFY(journey.click(journey.uiText("quick_reg_model")));
        QVERIFY(journey.waitForText("307 Amy"));
        scanDocuments(journey, {"308 周敏"});
        QVERIFY(journey.click("307"));
        QVERIFY(journey.waitForText("307 Amy"));
        QVERIFY(journey.focusField(journey.uiText("name")));
        // The scanned guest replaces the half-typed name, even while the server is slow to transliterate it.
        journey.sendHotelCommand("slow?ms=700");
        journey.type("Zh");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::SCAN, "lay"));
        QVERIFY(journey.waitForText("307 郑伟"));
        journey.sendHotelCommand("slow?ms=0");
        QTest::qWait(1000); // keys that follow at once would still count as part of the name
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("stay_checked_in").replace("{0}", "307 郑伟")));
        for (const auto *guest : {"703 SMITH JOHN", "703 陈晓峰"}) {
            QVERIFY(journey.click(journey.uiText("scan_document")));
            QVERIFY(journey.waitForText(guest));
        }
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("stay_checked_in").replace("{0}", "703 SMITH JOHN")));
        QCOMPARE(inHouseGuests(journey), "307 郑伟,308 周敏,703 SMITH JOHN,703 陈晓峰");
        QCOMPARE(
            hotel.queryValue("select distinct nation || ' ' || date(birth) from master_guest where id_no = 'P5123456'"),
            "US 1978-11-02");
        QVERIFY(journey.waitForText(journey.uiText("deposit_take")));
    }

    // The reply to the check-in of two guests is lost. Both are reported to the police once.
    void lostReplyChecksInBothGuestsOnce()
    {
        Journey journey("quick-two");
        const auto text = [&](const char *key) { return journey.uiText(key); };
        logInAndSelectRooms(journey, "res_model", "307 308 ");
        QVERIFY(journey.waitForText(text("resrv_add_block")));
        reserveSelectedRooms(journey);
        QVERIFY(journey.waitForText("308"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update master_base set arr = datetime(arr, '+1 day') where rmno = '307' and sta = 'R'");
        journey.pressKey("Ctrl+A");
        QVERIFY(journey.click(text("quick_reg_model")));
        QVERIFY(journey.waitForText("307 Lake Tours"));
        for (int i = 0; i < 2; ++i)
            QVERIFY(journey.click(text("scan_document")));
        QVERIFY(journey.waitForText("307 郑伟"));
        // The guests of 307 arrive a day early, which the user has to confirm.
        journey.sendHotelCommand("trouble?call=checkIn&kind=cut");
        for (const auto *answer : {"noLabel", "yesLabel"}) {
            journey.pressKey("Alt+S");
            QVERIFY(journey.answerNotice(text(answer)));
        }
        QVERIFY(journey.waitForText("308 Lake Tours"));
        QCOMPARE(inHouseGuests(journey), "307 周敏,307 郑伟");
        QTRY_COMPARE(hotel.queryValue("select count(*) from police_report"), 2);
        // A single guest is reported, too.
        journey.sendHotelCommand("trouble?call=checkIn&kind=cut");
        QVERIFY(journey.click(text("scan_document")) && journey.waitForText("308 SMITH JOHN"));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("stay_checked_in").replace("{0}", "308 SMITH JOHN")));
        QTRY_COMPARE(hotel.queryValue("select count(*) from police_report"), 3);
    }

    // A room reserved under the name of the person who booked isn't checked in until a guest's name or document is
    // entered. Pressing Enter twice or typing other data isn't enough.
    void secondEnterDoesNotCheckInNextRoom()
    {
        Journey journey("quick-twice");
        const auto text = [&](const char *key) { return journey.uiText(key); };
        logInAndSelectRooms(journey, "res_model", "307 308 506 ");
        QVERIFY(journey.waitForText(text("resrv_add_block")));
        reserveSelectedRooms(journey);
        QVERIFY(journey.waitForText("506"));
        journey.pressKey("Ctrl+A");
        QVERIFY(journey.click(text("quick_reg_model")) && journey.waitForText("307 Lake Tours"));
        QVERIFY(journey.click(text("scan_document")) && journey.waitForText("307 周敏"));
        journey.pressKey("Return");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("308 Lake Tours"));
        journey.type("Amy");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("stay_checked_in").replace("{0}", "308 Amy")));
        QVERIFY(journey.waitForText("506 Lake Tours") && journey.focusField(text("name2_colon")));
        journey.type("Ben");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(text("no_document_check_in").replace("{0}", "506 Lake Tours")));
        QCOMPARE(inHouseGuests(journey), "307 周敏,308 Amy");
        // The missing document is found after the check-in.
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::SCAN, "lay"));
        QVERIFY(journey.answerNotice(text("yesLabel")));
        QVERIFY(journey.waitForText(text("document_in_place").replace("{0}", "郑伟").replace("{1}", "Lake Tours")));
        journey.takeScreenshot("found");
        QVERIFY(journey.answerNotice(text("yesLabel")));
        QVERIFY(journey.waitForText(text("deposit_take")));
        QCOMPARE(inHouseGuests(journey), "307 周敏,308 Amy,506 郑伟");
    }

private:
    static void logInAndSelectRooms(Journey &journey, const char *button, const QString &rooms)
    {
        journey.setHotelOption("walkin/auto_check_interface_status", "F"); // documents are read only on request
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(journey.uiText("dirtyName") + " 11"));
        QVERIFY(journey.click(journey.uiText(button)));
        journey.type(rooms);
        // The price of the last room is displayed.
        QVERIFY(journey.waitForText(rooms.contains("810") ? "888.00" : "488.00"));
        journey.pressKey("Return");
        if (button == QLatin1String("quick_reg_model") && rooms.startsWith("206")) // room 206 isn't clean yet
            QVERIFY(journey.click(journey.uiText("yesLabel")));
    }
    // Checks a member into rooms. The reply is lost.
    static void checkInWithLostReply(Journey &journey, const QStringList &rooms)
    {
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(journey.uiText("dirtyName") + " 11"));
        QVERIFY(journey.click(journey.uiText("quick_reg_model")));
        journey.type(rooms.join(u' ') + u' ');
        QVERIFY(journey.waitForText(QStringLiteral("DK*%1").arg(rooms.size())));
        QVERIFY(journey.click(journey.uiText("vip_no")));
        journey.type("13900020002\t");
        QVERIFY(journey.waitForText("V80002"));
        journey.type("\n");
        QVERIFY(journey.waitForTextGone("488.00"));
        journey.sendHotelCommand("trouble?call=quickCheckIn&kind=cut");
        journey.sendHotelCommand(
            QStringLiteral("trouble?call=findMasterBaseInHotel&kind=cut&times=%1").arg(2 * rooms.size()));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("underway_look")));
    }
    static void reserveSelectedRooms(Journey &journey)
    {
        journey.pressKey("Alt+2");
        QVERIFY(journey.focusField(journey.uiText("res_p_colon")));
        journey.type("Lake Tours\t");
        QVERIFY(journey.focusField(journey.uiText("cellphone_colon")));
        journey.type("13900011122\t");
        journey.pressKey("Alt+S");
    }
    // Opens the room board during the check-in and returns. The next guest must still get the next room.
    static void openRoomBoardAndReturn(Journey &journey, const QString &nextGuest)
    {
        journey.pressKey("F6");
        QVERIFY(journey.waitForText(journey.uiText("quick_reg_model")));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForText(nextGuest));
    }
    static void scanDocuments(Journey &journey, const QStringList &guests)
    {
        for (const auto &guest : guests) {
            QVERIFY(journey.click(journey.uiText("scan_document")));
            QVERIFY(journey.waitForText(guest));
            if (guest == guests.value(2))
                journey.takeScreenshot("scanned");
            journey.pressKey("Return");
            QVERIFY(journey.waitForText(journey.uiText("stay_checked_in").replace("{0}", guest)));
        }
    }
    static void checkIn(Journey &journey, QStringList guests)
    {
        scanDocuments(journey, guests.first(4));
        openRoomBoardAndReturn(journey, guests[4].section(u' ', 0, 0));
        scanDocuments(journey, guests.mid(4));
        guests.sort();
        QCOMPARE(inHouseGuests(journey), guests.join(','));
    }
    static QString inHouseGuests(const Journey &journey)
    {
        return HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .queryValue(
                "select group_concat(guest) from (select m.rmno || ' ' || g.name as guest from master_base m join "
                "master_guest g on g.id = m.id where m.sta = 'I' and m.create_user = 'ZHOU' order by m.rmno, m.id)")
            .toString();
    }
};

QTEST_GUILESS_MAIN(QuickCheckInJourney)
#include "quick_check_in.moc"
