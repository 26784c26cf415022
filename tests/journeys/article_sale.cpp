#include "journey.h"

// Somebody buys something at the desk.
class ArticleSaleJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void threeArticlesArePaidInTwoWays_data()
    {
        QTest::addColumn<QString>("outlet");
        QTest::addRow("en_US") << "Minibar";
        QTest::addRow("zh_CN") << "迷你吧";
    }
    void threeArticlesArePaidInTwoWays()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("article-sale-" + language, language, Journey::Registered, {"--set", "account/ta_no_mode=F"});
        QVERIFY(journey.logIn("zhou"));
        journey.key("F9");
        QVERIFY(journey.shows(journey.text("sale_new")));

        journey.key("Alt+N");
        journey.type("2020\tW01\t2\nW02\t1\nW03\t4\n");
        QVERIFY(journey.shows("78.00"));
        journey.type("W01\t3\n\n\n"); // in haste, and paid too soon
        QVERIFY(journey.shows(journey.text("sale_twice")));
        QVERIFY(journey.goTo(journey.text("folio_item")));
        journey.key("Delete");
        QVERIFY(journey.click("4")); // one too many
        journey.type("3\n");
        QVERIFY(journey.shows("63.00"));
        journey.picture("articles");
        journey.type("\n20\n"); // nothing more, and a part in cash
        QVERIFY(journey.shows("43.00"));
        journey.key("Shift+Tab");
        journey.type("9100\t");
        journey.picture("rest");
        journey.type("\n");
        QVERIFY(journey.shows(journey.text("card_as_usual")));
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("sale_pay")));
        QVERIFY(journey.shows("****2222 700000"));
        journey.picture("sold");

        // One Enter too many begins the next sale, and undoes nothing.
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("sale_pay")));
        QVERIFY(journey.click(journey.text("cancelLabel")));

        // The guest wants the bill, and then the money back.
        journey.type("\t\n");
        QVERIFY(journey.shows(journey.text("bills_print_choise")));
        journey.picture("print");
        journey.type("\n\n\n");
        QVERIFY(journey.saysPrinted());
        QVERIFY(!journey.prints().isEmpty());
        QVERIFY(journey.click(journey.text("sale_undo")));
        QVERIFY(journey.shows(journey.text("yesLabel")));
        journey.picture("undo");
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("revoCheck_info1").replace("{0}", "1")));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("card_back_now")));
        journey.key("Return");
        QVERIFY(journey.hides("45.00"));
        journey.picture("undone");

        // Said before much is entered.
        Store(journey.folder.filePath("hotel.db")).run("delete from open_cashier");
        journey.key("Alt+N");
        QVERIFY(journey.shows(journey.text("books_are_closed")));
    }

    // The line broke after the card was charged, and the next customer stands there already.
    void theNextSaleWaitsForTheCard()
    {
        Journey journey("sale-unknown");
        QVERIFY(journey.logIn("zhou"));
        journey.key("F9");
        QVERIFY(journey.shows(journey.text("sale_new")));
        journey.key("Alt+N");
        journey.type("2020\tW01\t2\n\n");
        journey.key("Shift+Tab");
        journey.type("9100\t\n");
        QVERIFY(journey.tellDevice("301", "lose"));
        QVERIFY(journey.click(journey.text("card_as_usual")));
        QVERIFY(journey.click(journey.text("okLabel")));
        journey.key("Alt+N");
        QVERIFY(journey.shows(journey.text("card_unknown_wait")));
        journey.key("Return");
        QVERIFY(journey.tellDevice("301", "works"));
        QVERIFY(journey.hides(journey.text("sale_pay"))); // it is paid
        QVERIFY(journey.shows("****2222 700000"));
        Store hotel(journey.folder.filePath("hotel.db"));
        QCOMPARE(
            hotel.cell("select total(charge) || '/' || total(pay) from account where accnt = 10091 and close_id > 0")
                .toString(),
            "10.0/10.0");
    }

    // The customer still stands there, and what was sold is typed again.
    void aCardIsChargedOnceThoughThePowerFails_data()
    {
        QTest::addColumn<QString>("terminal");
        QTest::addColumn<QString>("then");
        QTest::addColumn<QString>("said");
        QTest::addColumn<QString>("booked");
        QTest::addRow("before the terminal answers") << "lose"
                                                     << "2"
                                                     << "card_unsold_alike"
                                                     << "0.0/10.0";
        QTest::addRow("before the hotel answers") << "works"
                                                  << "2"
                                                  << "underway_arrived"
                                                  << "10.0/10.0";
        QTest::addRow("and the customer wants it back") << "lose"
                                                        << "-2"
                                                        << "card_back"
                                                        << "0.0/10.0";
    }
    void aCardIsChargedOnceThoughThePowerFails()
    {
        QFETCH(QString, terminal);
        QFETCH(QString, then);
        QFETCH(QString, said);
        QFETCH(QString, booked);
        Journey journey("sale-power-" + said);
        const auto sell = [&](const QString &count) {
            journey.key("F9");
            if (!journey.shows(journey.text("sale_new")))
                return false;
            journey.key("Alt+N");
            journey.type("2020\tW01\t" + count + "\n\n");
            journey.key("Shift+Tab");
            journey.type("9100\t\n");
            return true;
        };
        const auto isBooked = [&] {
            return Store(journey.folder.filePath("hotel.db"))
                       .cell("select total(charge) || '/' || total(pay) from account where accnt = 10091") == booked;
        };
        QVERIFY(journey.tellDevice("301", terminal) && journey.logIn("zhou") && sell("2"));
        journey.tellHotel("trouble?call=updateBusinessCheckOutMivo&kind=stall");
        QVERIFY(journey.click(journey.text("card_as_usual")));
        QVERIFY(terminal == "lose" ? journey.shows(journey.text("okLabel")) : journey.waitsFor(isBooked));
        journey.restart();
        QVERIFY(journey.tellDevice("301", "works") && journey.logIn("zhou"));
        QVERIFY(journey.waitsFor(isBooked) && sell(then));
        const auto end = journey.text(said).section("{1}", -1);
        QVERIFY(journey.waitsFor([&] { return !journey.texts().filter(end).isEmpty(); }));
        journey.picture("told");
        QVERIFY(!journey.texts().contains(journey.text("card_as_usual")) && isBooked());
    }

    // Two waters never arrived, and the next customer takes three.
    void whatGotLostDoesntStopTheNextSale()
    {
        Journey journey("sale-lost");
        QVERIFY(journey.logIn("zhou"));
        journey.key("F9");
        QVERIFY(journey.shows(journey.text("sale_new")));
        journey.tellHotel("trouble?call=updateBusinessCheckOutMivo&kind=lost");
        journey.key("Alt+N");
        journey.type("2020\tW01\t2\n\n\n");
        QVERIFY(journey.shows(journey.text("underway_look")));
        QVERIFY(journey.click(journey.text("close_label")) && journey.hides(journey.text("underway_look")));
        journey.key("Alt+N");
        QVERIFY(journey.click(journey.text("yesLabel")) && journey.hides("￥10.00"));
        journey.type("2020\tW01\t3\n\n");
        // A colleague takes a deposit meanwhile, with the voucher's number that is shown here.
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("update account set ta_no = ? where id = 1", {QDate::currentDate().toString("yyMMdd0001")});
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("sale_pay")));
        QTRY_COMPARE(hotel
                         .cell("select total(charge) || '/' || total(pay) || ' ' || substr(max(ta_no), 7) from account "
                               "where accnt = 10091 and close_id > 0")
                         .toString(),
                     "15.0/15.0 0002");
    }

    // A wrong code, a refusal of the hotel, and a member whose card asks for proof: what was typed stays.
    void whatWentWrongIsPutRight_data()
    {
        QTest::addColumn<QString>("byPayCode");
        QTest::addColumn<QString>("title");
        QTest::addColumn<QString>("secret");
        QTest::addColumn<QString>("refusal");
        QTest::addRow("en_US") << "F"
                               << "check_card_pwd"
                               << "2468"
                               << "The hotel says no";
        QTest::addRow("zh_CN") << "T"
                               << "card_holder_check"
                               << "1357"
                               << "酒店拒绝了";
    }
    void whatWentWrongIsPutRight()
    {
        QFETCH(QString, byPayCode);
        QFETCH(QString, title);
        QFETCH(QString, secret);
        QFETCH(QString, refusal);
        const QString language = QTest::currentDataTag();
        Journey journey("bar-" + language, language);
        journey.setOption("member/use_pay_code_validate", byPayCode);
        QVERIFY(journey.logIn("zhou"));
        journey.key("F9");
        QVERIFY(journey.shows(journey.text("sale_new")));
        journey.tellHotel("trouble?call=findSysExtraId&kind=fail"); // the voucher's number waits
        journey.key("Alt+N");
        journey.type("2020\tW99\t");
        QVERIFY(journey.refuses("W99"));
        journey.type("W01\t2\n");
        QVERIFY(journey.shows("￥10.00"));
        QVERIFY(journey.hides("W04")); // the other articles, which would hide the payment
        journey.tellHotel("trouble?call=updateBusinessCheckOutMivo&kind=refuse");
        journey.type("\n\n");
        QVERIFY(journey.shows(refusal));
        journey.key("Return");
        QVERIFY(journey.click("2"));
        journey.type("3\n");
        QVERIFY(journey.shows("￥15.00"));

        // Cash takes no member's card: the search leads on to what stands on it.
        journey.key("Ctrl+K");
        QVERIFY(journey.shows(journey.text("list_mem_account_label")));
        journey.key("Escape");
        QVERIFY(journey.goTo(journey.text("payment_colon")));
        journey.type("94");
        QVERIFY(journey.hides("9100"));
        journey.type("00\t\t13900020002\t"); // who has two cards, one of them with money
        QVERIFY(journey.shows("V80002"));
        QVERIFY(journey.hides("V80005"));
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text(title)));
        journey.type("1\n");
        QVERIFY(journey.shows(journey.text("password_error")));
        journey.picture("member");
        journey.key("Escape");
        QVERIFY(journey.click(journey.text("sale_pay")));
        QVERIFY(journey.shows(journey.text(title)));
        journey.tellHotel("trouble?call=updateBusinessCheckOutMivo&kind=refuse");
        journey.type(secret + '\n');
        QVERIFY(journey.shows(refusal));
        journey.key("Return");
        journey.type("4\t"); // the card may pay a part
        QVERIFY(journey.shows("4.00") && journey.goTo(journey.text("money_colon")));
        journey.type("15\t");
        QVERIFY(journey.click(journey.text("sale_pay")) && journey.shows(journey.text(title)));
        journey.type(secret + '\n');
        QVERIFY(journey.hides(journey.text("sale_pay")));
        QVERIFY(journey.shows("15.00"));
        journey.picture("sold");
        const auto left = Store(journey.folder.filePath("hotel.db"))
                              .cell("select pay - charge from card_sum where card_no = 'V80002'");
        QCOMPARE(left.toInt(), 785);
    }
};

QTEST_GUILESS_MAIN(ArticleSaleJourney)
#include "article_sale.moc"
