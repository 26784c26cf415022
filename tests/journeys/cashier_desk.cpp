#include "journey.h"

// What a cashier looks up and writes down.
class CashierDeskJourney : public QObject
{
    Q_OBJECT

    static bool menu(Journey &journey, const QString &entry)
    {
        return journey.click(journey.text("more")) && journey.click(journey.text(entry));
    }

private Q_SLOTS:
    // A guest who arrived today wants an invoice, and the accountant looks for it.
    void anInvoiceIsFoundByItsNumber()
    {
        Journey journey("invoice");
        QVERIFY(journey.openFolio());
        journey.key("Alt+E");
        QVERIFY(journey.goTo(journey.text("charge_code_colon")));
        journey.type("1000\t12o0");
        QTest::qWait(1100);
        journey.type("\n\n");
        QVERIFY(journey.shows(journey.text("amount_again").replace("{0}", "2"))); // and nothing is posted
        QTest::qWait(1100);
        journey.type("1200\n\n");
        QVERIFY(journey.shows("1200.00 (1)"));
        journey.key("Alt+5");
        QVERIFY(journey.click(journey.text("invoice")));
        QVERIFY(journey.shows(journey.text("invoice_new")));
        for (const auto &[number, amount] : {std::pair("10070001", "700"), std::pair("10070002", "500")}) {
            journey.key("Alt+N");
            // Faster than the program, to the button after the remark.
            journey.type(QStringLiteral("\n%1\nsum\n%2\n\n\n\t\n").arg(number, amount));
            QVERIFY(journey.shows(number));
            QVERIFY(journey.hides(journey.text("invoice_rest")));
        }
        journey.picture("register");
        journey.type("10070002\n");
        QVERIFY(journey.hides("10070001"));
        QVERIFY(journey.shows("500.00"));
        journey.picture("found");
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("invoice_rest")));
        // A colleague writes a remark meanwhile.
        Store books(journey.folder.filePath("hotel.db"));
        books.run("update receipt set remark = 'paper'");
        journey.type("499");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides(journey.text("okLabel")));
        QCOMPARE(books.cell("select r.remark || l.amount from receipt r join receipt_line l on l.receipt_id = r.id "
                            "where l.receipt_no = '10070002'"),
                 "paper499");
        QVERIFY(journey.click("499.00") && journey.click(journey.text("modify_label")));
        QVERIFY(journey.shows(journey.text("invoice_rest")));
        journey.type("500.01");
        QVERIFY(journey.click(journey.text("okLabel")));
        QVERIFY(journey.shows(journey.text("dax_invoice_amount_notallowed")));
        journey.picture("too-much");
        journey.key("Escape");
        QVERIFY(journey.click(journey.text("delete_label")));
        QVERIFY(journey.click(journey.text("yesLabel")));
        QVERIFY(journey.hides("499.00"));
    }

    // The tax office's interface gives the number; the register knows it then.
    void whatWasSettledIsInvoiced_data() { inTwoLanguages(); }
    void whatWasSettledIsInvoiced()
    {
        QFETCH(QString, language);
        Journey journey("invoice-request-" + language, language);
        Store(journey.folder.filePath("hotel.db"))
            .run("insert into account(accnt, rmno, ta_code, arrange_code, charge, close_flag, close_id) "
                 "select id, rmno, '1000', '10', 439, 'B', 77 from master_base where rmno = '807' and sta = 'I'");
        QVERIFY(journey.openFolio());
        QVERIFY(journey.click(journey.text("invoice")));
        QVERIFY(journey.goTo(journey.text("j_acc_no_vy_bill_list")));
        journey.key("Down");
        QVERIFY(journey.shows("439.00"));
        journey.picture("settlements");
        journey.type("77\t");
        QVERIFY(journey.goTo(journey.text("look_up_vy_bill_list")));
        journey.type("O'Neill & Sons");
        journey.picture("entry");
        QVERIFY(journey.click(journey.text("okLabel")));
        QVERIFY(journey.shows(journey.text("invoice_sent")));
        journey.type("\n");
        journey.key("Alt+5");
        QVERIFY(journey.click(journey.text("invoice")));
        QVERIFY(journey.shows("O'Neill & Sons"));
        QVERIFY(journey.shows("439.00"));
    }

    void aBillOfTheRestaurantIsInvoicedOnce()
    {
        Journey journey("outlet-invoice", "zh_CN");
        QVERIFY(journey.logIn("zhou"));
        for (const auto &answer : {journey.text("invoice_sent"), QString("该结账单已开票：R0001")}) {
            QVERIFY(menu(journey, "outlet_invoice"));
            QVERIFY(journey.goTo(journey.text("bill_nono_vy_bill_list")));
            journey.type("R0001\t");
            QVERIFY(journey.goTo(journey.text("look_up_vy_bill_list")));
            journey.type("青禾软件");
            journey.picture("entry");
            QVERIFY(journey.click(journey.text("okLabel")));
            QVERIFY(journey.shows(answer));
            journey.type("\n");
        }
    }

    void aPaymentOfLastWeekIsFound_data() { inTwoLanguages(); }
    void aPaymentOfLastWeekIsFound()
    {
        QFETCH(QString, language);
        Journey journey("front-query-" + language, language);
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(menu(journey, "stage_findacc_model"));
        QVERIFY(journey.shows(journey.text("front_query_open")));
        journey.key("Return");
        QVERIFY(journey.goTo(journey.text("front_query_from")));
        journey.type(QDate::currentDate().addDays(-7).toString("yyyyMMdd"));
        QVERIFY(journey.goTo(journey.text("front_query_pay_from")));
        journey.type("500\t500");
        journey.picture("conditions");
        journey.type("\n");
        QVERIFY(journey.shows("500.00"));
        journey.picture("lines");
        // The folio may be another guest's: the search goes on where it was.
        for (int guest = 0; guest < 2; ++guest) {
            journey.key("Down");
            journey.key("Return");
            QVERIFY(journey.shows(journey.text("folio_post")));
            journey.key("Escape");
            QVERIFY(journey.shows(journey.text("front_query_open")));
        }
        QVERIFY(journey.click(journey.text("front_query_outlets")));
        QVERIFY(journey.shows(journey.text("reset_label")));
        QVERIFY(journey.click(journey.text("search_label")));
        QVERIFY(journey.shows("128.00"));
        QVERIFY(journey.click("B0001")); // which went on a room
        QVERIFY(journey.hides("128.00"));
        journey.picture("outlets");
        journey.key("Tab");
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("front_query_posted")));
        QVERIFY(journey.shows(journey.text("front_query_open")));
        journey.picture("posted");
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("folio_post")));
    }

    // The hotel's server was away when a phone paid.
    void aLostPaymentIsPosted()
    {
        Journey journey("scan-log", "zh_CN");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(menu(journey, "menu_phone_payments"));
        journey.picture("empty");
        QVERIFY(journey.goTo(journey.text("scan_log_from")));
        journey.key("Shift+Tab");
        journey.key("Down");
        QVERIFY(journey.click(journey.text("search_label")));
        QVERIFY(journey.shows("188.00"));
        journey.picture("listed");
        // Nobody knows whether it went well, and nothing is said about it later.
        journey.tellHotel("trouble?call=listScanPayLogDto&kind=fail");
        QVERIFY(journey.click(journey.text("scan_log_mend")));
        QVERIFY(journey.shows("Trouble, as ordered"));
        journey.type("\n");
        QVERIFY(journey.click(journey.text("search_label")));
        QVERIFY(journey.shows(journey.text("list_nothing_found")));
        QVERIFY(!journey.texts().contains(journey.text("scan_log_posted")));
        journey.key("Shift+Tab");
        QVERIFY(journey.goTo(journey.text("status")));
        journey.key("Down");
        QVERIFY(journey.click(journey.text("search_label")));
        QVERIFY(journey.shows("50.00"));
        QVERIFY(journey.click(journey.text("scan_log_mend")));
        QVERIFY(journey.shows(journey.text("scan_log_mended")));
        journey.picture("mended");
        journey.type("\n");
        // Amounts are held at the desk only, whatever was chosen.
        QVERIFY(journey.goTo(journey.text("scan_log_account")));
        journey.key("Up");
        journey.key("Shift+Tab");
        journey.key("Shift+Tab");
        journey.key("Down");
        QVERIFY(journey.click(journey.text("search_label")));
        QVERIFY(journey.shows("300.00"));
    }

    void aMarketplaceInvoiceIsIssuedOnce()
    {
        Journey journey("marketplace", "zh_CN");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(menu(journey, "menu_marketplace"));
        QVERIFY(journey.shows("青禾软件"));
        journey.picture("requests");
        QVERIFY(journey.click("青禾软件"));
        journey.tellHotel("trouble?call=invoice&kind=cut");
        QVERIFY(journey.click(journey.text("make_invoice")));
        QVERIFY(journey.hides("青禾软件"));
        QVERIFY(journey.click(journey.text("face_scans")));
        QVERIFY(journey.shows("林秋月"));
        journey.picture("scans");
        QVERIFY(journey.click(journey.text("face_scan_match")));
        QVERIFY(journey.shows("R10110"));
        journey.picture("match");
    }
};

QTEST_GUILESS_MAIN(CashierDeskJourney)
#include "cashier_desk.moc"
