#include "journeys/journey.h"

#include "hotel_database.h"

// Check-ins of guests without a reservation, with the keyboard only.
class WalkInJourney : public QObject
{
    Q_OBJECT

    // Selects a clean room for two nights. The list of rooms describes the room type as `typeInList`.
    static bool startWalkInWithRoom(Journey &journey, const QString &rmtype, const QString &typeInList)
    {
        journey.pressKey("Ctrl+W");
        if (!journey.focusField(journey.uiText("inlive_days_colon")))
            return false;
        journey.type("2");
        journey.takeScreenshot("stay");
        journey.pressKey("Tab");
        return journey.focusField(journey.uiText("room_type_colon")) && chooseRoomFromList(journey, rmtype, typeInList);
    }
    static bool chooseRoomFromList(Journey &journey, const QString &rmtype, const QString &typeInList)
    {
        journey.type(rmtype);
        if (!journey.waitForText(journey.uiText("sellable")))
            return false;
        journey.type("\t");
        if (!journey.waitForText(typeInList))
            return false;
        journey.pressKey("Down");
        journey.type("\n");
        return journey.focusField(journey.uiText("name_colon"));
    }
    static bool fillGuest(Journey &journey, const QString &name, const QString &document)
    {
        journey.type(name + '\t');
        if (!journey.focusField(journey.uiText("card_no_type_colon")))
            return false;
        journey.type("02\t" + document + '\t');
        if (!journey.focusField(journey.uiText("nationality_colon")))
            return false;
        journey.type("GB\t");
        return true;
    }
    // Tab in the last field of the rates checks the guest in.
    static bool checkIn(Journey &journey)
    {
        if (!journey.focusField(journey.uiText("commission_code_colon")))
            return false;
        journey.pressKey("Tab");
        return journey.waitForText(journey.uiText("deposit_take")) && journey.focusField(journey.uiText("money_colon"));
    }
    static bool payDeposit(Journey &journey, const QString &amount)
    {
        journey.type(amount + "\n\n");
        return journey.waitForText(journey.uiText("deposit_taken").replace("{0}", amount));
    }

private Q_SLOTS:
    void walkInIsCheckedInWithDeposit_data()
    {
        QTest::addColumn<QString>("typeInList");
        QTest::addRow("zh_CN") << "标准双床房";
        QTest::addRow("en_US") << "Std Twin";
    }
    // The data of the first guest is read from an identity card, that of the second is typed.
    void walkInIsCheckedInWithDeposit()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("walk-in-" + language, language);
        QVERIFY(journey.logIn("lin"));
        QFETCH(QString, typeInList);
        QVERIFY(startWalkInWithRoom(journey, "ST", typeInList));
        journey.pressKey("Down");
        QVERIFY(journey.waitForText("990101199005170220"));
        journey.pressKey("Down");
        journey.type("\n");
        QVERIFY(journey.waitForText("1990-05-17"));
        journey.takeScreenshot("guest");
        journey.pressKey("Alt+A");
        QVERIFY(fillGuest(journey, "Nora O'Neil", "P7001234"));
        journey.takeScreenshot("sharer");
        QVERIFY(journey.focusField(journey.uiText("room_rate_type")));
        journey.takeScreenshot("rate");
        QVERIFY(checkIn(journey));
        journey.type("80");
        journey.pressKey("Ctrl+W"); // the deposit isn't saved yet
        const auto missingDepositQuestion = journey.uiText("deposit_not_taken").replace("{0}", "80.00");
        QVERIFY(journey.waitForText(missingDepositQuestion));
        journey.type("\n");
        QVERIFY(journey.waitForTextGone(missingDepositQuestion));
        QVERIFY(payDeposit(journey, "500.00"));
        journey.takeScreenshot("deposit");
        journey.pressKey("Alt+6");
        QVERIFY(journey.waitForText("9000"));
        journey.takeScreenshot("folio");
    }

    void checkInOfExpectedGuestNeedsConfirmation()
    {
        Journey journey("expected");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(startWalkInWithRoom(journey, "ST", "Std Twin"));
        QVERIFY(fillGuest(journey, "Anna Lindqvist", "P5010105"));
        journey.pressKey("Alt+A");
        QVERIFY(fillGuest(journey, "Bo Berg", "P7005005"));
        const auto dateTextInDays = [](int days) { return QDate::currentDate().addDays(days).toString("MM-dd"); };
        const auto reservationQuestion = journey.uiText("check_in_reserved") + "\nStandard King 林安娜 " +
                                         dateTextInDays(0) + '/' + dateTextInDays(1) + " 388.00";
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run(
            "update master_guest set id_no = '', name = '林安娜', name2 = 'LINDQVIST ANNA' where id_no = 'P5010105'");
        hotel.run("update master_base set master_id = 10104 where id = 10105"); // she will share another guest's room
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(reservationQuestion));
        const auto countStays = [&] {
            return hotel.queryValue("select count(*) from master_guest where name = 'Anna Lindqvist'").toInt();
        };
        const int stayCountBefore = countStays();
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("resrv_arrange_all")));
        for (const auto *name : {"Bo Berg", "Anna Lindqvist"}) {
            QVERIFY(journey.waitForNotice(journey.uiText("document_not_reserved")
                                              .replace("{0}", name)
                                              .replace("{1}", journey.uiText("quick_reg_model"))));
            QVERIFY(journey.click(journey.uiText("okLabel")));
        }
        QVERIFY(journey.click(journey.uiText("back")) && journey.waitForText("506 Anna Lindqvist"));
        // The search for the guest's reservations gets no reply. If the user cancels it, the check-in stops.
        journey.sendHotelCommand("trouble?call=listReserve1&kind=stall&times=2");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("server_slow")));
        QTest::qWait(1500); // a message that appears by itself ignores keys until the user could read it
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(journey.uiText("server_slow")));
        QTest::qWait(1000);
        QVERIFY(journey.visibleTexts().filter(journey.uiText("check_in_reserved")).isEmpty());
        // If the user waits instead, a search without a reply must not block the check-in.
        journey.sendHotelCommand("trouble?call=findSearchCondition&kind=stall");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(reservationQuestion));
        QCOMPARE(countStays(), stayCountBefore);
        // Meanwhile the guest was checked in on another workstation.
        journey.pressKey("Escape");
        hotel.run("update master_base set sta = 'I', rsv_id = 1 where id = (select id from master_guest where name = "
                  "'林安娜')");
        journey.pressKey("Alt+S");
        QVERIFY(
            journey.waitForText(QString(reservationQuestion)
                                    .replace(journey.uiText("check_in_reserved"), journey.uiText("check_in_again"))));
        QVERIFY(journey.click(journey.uiText("check_in")));
        QTRY_COMPARE(countStays(), stayCountBefore + 1);
    }

    void checkInByReservationDiscardsWalkInForm()
    {
        Journey journey("left");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(startWalkInWithRoom(journey, "ST", "Std Twin"));
        QVERIFY(fillGuest(journey, "Anna Lindqvist", "P5010105"));
        const auto otherReservation = journey.uiText("note_produce_rema") + " Anna Lindqvist " + journey.uiText("res");
        QVERIFY(journey.waitForText(otherReservation));
        journey.pressKey("Alt+S");
        QVERIFY(journey.click(journey.uiText("self_reservation")));
        QVERIFY(journey.waitForTextGone(otherReservation)); // the list contains only this reservation
        QVERIFY(journey.waitForText(journey.uiText("resrv_arrange_all")));
        journey.pressKey("Alt+Z"); // assigns a room
        journey.pressKey("Alt+I");
        QVERIFY(journey.waitForText(journey.uiText("resrv_sta_in_house")));
        QVERIFY(journey.click(journey.uiText("back")) && journey.waitForText(journey.uiText("inlive_days_colon")));
        QVERIFY(!journey.visibleTexts().contains("506 Anna Lindqvist"));
    }

    void priceFollowsRateCode()
    {
        Journey journey("rates");
        QVERIFY(journey.logIn("lin"));
        struct Rate
        {
            QString category, partnerLabelKey, partnerCode, ratecode, rmtype, typeInList, price;
        };
        const Rate guestTypeRates[] = {{"C", "cmp_colon", "2", "", "ST", "Std Twin", "330.00"},
                                       {"A", "agent_colon", "5", "", "SK", "Std King", "349.00"},
                                       {"P", "salespro_code_colon", "LAKE", "PROMO", "SU", "Suite", "666.00"},
                                       {"O", "", "", "FREE", "ST", "Std Twin", ""}};
        int documentNumber = 0;
        for (const auto &kind : guestTypeRates) {
            QVERIFY(startWalkInWithRoom(journey, kind.rmtype, kind.typeInList));
            QVERIFY(fillGuest(journey, "Guest " + kind.category, "P800" + QString::number(++documentNumber)));
            QVERIFY(journey.focusField(journey.uiText("room_rate_type")));
            journey.type(kind.category + '\t');
            if (!kind.partnerLabelKey.isEmpty()) {
                QVERIFY(journey.focusField(journey.uiText(kind.partnerLabelKey)));
                journey.type(kind.partnerCode + '\n');
            }
            if (!kind.ratecode.isEmpty()) {
                QVERIFY(journey.focusField(journey.uiText("room_rate_code_colon")));
                journey.type(kind.ratecode + '\t');
            }
            QVERIFY(kind.price.isEmpty() || journey.waitForText(kind.price));
            journey.takeScreenshot(kind.category);
            QVERIFY(checkIn(journey));
            journey.pressKey("Escape");
            QVERIFY(journey.waitForText("R10108"));
        }
    }

    // Three guests are typed without looking at the screen.
    void typingContinuesOnSlowServer()
    {
        Journey journey("fast");
        QVERIFY(journey.logIn("lin"));
        const auto keysToDeposit = journey.findKeysToCompleteCheckIn();
        journey.timeoutMs = 180000; // the slow replies of three check-ins take half a minute, or more on a busy machine
        journey.sendHotelCommand("slow?ms=800");
        struct Guest
        {
            QString nights, rmtype, room, name, documentNumber, deposit;
        };
        const Guest guests[] = {{"2", "ST", "506", "Ann Able", "P1230001", "500"},
                                {"1", "ST", "605", "Bo Baker", "P1230002", "450"},
                                {"3", "SK", "703", "Cy Carter", "P1230003", "1200"}};
        for (const auto &guest : guests) {
            journey.pressKey("Ctrl+W");
            journey.type(guest.nights + "\t\t" + guest.rmtype + '\t' + guest.room + '\t' + guest.name + "\t\t02\t" +
                         guest.documentNumber + '\t' + keysToDeposit + guest.deposit + "\n\n");
        }
        QVERIFY(journey.waitForText(journey.uiText("deposit_taken").replace("{0}", "1200.00")));
        // The folio shows the new payment before the server returns the new totals.
        QVERIFY(journey.visibleTexts().contains("1200.00 (1)"));
        journey.takeScreenshot("end");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        for (const auto &guest : guests) {
            const auto stays =
                hotel.queryRows("select m.pay, m.arr, m.dep, g.id_no, (select count(*) from account where accnt = "
                                "m.id) as lines from master_base m join master_guest g on g.id = m.id where "
                                "g.name = ? and m.rmno = ? and m.sta = 'I'",
                                {guest.name, guest.room});
            QCOMPARE(stays.size(), 1);
            const auto savedStayField = [&](const char *field) { return value(stays[0], field).toString(); };
            QCOMPARE(savedStayField("pay"), guest.deposit);
            QCOMPARE(savedStayField("lines"), "1");
            QCOMPARE(savedStayField("id_no"), guest.documentNumber);
            QCOMPARE(value(stays[0], "arr").toDate().daysTo(value(stays[0], "dep").toDate()), guest.nights.toInt());
        }
    }

    // Saving before the new price has arrived must not save the old one.
    void saveWaitsForPriceOfRateCode()
    {
        Journey journey("late-price");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(startWalkInWithRoom(journey, "ST", "Std Twin"));
        QVERIFY(fillGuest(journey, "Late Price", "P7005555"));
        QVERIFY(journey.focusField(journey.uiText("room_rate_type")));
        QVERIFY(journey.waitForText("388.00"));
        QVERIFY(checkIn(journey));
        journey.pressKey("Alt+3");
        QVERIFY(journey.focusField(journey.uiText("room_rate_code_colon")));
        journey.type("RACKB");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("comm_save_success")));
        QVERIFY(journey.waitForText("427.00"));

        // If the server doesn't return a price, the next attempt requests it again.
        const auto saveRateCode = [&](const QString &code) {
            journey.pressKey("Alt+3");
            if (!journey.focusField(journey.uiText("room_rate_code_colon")))
                return false;
            journey.type(code);
            journey.pressKey("Alt+S");
            return true;
        };
        journey.sendHotelCommand("trouble?call=findRateCodeDetailByCodeRmtypeDate&kind=fail");
        QVERIFY(saveRateCode("RACK"));
        QVERIFY(journey.waitForNotice("Trouble, as ordered"));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText("388.00"));

        // A rate code without a price doesn't lead to a free stay.
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update code_ratecode set share = null where code = 'RACKB'");
        QVERIFY(saveRateCode("RACKB"));
        QVERIFY(journey.waitForText(journey.uiText("house_price_no_define")));
        journey.takeScreenshot("no-price");
        journey.pressKey("Return");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("houseprice_input_illeg")));
        QCOMPARE(hotel.queryValue("select ratecode || ' ' || real_rate from master_base order by id desc limit 1"),
                 "RACK 388");
    }

    void saveWaitsForDocumentCheck()
    {
        Journey journey("number");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(startWalkInWithRoom(journey, "ST", "Std Twin"));
        QVERIFY(fillGuest(journey, "Late Number", "P7006666"));
        QVERIFY(checkIn(journey));
        journey.pressKey("Alt+2");
        QVERIFY(journey.focusField(journey.uiText("card_no_type_colon")));
        journey.type("01\t");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("create table written(id_no)");
        hotel.run(
            "create trigger writes after update on master_guest begin insert into written values(new.id_no); end");
        journey.sendHotelCommand("slow?ms=500");
        journey.type("110101199003071230");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("card_no_exception")));
        QTest::qWait(1500); // keys that were typed before the message are discarded
        journey.pressKey("Ctrl+A");
        journey.type("110101199003071233");
        journey.pressKey("Alt+S");
        QTRY_COMPARE(hotel.queryValue("select group_concat(distinct id_no) from written"), "110101199003071233");
    }

    // The user saves before the query for the member's card or for a list of codes has finished.
    void saveWaitsForLastLookup()
    {
        Journey journey("sales-person");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        const auto countCheckIns = [&] {
            return hotel.queryValue("select count(*) from master_guest where name = 'Late Seller'").toInt();
        };
        QVERIFY(journey.logIn("lin"));
        QVERIFY(startWalkInWithRoom(journey, "ST", "Std Twin"));
        QVERIFY(fillGuest(journey, "Late Seller", "P7007777"));
        QVERIFY(journey.focusField(journey.uiText("vip_no_colon")));
        journey.type("V80001");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("list_mem_charge_self_label")));
        QTest::qWait(500);
        QCOMPARE(countCheckIns(), 0);
        journey.pressKey("Escape");
        journey.pressKey("Alt+3");
        QVERIFY(journey.focusField(journey.uiText("res_type_colon")));
        journey.sendHotelCommand("slow?ms=1500");
        journey.type("\tzz" + QString(4, '\t')); // an unknown code, and the Tabs that lead to the check-in
        QVERIFY(journey.waitForUnknownCodeMessage("zz"));
        QCOMPARE(countCheckIns(), 0);
        journey.sendHotelCommand("slow?ms=0");
        QVERIFY(checkIn(journey));
        QCOMPARE(countCheckIns(), 1);
    }

    void hourlyAndMonthlyStaysHaveTheirRates()
    {
        Journey journey("kinds");
        QVERIFY(journey.logIn("lin"));
        struct StayType
        {
            QString name, ratecode, price;
        };
        for (const auto &[name, ratecode, price] :
             {StayType{"hourroom", "DAY", "136.00"}, {"long_package", "LONG", ""}}) {
            journey.pressKey("Ctrl+W");
            QVERIFY(journey.focusField(journey.uiText("inlive_days_colon")));
            journey.pressKey("Shift+Tab");
            for (int i = 0; i < (name == "hourroom" ? 1 : 2); ++i)
                journey.pressKey("Right");
            QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
            journey.takeScreenshot(name);
            QVERIFY(chooseRoomFromList(journey, "ST", "Std Twin"));
            journey.takeScreenshot(name + "-room");
            QVERIFY(fillGuest(journey, "Guest " + name, "P9" + ratecode));
            QVERIFY(journey.focusField(journey.uiText("room_rate_code_colon")));
            journey.type(ratecode + '\t');
            QVERIFY(price.isEmpty() || journey.waitForText(price));
            journey.takeScreenshot(name + "-rate");
            QVERIFY(checkIn(journey));
            journey.pressKey("Escape");
            QVERIFY(journey.waitForText("R10108"));
        }
    }

    // The user starts the next check-in before the first one is complete.
    void nextGuestGetsEmptyForm()
    {
        Journey journey("next-guest");
        QVERIFY(journey.logIn("lin"));
        journey.pressKey("Ctrl+W");
        journey.type("2\t\tST\t506\tAnn Able\t");
        journey.pressKey("Ctrl+W");
        journey.type("3\t\tSK\t703\tBo Baker\t");
        QVERIFY(journey.waitForText("703 Bo Baker"));
        journey.takeScreenshot("next");
        journey.pressKey("F8");
        QVERIFY(journey.click("506"));
        QVERIFY(journey.waitForText("506 Ann Able"));
        journey.takeScreenshot("back");
        // The next guest's document is scanned before a room is selected.
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
        QTRY_VERIFY(journey.setDeviceBehaviour(IntSocketUtil::SCAN, "lay"));
        QVERIFY(journey.waitForText("周敏"));
    }

    // The server finds the card while the next guest is being typed.
    void lateCardReplyAppliesToItsGuest_data()
    {
        QTest::addColumn<bool>("hasPowerFailure");
        QTest::addRow("guest reopened") << false;
        QTest::addRow("guest reopened after a power failure") << true;
    }
    void lateCardReplyAppliesToItsGuest()
    {
        QFETCH(bool, hasPowerFailure);
        Journey journey("late-card");
        QVERIFY(journey.logIn("lin"));
        const auto keysToDeposit = journey.findKeysToCompleteCheckIn();
        journey.sendHotelCommand("trouble?call=listByMemberQueryDto&kind=slow");
        journey.pressKey("Ctrl+W");
        journey.type("1\t\tST\t605\t沈若兰\t\t01\t990101198803121226\t");
        journey.pressKey("Ctrl+W");
        journey.type("1\t\tSK\t703\tBo Baker\t\t");
        QVERIFY(journey.waitForText("703 Bo Baker"));
        QTest::qWait(5000);
        journey.type("02\tP1230002\t" + keysToDeposit);
        QVERIFY(journey.waitForText(journey.uiText("deposit_take")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(hotel.queryValue("select ratecode || '/' || member_no from master_base order by id desc limit 1"),
                 "RACK/");
        if (hasPowerFailure) {
            journey.restart();
            QVERIFY(journey.logIn("lin"));
        } else {
            journey.pressKey("Ctrl+W"); // the next guest gets an empty form
        }
        journey.pressKey("F8");
        QVERIFY(journey.click("605"));
        QVERIFY(journey.waitForText("605 沈若兰"));
        QVERIFY(journey.waitForText("V80001"));
        journey.takeScreenshot("back");
    }

    void unsavedChangesArePreserved()
    {
        Journey journey("unsaved");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click("Arrived today"));
        const auto openReservedStay = [&] {
            if (!journey.click("807"))
                return false;
            journey.pressKey("Return");
            return journey.waitForText("1000.00 (1)");
        };
        QVERIFY(openReservedStay());
        journey.pressKey("Alt+2");
        QVERIFY(journey.focusField("Name"));
        journey.type("Zoe");
        journey.pressKey("Escape"); // Escape leads back to the home screen
        const auto unsavedStayQuestion = journey.uiText("stay_unsaved_found");
        for (const auto *answer : {"Escape", "Return"}) {
            QVERIFY(openReservedStay());
            QVERIFY(journey.waitForText(unsavedStayQuestion));
            journey.pressKey(answer);
            QVERIFY(journey.waitForTextGone(unsavedStayQuestion));
        }
        journey.pressKey("Alt+2");
        QVERIFY(journey.waitForText("Zoe"));
    }
};

QTEST_GUILESS_MAIN(WalkInJourney)
#include "walk_in.moc"
