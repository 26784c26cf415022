#include "journeys/journey.h"

class CardsJourney : public QObject
{
    Q_OBJECT

    static bool openMemberCard(Journey &journey, const char *cardNo = "V80001")
    {
        return journey.click(journey.uiText("more")) && journey.click(journey.uiText("card_list")) &&
               journey.click(cardNo) && journey.click(journey.uiText("list_mem_account_label")) &&
               journey.waitForText("800.00");
    }
    static bool confirmDialog(Journey &journey)
    {
        const auto okText = journey.uiText("okLabel");
        return journey.click(okText) && journey.waitForTextGone(okText);
    }

private Q_SLOTS:
    void cardMoneyIsToppedUpAndSpent()
    {
        Journey journey("cards");
        QVERIFY(journey.logIn("zhou") && openMemberCard(journey));
        journey.takeScreenshot("card");
        QVERIFY(journey.click(journey.uiText("recharge")));
        journey.type("200");
        journey.takeScreenshot("topUp");
        QVERIFY(confirmDialog(journey) && journey.waitForText("1000.00"));
        const auto topUpCode = HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                                   .queryValue("select ta_code from card_account where pay = 200");
        QCOMPARE(topUpCode.toString(), QString("9000"));

        // A dinner is charged twice by mistake.
        for (const auto *balance : {"879.50", "759.00"}) {
            QVERIFY(journey.click(journey.uiText("card_charge_tile")));
            journey.type("2010\t120.5\tDinner");
            QVERIFY(confirmDialog(journey) && journey.waitForText(balance));
        }
        QVERIFY(journey.click("Dinner") && journey.click(journey.uiText("card_reverse")));
        journey.pressKey("Escape");
        journey.type("\n\n"); // the first Enter opens the form again, and the second must not reverse the charge
        QVERIFY(journey.waitForText(journey.uiText("folio_reason")));
        journey.type("twice");
        journey.takeScreenshot("reversal");
        QVERIFY(confirmDialog(journey) && journey.waitForText("879.50"));

        QVERIFY(journey.click(journey.uiText("freeze")) && journey.waitForText(journey.uiText("card_unfreeze_label")));
        QVERIFY(journey.click(journey.uiText("freeze")));
        journey.type("100");
        QVERIFY(confirmDialog(journey) && journey.waitForText("100.00"));
        journey.takeScreenshot("frozen");
        QVERIFY(journey.click("100.00") && journey.click(journey.uiText("card_unfreeze_label")));
        QVERIFY(journey.waitForTextGone("100.00"));
        QVERIFY(journey.click(journey.uiText("close_label")) && journey.waitForTextGone("779.50"));

        QVERIFY(journey.click("Dinner") && journey.click(journey.uiText("print_label")));
        QVERIFY(confirmDialog(journey) && journey.waitUntil([&] { return !journey.printedFiles().isEmpty(); }));

        // The user filters the entries of this card by date. The filter must not apply to the next card.
        QVERIFY(journey.focusField(journey.uiText("biz_date")));
        journey.type("20200101\t");
        QVERIFY(journey.waitForTextGone("Dinner") && journey.click(journey.uiText("home")) &&
                openMemberCard(journey, "V80002"));
        QVERIFY(journey.waitForText("ZHOU"));
        QVERIFY(journey.click(journey.uiText("home")) && openMemberCard(journey));

        // Points are exchanged for a free night.
        QVERIFY(journey.click(journey.uiText("list_mem_point_label")) && journey.waitForText("9000.00"));
        QVERIFY(journey.click(journey.uiText("jifeng_exchange")));
        journey.type("NIGHT\tDESK\t");
        QVERIFY(journey.waitForText("6000.00"));
        journey.takeScreenshot("exchange");
        QVERIFY(confirmDialog(journey) && journey.waitForText("3000.00") && journey.waitForText("EX1001"));
        journey.takeScreenshot("points");
    }

    // The guest's deposit doesn't cover the dinner. The guest pays a part of the difference with points, and the rest
    // with a member's card, which requires a password.
    void billIsPaidWithPointsAndCard()
    {
        Journey journey("cards-dinner");
        QVERIFY(journey.logInAndOpenFolio());
        journey.pressKey("Alt+E");
        QVERIFY(journey.focusField(journey.uiText("charge_code_colon")));
        journey.type("2010\t1120.50\n\n");
        QVERIFY(journey.waitForText("1120.50 (1)"));
        journey.pressKey("Alt+O");
        QVERIFY(journey.click(journey.uiText("yesLabel")) && journey.waitForText("120.50"));
        QVERIFY(journey.focusField(journey.uiText("payment_colon")));
        journey.type("9410\t20.50\tV80002\t");
        QVERIFY(journey.waitForText("****0336"));
        journey.pressKey("Return");
        // The guest has another card, whose number is mistyped. The first card must not be charged.
        QVERIFY(journey.waitForTextGone("****0336") && journey.focusField(journey.uiText("vip_no_colon"), "Shift+Tab"));
        journey.type("V80009\t");
        QVERIFY(journey.waitForText(journey.uiText("member_notfind")));
        journey.pressKey("Escape");
        QVERIFY(journey.click(journey.uiText("settle_take")) && journey.waitForText(journey.uiText("vip_no_not_null")));
        journey.type("V80001\t");
        QVERIFY(journey.waitForText("****1226"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone("****1226") && journey.click(journey.uiText("settle_take")));
        QVERIFY(journey.waitForText("100.00"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(hotel.queryValue("select quantity from account where ta_code = '9410'").toDouble(), 20.5);
        hotel.run("update card_account set pay = 99 where card_no = 'V80002'");
        QVERIFY(journey.focusField(journey.uiText("payment_colon")));
        journey.type("9400\t");
        QVERIFY(journey.focusField(journey.uiText("vip_no_colon")));
        journey.type("V80002\t");
        QVERIFY(journey.waitForText("****0336"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone("****0336") && journey.click(journey.uiText("settle_take")));
        QVERIFY(journey.waitForText(journey.uiText("supervisor_title")));
        journey.takeScreenshot("holder");
        journey.type("1\n");
        QVERIFY(journey.waitForText(journey.uiText("password_error")));
        journey.type("2468\n");
        QVERIFY(journey.waitUntil([&] { return !journey.visibleTexts().filter(" 99.00").isEmpty(); }));
        hotel.run("update card_account set pay = 800 where card_no = 'V80002'");
        QVERIFY(journey.click(journey.uiText("settle_take")) &&
                journey.waitForText(journey.uiText("supervisor_title")));
        journey.type("2468\n");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")));
        QCOMPARE(hotel.queryValue("select pay - charge from card_sum where card_no = 'V80002'").toDouble(), 700.);
    }

    void couponPackageIsSold()
    {
        Journey journey("coupons");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.click(journey.uiText("more")) && journey.click(journey.uiText("coupon")));
        QVERIFY(journey.click(journey.uiText("coupon_package")) && journey.click("WEEKEND"));
        QVERIFY(journey.click(journey.uiText("coupon_sell")));
        QVERIFY(journey.focusField(journey.uiText("card_no")));
        journey.type("V80001\t");
        QVERIFY(journey.waitForText(journey.uiText("list_mem_title")) && journey.click("13900020001"));
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForTextGone(journey.uiText("list_mem_title")));
        journey.takeScreenshot("sale");
        QVERIFY(confirmDialog(journey) && journey.waitForText(journey.uiText("coupon_sold")));
        QCOMPARE(HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                     .queryValue("select group_concat(coupon_code) from coupon where sale_card_no = 'V80001' and id > "
                                 "(select max(id) - 3 from coupon)")
                     .toString(),
                 QString("BRK,BRK,SWIM"));

        // Coupons that were sold to a card are listed as soon as the card is selected, even if it is reported lost.
        QVERIFY(journey.click(journey.uiText("coupon_uses")) && journey.click(journey.uiText("card_no")));
        journey.type("V80004\n");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText("C7004"));

        // A coupon is used by mistake, and its use is undone.
        QVERIFY(journey.click(journey.uiText("coupon")) && journey.click(journey.uiText("coupon_uses")));
        QVERIFY(journey.click(journey.uiText("couponno")));
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        hotelDatabase.run(
            "update coupon set suit_cashier_point = 'RM' where coupon_code = 'SWIM'"); // the coupon is valid for rooms
        const auto couponNumber =
            hotelDatabase.queryValue("select coupon_no from coupon where coupon_code = 'SWIM'").toString();
        journey.type(couponNumber + "\n");
        QVERIFY(journey.click("SWIM") && journey.click(journey.uiText("coupon_use")));
        const auto couponState = [&] {
            return hotelDatabase.queryValue("select sta from coupon where coupon_code = 'SWIM'").toString();
        };
        journey.type("ST\tMEMB\t");
        journey.takeScreenshot("use");
        QVERIFY(confirmDialog(journey) && journey.waitForText(journey.uiText("coupon_use_done")));
        QCOMPARE(couponState(), QString("U"));
        journey.takeScreenshot("used");
        QVERIFY(journey.focusField(journey.uiText("status")));
        journey.type("U");
        QVERIFY(journey.click(journey.uiText("search_label")));
        QVERIFY(journey.click("SWIM") && journey.click(journey.uiText("coupon_take_back")));
        QVERIFY(confirmDialog(journey) && journey.waitForText(journey.uiText("coupon_back_done")));
        QCOMPARE(couponState(), QString("I"));
        journey.takeScreenshot("takenBack");
    }

    // The guest confirms the payment on the phone while the workstation loses its power.
    void phonePaymentSurvivesPowerFailure()
    {
        Journey journey("card-phone");
        QVERIFY(journey.logIn("zhou") && openMemberCard(journey));
        const auto openPhonePayment = [&] { return journey.click(journey.uiText("card_account_scan")); };
        QVERIFY(openPhonePayment() && journey.focusField(journey.uiText("money_colon")));
        journey.type("50\t1234567");
        journey.takeScreenshot("payment");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText(journey.uiText("underway_look")));
        journey.takeScreenshot("waits");
        journey.restart();
        QVERIFY(journey.logIn("zhou") && openMemberCard(journey));
        QTest::qWait(5000);
        QVERIFY(openPhonePayment() && journey.waitForText(journey.uiText("card_phone_arrived")));
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText("850.00"));
        journey.takeScreenshot("arrived");
        QCOMPARE(HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                     .queryValue("select count(*) from card_scan")
                     .toInt(),
                 1);
    }
};

QTEST_GUILESS_MAIN(CardsJourney)
#include "cards.moc"
