#include "journeys/journey.h"

#include "hotel_database.h"

// Reservations by telephone on the single-page form, with the keyboard only.
class OnePageReservationJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void companyReservationIsSavedWithOneForm_data() { addLanguageRows(); }
    void companyReservationIsSavedWithOneForm()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("one-page-reservation-" + language, language);
        // The user needs only the permission to create reservations.
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update role_right set pattern = 'resrv!fit!add' where pattern = 'resrv!fit!*'");
        enableOnePageFormAndLogIn(journey);
        journey.pressKey("Ctrl+R");
        QVERIFY(journey.waitForText("388.00"));
        journey.takeScreenshot("new");
        // The caller is also the guest.
        journey.type("Ada Brook\t13900011122\t");
        QVERIFY(journey.focusField(journey.uiText("guest_type_colon")));
        journey.pressKey("Right");
        journey.pressKey("Right");
        QVERIFY(journey.focusField(journey.uiText("simple_m_company")));
        journey.type("2\n");
        QVERIFY(journey.waitForText("330.00")); // selecting the company has moved the focus to the arrival
        QVERIFY(journey.focusField(journey.uiText("arriving_colon")));
        journey.type("\t21\t");
        QVERIFY(journey.focusField(journey.uiText("inlive_days_colon")));
        journey.type("2\t");
        QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
        journey.type("XX\t"); // the invalid code must not leave the previous room type in the field
        QVERIFY(journey.waitForUnknownCodeMessage("XX"));
        journey.type("ST\t2\t");
        QVERIFY(journey.waitForText("330.00"));
        journey.pressKey("Alt+A");
        QVERIFY(journey.focusField(journey.uiText("room_type_colon")));
        journey.type("SU\t");
        QVERIFY(journey.waitForText("755.00"));
        journey.takeScreenshot("blocks");
        journey.pressKey("Alt+A");
        journey.pressKey("Alt+Delete"); // the caller doesn't want the third room type
        QVERIFY(journey.focusField(journey.uiText("remark")));
        journey.type("Quiet rooms\t\n");
        // The time until which the rooms are held must not be earlier than the arrival.
        QVERIFY(journey.waitForText(journey.uiText("arrKeepError")));
        journey.takeScreenshot("held");
        journey.type("23\t");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(journey.uiText("resrv_arrange")));
        journey.takeScreenshot("saved");
        QCOMPARE(hotel
                     .queryValue("select group_concat(rmnum || ' ' || rmtype || ' ' || ratecode || ' ' || real_rate) "
                                 "from rsv_src where accnt = (select max(id) from master_base)")
                     .toString(),
                 "2 ST CORP 330,1 SU CORP 755");
        QVERIFY(hotel.queryValue("select arr from master_base order by id desc limit 1").toString().contains("21:00"));
    }

    // First the rate code has no price. Then the server fails to return the price.
    void missingPriceBlocksSaving()
    {
        Journey journey("one-page-price");
        enableOnePageFormAndLogIn(journey);
        journey.pressKey("Ctrl+R");
        QVERIFY(journey.waitForText("388.00"));
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("update code_ratecode set share = null where code = 'RACKB'");
        journey.type("Ada Brook\t");
        QVERIFY(journey.focusField(journey.uiText("room_rate_code_colon")));
        journey.type("RACKB\t");
        QVERIFY(journey.waitForText(journey.uiText("house_price_no_define")));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForNotice(journey.uiText("house_price_no_define")));
        journey.takeScreenshot("none");
        journey.type("RACK\t"); // replaces RACKB, because this user may not type a price
        QVERIFY(journey.waitForText("388.00"));

        journey.pressKey("Alt+A");
        journey.sendHotelCommand("trouble?call=findRateCodeDetailByCodeRmtypeDate&kind=fail");
        journey.type("SU\t");
        QVERIFY(journey.waitForText("Trouble, as ordered"));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText("0 of 2 rooms assigned"));
        QVERIFY(journey.waitForText("888.00"));
    }

    // The invalid code is typed before the list of codes arrives, or was set by the selected company.
    void invalidCodesAreNotSaved()
    {
        Journey journey("one-page-codes");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update company_type set code1 = 'RACK' where company_id = 2");
        const auto countReservations = [&] {
            return hotel.queryValue("select count(*) from master_base where is_resrv = 'T'");
        };
        const auto reservationCountBefore = countReservations();
        enableOnePageFormAndLogIn(journey);
        journey.pressKey("Ctrl+R");
        QVERIFY(journey.waitForText("388.00"));
        journey.type("Ada Brook\t");
        QVERIFY(journey.focusField(journey.uiText("guest_type_colon")));
        journey.pressKey("Right");
        journey.pressKey("Right");
        QVERIFY(journey.focusField(journey.uiText("simple_m_company")));
        journey.type("2\n");
        QVERIFY(journey.waitForText("S02"));
        journey.sendHotelCommand("slow?ms=300");
        const std::pair<const char *, QString> invalidCodeByField[] = {{"arriving_colon", ""},
                                                                       {"room_rate_code_colon", "GROUP"},
                                                                       {"res_type_colon", "ZZ"},
                                                                       {"salesman_colon", "ZZ"}};
        for (const auto &[field, code] : invalidCodeByField) {
            QVERIFY(journey.focusField(journey.uiText(field)));
            journey.type(code);
            journey.pressKey("Alt+S");
            QVERIFY(journey.waitForUnknownCodeMessage(code.isEmpty() ? QString("RACK") : code));
            journey.takeScreenshot(field);
            QCOMPARE(countReservations(), reservationCountBefore);
        }
    }

    // Each room type that was selected on the room board becomes a block of the reservation.
    void memberReservesRoomsSelectedOnBoard()
    {
        Journey journey("one-page-board");
        enableOnePageFormAndLogIn(journey);
        journey.pressKey("F6");
        QVERIFY(journey.waitForText("OC 27"));
        QVERIFY(journey.click(journey.uiText("res_model")));
        journey.type("504 802 ");
        QVERIFY(journey.waitForText("SK*1"));
        journey.pressKey("Return");
        QVERIFY(journey.focusField(journey.uiText("res_p_colon")));
        journey.type("Ada Brook\t");
        QVERIFY(journey.focusField(journey.uiText("guest_type_colon")));
        journey.pressKey("Right");
        QVERIFY(journey.focusField(journey.uiText("vip_no_colon")));
        journey.type("13900020001\t");
        QVERIFY(journey.waitForText("V80001"));
        journey.type("\n");
        QVERIFY(journey.waitForText("341.00"));
        journey.takeScreenshot("member");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText("2 of 2 rooms assigned"));
    }

    // The reservation form gets the member from the room board, with the late departure that the card allows.
    void memberSelectedOnBoardKeepsCardBenefits()
    {
        Journey journey("one-page-board-member");
        enableOnePageFormAndLogIn(journey);
        journey.pressKey("F6");
        QVERIFY(journey.waitForText("OC 27"));
        QVERIFY(journey.click(journey.uiText("res_model")));
        QVERIFY(journey.click(journey.uiText("mem_gridColumn")));
        journey.type("13900020002\t");
        QVERIFY(journey.waitForText("V80002"));
        journey.takeScreenshot("found");
        journey.type("\n");
        QVERIFY(journey.waitForText("MEMB"));
        journey.takeScreenshot("panel");
        journey.type("504 ");
        QVERIFY(journey.waitForText("ST*1"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("16:00"));
        QVERIFY(journey.waitForText("22:00"));
        journey.takeScreenshot("page");
    }

    void reservationIsEditedOnOnePage()
    {
        Journey journey("one-page-change");
        enableOnePageFormAndLogIn(journey, "zhou");
        QVERIFY(journey.click("郭小雨"));
        journey.type("\n");
        QVERIFY(journey.waitForText("0 of 5 rooms assigned"));
        QVERIFY(journey.click(journey.uiText("detail")));
        QVERIFY(journey.waitForText(journey.uiText("simple_r_addRsvSrc")));
        journey.takeScreenshot("shown");

        // The guest adds two nights at another price, and a room for the driver.
        QVERIFY(journey.focusField(journey.uiText("inlive_days_colon")));
        journey.type("6\t");
        QVERIFY(journey.focusField(journey.uiText("house_price_colon")));
        journey.pressKey("Delete");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForNotice(journey.uiText("houseprice_input_illeg")));
        journey.type("400\t");
        QVERIFY(journey.focusField(journey.uiText("reason")));
        journey.type("01\t");
        journey.pressKey("Alt+A");
        journey.type("SK\t");
        QVERIFY(journey.waitForText("272.00"));
        journey.takeScreenshot("changed");
        // Another guest will come. The name is converted to Latin letters before the reservation is saved.
        QVERIFY(journey.focusField(journey.uiText("cms_guest_label"), "Backtab"));
        journey.type("杨小雨");
        journey.pressKey("Alt+S");
        QVERIFY(journey.answerNotice(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForText("0 of 6 rooms assigned"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(hotel.queryValue("select name2 from master_guest where name = '杨小雨'").toString(), "Yang Xiaoyu");

        // Viewing the reservation doesn't change it, so Escape leads to the room board without a question.
        QVERIFY(journey.click(journey.uiText("detail")));
        QVERIFY(journey.waitForText(journey.uiText("simple_r_addRsvSrc")));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForText("OC 27"));
    }

private:
    static void enableOnePageFormAndLogIn(Journey &journey, const QString &user = "lin")
    {
        journey.setHotelOption("reserve/resrveSimple", "T");
        QVERIFY(journey.logIn(user));
    }
};

QTEST_GUILESS_MAIN(OnePageReservationJourney)
#include "one_page_reservation.moc"
