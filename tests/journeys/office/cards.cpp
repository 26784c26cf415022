#include "journeys/journey.h"

// Guests carry money, points and coupons on the hotel's card.
class CardsJourney : public QObject
{
    Q_OBJECT

    static bool openCard(Journey &journey, const char *cardNo = "V80001")
    {
        return journey.click(journey.text("more")) && journey.click(journey.text("card_list")) &&
               journey.click(cardNo) && journey.click(journey.text("list_mem_account_label")) &&
               journey.shows("800.00");
    }
    static bool confirm(Journey &journey)
    {
        const auto ok = journey.text("okLabel");
        return journey.click(ok) && journey.hides(ok);
    }

private Q_SLOTS:
    void moneyComesAndGoes()
    {
        Journey journey("cards");
        QVERIFY(journey.logIn("zhou") && openCard(journey));
        journey.picture("card");
        QVERIFY(journey.click(journey.text("recharge")));
        journey.type("200");
        journey.picture("topUp");
        QVERIFY(confirm(journey) && journey.shows("1000.00"));
        const auto code =
            Store(journey.folder.filePath("hotel.db")).cell("select ta_code from card_account where pay = 200");
        QCOMPARE(code.toString(), QString("9000"));

        // A dinner, charged twice by mistake.
        for (const auto *left : {"879.50", "759.00"}) {
            QVERIFY(journey.click(journey.text("card_charge_tile")));
            journey.type("2010\t120.5\tDinner");
            QVERIFY(confirm(journey) && journey.shows(left));
        }
        QVERIFY(journey.click("Dinner") && journey.click(journey.text("card_reverse")));
        journey.type("twice");
        journey.picture("reversal");
        QVERIFY(confirm(journey) && journey.shows("879.50"));

        QVERIFY(journey.click(journey.text("freeze")) && journey.shows(journey.text("card_unfreeze_label")));
        QVERIFY(journey.click(journey.text("freeze")));
        journey.type("100");
        QVERIFY(confirm(journey) && journey.shows("100.00"));
        journey.picture("frozen");
        QVERIFY(journey.click("100.00") && journey.click(journey.text("card_unfreeze_label")));
        QVERIFY(journey.hides("100.00"));
        QVERIFY(journey.click(journey.text("close_label")) && journey.hides("779.50"));

        QVERIFY(journey.click("Dinner") && journey.click(journey.text("print_label")));
        QVERIFY(confirm(journey) && journey.waitsFor([&] { return !journey.prints().isEmpty(); }));

        // The day that was looked for is of no concern with another card.
        QVERIFY(journey.goTo(journey.text("biz_date")));
        journey.type("20200101\t");
        QVERIFY(journey.hides("Dinner") && journey.click(journey.text("home")) && openCard(journey, "V80002"));
        QVERIFY(journey.shows("ZHOU"));
        QVERIFY(journey.click(journey.text("home")) && openCard(journey));

        // Points for a night
        QVERIFY(journey.click(journey.text("list_mem_point_label")) && journey.shows("9000.00"));
        QVERIFY(journey.click(journey.text("jifeng_exchange")));
        journey.type("NIGHT\tDESK\t");
        QVERIFY(journey.shows("6000.00"));
        journey.picture("exchange");
        QVERIFY(confirm(journey) && journey.shows("3000.00") && journey.shows("EX1001"));
        journey.picture("points");
    }

    // The guest's deposit doesn't cover the dinner. Points pay a part, and a card the rest once its holder has shown
    // the password.
    void aDinnerAtTheDesk()
    {
        Journey journey("cards-dinner");
        QVERIFY(journey.openFolio());
        journey.key("Alt+E");
        QVERIFY(journey.goTo(journey.text("charge_code_colon")));
        journey.type("2010\t1120.50\n\n");
        QVERIFY(journey.shows("1120.50 (1)"));
        journey.key("Alt+O");
        QVERIFY(journey.click(journey.text("yesLabel")) && journey.shows("120.50"));
        QVERIFY(journey.goTo(journey.text("payment_colon")));
        journey.type("9410\t20.50\tV80001\t");
        QVERIFY(journey.shows("****1226"));
        journey.key("Return");
        QVERIFY(journey.hides("****1226") && journey.click(journey.text("settle_take")));
        QVERIFY(journey.shows("100.00"));
        Store hotel(journey.folder.filePath("hotel.db"));
        QCOMPARE(hotel.cell("select quantity from account where ta_code = '9410'").toDouble(), 20.5);
        hotel.run("update card_account set pay = 99 where card_no = 'V80002'");
        QVERIFY(journey.goTo(journey.text("payment_colon")));
        journey.type("9400\t");
        QVERIFY(journey.goTo(journey.text("vip_no_colon")));
        journey.type("V80002\t");
        QVERIFY(journey.shows("****0336"));
        journey.key("Return");
        QVERIFY(journey.hides("****0336") && journey.click(journey.text("settle_take")));
        QVERIFY(journey.shows(journey.text("supervisor_title")));
        journey.picture("holder");
        journey.type("1\n");
        QVERIFY(journey.shows(journey.text("password_error")));
        journey.type("2468\n");
        // That much could be paid.
        QVERIFY(journey.waitsFor([&] { return !journey.texts().filter(" 99.00").isEmpty(); }));
        hotel.run("update card_account set pay = 800 where card_no = 'V80002'");
        QVERIFY(journey.click(journey.text("settle_take")) && journey.shows(journey.text("supervisor_title")));
        journey.type("2468\n");
        QVERIFY(journey.hides(journey.text("settle_owed")));
        QCOMPARE(hotel.cell("select pay - charge from card_sum where card_no = 'V80002'").toDouble(), 700.);
    }

    void aPackageOfCoupons()
    {
        Journey journey("coupons");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.click(journey.text("more")) && journey.click(journey.text("coupon")));
        QVERIFY(journey.click(journey.text("coupon_package")) && journey.click("WEEKEND"));
        QVERIFY(journey.click(journey.text("coupon_sell")));
        QVERIFY(journey.goTo(journey.text("card_no")));
        journey.type("V80001\t");
        QVERIFY(journey.shows(journey.text("list_mem_title")) && journey.click("13900020001"));
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides(journey.text("list_mem_title")));
        journey.picture("sale");
        QVERIFY(confirm(journey) && journey.shows(journey.text("coupon_sold")));
        QCOMPARE(Store(journey.folder.filePath("hotel.db"))
                     .cell("select group_concat(coupon_code) from coupon where sale_card_no = 'V80001' and id > "
                           "(select max(id) - 3 from coupon)")
                     .toString(),
                 QString("BRK,BRK,SWIM"));

        // Those that were sold to a card count also when it is lost.
        QVERIFY(journey.click(journey.text("coupon_uses")) && journey.click(journey.text("card_no")));
        journey.type("V80004\t");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides(journey.text("list_mem_title")));
        QVERIFY(journey.click(journey.text("search_label")) && journey.shows("C7004"));

        // One is used, and wasn't meant.
        QVERIFY(journey.click(journey.text("coupon")) && journey.click(journey.text("coupon_uses")));
        QVERIFY(journey.click(journey.text("couponno")));
        Store books(journey.folder.filePath("hotel.db"));
        books.run("update coupon set suit_cashier_point = 'RM' where coupon_code = 'SWIM'"); // with a day room
        const auto number = books.cell("select coupon_no from coupon where coupon_code = 'SWIM'").toString();
        journey.type(number + "\n");
        QVERIFY(journey.click("SWIM") && journey.click(journey.text("coupon_use")));
        const auto sta = [&] { return books.cell("select sta from coupon where coupon_code = 'SWIM'").toString(); };
        journey.type("ST\tMEMB\t");
        journey.picture("use");
        QVERIFY(confirm(journey) && journey.shows(journey.text("coupon_use_done")));
        QCOMPARE(sta(), QString("U"));
        journey.picture("used");
        QVERIFY(journey.goTo(journey.text("status")));
        journey.type("U");
        QVERIFY(journey.click(journey.text("search_label")));
        QVERIFY(journey.click("SWIM") && journey.click(journey.text("coupon_take_back")));
        QVERIFY(confirm(journey) && journey.shows(journey.text("coupon_back_done")));
        QCOMPARE(sta(), QString("I"));
        journey.picture("takenBack");
    }

    // The guest confirms on the phone while the workstation loses its power: the money arrives once.
    void aPaymentThatNobodySawArrive()
    {
        Journey journey("card-phone");
        QVERIFY(journey.logIn("zhou") && openCard(journey));
        const auto pay = [&] { return journey.click(journey.text("card_account_scan")); };
        QVERIFY(pay() && journey.goTo(journey.text("money_colon")));
        journey.type("50\t1234567");
        journey.picture("payment");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows(journey.text("underway_look")));
        journey.picture("waits");
        journey.restart();
        QVERIFY(journey.logIn("zhou") && openCard(journey));
        QTest::qWait(5000);
        QVERIFY(pay() && journey.shows(journey.text("card_phone_arrived")));
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows("850.00"));
        journey.picture("arrived");
        QCOMPARE(Store(journey.folder.filePath("hotel.db")).cell("select count(*) from card_scan").toInt(), 1);
    }
};

QTEST_GUILESS_MAIN(CardsJourney)
#include "cards.moc"
