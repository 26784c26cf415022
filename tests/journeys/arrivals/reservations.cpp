#include "journeys/journey.h"

#include "hotel_database.h"

// Reservations by telephone, with the keyboard only.
class ReservationsJourney : public QObject
{
    Q_OBJECT

    static bool logInAndStartReservation(Journey &journey)
    {
        journey.type("lin\tmivo\n");
        if (!journey.waitForText("R10108"))
            return false;
        journey.pressKey("Ctrl+R");
        return journey.focusField(journey.uiText("inlive_days_colon"));
    }
    static bool fillRoomTypeAndCount(Journey &journey, const QString &rmtype, const QString &count)
    {
        if (!journey.focusField(journey.uiText("room_type_colon")))
            return false;
        journey.type(rmtype + '\t');
        if (!journey.focusField(journey.uiText("resrv_rooms_colon")))
            return false;
        journey.type(count + '\t');
        return journey.focusField(journey.uiText("room_rate_type"));
    }
    // Tab in the last field of the sales codes saves the reservation. Meanwhile, `typedAhead` is typed.
    static bool saveReservationForName(Journey &journey, const QString &name, const QString &typedAhead = {})
    {
        journey.pressKey("Alt+2");
        if (!journey.focusField(journey.uiText("res_p_colon")))
            return false;
        journey.type(name + '\t');
        if (!journey.focusField(journey.uiText("cellphone_colon")))
            return false;
        journey.type("13900011122\t");
        journey.takeScreenshot("booker");
        if (!journey.focusField(journey.uiText("commission_code_colon")))
            return false;
        journey.takeScreenshot("sales");
        journey.type('\t' + typedAhead);
        return journey.waitForText(journey.uiText("deposit_take"));
    }

private Q_SLOTS:
    void companyReservationIsSavedAndPrinted_data() { addLanguageRows(); }
    void companyReservationIsSavedAndPrinted()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("reserve-" + language, language);
        QVERIFY(logInAndStartReservation(journey));
        journey.type("2\t");
        QVERIFY(fillRoomTypeAndCount(journey, "ST", "2"));
        journey.type("C\t");
        QVERIFY(journey.focusField(journey.uiText("cmp_colon")));
        journey.type("2\n");
        QVERIFY(journey.waitForText("330.00"));
        journey.takeScreenshot("block");
        journey.pressKey("Alt+A");
        QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
        journey.type("SU\t");
        QVERIFY(journey.waitForText("755.00"));
        journey.takeScreenshot("blocks");
        QVERIFY(saveReservationForName(journey, "Ada Brook", "500\n\n"));
        QVERIFY(journey.waitForText(journey.uiText("deposit_taken").replace("{0}", "500.00")));
        journey.takeScreenshot("saved");

        // The confirmation is printed with the remark that a colleague has just added.
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update master_base set remark = 'quiet' where id = (select max(id) from master_base)");
        journey.pressKey("Alt+P");
        QVERIFY(journey.waitForText(journey.uiText("bills_print_choise")));
        journey.takeScreenshot("print");
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QTRY_VERIFY(!journey.printedFiles().isEmpty());
        QFile printedReservation(journey.temporaryFolder.filePath("prints/" + journey.printedFiles().constFirst()));
        QVERIFY(printedReservation.open(QFile::ReadOnly) &&
                journey.waitUntil([&] { return printedReservation.readAll().contains("quiet"); }));

        journey.pressKey("Alt+1");
        QVERIFY(journey.focusField(journey.uiText("arriving_colon")));
        journey.pressKey("Shift+Tab");
        journey.pressKey("Shift+Tab");
        journey.pressKey("Right");
        QVERIFY(journey.waitForText("755.00"));
        journey.takeScreenshot("looked-at");
        QVERIFY(journey.click(journey.uiText("detail")));
        QVERIFY(journey.waitForText(journey.uiText("res_detail_model")));
        journey.takeScreenshot("detail");
        QVERIFY(journey.click(journey.uiText("close_label")));
        QVERIFY(journey.waitForText(journey.uiText("resrv_add_block")));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForText("R10108"));
        QVERIFY(!journey.visibleTexts().contains(journey.uiText("content_modify_not_save")));
    }

    // The user selects the paying company after adding a second block. Its rates then apply to both blocks.
    void blocksUseRateCodesOfPayer()
    {
        Journey journey("codes");
        QVERIFY(logInAndStartReservation(journey));
        journey.type("1\t");
        QVERIFY(fillRoomTypeAndCount(journey, "ST", "1"));
        journey.pressKey("Alt+A");
        QVERIFY(fillRoomTypeAndCount(journey, "SU", "1"));
        const auto selectCompany = [&] {
            journey.type("C\t");
            if (!journey.focusField(journey.uiText("cmp_colon")))
                return false;
            journey.type("2\n");
            return journey.waitForText("755.00");
        };
        QVERIFY(selectCompany());
        // Selecting another rate category removes the company.
        QVERIFY(journey.waitForText("北岸机械") && journey.focusField(journey.uiText("room_rate_type"), "Shift+Tab"));
        journey.type("R\t");
        QVERIFY(journey.waitForTextGone("北岸机械") &&
                journey.focusField(journey.uiText("room_rate_type"), "Shift+Tab"));
        QVERIFY(selectCompany());
        journey.pressKey("Alt+2");
        journey.type("Ada Brook\t");
        QVERIFY(journey.focusField(journey.uiText("cellphone_colon")));
        journey.type("13900011122\t");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForUnknownCodeMessage("RACK"));
        journey.type("CORP\t");
        journey.pressKey("Alt+S");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QTRY_COMPARE(
            hotel.queryValue("select group_concat(b.ratecode || ' ' || b.real_rate) from rsv_src b join master_guest g "
                             "on g.id = b.accnt where g.name = 'Ada Brook'"),
            "CORP 330,CORP 755");
    }

    // Opens an existing reservation from the list of today's arrivals.
    void viewingReservationChangesNothing()
    {
        Journey journey("look");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.waitForText("0 of 5 rooms assigned"));
        for (const auto *step : {"Alt+1", "Alt+2", "Alt+3"}) {
            journey.pressKey(step);
            QTest::qWait(300);
        }
        journey.pressKey("Escape"); // closes the drop-down list
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(journey.uiText("resrv_step_rooms")));
    }

    // Names are typed one below the other, before the rooms have numbers, and by two users at the same time.
    void groupGuestsAreNamed()
    {
        Journey journey("names");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.waitForText("0 of 5 rooms assigned"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QString expectedNames;
        const auto typeNameAndWaitForSave = [&](Journey &desk, const QString &name) {
            desk.type(name + '\n');
            expectedNames += name;
            return desk.waitUntil([&] {
                return expectedNames ==
                       hotel.queryValue("select group_concat(name, '') from (select name from master_guest g join "
                                        "master_base m on m.id = g.id where rsv_id = 10108 and m.id <> 10108 order by "
                                        "m.id)");
            });
        };
        // The first name is typed into the last row. It must stay there when the next row is clicked.
        journey.pressKey("End");
        journey.pressKey("Right");
        expectedNames = "Anna One";
        journey.type(expectedNames);
        QVERIFY(journey.click("FA") && journey.waitForText(expectedNames));
        journey.pressKey("Right");
        Journey colleague("names-beside", journey);
        QVERIFY(colleague.logIn("admin") && colleague.click("郭小雨"));
        colleague.type("\n");
        QVERIFY(colleague.waitForText("Anna One"));
        colleague.pressKey("Right");
        QVERIFY(typeNameAndWaitForSave(colleague, "Eve") && typeNameAndWaitForSave(journey, "Bert Two") &&
                typeNameAndWaitForSave(journey, "Cora Three"));
        journey.takeScreenshot("typed");
        // The selected guest may also have been renamed by a colleague.
        hotel.run("update master_guest set name = 'Eva' where name = 'Eve'");
        QVERIFY(colleague.click("Eve"));
        colleague.type("Ernst\n");
        QVERIFY(colleague.waitUntil([&] { return !colleague.visibleTexts().filter("\nEva\n").isEmpty(); }));
        // Four of the five rooms have a guest name now.
        journey.pressKey("Alt+1");
        QVERIFY(journey.waitForText("5 × FA"));
        // A room with a guest keeps its own price, independent of the other rooms.
        QVERIFY(journey.click(journey.uiText("modify_label")));
        QVERIFY(journey.waitForText(QLocale::c().toString(QDate::currentDate(), "yyyy-MM-dd ddd")));
        QVERIFY(journey.waitForTextGone(journey.uiText("cancelLabel")));
        journey.pressKey("Escape");
        // Unsaved changes must be saved first; otherwise the update of the rooms would discard them.
        journey.pressKey("Alt+2");
        QVERIFY(journey.focusField(journey.uiText("cellphone_colon")));
        journey.type("13911112222\t");
        journey.pressKey("Alt+5");
        journey.type("Carl Three\n");
        QVERIFY(journey.waitForText(journey.uiText("resrv_save_first")) && journey.click(journey.uiText("okLabel")));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("comm_save_success") + " R10108"));
        // Leaving the screen at once still saves the name.
        journey.type("Carl Three\n");
        journey.pressKey("F2");
        QTRY_VERIFY(hotel.queryValue("select count(*) from master_guest where name = 'Carl Three'").toInt() == 1);
    }

    // A receptionist types without looking. A room of another type is refused, and with it the name that belongs to it.
    void roomsAndGuestsAreTypedAlternately()
    {
        Journey journey("in-turn");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update rsv_src set rmnum = 3, rmtype = 'ST' where accnt = 10108");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.waitForText("0 of 3 rooms assigned"));
        const auto guestsByRoom = [&] {
            return hotel.queryValue(
                "select group_concat(rmno || name) from (select rmno, name from master_guest g join "
                "master_base m on m.id = g.id where rsv_id = 10108 and m.id <> 10108 order by rmno)");
        };
        journey.type(" 605 \t  Anna   One \t208\tEve\t");
        QVERIFY(journey.waitForText("208 isn't in the list."));
        QTest::qWait(1500);   // the time in which a user reads the message
        journey.type("20\n"); // a digit is missing
        QVERIFY(journey.waitForText("20 isn't in the list."));
        QTest::qWait(1500);
        journey.type("206\tBert Two\t506\tCora Three\t");
        QTRY_COMPARE(guestsByRoom(), "206Bert Two,506Cora Three,605Anna One");
        // Another number for a room has to be confirmed.
        QVERIFY(journey.click("206"));
        journey.type("305\n");
        QVERIFY(journey.answerNotice(journey.uiText("yesLabel")));
        QTRY_COMPARE(guestsByRoom(), "305Bert Two,506Cora Three,605Anna One");
    }

    // The user fills one column, leaves the list, and then fills the other column. In one case, a guest is already
    // known.
    void roomNumbersAndGuestsAreTypedInColumns()
    {
        const QString numbers = "605\n206\n506\n", names = "Anna One\nBert Two\nCora Three\n";
        for (const auto &[roomCount, knownGuest, isNumberFirst] :
             {std::tuple(3, QString(), true), {3, "", false}, {4, "Dora", true}, {6, "", false}}) {
            Journey journey("columns");
            HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
            hotel.run("update rsv_src set rmnum = ?, rmtype = 'ST' where accnt = 10108", {roomCount});
            QVERIFY(journey.logIn("lin"));
            QVERIFY(journey.click("郭小雨"));
            journey.type("\n");
            QVERIFY(journey.waitForText(QString("0 of %1 rooms assigned").arg(roomCount)));
            if (!isNumberFirst || !knownGuest.isEmpty())
                journey.pressKey("Right");
            if (!knownGuest.isEmpty()) {
                journey.type(knownGuest + '\n');
                QVERIFY(journey.waitForText(knownGuest));
                journey.pressKey("Home");
                journey.type("604\n");
            }
            journey.type(isNumberFirst ? numbers : names);
            QVERIFY(journey.waitForText(isNumberFirst ? "506" : "Cora Three"));
            journey.pressKey("Alt+2");
            QVERIFY(journey.waitForText(journey.uiText("res_p_colon")));
            journey.pressKey("Alt+5");
            if (!isNumberFirst)
                journey.pressKey("Home");
            journey.type(isNumberFirst ? names : numbers);
            const auto guestsByRoom = [&] {
                return hotel.queryValue(
                    "select group_concat(rmno || name) from (select rmno, name from master_guest g join "
                    "master_base m on m.id = g.id where rsv_id = 10108 and m.id <> 10108 and name <> "
                    "'Dora' order by rmno)");
            };
            QTRY_COMPARE(guestsByRoom(), "206Bert Two,506Cora Three,605Anna One");
            // The user clicks two names and types the correct ones.
            QVERIFY(journey.waitForText("Cora Three") && journey.click("Cora Three"));
            journey.type("Carla");
            QVERIFY(journey.click("Anna One"));
            QTRY_COMPARE(guestsByRoom(), "206Bert Two,506Carla,605Anna One");
            journey.type("Hanna\n");
            QTRY_COMPARE(guestsByRoom(), "206Bert Two,506Carla,605Hanna");
        }
    }

    // The receptionist types on while a colleague checks in the next room.
    void nameForTakenRoomIsRefused()
    {
        Journey journey("taken");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update rsv_src set rmnum = 3, rmtype = 'ST' where accnt = 10108");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.waitForText("0 of 3 rooms assigned"));
        journey.type("605\n206\n506\n");
        QVERIFY(journey.waitForText("3 of 3 rooms assigned"));
        hotel.run("update master_base set sta = 'I' where rsv_id = 10108 and rmno = '206'");
        journey.type("Anna One\nBert Two\n");
        QVERIFY(journey.waitForText("郭小雨 isn't due any more: In-house."));
        QTest::qWait(1500);
        hotel.run("update master_base set sta = 'O' where rsv_id = 10108 and rmno = '206'");
        journey.type("Cora Three\n");
        const auto guestsByRoom = [&] {
            return hotel.queryValue(
                "select group_concat(rmno || name) from (select rmno, name from master_guest g join "
                "master_base m on m.id = g.id where rsv_id = 10108 and m.id <> 10108 order by rmno)");
        };
        QTRY_COMPARE(guestsByRoom(), "206郭小雨,506Cora Three,605Anna One");
        QVERIFY(journey.waitForText(journey.uiText("resrv_sta_left"))); // the list has been loaded again after the save
        // Now it still shows the room as reserved.
        hotel.run("update master_base set sta = 'I' where rsv_id = 10108 and rmno = '605'");
        QVERIFY(journey.click("Anna One"));
        journey.type("Anna Two\n");
        QVERIFY(journey.waitForNotice("Anna One isn't due any more: In-house."));
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QCOMPARE(guestsByRoom(), "206郭小雨,506Cora Three,605Anna One");
        // A colleague has already assigned another room.
        hotel.run("update master_base set rmno = '999' where rsv_id = 10108 and rmno = '506'");
        QVERIFY(journey.click("506"));
        journey.type("305\n");
        QVERIFY(journey.answerNotice(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForText(journey.uiText("rooms_changed_meanwhile")) && journey.waitForText("999"));
        QCOMPARE(guestsByRoom(), "206郭小雨,605Anna One,999Cora Three");
    }

    // The user changes the name of a reservation. Either the old name was misspelled, or another guest will come. The
    // program has to distinguish the two cases.
    void correctedNameKeepsGuestData()
    {
        Journey journey("corrected");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.waitForSearchResult("Taylor"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("0 of 1 room assigned"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        // The data in the only room and in the reservation must be equal, except for the telephone number of the person
        // who booked.
        const auto storedGuestData = [&] {
            return hotel.queryValue(
                "select group_concat(distinct g.name || '/' || g.id_no || '/' || g.nation) || '/' || max(iif(m.id = "
                "10123, '', g.mobile)) from master_guest g join master_base m on m.id = g.id where "
                "m.rsv_id = 10123");
        };
        // The program asks whether this is still the same guest. The default answer is the more likely one, both in the
        // list of rooms and in the form of the reservation.
        for (const auto &[step, name, expectedData] : {std::tuple("Alt+5", "Sandra Tayler", "/P5010123/US/13900010123"),
                                                       {"Alt+2", "Sandra Tailer", "/P5010123/US/13900010123"},
                                                       {"Alt+5", "Tom Taylor", "//CN/"},
                                                       {"Alt+2", "Sue Reed", "//CN/"}}) {
            const bool isTypedInRoomList = step == QLatin1String("Alt+5");
            journey.pressKey(step);
            if (isTypedInRoomList)
                journey.pressKey("Right");
            journey.type(isTypedInRoomList ? QString(name) + '\n' : '\t' + QString(name) + '\t');
            if (!isTypedInRoomList)
                journey.pressKey("Alt+S");
            if (name != QLatin1String("Sue Reed")) { // Sue replaces Tom, who has no data yet, so nothing is asked
                QVERIFY(journey.waitForNotice(journey.uiText("noLabel")));
                journey.pressKey("Return");
            }
            QTRY_COMPARE(storedGuestData().toString(), name + QString(expectedData));
        }

        // A corrected name also keeps the guest's data at the check-in.
        const auto idNoOfGuest = [&](const char *name) {
            return hotel.queryValue("select id_no from master_guest where name = ?", {name}).toString();
        };
        hotel.run(
            "update master_base set ratecode_category = 'R', ratecode = 'RACK', real_rate = 388 where id = 10016");
        QVERIFY(journey.waitForSearchResult("306"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("check_in")));
        journey.pressKey("Alt+2");
        // Typing the former name again restores the guest's data and the agreed price.
        journey.type("王芳\t");
        QVERIFY(journey.waitForTextGone("990101198612091618"));
        journey.pressKey("Shift+Tab");
        journey.type("黄子轩\t");
        QVERIFY(journey.waitForText("990101198612091618"));
        // A slightly different spelling of the former name restores the data, too, even if the field is left in
        // between.
        journey.pressKey("Shift+Tab");
        journey.type("黄\t");
        QVERIFY(journey.waitForTextGone("990101198612091618"));
        journey.pressKey("Shift+Tab");
        journey.type("黄子萱\t");
        QVERIFY(journey.waitForText("990101198612091618"));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForNotice(journey.uiText("noLabel")));
        journey.pressKey("Return");
        QTRY_COMPARE(idNoOfGuest("黄子萱"), "990101198612091618");
        // If a colleague corrects the same letter, the guest stays the same.
        hotel.run("update master_guest set name = '黄子轩' where name = '黄子萱'");
        journey.pressKey("Shift+Tab");
        journey.type("黄子宣\t");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForNotice(journey.uiText("noLabel")));
        journey.pressKey("Return");
        QVERIFY(journey.answerNotice(journey.uiText("yesLabel")));
        QTRY_COMPARE(idNoOfGuest("黄子宣"), "990101198612091618");
        QCOMPARE(hotel.queryValue("select member_no || ' ' || real_rate from master_base where id = 10016"),
                 "M10016 388");
    }

    // A colleague changes the number of rooms and the remark while the user types a telephone number.
    void concurrentReservationChangesAreMerged()
    {
        Journey journey("colleague");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.waitForText("0 of 5 rooms assigned"));
        HotelDatabase colleagueDatabase(journey.temporaryFolder.filePath("hotel.db"));
        colleagueDatabase.run("update rsv_src set rmnum = 7 where accnt = 10108");
        colleagueDatabase.run("update master_base set remark = 'two vegetarians' where id = 10108");
        journey.pressKey("Alt+2");
        QVERIFY(journey.focusField(journey.uiText("cellphone_colon")));
        journey.type("13911112222\t");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText("two vegetarians"));
        QVERIFY(journey.waitForText("13911112222"));
        journey.pressKey("Alt+5");
        QVERIFY(journey.waitForText("0 of 7 rooms assigned"));
        // The user enters six rooms while a colleague enters eight.
        colleagueDatabase.run("update rsv_src set rmnum = 8 where accnt = 10108");
        journey.pressKey("Alt+1");
        QVERIFY(journey.focusField(journey.uiText("resrv_rooms_colon")));
        journey.type("6\t");
        journey.pressKey("Alt+S");
        QVERIFY(journey.answerNotice(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForText("0 of 6 rooms assigned"));
        QCOMPARE(colleagueDatabase.queryValue("select rmnum from master_base where id = 10108").toInt(), 6);
        // The user cancels the six rooms while a colleague adds one.
        colleagueDatabase.run("update rsv_src set rmnum = 7 where accnt = 10108");
        journey.pressKey("Ctrl+A");
        QVERIFY(journey.click(journey.uiText("resrv_cancel_rooms")) && journey.click(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForText(journey.uiText("rooms_changed_meanwhile")));
        QVERIFY(journey.waitForText("0 of 7 rooms assigned"));
        QCOMPARE(colleagueDatabase.queryValue("select sta from master_base where id = 10108"), "R");
    }

    // The user clicks a button while a cell of the list is still open. The list saves the cell itself.
    void openCellIsSavedBeforeClickedAction()
    {
        Journey journey("open-cell");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.waitForText("0 of 5 rooms assigned"));
        journey.sendHotelCommand("slow?ms=400");
        journey.type("209");
        QVERIFY(journey.click(journey.uiText("resrv_cancel_rooms")));
        QVERIFY(journey.waitForText("Cancel the selected rooms?\nFA 209 郭小雨"));
        QVERIFY(journey.answerNotice(journey.uiText("noLabel")));
        const auto typeInRowBelow = [&](const QString &text) {
            QVERIFY(journey.click("FA"));
            journey.pressKey("Down");
            journey.type(text);
        };
        typeInRowBelow("709");
        QVERIFY(journey.click("Blocks"));
        QVERIFY(journey.waitForText("2 of 5 rooms assigned"));
        QVERIFY(journey.click("Detail"));
        typeInRowBelow("李娜");
        QVERIFY(journey.click(journey.uiText("save")));
        QVERIFY(!journey.visibleTexts().contains(journey.uiText("no_find_any_modify")));
        QVERIFY(journey.waitForText("李娜"));
    }

    // The member's card fills in the guest, the rate and the time until which the room is held, even if the user types
    // on before the reply.
    void memberReservationKeepsCardData()
    {
        Journey journey("member-reserves");
        QVERIFY(logInAndStartReservation(journey));
        QVERIFY(fillRoomTypeAndCount(journey, "ST", "1"));
        journey.type("M\t");
        QVERIFY(journey.focusField(journey.uiText("vip_no_colon")));
        journey.type("13900020002\t");
        QVERIFY(journey.waitForText("V80002"));
        journey.type("\n");
        QVERIFY(journey.waitForText("MEMBB"));
        journey.type("MEMB\t\n");
        QVERIFY(journey.waitForText("341.00"));
        journey.takeScreenshot("rate");
        journey.pressKey("Alt+S");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto savedCardData = [&](const QString &name) {
            return hotel.queryValue(
                "select m.member_no || ' ' || m.salesman || substr(m.cutoff_date, 11, 6) from master_base m join "
                "master_guest g on g.id = m.id where rsv_id = m.id and name = ?",
                {name});
        };
        QTRY_COMPARE(savedCardData("程立"), "V80002 S01 22:00");

        journey.pressKey("Ctrl+R");
        QVERIFY(journey.focusField(journey.uiText("room_rate_type")));
        journey.type("M\t");
        QVERIFY(journey.focusField(journey.uiText("vip_no_colon")));
        journey.type("13900020001\t");
        QVERIFY(journey.waitForText("V80001"));
        journey.sendHotelCommand("trouble?call=findPersonWithCardByCardNo&kind=slow");
        journey.type("\n");
        journey.pressKey("Alt+2");
        QVERIFY(journey.waitForText(journey.uiText("res_p_colon")));
        journey.takeScreenshot("guest");
        // If the user selects a normal rate, the reservation contains neither the card nor its salesperson.
        journey.pressKey("Alt+1");
        QVERIFY(journey.focusField(journey.uiText("room_rate_type")));
        journey.type("R\t");
        QVERIFY(journey.focusField(journey.uiText("room_rate_code_colon")));
        journey.type("RACK\t");
        journey.pressKey("Alt+S");
        QTRY_COMPARE(savedCardData("沈若兰"), "  20:00");
    }

    void savingAgainAfterLostReplyCreatesNoDuplicate()
    {
        Journey journey("lost-reservation");
        QVERIFY(logInAndStartReservation(journey));
        QVERIFY(fillRoomTypeAndCount(journey, "ST", "1"));
        journey.pressKey("Alt+A");
        QVERIFY(fillRoomTypeAndCount(journey, "SU", "2"));
        journey.sendHotelCommand("trouble?call=saveReserve&kind=cut");
        QVERIFY(saveReservationForName(journey, "Lost Answer"));
        // The suites are deleted although the reply is lost.
        journey.pressKey("Alt+1");
        QVERIFY(journey.waitForText("1 × ST, 2 × SU") && journey.click("2"));
        journey.sendHotelCommand("trouble?call=deleteRsvSrc&kind=cut");
        journey.pressKey("Alt+Del");
        QVERIFY(journey.click(journey.uiText("yesLabel")) && journey.waitForText("1 × ST"));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForText("R10108"));
        QVERIFY(journey.waitForText("R10125"));
        QVERIFY(!journey.visibleTexts().contains("R10126"));
    }

    void reservationBalanceFollowsItsFolio()
    {
        Journey journey("reservation-pays");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.waitForText("0 of 5 rooms assigned"));
        journey.pressKey("Alt+6");
        QVERIFY(journey.waitForText("0/0"));
        journey.takeScreenshot("folio");
        journey.pressKey("Alt+E");
        QVERIFY(journey.focusField(journey.uiText("charge_code_colon")));
        journey.type("2020\t85\n\n");
        QVERIFY(journey.waitForText("85.00 (1)"));
        journey.pressKey("Alt+O");
        QVERIFY(journey.waitForText(journey.uiText("settle_owed")));
        journey.takeScreenshot("bill");
        journey.type("\n\n");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")));
        QVERIFY(journey.waitForTextGone("2020"));
        journey.takeScreenshot("paid");
        journey.pressKey("Alt+V");
        QVERIFY(journey.click(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForText("2020"));
        journey.takeScreenshot("taken-back");
        journey.pressKey("Alt+Z");
        QVERIFY(journey.waitForText("0 of 5 rooms assigned"));
    }

    // The deposit also covers four rooms that arrive later.
    void depositStaysWithReservation()
    {
        Journey journey("deposit-of-all");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update room_no set room_sta = 'R', code = iif(code = '209', 'A209', code)");
        QVERIFY(journey.logIn("lin"));
        // The user types faster than the list of free rooms loads.
        journey.sendHotelCommand("trouble?call=listByRoomQueryDto&kind=stall");
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.waitForText("0 of 5 rooms assigned"));
        journey.type("a201\n"); // the room number is typed without a name
        QVERIFY(journey.waitForText("a201 isn't in the list."));
        QTest::qWait(1500); // the time in which a user reads the message
        journey.type("a209\t");
        QVERIFY(journey.waitForText("1 of 5 rooms assigned"));
        journey.pressKey("Alt+4");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.type("1000\n\n");
        QVERIFY(journey.waitForText(journey.uiText("deposit_taken").replace("{0}", "1000.00")));
        journey.pressKey("Alt+5");
        journey.pressKey("Alt+I");
        QVERIFY(journey.waitForText(journey.uiText("vad_if_together")));
        for (int i = 0; i < 2; ++i) { // the second Enter is unnecessary and must not post anything
            journey.pressKey("Return");
            QTest::qWait(500);
        }
        QCOMPARE(hotel.queryValue("select accnt from account where pay = 1000 order by id desc limit 1").toInt(),
                 10108);
    }

    void cancelledRoomIsReinstated()
    {
        Journey journey("only-room");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto stayStateAndRoomCount = [&] {
            return hotel.queryValue(
                "select m.sta || ' ' || b.rmnum from master_base m join rsv_src b on b.accnt = m.id where m.id "
                "= 10101");
        };
        // An amount is still held on the card of the guest whose reservation will be cancelled.
        hotel.run("insert into accredit(accnt, accnt_type, amount, amount_use, tag) values (10101, 'F', 777, 0, 'R')");
        const auto isHeldAmountShown = [&] { return !journey.visibleTexts().filter(": 777.00").isEmpty(); };
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("R10101"));
        journey.type("\n");
        QVERIFY(journey.waitForText("0 of 1 room assigned"));
        QVERIFY(journey.click(journey.uiText("resrv_cancel_rooms")) && journey.click(journey.uiText("yesLabel")));
        QTRY_COMPARE(stayStateAndRoomCount(), "X 1");
        QVERIFY(journey.waitUntil(isHeldAmountShown) && journey.answerNotice(journey.uiText("okLabel")) &&
                !isHeldAmountShown());
        QVERIFY(journey.click(journey.uiText("resrv_recover_rooms")));
        QTRY_COMPARE(stayStateAndRoomCount(), "R 1");
        // A room with a number can be cancelled and restored, too.
        QVERIFY(journey.click(journey.uiText("resrv_arrange_all")));
        QTRY_COMPARE(stayStateAndRoomCount(), "R 0");
        QVERIFY(journey.click(journey.uiText("resrv_cancel_rooms")) && journey.click(journey.uiText("yesLabel")));
        QTRY_COMPARE(stayStateAndRoomCount(), "X 0");
        QVERIFY(journey.waitUntil(isHeldAmountShown));
        QVERIFY(journey.click("Whole reservation") && journey.click(journey.uiText("resrv_recover")));
        QTRY_COMPARE(stayStateAndRoomCount(), "R 0");
        QVERIFY(journey.waitUntil([&] { return !isHeldAmountShown(); }));
        // The reservation is also cancelled together with its room if it was opened from the guest's row in the list.
        journey.pressKey("Escape");
        QVERIFY(journey.waitForText(
            hotel.queryValue("select rmno from master_base where rsv_id = 10101 and rmno <> ''").toString()));
        QVERIFY(journey.click("R10101"));
        journey.type("\n");
        QVERIFY(journey.click(journey.uiText("resrv_cancel")) && journey.click(journey.uiText("yesLabel")));
        QTRY_COMPARE(stayStateAndRoomCount(), "X 0");
        QVERIFY(journey.waitUntil(isHeldAmountShown));
        QCOMPARE(hotel.queryValue("select count(*) from cancelled_room where rsv_id = 10101").toInt(), 2);
    }

    // The program asks whether the upgrade to a better room type is free. If the user closes this question, the room
    // type stays the same.
    void upgradeNeedsConfirmationOnce()
    {
        Journey journey("upgrade");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto reservedRoomTypes = [&] {
            return hotel.queryValue("select rmtype || '/' || up_rmtype from rsv_src where accnt = 10101");
        };
        journey.setHotelOption("walkin/rmno_upgrade_f", "T");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("R10101"));
        journey.type("\n");
        QVERIFY(journey.waitForText("0 of 1 room assigned"));
        const auto selectRoomTypeAndSave = [&](const QString &type) {
            journey.pressKey("Alt+1");
            if (!journey.focusField(journey.uiText("room_type_colon")))
                return false;
            journey.type(type);
            journey.pressKey("Alt+S");
            return true;
        };
        QVERIFY(selectRoomTypeAndSave("SU"));
        QVERIFY(journey.waitForText(journey.uiText("master_upgrade_free")));
        journey.takeScreenshot("asked");
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(journey.uiText("master_upgrade_free")));
        QCOMPARE(reservedRoomTypes(), "ST/");
        QVERIFY(selectRoomTypeAndSave("SU"));
        QVERIFY(journey.answerNotice(journey.uiText("master_upgrade_free")));
        QVERIFY(journey.waitForText("0 of 1 room assigned"));
        QTRY_COMPARE(reservedRoomTypes(), "SU/ST");
    }

    // Twenty rooms get numbers, ten guests arrive, and one room is cancelled and restored.
    void groupArrivesPartly()
    {
        Journey journey("group");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        journey.setHotelOption("walkin/print_master_auto", "T");
        hotel.run("insert into role_right values ('RECEPT', 'act!partout')");
        QVERIFY(logInAndStartReservation(journey));
        journey.type("1\t");
        QVERIFY(fillRoomTypeAndCount(journey, "SK", "6"));
        for (const auto &[rmtype, count] : {std::pair("ST", "6"), std::pair("DK", "3")}) {
            journey.pressKey("Alt+A");
            QVERIFY(fillRoomTypeAndCount(journey, rmtype, count));
        }
        // Five rooms arrive later.
        journey.pressKey("Alt+A");
        QVERIFY(fillRoomTypeAndCount(journey, "ST", "5"));
        journey.pressKey("Alt+2");
        journey.pressKey("Alt+1");
        QVERIFY(journey.focusField(journey.uiText("arriving_colon")));
        journey.type(QDate::currentDate().addDays(4).toString("yyyyMMdd") + '\t');
        journey.takeScreenshot("later");
        QVERIFY(saveReservationForName(journey, "Peter Hill"));
        journey.pressKey("Alt+5");
        QVERIFY(journey.waitForText("0 of 20 rooms assigned"));
        journey.takeScreenshot("rooms");
        journey.pressKey("Ctrl+A");
        journey.pressKey("Alt+Z");
        QVERIFY(journey.waitForTextGone("0 of 20 rooms assigned"));
        journey.takeScreenshot("arranged");
        QVERIFY(journey.waitForTextGone("0 of 20 rooms assigned"));
        // A room whose number is removed stays selected and gets another number.
        const auto countRoomsWithNumber = [&] {
            return hotel.queryValue(
                "select count(*) from master_base where rmno <> '' and rsv_id = (select max(rsv_id) from "
                "master_base)");
        };
        const auto countWithNumberBefore = countRoomsWithNumber().toInt();
        journey.pressKey("Home");
        QVERIFY(journey.click(journey.uiText("resrv_unarrange")));
        QTRY_COMPARE(countRoomsWithNumber().toInt(), countWithNumberBefore - 1);
        QVERIFY(journey.click(journey.uiText("resrv_arrange_all")));
        QTRY_COMPARE(countRoomsWithNumber().toInt(), countWithNumberBefore);
        journey.pressKey("Home");
        for (int i = 1; i < 10; ++i)
            journey.pressKey("Shift+Down");
        journey.pressKey("Alt+I");
        QVERIFY(journey.answerNotice(journey.uiText("yesLabel"))); // some rooms aren't clean yet
        QVERIFY(journey.waitForText(journey.uiText("resrv_sta_in_house")));
        QTRY_COMPARE(hotel.queryValue("select count(*) from police_report").toInt(), 10);
        QTRY_COMPARE(journey.printedFiles().size(), 10);
        QVERIFY(journey.waitForTextGone(journey.uiText("print_success")));
        journey.takeScreenshot("checked-in");
        journey.pressKey("Home");
        for (int i = 0; i < 11; ++i)
            journey.pressKey("Down");
        const auto cancelledStateText = journey.uiText("resrv_sta_cancelled");
        QVERIFY(journey.click(journey.uiText("resrv_cancel_rooms")));
        QVERIFY(journey.waitForText(journey.uiText("resrv_cancel_rooms_ask")));
        QVERIFY(journey.click(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForText(cancelledStateText));
        journey.takeScreenshot("cancelled");
        journey.type("Next Guest\n"); // typing must not open the cancelled stay
        QVERIFY(journey.waitForText("Peter Hill isn't due any more: Cancelled."));
        QVERIFY(journey.click(journey.uiText("resrv_recover_rooms")));
        QVERIFY(journey.waitForTextGone(cancelledStateText));

        // The balance of each room is displayed here and can be paid here.
        hotel.run("insert into account(accnt, rmno, ta_code, arrange_code, charge) select id, rmno, '2020', '20', 33 "
                  "from master_base where id = (select max(id) from master_base where sta = 'I')");
        journey.pressKey("Alt+6");
        QVERIFY(journey.click("All folios"));
        QVERIFY(journey.waitForText("1/1") && journey.click("33.00"));
        journey.takeScreenshot("folios");
        journey.pressKey("Alt+K");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        QTest::qWait(1100); // the payment form ignores keys until the user could read it
        journey.type("\n\n");
        QVERIFY(journey.waitForTextGone("33.00"));
        QCOMPARE(hotel.queryValue("select close_flag from account where charge = 33"), "B");
    }
};

QTEST_GUILESS_MAIN(ReservationsJourney)
#include "reservations.moc"
