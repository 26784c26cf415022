#include "journey.h"

class ArticleSaleJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void saleIsPaidWithTwoPaymentMethods_data() { addLanguageRows(); }
    void saleIsPaidWithTwoPaymentMethods()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("article-sale-" + language, language, Journey::Registered, {"--set", "account/ta_no_mode=F"});
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F9");
        QVERIFY(journey.waitForText(journey.uiText("sale_new")));

        journey.pressKey("Alt+N");
        journey.type("2020\tW01\t2\nW02\t1\nW03\t4\n");
        QVERIFY(journey.waitForText("78.00"));
        journey.type("W01\t3\n\n\n"); // the last Enter opens the payment too early
        QVERIFY(journey.waitForText(journey.uiText("sale_twice")));
        QVERIFY(journey.focusField(journey.uiText("folio_item")));
        journey.pressKey("Delete");
        QVERIFY(journey.click("4")); // the quantity is one too high
        journey.type("3\n");
        QVERIFY(journey.waitForText("63.00"));
        journey.takeScreenshot("articles");
        journey.type("\n20\n"); // no further article, and 20.00 are paid in cash
        QVERIFY(journey.waitForText("43.00"));
        journey.pressKey("Shift+Tab");
        journey.type("9100\t");
        journey.takeScreenshot("rest");
        journey.type("\n");
        QVERIFY(journey.waitForText(journey.uiText("card_as_usual")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("sale_pay")));
        QVERIFY(journey.waitForText("****2222 700000"));
        journey.takeScreenshot("sold");

        // An additional Enter starts the next sale and doesn't affect the last one.
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("sale_pay")));
        QVERIFY(journey.click(journey.uiText("cancelLabel")));

        // The customer asks for the receipt, and then for a refund.
        journey.type("\t\n");
        QVERIFY(journey.waitForText(journey.uiText("bills_print_choise")));
        journey.takeScreenshot("print");
        journey.type("\n\n\n");
        QVERIFY(journey.waitForPrintConfirmation());
        QVERIFY(!journey.printedFiles().isEmpty());
        QVERIFY(journey.click(journey.uiText("sale_undo")));
        QVERIFY(journey.waitForText(journey.uiText("yesLabel")));
        journey.takeScreenshot("undo");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("revoCheck_info1").replace("{0}", "1")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("card_back_now")));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone("45.00"));
        journey.takeScreenshot("undone");

        // If the shift is closed, a message appears as soon as a new sale is begun.
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db")).run("delete from open_cashier");
        journey.pressKey("Alt+N");
        QVERIFY(journey.waitForText(journey.uiText("books_are_closed")));
    }

    // The connection to the terminal is lost after the card was charged.
    void nextSaleWaitsForPendingCardPayment()
    {
        Journey journey("sale-unknown");
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F9");
        QVERIFY(journey.waitForText(journey.uiText("sale_new")));
        journey.pressKey("Alt+N");
        journey.type("2020\tW01\t2\n\n");
        journey.pressKey("Shift+Tab");
        journey.type("9100\t\n");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "lose"));
        QVERIFY(journey.click(journey.uiText("card_as_usual")));
        QVERIFY(journey.click(journey.uiText("okLabel")));
        journey.pressKey("Alt+N");
        QVERIFY(journey.waitForText(journey.uiText("card_unknown_wait")));
        journey.pressKey("Return");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "works"));
        QVERIFY(journey.waitForTextGone(journey.uiText("sale_pay")));
        QVERIFY(journey.waitForText("****2222 700000"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(hotel
                     .queryValue(
                         "select total(charge) || '/' || total(pay) from account where accnt = 10091 and close_id > 0")
                     .toString(),
                 "10.0/10.0");
    }

    void powerFailureDoesNotChargeCardTwice_data()
    {
        QTest::addColumn<QString>("terminalState");
        QTest::addColumn<QString>("nextQuantity");
        QTest::addColumn<QString>("message");
        QTest::addColumn<QString>("expectedSums");
        QTest::addRow("before the reply of the terminal") << "lose"
                                                          << "2"
                                                          << "card_unsold_alike"
                                                          << "0.0/10.0";
        QTest::addRow("before the reply of the hotel") << "works"
                                                       << "2"
                                                       << "underway_arrived"
                                                       << "10.0/10.0";
        QTest::addRow("before a refund") << "lose"
                                         << "-2"
                                         << "card_back"
                                         << "0.0/10.0";
    }
    void powerFailureDoesNotChargeCardTwice()
    {
        QFETCH(QString, terminalState);
        QFETCH(QString, nextQuantity);
        QFETCH(QString, message);
        QFETCH(QString, expectedSums);
        Journey journey("sale-power-" + message);
        const auto sellArticles = [&](const QString &count) {
            journey.pressKey("F9");
            if (!journey.waitForText(journey.uiText("sale_new")))
                return false;
            journey.pressKey("Alt+N");
            journey.type("2020\tW01\t" + count + "\n\n");
            journey.pressKey("Shift+Tab");
            journey.type("9100\t\n");
            return true;
        };
        const auto isSalePosted = [&] {
            return HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                       .queryValue("select total(charge) || '/' || total(pay) from account where accnt = 10091") ==
                   expectedSums;
        };
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, terminalState) && journey.logIn("zhou") &&
                sellArticles("2"));
        journey.sendHotelCommand("trouble?call=updateBusinessCheckOutMivo&kind=stall");
        QVERIFY(journey.click(journey.uiText("card_as_usual")));
        QVERIFY(terminalState == "lose" ? journey.waitForText(journey.uiText("okLabel"))
                                        : journey.waitUntil(isSalePosted));
        journey.restart();
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "works") && journey.logIn("zhou"));
        QVERIFY(journey.waitUntil(isSalePosted) && sellArticles(nextQuantity));
        const auto endOfMessage = journey.uiText(message).section("{1}", -1);
        QVERIFY(journey.waitUntil([&] { return !journey.visibleTexts().filter(endOfMessage).isEmpty(); }));
        journey.takeScreenshot("told");
        QVERIFY(!journey.visibleTexts().contains(journey.uiText("card_as_usual")) && isSalePosted());
    }

    // A sale of two bottles of water never reached the server. The next customer buys three.
    void undeliveredSaleDoesNotBlockNextSale()
    {
        Journey journey("sale-lost");
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F9");
        QVERIFY(journey.waitForText(journey.uiText("sale_new")));
        journey.sendHotelCommand("trouble?call=updateBusinessCheckOutMivo&kind=lost");
        journey.pressKey("Alt+N");
        journey.type("2020\tW01\t2\n\n\n");
        QVERIFY(journey.waitForText(journey.uiText("underway_look")));
        QVERIFY(journey.click(journey.uiText("close_label")) &&
                journey.waitForTextGone(journey.uiText("underway_look")));
        journey.pressKey("Alt+N");
        QVERIFY(journey.click(journey.uiText("yesLabel")) && journey.waitForTextGone("￥10.00"));
        journey.type("2020\tW01\t3\n\n");
        // Meanwhile a colleague takes a deposit with the voucher number that is displayed here.
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update account set ta_no = ? where id = 1", {QDate::currentDate().toString("yyMMdd0001")});
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("sale_pay")));
        QTRY_COMPARE(
            hotel
                .queryValue("select total(charge) || '/' || total(pay) || ' ' || substr(max(ta_no), 7) from account "
                            "where accnt = 10091 and close_id > 0")
                .toString(),
            "15.0/15.0 0002");
    }

    // The article code is wrong, the server rejects the sale, and the member's card requires a password.
    void refusedSaleCanBeCorrected_data()
    {
        QTest::addColumn<QString>("usesPaymentPassword");
        QTest::addColumn<QString>("prompt");
        QTest::addColumn<QString>("password");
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
    void refusedSaleCanBeCorrected()
    {
        QFETCH(QString, usesPaymentPassword);
        QFETCH(QString, prompt);
        QFETCH(QString, password);
        QFETCH(QString, refusal);
        const QString language = QTest::currentDataTag();
        Journey journey("bar-" + language, language);
        journey.setHotelOption("member/use_pay_code_validate", usesPaymentPassword);
        QVERIFY(journey.logIn("zhou"));
        journey.pressKey("F9");
        QVERIFY(journey.waitForText(journey.uiText("sale_new")));
        journey.sendHotelCommand("trouble?call=findSysExtraId&kind=fail"); // the voucher number isn't available yet
        journey.pressKey("Alt+N");
        journey.type("2020\tW99\t");
        QVERIFY(journey.waitForUnknownCodeMessage("W99"));
        journey.type("W01\t2\n");
        QVERIFY(journey.waitForText("￥10.00"));
        QVERIFY(journey.waitForTextGone("W04")); // the list of articles has closed, so it doesn't cover the payment
        journey.sendHotelCommand("trouble?call=updateBusinessCheckOutMivo&kind=refuse");
        journey.type("\n\n");
        QVERIFY(journey.waitForText(refusal));
        journey.pressKey("Return");
        QVERIFY(journey.click("2"));
        journey.type("3\n");
        QVERIFY(journey.waitForText("￥15.00"));

        // The payment method is cash, so searching for a member opens the account of the card instead of paying with
        // it.
        journey.pressKey("Ctrl+K");
        QVERIFY(journey.waitForText(journey.uiText("list_mem_account_label")));
        journey.pressKey("Escape");
        QVERIFY(journey.focusField(journey.uiText("payment_colon")));
        journey.type("94");
        QVERIFY(journey.waitForTextGone("9100"));
        journey.type("00\t\t13900020002\t"); // this member has two cards, of which one has a balance
        QVERIFY(journey.waitForText("V80002"));
        QVERIFY(journey.waitForTextGone("V80005"));
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText(prompt)));
        journey.type("1\n");
        QVERIFY(journey.waitForText(journey.uiText("password_error")));
        journey.takeScreenshot("member");
        journey.pressKey("Escape");
        QVERIFY(journey.click(journey.uiText("sale_pay")));
        QVERIFY(journey.waitForText(journey.uiText(prompt)));
        journey.sendHotelCommand("trouble?call=updateBusinessCheckOutMivo&kind=refuse");
        journey.type(password + '\n');
        QVERIFY(journey.waitForText(refusal));
        journey.pressKey("Return");
        journey.type("4\t"); // the card pays only a part at first
        QVERIFY(journey.waitForText("4.00") && journey.focusField(journey.uiText("money_colon")));
        journey.type("15\t");
        QVERIFY(journey.click(journey.uiText("sale_pay")) && journey.waitForText(journey.uiText(prompt)));
        journey.type(password + '\n');
        QVERIFY(journey.waitForTextGone(journey.uiText("sale_pay")));
        QVERIFY(journey.waitForText("15.00"));
        journey.takeScreenshot("sold");
        const auto cardBalance = HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                                     .queryValue("select pay - charge from card_sum where card_no = 'V80002'");
        QCOMPARE(cardBalance.toInt(), 785);
    }
};

QTEST_GUILESS_MAIN(ArticleSaleJourney)
#include "article_sale.moc"
