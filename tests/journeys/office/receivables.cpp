#include "journeys/journey.h"

// A company's receivable account: bills are approved, matched with payments, and listed in a statement.
class ReceivablesJourney : public QObject
{
    Q_OBJECT

    static bool openReceivableAccount(Journey &journey, const QString &account)
    {
        if (!journey.click(journey.uiText("more")) || !journey.click(journey.uiText("ar_manage_model")) ||
            !journey.waitForText("801"))
            return false;
        journey.type(account + "\n");
        if (!journey.waitForTextGone("802") || !journey.waitForText(account))
            return false;
        journey.pressKey("Return");
        return journey.waitForText(journey.uiText("hexiao_lable"));
    }
    static bool confirmDialog(Journey &journey)
    {
        if (!journey.waitForText(journey.uiText("yesLabel")))
            return false;
        journey.pressKey("Return");
        return journey.waitForTextGone(journey.uiText("yesLabel"));
    }
    // A guest checks out and leaves 600.00 to be paid by another account.
    static bool startCheckOutToReceivable(Journey &journey)
    {
        if (!journey.logInAndOpenFolio())
            return false;
        journey.pressKey("Alt+E");
        if (!journey.focusField(journey.uiText("charge_code_colon")))
            return false;
        journey.type("1000\t1600\n\n");
        if (!journey.waitForText("1600.00 (1)"))
            return false;
        journey.pressKey("Alt+O");
        if (!journey.click(journey.uiText("yesLabel")) || !journey.waitForText(journey.uiText("settle_owed")))
            return false;
        journey.pressKey("Shift+Tab");
        journey.type("9500\t");
        return journey.waitForText("806"); // the account of the booking centre
    }
    static QString bankTransferLabel(const Journey &journey)
    {
        return journey.language == u"zh_CN" ? "银行转账" : "Bank Transfer";
    }
    static bool approveAllEntries(Journey &journey)
    {
        journey.pressKey("Ctrl+A");
        journey.pressKey("Alt+H");
        return confirmDialog(journey) && journey.waitForTextGone(journey.uiText("ar_weishenhe"));
    }
    // Matches the latest payment with the oldest entries. The payment covers only a half of the last matched entry.
    static bool matchLatestPayment(Journey &journey)
    {
        if (!journey.click(bankTransferLabel(journey)))
            return false;
        journey.pressKey("Alt+W");
        return journey.waitForText("2500.00") && journey.click(journey.uiText("ar_write_off_oldest"));
    }

private Q_SLOTS:
    void companyPaysApprovedEntries_data() { addLanguageRows(); }
    void companyPaysApprovedEntries()
    {
        QFETCH(QString, language);
        Journey journey("receivables-" + language, language);
        QVERIFY(startCheckOutToReceivable(journey));
        journey.pressKey("Tab");
        QVERIFY(journey.focusField(journey.uiText("ar_account")));
        const QString company = language == u"zh_CN" ? "青禾软件" : "Green Grain Software";
        journey.type(company.first(4));
        QVERIFY(journey.waitForText("801") && journey.waitForText(company));
        journey.takeScreenshot("leaves");
        journey.type("\n\n\n");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_owed")) && journey.waitForText("B8;"));

        QVERIFY(journey.click(journey.uiText("home")) && openReceivableAccount(journey, "青禾"));
        QVERIFY(journey.waitForText("3480.00") && journey.waitForText("807"));
        // The screen always shows the balance of the account and the date of its oldest entry, no matter which entries
        // are listed.
        const auto oldestDate = HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                                    .queryValue("select date(min(biz_date)) from ar_account where accnt = '801'");
        QVERIFY(journey.click(journey.uiText("ar_by_month")) && journey.waitForTextGone("807") &&
                journey.waitForText(oldestDate.toString()));
        QVERIFY(journey.click(journey.uiText("ar_entries")) && journey.click("807"));
        // The payment applies to the selected bill.
        journey.pressKey("Alt+O");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        // The payment, the charge and the balance of the bill have the same amount.
        QCOMPARE(journey.visibleTexts().count("600.00"), 3);
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(journey.uiText("money_colon")));
        QVERIFY(approveAllEntries(journey));
        journey.pressKey("Alt+O");
        QVERIFY(journey.focusField(journey.uiText("payment_colon")));
        journey.type("9320\t250000\n\n"); // 2500.00, typed without the decimal point
        const auto unusualAmountQuestion =
            journey.uiText("settle_unusual").replace("{0}", "250000.00").replace("{1}", "3480.00");
        QVERIFY(journey.waitUntil([&] { return !journey.visibleTexts().filter(unusualAmountQuestion).isEmpty(); }));
        journey.pressKey("Return");
        QVERIFY(journey.waitForTextGone(journey.uiText("yesLabel")));
        journey.type("2500");
        journey.takeScreenshot("transfer");
        journey.type("\n\n");
        QVERIFY(journey.waitForText("980.00") && journey.waitForText(bankTransferLabel(journey)));
        journey.pressKey("Ctrl+A");
        journey.pressKey("Alt+H");
        QVERIFY(journey.waitUntil(
            // The payment is displayed as a negative amount.
            [&] { return !journey.visibleTexts().filter(" -2500.00").isEmpty(); }));
        QVERIFY(confirmDialog(journey) && journey.waitForTextGone(journey.uiText("ar_weishenhe")));

        QVERIFY(matchLatestPayment(journey));
        journey.takeScreenshot("covers");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForTextGone("2500.00"));
        QVERIFY(journey.waitForText("500.00"));
        journey.takeScreenshot("written-off");
        journey.pressKey("Alt+Y");
        QVERIFY(journey.waitForText("2500.00"));
        journey.takeScreenshot("history");
        QVERIFY(journey.click(journey.uiText("cancel_hex")) && confirmDialog(journey));
        QVERIFY(journey.waitForText(journey.uiText("no_hex_note")) && journey.click(journey.uiText("okLabel")));
        journey.pressKey("Alt+W"); // if there are several payments, one must be selected first
        QVERIFY(journey.waitForText(journey.uiText("ar_write_off_choose")));
        journey.pressKey("Space");
        QVERIFY(journey.waitForTextGone(journey.uiText("ar_write_off_choose")));
        journey.pressKey("Escape");
        QVERIFY(matchLatestPayment(journey));
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForTextGone("2500.00"));

        journey.pressKey("Ctrl+A");
        journey.pressKey("Alt+F");
        QVERIFY(journey.waitForText(journey.uiText("bill_define")));
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QTRY_COMPARE(journey.printedFiles().size(), 1);
        QVERIFY(journey.waitForPrintConfirmation());
        journey.pressKey("Alt+F");
        QVERIFY(journey.click(journey.uiText("preview")) && journey.click(journey.uiText("bill_edit")));
        QVERIFY(journey.waitForText("500.00"));
        journey.takeScreenshot("correcting");
    }

    // A part of the amount is paid with a held amount, which closes the window. The result of the rest is unknown.
    void unknownResultOfRestIsShown()
    {
        Journey journey("receivables-rest");
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("insert into accredit(accnt, accnt_type, ta_code, amount) values (801, 'A', '9120', 200)");
        QVERIFY(journey.logIn("zhou") && openReceivableAccount(journey, "青禾"));
        journey.pressKey("Alt+O");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.type("880\n\n");
        QVERIFY(journey.click(journey.uiText("card_held_first")));
        journey.pressKey("Space");
        QVERIFY(journey.click(journey.uiText("settle_take")) && journey.click(journey.uiText("card_as_usual")));
        QVERIFY(journey.waitForText("680.00") && journey.setDeviceBehaviour(IntSocketUtil::POS301, "lose"));
        QVERIFY(journey.click(journey.uiText("card_as_usual")));
        const auto restText = journey.uiText("payment_of").replace("{0}", "680.00");
        QVERIFY(journey.waitUntil([&] { return !journey.visibleTexts().filter(restText).isEmpty(); }));
    }

    // The terminal's reply is lost. Meanwhile a colleague posts another payment, so the balance changes.
    void lostTerminalReplyDoesNotChargeTwice()
    {
        Journey journey("receivables-late");
        QVERIFY(journey.logIn("zhou") && openReceivableAccount(journey, "青禾"));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "lose"));
        journey.pressKey("Alt+O");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.type("880\n\n");
        QVERIFY(journey.click(journey.uiText("card_as_usual")));
        const auto paymentText = journey.uiText("payment_of").replace("{0}", "880.00");
        QVERIFY(journey.waitUntil([&] { return !journey.visibleTexts().filter(paymentText).isEmpty(); }));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::POS301, "works"));
        QVERIFY(journey.waitForText("2000.00"));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("insert into ar_account(accnt, ta_code, pay) values (801, '9000', '500.00')");
        QTest::qWait(1100); // the first keys after a message are ignored
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText("settle_changed")) && journey.waitForText("1500.00"));
        journey.takeScreenshot("rest");
        QCOMPARE(hotel.queryValue("select count(*) from ar_account where accnt = 801 and ta_code = '9100'").toInt(), 1);

        // The payment was too high, and the difference is refunded to the card.
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(journey.uiText("settle_changed")));
        journey.pressKey("Alt+J");
        QVERIFY(journey.focusField(journey.uiText("code")));
        journey.type("9100\t-800\tmeant 80\t");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.click(journey.uiText("card_back_now")));
        QTRY_COMPARE(hotel.queryValue("select reason from ar_account where accnt = 801 and pay = '-800.00'"),
                     "meant 80");

        // A payment for a selected bill doesn't include charges that a colleague posts meanwhile.
        QVERIFY(journey.waitForText("2300.00") && journey.click("302"));
        journey.pressKey("Alt+O");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        hotel.run("insert into ar_account(accnt, ta_code, charge) values (801, '1000', '500.00')");
        QTest::qWait(1100); // the first keys in a new dialog are ignored
        journey.type("\n\n");
        QVERIFY(journey.waitForText(journey.uiText("settle_changed")) && journey.waitForText("2800.00"));
        // The amount appears once in the dialog, and twice for each of three bills: as its charge and as its balance.
        QCOMPARE(journey.visibleTexts().count("1000.00"), 7);
    }

    void suspendedAccountRefusesCharges()
    {
        Journey journey("receivables-stopped");
        QVERIFY(startCheckOutToReceivable(journey));
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("update ar_master set sta = 'O' where id = 806");
        journey.type("\n\n\n");
        const auto isChargeRefused = [&] {
            return !journey.visibleTexts().filter("This AR account is inactive: 806").isEmpty();
        };
        QVERIFY(journey.waitUntil(isChargeRefused));
        journey.takeScreenshot("refused");
        journey.pressKey("Escape");
        QVERIFY(journey.click(journey.uiText("home")) && journey.click(journey.uiText("more")) &&
                journey.click(journey.uiText("ar_manage_model")));
        QVERIFY(journey.waitForText("801") && journey.click(journey.uiText("stop_use")) && journey.click("四季旅行社"));
        QVERIFY(journey.click(journey.uiText("ar_open")) && journey.waitForText(journey.uiText("ar_post")));
        journey.pressKey("Alt+E");
        QVERIFY(journey.waitForText(journey.uiText("key_refused").replace("{0}", journey.uiText("ar_post"))));
        journey.takeScreenshot("stopped");
    }

    void changesOfColleagueAreNotOverwritten()
    {
        Journey journey("receivables-colleague");
        QVERIFY(journey.logIn("zhou") && openReceivableAccount(journey, "青禾"));
        QVERIFY(journey.click(journey.uiText("more")) && journey.click(journey.uiText("ar_allow")) &&
                journey.waitForText(journey.uiText("ar_allow_hint")));
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run("update ar_account_sub set ta_codes = '1000' where accnt = 801");
        journey.type("2000\t");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.click(journey.uiText("noLabel")));
        QVERIFY(journey.waitForText("1000")); // the form now shows the colleague's choice
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForTextGone(journey.uiText("ar_allow_hint")));
        QCOMPARE(hotel.queryValue("select ta_codes from ar_account_sub where accnt = 801"), "1000");

        QVERIFY(journey.click("302"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("okLabel")));
        hotel.run("update ar_account set ta_remark = 'disputed' where accnt = 801 and rmno = 302");
        journey.type("paid");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.click(journey.uiText("noLabel")));
        QVERIFY(journey.waitForText("disputed"));
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForTextGone(journey.uiText("okLabel")));
        QCOMPARE(hotel.queryValue("select ta_remark from ar_account where accnt = 801 and rmno = 302"), "disputed");
    }

    void editAfterCancelChangesSelectedAccount()
    {
        Journey journey("receivables-next");
        QVERIFY(journey.logIn("zhou"));
        const auto openCompanyAccount = [&](const QString &company) {
            return journey.click(journey.uiText("home")) && journey.click(journey.uiText("more")) &&
                   journey.click(journey.uiText("ar_manage_model")) && journey.click(company) &&
                   journey.click(journey.uiText("ar_open")) && journey.click(journey.uiText("ar_step1_title")) &&
                   journey.click(journey.uiText("modify_label")) && journey.waitForText(journey.uiText("save"));
        };
        QVERIFY(openCompanyAccount("Green Grain Software"));
        QVERIFY(openCompanyAccount("North Shore Machinery"));
        QVERIFY(journey.waitForText("AR-2"));
        QVERIFY(!journey.visibleTexts().contains("青禾软件"));

        // The next payment uses the payment method of the account.
        QVERIFY(journey.focusField(journey.uiText("payment_colon")));
        journey.type("9000\t");
        QVERIFY(journey.click(journey.uiText("save")) && journey.waitForTextGone(journey.uiText("save")));
        QVERIFY(journey.click(journey.uiText("account")));
        journey.pressKey("Alt+O");
        QVERIFY(journey.focusField(journey.uiText("money_colon")));
        journey.type("20\n\n");
        QVERIFY(journey.waitForText("7180.00"));
        QCOMPARE(HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                     .queryValue("select ta_code from ar_account where pay = '20.00'"),
                 "9000");
    }
};

QTEST_GUILESS_MAIN(ReceivablesJourney)
#include "receivables.moc"
