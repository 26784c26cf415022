#include "journeys/journey.h"

// A company pays later: what its guests leave is checked, covered by its transfers, and listed for its accountant.
class ReceivablesJourney : public QObject
{
    Q_OBJECT

    static bool open(Journey &journey, const QString &account)
    {
        if (!journey.click(journey.text("more")) || !journey.click(journey.text("ar_manage_model")) ||
            !journey.shows("801"))
            return false;
        journey.type(account + "\n");
        if (!journey.hides("802") || !journey.shows(account))
            return false;
        journey.key("Return");
        return journey.shows(journey.text("hexiao_lable"));
    }
    static bool confirm(Journey &journey)
    {
        if (!journey.shows(journey.text("yesLabel")))
            return false;
        journey.key("Return");
        return journey.hides(journey.text("yesLabel"));
    }
    // A guest owes 600.00 that somebody else will pay.
    static bool leaves(Journey &journey)
    {
        if (!journey.openFolio())
            return false;
        journey.key("Alt+E");
        if (!journey.goTo(journey.text("charge_code_colon")))
            return false;
        journey.type("1000\t1600\n\n");
        if (!journey.shows("1600.00 (1)"))
            return false;
        journey.key("Alt+O");
        if (!journey.click(journey.text("yesLabel")) || !journey.shows(journey.text("settle_owed")))
            return false;
        journey.key("Shift+Tab");
        journey.type("9500\t");
        return journey.shows("806"); // the account of the booking centre
    }
    static QString transferIn(const Journey &journey)
    {
        return journey.text("ar_weishenhe") == u"未审核" ? "银行转账" : "Bank Transfer";
    }
    static bool auditAll(Journey &journey)
    {
        journey.key("Ctrl+A");
        journey.key("Alt+H");
        return confirm(journey) && journey.hides(journey.text("ar_weishenhe"));
    }
    // The latest payment covers what is oldest, and half of the last one.
    static bool writeOff(Journey &journey)
    {
        if (!journey.click(transferIn(journey)))
            return false;
        journey.key("Alt+W");
        return journey.shows("2500.00") && journey.click(journey.text("ar_write_off_oldest"));
    }

private Q_SLOTS:
    void aCompanyPaysLater_data() { inTwoLanguages(); }
    void aCompanyPaysLater()
    {
        QFETCH(QString, language);
        Journey journey("receivables-" + language, language);
        QVERIFY(leaves(journey));
        journey.key("Tab");
        QVERIFY(journey.goTo(journey.text("ar_account")));
        journey.type("801");
        QVERIFY(journey.shows("青禾软件"));
        journey.picture("leaves");
        journey.type("\n\n\n");
        QVERIFY(journey.hides(journey.text("settle_owed")) && journey.shows("B8;"));

        QVERIFY(journey.click(journey.text("home")) && open(journey, "青禾"));
        QVERIFY(journey.shows("3480.00") && journey.shows("807"));
        // What is owed, and since when, is known whatever is listed.
        const auto since = Store(journey.folder.filePath("hotel.db"))
                               .cell("select date(min(biz_date)) from ar_account where accnt = '801'");
        QVERIFY(journey.click(journey.text("ar_by_month")) && journey.hides("807") && journey.shows(since.toString()));
        QVERIFY(journey.click(journey.text("ar_entries")) && journey.click("807"));
        // A chosen bill is what is paid.
        journey.key("Alt+O");
        QVERIFY(journey.goTo(journey.text("money_colon")));
        QCOMPARE(journey.texts().count("600.00"), 3); // beside its charge and its balance
        journey.key("Escape");
        QVERIFY(journey.hides(journey.text("money_colon")));
        QVERIFY(auditAll(journey));
        journey.key("Alt+O");
        QVERIFY(journey.goTo(journey.text("payment_colon")));
        journey.type("9320\t250000\n\n"); // without its point
        const auto question = journey.text("settle_unusual").replace("{0}", "250000.00").replace("{1}", "3480.00");
        QVERIFY(journey.waitsFor([&] { return !journey.texts().filter(question).isEmpty(); }));
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("yesLabel")));
        journey.type("2500");
        journey.picture("transfer");
        journey.type("\n\n");
        QVERIFY(journey.shows("980.00") && journey.shows(transferIn(journey)));
        journey.key("Ctrl+A");
        journey.key("Alt+H");
        QVERIFY(journey.waitsFor([&] { return !journey.texts().filter(" -2500.00").isEmpty(); })); // as it stands there
        QVERIFY(confirm(journey) && journey.hides(journey.text("ar_weishenhe")));

        QVERIFY(writeOff(journey));
        journey.picture("covers");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides("2500.00"));
        QVERIFY(journey.shows("500.00"));
        journey.picture("written-off");
        journey.key("Alt+Y");
        QVERIFY(journey.shows("2500.00"));
        journey.picture("history");
        QVERIFY(journey.click(journey.text("cancel_hex")) && confirm(journey));
        QVERIFY(journey.shows(journey.text("no_hex_note")) && journey.click(journey.text("okLabel")));
        journey.key("Alt+W"); // of several payments, one is chosen first
        QVERIFY(journey.shows(journey.text("ar_write_off_choose")));
        journey.key("Space");
        QVERIFY(journey.hides(journey.text("ar_write_off_choose")));
        journey.key("Escape");
        QVERIFY(writeOff(journey));
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides("2500.00"));

        journey.key("Ctrl+A");
        journey.key("Alt+F");
        QVERIFY(journey.shows(journey.text("bill_define")));
        QVERIFY(journey.click(journey.text("okLabel")));
        QTRY_COMPARE(journey.prints().size(), 1);
        QVERIFY(journey.saysPrinted());
        // Its lines can be corrected.
        journey.key("Alt+F");
        QVERIFY(journey.click(journey.text("preview")) && journey.click(journey.text("bill_edit")));
        QVERIFY(journey.shows("500.00"));
        journey.picture("correcting");
    }

    // The card was charged when the terminal lost its line; a colleague takes a transfer meanwhile.
    void whatWasPaidIsntAskedForAgain()
    {
        Journey journey("receivables-late");
        QVERIFY(journey.logIn("zhou") && open(journey, "青禾"));
        QVERIFY(journey.tellDevice("301", "lose"));
        journey.key("Alt+O");
        QVERIFY(journey.goTo(journey.text("money_colon")));
        journey.type("880\n\n");
        QVERIFY(journey.click(journey.text("card_as_usual")));
        const auto payment = journey.text("payment_of").replace("{0}", "880.00");
        QVERIFY(journey.waitsFor([&] { return !journey.texts().filter(payment).isEmpty(); }));
        QVERIFY(journey.tellDevice("301", "works"));
        QVERIFY(journey.shows("2000.00"));
        Store hotel(journey.folder.filePath("hotel.db"));
        hotel.run("insert into ar_account(accnt, ta_code, pay) values (801, '9000', '500.00')");
        QTest::qWait(1100); // keys of before pay nothing
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("settle_changed")) && journey.shows("1500.00"));
        journey.picture("rest");
        QCOMPARE(hotel.cell("select count(*) from ar_account where accnt = 801 and ta_code = '9100'").toInt(), 1);

        // The payment was too much, and the card gets the rest back.
        journey.key("Escape");
        QVERIFY(journey.hides(journey.text("settle_changed")));
        journey.key("Alt+J");
        QVERIFY(journey.goTo(journey.text("code")));
        journey.type("9100\t-800\tmeant 80\t");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.click(journey.text("card_back_now")));
        QTRY_COMPARE(hotel.cell("select reason from ar_account where accnt = 801 and pay = '-800.00'"), "meant 80");

        // Who pays a chosen bill doesn't pay what a colleague posts meanwhile.
        QVERIFY(journey.shows("2300.00") && journey.click("302"));
        journey.key("Alt+O");
        QVERIFY(journey.goTo(journey.text("money_colon")));
        hotel.run("insert into ar_account(accnt, ta_code, charge) values (801, '1000', '500.00')");
        QTest::qWait(1100); // keys of before pay nothing
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("settle_changed")) && journey.shows("2800.00"));
        QCOMPARE(journey.texts().count("1000.00"), 7); // beside the charge and the balance of three bills
    }

    void aStoppedAccountTakesNothing()
    {
        Journey journey("receivables-stopped");
        QVERIFY(leaves(journey));
        Store(journey.folder.filePath("hotel.db")).run("update ar_master set sta = 'O' where id = 806");
        journey.type("\n\n\n");
        const auto isRefused = [&] { return !journey.texts().filter("This AR account is inactive: 806").isEmpty(); };
        QVERIFY(journey.waitsFor(isRefused));
        journey.picture("refused");
        journey.key("Escape");
        QVERIFY(journey.click(journey.text("home")) && journey.click(journey.text("more")) &&
                journey.click(journey.text("ar_manage_model")));
        QVERIFY(journey.shows("801") && journey.click(journey.text("stop_use")) && journey.click("四季旅行社"));
        QVERIFY(journey.click(journey.text("ar_open")) && journey.shows(journey.text("ar_post")));
        journey.key("Alt+E");
        QVERIFY(journey.shows(journey.text("key_refused").replace("{0}", journey.text("ar_post"))));
        journey.picture("stopped");
    }

    // Who begins to change an account and thinks better of it finds the next one, and not that one still.
    void theNextAccountIsTheOneThatIsChanged()
    {
        Journey journey("receivables-next");
        QVERIFY(journey.logIn("zhou"));
        const auto open = [&](const QString &company) {
            return journey.click(journey.text("home")) && journey.click(journey.text("more")) &&
                   journey.click(journey.text("ar_manage_model")) && journey.click(company) &&
                   journey.click(journey.text("ar_open")) && journey.click(journey.text("ar_step1_title")) &&
                   journey.click(journey.text("modify_label")) && journey.shows(journey.text("save"));
        };
        QVERIFY(open("青禾软件"));
        QVERIFY(open("北岸机械"));
        QVERIFY(journey.shows("AR-2"));
        QVERIFY(!journey.texts().contains("青禾软件"));

        // It pays next as its record says.
        QVERIFY(journey.goTo(journey.text("payment_colon")));
        journey.type("9000\t");
        QVERIFY(journey.click(journey.text("save")) && journey.hides(journey.text("save")));
        QVERIFY(journey.click(journey.text("account")));
        journey.key("Alt+O");
        QVERIFY(journey.goTo(journey.text("money_colon")));
        journey.type("20\n\n");
        QVERIFY(journey.shows("7180.00"));
        QCOMPARE(Store(journey.folder.filePath("hotel.db")).cell("select ta_code from ar_account where pay = '20.00'"),
                 "9000");
    }
};

QTEST_GUILESS_MAIN(ReceivablesJourney)
#include "receivables.moc"
