#include "journeys/journey.h"

#include "hotel_database.h"

class OnePageFormJourney : public QObject
{
    Q_OBJECT

    static void enableOnePageFormAndLogIn(Journey &journey)
    {
        journey.setHotelOption("reserve/resrveSimple", "T");
        journey.setHotelOption("account/deposit_print_num", "1");
        journey.type("lin\tmivo\n");
    }

private Q_SLOTS:
    void walkInCoupleIsCheckedInWithOneForm_data() { addLanguageRows(); }
    void walkInCoupleIsCheckedInWithOneForm()
    {
        QFETCH(QString, language);
        Journey journey("one-page-" + language, language);
        journey.setHotelOption("walkin/default_name", "NoName");
        enableOnePageFormAndLogIn(journey);
        QVERIFY(journey.waitForText("R10108"));
        int keyCount = 0;
        const auto typeAndCount = [&](const QString &text) {
            journey.type(text);
            keyCount += int(text.size());
        };
        const auto pressAndCount = [&](const QString &chord) {
            journey.pressKey(chord);
            ++keyCount;
        };
        pressAndCount("Ctrl+W");
        QVERIFY(journey.waitForText(journey.uiText("simple_m_fit")));
        journey.takeScreenshot("empty");
        QVERIFY(!journey.visibleTexts().contains("NoName"));
        // Tab moves from the Save button back to the first field.
        QVERIFY(journey.focusField(journey.uiText("remark")));
        QVERIFY(journey.focusField(journey.uiText("stay_class")));
        QVERIFY(journey.focusField(journey.uiText("name")));
        typeAndCount("Ann Able\t02\tP1230001\tGB\t");
        pressAndCount("Alt+A");
        typeAndCount("Bo Able\t02\tP1230002\tGB\t\t\t"); // the last Tabs skip the mobile and member number
        typeAndCount("2\t\tST\t506\t");
        journey.takeScreenshot("typed");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.takeScreenshot("deposit");
        typeAndCount("500");
        pressAndCount("Alt+S");
        // After the check-in, the folio replaces the form.
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        QVERIFY(journey.waitForText("-500.00"));
        journey.takeScreenshot("in");
        journey.pressKey("Alt+1"); // not click(), because the folio has a button with the same name
        QVERIFY(journey.waitForText(journey.uiText("arriving_colon")));
        QVERIFY(journey.click(journey.uiText("detail")));
        QVERIFY(journey.waitForText(journey.uiText("simple_m_agent")));
        QVERIFY(journey.waitForText("-500.00"));
        // At three keys per second, the check-in takes less than 40 seconds.
        QVERIFY2(keyCount < 40 * 3, qPrintable(QString::number(keyCount)));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto guests =
            hotel.queryValue("select group_concat(x) from (select m.rmno || ' ' || g.name || ' ' || g.id_no || ' ' || "
                             "m.sta as x from master_base m join master_guest g on g.id = m.id where g.name like "
                             "'% Able' order by g.name)");
        QCOMPARE(guests.toString(), "506 Ann Able P1230001 I,506 Bo Able P1230002 I");
    }

    // The hotel's server and the police system receive each guest's data and photo, although the form is closed before
    // they are sent.
    void familyIsReportedWithPhotosToPolice()
    {
        Journey journey("one-page-family");
        journey.setHotelOption("interface/send_to_police", "T");
        journey.setHotelOption("walkin/auto_check_interface_status", "F"); // documents are read only on request
        enableOnePageFormAndLogIn(journey);
        QVERIFY(journey.waitForText("R10108"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForText(journey.uiText("simple_m_fit")));
        const QStringList names{"周敏", "郑伟", "SMITH JOHN"};
        for (const auto &name : names) {
            if (name != names[0])
                journey.pressKey("Alt+A");
            QVERIFY(journey.click(journey.uiText("scan_document")));
            QVERIFY(journey.waitForText(name));
        }
        journey.takeScreenshot("scanned");
        QVERIFY(journey.focusField(journey.uiText("inlive_days_colon")));
        journey.type("2\t\tST\t506\t");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto reportedGuests = [&] {
            return hotel
                .queryValue(
                    "select group_concat(name) from (select g.name from master_guest g join master_base m on m.id = "
                    "g.id join upload_file f on f.id = g.photo_pic join police_report p on p.accnt = m.id where "
                    "m.rmno = '506' and m.sta = 'I' and m.is_send = 'T' order by m.id)")
                .toString();
        };
        QTRY_COMPARE_WITH_TIMEOUT(reportedGuests(), names.join(','), 20000);
        QCOMPARE(journey.printedFiles().filter("police").size(), 3);
    }

    // The document number identifies a member, and the rate changes to the member rate. Without the card, the usual
    // rate returns.
    void memberWalkInKeepsCardBenefits()
    {
        Journey journey("one-page-member");
        enableOnePageFormAndLogIn(journey);
        QVERIFY(journey.waitForText("R10108"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForText(journey.uiText("simple_m_fit")));
        const auto enterDocument = [&](const QString &idNo) {
            const bool isFieldFound = journey.focusField(journey.uiText("id_card_no"));
            journey.pressKey("Ctrl+A");
            journey.type(idNo + '\t');
            return isFieldFound;
        };
        QVERIFY(enterDocument("990101198803121226") && journey.waitForText("V80001") && journey.waitForText("MEMB"));
        // A guest who replaces the member gets neither the card nor its rate.
        QVERIFY(enterDocument("990101199007241010") && journey.waitForTextGone("V80001") &&
                journey.waitForText("RACK"));
        QVERIFY(enterDocument("990101198803121226") && journey.waitForText("V80001") && journey.waitForText("MEMB"));
        journey.takeScreenshot("found");
        // The half-filled form is left for another guest. When it is opened again, it must still contain the card.
        QVERIFY(journey.waitForText("14:00"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForTextGone("V80001"));
        journey.pressKey("F8");
        QVERIFY(journey.click("沈若兰") && journey.waitForText("V80001"));
        QVERIFY(journey.focusField(journey.uiText("vip_no")));
        journey.pressKey("Ctrl+A");
        journey.pressKey("Delete");
        journey.type("\t");
        QVERIFY(journey.waitForText("RACK") && journey.waitForText("12:00")); // the departure time of other guests
        journey.takeScreenshot("without");
    }

    void stayIsExtendedOnOnePage()
    {
        Journey journey("one-page-stay");
        journey.setHotelOption("reserve/resrveSimple", "T");
        QVERIFY(journey.logInAndOpenFolio());
        QVERIFY(journey.click(journey.uiText("detail")));
        QVERIFY(journey.waitForText(journey.uiText("order_center_colon")));
        journey.takeScreenshot("page");
        QVERIFY(journey.focusField(journey.uiText("inlive_days_colon")));
        journey.type("5");
        // Data typed on the single-page form also appears in the step-by-step form, and the other way round.
        QVERIFY(journey.click(journey.uiText("detail")));
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        QVERIFY(journey.click(journey.uiText("detail")));
        QVERIFY(journey.waitForText(journey.uiText("order_center_colon")));
        QVERIFY(journey.focusField(journey.uiText("remark")));
        journey.type("High floor\t\n"); // Tab moves from the last field to Save
        QVERIFY(journey.waitForText(journey.uiText("stay_longer_title")));
        journey.takeScreenshot("longer");
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        journey.takeScreenshot("saved");
        // Another guest's name is typed into the stay. It is also converted to Latin letters.
        QVERIFY(journey.click(journey.uiText("detail")));
        QVERIFY(journey.waitForText(journey.uiText("order_center_colon")));
        journey.type("杨小雨");
        journey.pressKey("Alt+S");
        QVERIFY(journey.answerNotice(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForText(journey.uiText("dax_ID_No_not_null")));
        journey.type("990101198404120031");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));

        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto stay =
            hotel
                .queryRows("select b.arr, b.dep, b.remark, g.name2, g.id_no from master_base b join master_guest g on "
                           "g.id = b.id where b.rmno = '807' and b.sta = 'I'")
                .value(0);
        QCOMPARE(value(stay, "name2").toString(), "Yang Xiaoyu");
        QCOMPARE(value(stay, "id_no").toString(), "990101198404120031");
        QCOMPARE(value(stay, "arr").toDate().daysTo(value(stay, "dep").toDate()), 5);
        QCOMPARE(value(stay, "remark").toString(), "High floor");
    }

    void rateFollowsGuestType()
    {
        Journey journey("one-page-rates");
        enableOnePageFormAndLogIn(journey);
        QVERIFY(journey.waitForText("R10108"));
        struct GuestType
        {
            const char *type;
            QString company, roomType, room;
            QString expectedStay; // class of the stay, rate code, price, company and agent
        };
        for (const auto &[type, company, roomType, room, expectedStay] :
             {GuestType{"simple_m_cor", "2", "ST", "506", "F CORP 330.00 2 0"},
              GuestType{"simple_m_agent", "5", "ST", "605", "F AGENT 349.00 0 5"},
              GuestType{"hourroom", "", "DK", "208", "D DAY 171.00 0 0"},
              GuestType{"long_package", "", "SK", "703", "F LONG 233.00 0 0"}}) {
            journey.pressKey("Ctrl+W");
            QVERIFY(journey.waitForText(journey.uiText("simple_m_fit")));
            if (company.isEmpty()) {
                // The field for the guest type is above the fields of the guests, so Shift+Tab leads to it.
                QVERIFY(journey.focusField(journey.uiText("stay_class"), "Shift+Tab"));
                journey.pressKey("Right");
            }
            if (room == "703") { // a long stay may exceed the maximum of other stays
                journey.pressKey("Right");
                QVERIFY(journey.focusField(journey.uiText("inlive_days_colon")));
                journey.type("180\t");
            }
            QVERIFY(journey.focusField(journey.uiText("name")));
            journey.type("Guest " + room + "\t02\tP9" + room + "\tGB\t");
            QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
            journey.type(roomType + '\t' + room + '\t');
            // Saving waits for the rate code of the company, even if the user doesn't.
            if (!company.isEmpty()) {
                QVERIFY(journey.focusField(journey.uiText("remark")) && journey.click(journey.uiText(type)));
                journey.type(company);
            }
            journey.takeScreenshot(type);
            journey.pressKey("Alt+S");
            QVERIFY(journey.waitForText(journey.uiText("folio_post")));
            HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
            const auto savedStay =
                hotel.queryValue("select rsv_class || ' ' || ratecode || ' ' || printf('%.2f', real_rate) || ' ' || "
                                 "coalesce(company_id, 0) || ' ' || coalesce(source_id, 0) from master_base where "
                                 "rmno = ? and sta = 'I'",
                                 {room});
            QCOMPARE(savedStay.toString(), expectedStay);
        }
    }

    void failedCompanyLookupKeepsTypedCode()
    {
        Journey journey("one-page-company");
        enableOnePageFormAndLogIn(journey);
        QVERIFY(journey.waitForText("R10108"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForText(journey.uiText("simple_m_fit")));
        journey.sendHotelCommand("trouble?call=listBySyslistMeta&kind=fail&times=9");
        QVERIFY(journey.click(journey.uiText("simple_m_cor")));
        journey.type("2\t");
        QVERIFY(journey.focusField(journey.uiText("name")));
        journey.takeScreenshot("unknown");
        journey.type("Ann Able\t02\tP1230001\tGB\t");
        QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
        journey.type("ST\t506\t");
        QVERIFY(journey.focusField(journey.uiText("room_rate_code_colon")));
        journey.type("CORP\t");
        QVERIFY(journey.waitForText("330.00"));
        journey.takeScreenshot("typed");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(hotel.queryValue("select company_id from master_base where rmno = '506' and sta = 'I'").toInt(), 2);
    }

    // Three guests and a charge are typed without looking at the screen.
    void typingContinuesOnSlowServer()
    {
        Journey journey("one-page-fast");
        journey.setHotelOption("reserve/auto_make_doorcard", "T"); // offering a door card must not interrupt the typing
        enableOnePageFormAndLogIn(journey);
        QVERIFY(journey.waitForText("R10108"));
        // Record the keys of a user who knows the form by heart.
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.focusField(journey.uiText("cellphone_colon")));
        const auto tabsToRoom = journey.focusFieldAndReturnTabs(journey.uiText("room_type_colon"));
        QVERIFY(journey.focusField(journey.uiText("room_no_colon")));
        const auto tabsToAmount = journey.focusFieldAndReturnTabs(journey.uiText("money_colon"));
        journey.pressKey("Escape");
        journey.sendHotelCommand("slow?ms=500");
        struct Guest
        {
            QString name, documentNumber, roomTypeAndNumber, amount;
        };
        const Guest guests[] = {{"Ann Able", "P1230001", "ST\t506", "500"},
                                {"Bo Baker", "P1230002", "ST\t605", "450"},
                                {"Cy Carter", "P1230003", "SK\t703", "1200"}};
        for (const auto &guest : guests) {
            journey.pressKey("Ctrl+W");
            journey.type(guest.name + "\t02\t" + guest.documentNumber + "\tGB\t" + tabsToRoom +
                         guest.roomTypeAndNumber + tabsToAmount + guest.amount);
            journey.pressKey("Alt+S");
        }
        journey.pressKey("Alt+E"); // a charge for the last guest
        journey.type("2020\t58\n\n");
        QVERIFY(journey.waitForText("-1142.00"));
        journey.takeScreenshot("end");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto stays = hotel.queryValue(
            "select group_concat(x) from (select m.rmno || ' ' || g.name || ' ' || g.id_no || ' ' || m.pay as x from "
            "master_base m join master_guest g on g.id = m.id where g.id_no like 'P123000%' order by g.name)");
        QCOMPARE(stays.toString(), "506 Ann Able P1230001 500,605 Bo Baker P1230002 450,703 Cy Carter P1230003 1200");
    }

    // Several errors follow each other: the room was given to another guest, the next room isn't clean, and the deposit
    // can't be saved.
    void rejectedCheckInCanBeCorrected_data() { addLanguageRows(); }
    void rejectedCheckInCanBeCorrected()
    {
        QFETCH(QString, language);
        Journey journey("one-page-evening-" + language, language);
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        enableOnePageFormAndLogIn(journey);
        QVERIFY(journey.waitForText("R10108"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForText(journey.uiText("simple_m_fit")));
        QVERIFY(journey.fillOnePageForm());
        QVERIFY(journey.waitForText("500"));
        hotel.run("update master_base set rmno = '506' where rmno = '807' and sta = 'I'");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(language == "en_US" ? "506 is taken by another guest" : "506 房已有客人入住"));
        journey.takeScreenshot("taken");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("605")); // the list shows the remaining rooms
        journey.takeScreenshot("others");
        hotel.run("update room_no set room_sta = 'D' where code = '605'");
        journey.type("605\t");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("yesLabel")));
        journey.takeScreenshot("dirty");
        journey.sendHotelCommand("trouble?call=saveAccount&kind=fail");
        journey.pressKey("Shift+Tab"); // selects Yes; the guest is saved although the deposit will fail
        journey.pressKey("Return");
        // The failed deposit is reported although the next guest is already being typed.
        journey.pressKey("Ctrl+W");
        journey.type("Bo Baker");
        QVERIFY(journey.waitForText(journey.uiText("deposit_failed")
                                        .replace("{0}", "605 Ann Able")
                                        .replace("{1}", "500.00")
                                        .replace("{2}", "Trouble, as ordered - Server.Processing")));
        QVERIFY(journey.waitForText("Bo Baker"));
        journey.takeScreenshot("next");
    }

    void rejectedDepositCanBeRepeated()
    {
        Journey journey("one-page-deposit");
        enableOnePageFormAndLogIn(journey);
        QVERIFY(journey.waitForText("R10108"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForText(journey.uiText("simple_m_fit")));
        QVERIFY(journey.fillOnePageForm());
        journey.pressKey("Ctrl+A");
        journey.type("-500");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("above_zero")));
        journey.pressKey("Ctrl+A"); // the user has read the message
        journey.type("500");
        journey.sendHotelCommand("trouble?call=saveAccount&kind=fail");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("deposit_take")));
        journey.takeScreenshot("again");
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText("deposit_taken").replace("{0}", "500.00")));
    }

    // A member's card pays the deposit, or the amount is held on the card.
    void depositIsPaidWithMemberCard()
    {
        Journey journey("one-page-card");
        enableOnePageFormAndLogIn(journey);
        QVERIFY(journey.waitForText("R10108"));
        for (const auto &[room, kind] : {std::pair("506", "deposit"), std::pair("605", "hold")}) {
            journey.pressKey("Ctrl+W");
            QVERIFY(journey.waitForText(journey.uiText("simple_m_fit")));
            journey.type(QStringLiteral("Ann Able\t02\tP12%1\tGB\t").arg(room));
            QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
            journey.type(QStringLiteral("ST\t%1\t").arg(room));
            QVERIFY(journey.focusField(journey.uiText("payment_colon")));
            if (kind == QLatin1String("hold")) {
                journey.pressKey("Shift+Tab");
                journey.pressKey("Right");
                journey.pressKey("Tab");
            }
            journey.type("9400\t400\t\tV80002\t");
            QVERIFY(journey.waitForText("****0336"));
            journey.pressKey("Return");
            QVERIFY(journey.waitForTextGone("****0336"));
            journey.takeScreenshot(kind);
            journey.pressKey("Alt+S");
            QVERIFY(journey.waitForText(journey.uiText("supervisor_title")));
            journey.type("2468\n");
            QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        }
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto payments = hotel.queryValue(
            "select group_concat(x) from (select m.rmno || ' ' || a.pay || ' ' || a.ta_remark as x from account a join "
            "master_base m on m.id = a.accnt where a.ta_code = '9400' union all select m.rmno || ' ' || amount || ' ' "
            "|| "
            "card_no from accredit c join master_base m on m.id = c.accnt where c.ta_code = '9400')");
        QCOMPARE(payments.toString(), "506 400 V80002,605 400 V80002");
    }
};

QTEST_GUILESS_MAIN(OnePageFormJourney)
#include "one_page.moc"
