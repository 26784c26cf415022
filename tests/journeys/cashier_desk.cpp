#include "journey.h"

class CashierDeskJourney : public QObject
{
    Q_OBJECT

    static bool openMenuEntry(Journey &journey, const QString &entry)
    {
        return journey.click(journey.uiText("more")) && journey.click(journey.uiText(entry));
    }

private Q_SLOTS:
    void invoiceIsFoundByItsNumber()
    {
        Journey journey("invoice");
        QVERIFY(journey.logInAndOpenFolio());
        journey.pressKey("Alt+E");
        QVERIFY(journey.focusField(journey.uiText("charge_code_colon")));
        journey.type("1000\t12o0");
        QTest::qWait(1100);
        journey.type("\n\n");
        // An invalid amount must not be posted.
        QVERIFY(journey.waitForText(journey.uiText("amount_again").replace("{0}", "2")));
        QTest::qWait(1100);
        journey.type("1200\n\n");
        QVERIFY(journey.waitForText("1200.00 (1)"));
        journey.pressKey("Alt+5");
        QVERIFY(journey.click(journey.uiText("invoice")));
        QVERIFY(journey.waitForText(journey.uiText("invoice_new")));
        for (const auto &[number, amount] : {std::pair("10070001", "700"), std::pair("10070002", "500")}) {
            journey.pressKey("Alt+N");
            // Types all fields up to the OK button without waiting for the program.
            journey.type(QStringLiteral("\n%1\nsum\n%2\n\n\n\t\n").arg(number, amount));
            QVERIFY(journey.waitForText(number));
            QVERIFY(journey.waitForTextGone(journey.uiText("invoice_rest")));
        }
        journey.takeScreenshot("register");
        journey.type("10070002\n");
        QVERIFY(journey.waitForTextGone("10070001"));
        QVERIFY(journey.waitForText("500.00"));
        journey.takeScreenshot("found");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("invoice_rest")));
        // Meanwhile a colleague edits the remark.
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        hotelDatabase.run("update receipt set remark = 'paper'");
        journey.type("499");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForTextGone(journey.uiText("okLabel")));
        QCOMPARE(hotelDatabase.queryValue(
                     "select r.remark || ' ' || l.amount from receipt r join receipt_line l on l.receipt_id = r.id "
                     "where l.receipt_no = '10070002'"),
                 "paper 499");
        QVERIFY(journey.click("499.00") && journey.click(journey.uiText("modify_label")));
        QVERIFY(journey.waitForText(journey.uiText("invoice_rest")));
        journey.type("500.01");
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QVERIFY(journey.waitForText(journey.uiText("dax_invoice_amount_notallowed")));
        journey.takeScreenshot("too-much");
        journey.pressKey("Escape");
        QVERIFY(journey.click(journey.uiText("delete_label")));
        QVERIFY(journey.click(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForTextGone("499.00"));
    }

    // The tax office's interface returns the invoice number, which then appears in the register.
    void settledBillIsInvoiced_data() { addLanguageRows(); }
    void settledBillIsInvoiced()
    {
        QFETCH(QString, language);
        Journey journey("invoice-request-" + language, language);
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .run("insert into account(accnt, rmno, ta_code, arrange_code, charge, close_flag, close_id) "
                 "select id, rmno, '1000', '10', 439, 'B', 77 from master_base where rmno = '807' and sta = 'I'");
        QVERIFY(journey.logInAndOpenFolio());
        QVERIFY(journey.click(journey.uiText("invoice")));
        QVERIFY(journey.focusField(journey.uiText("j_acc_no_vy_bill_list")));
        journey.pressKey("Down");
        QVERIFY(journey.waitForText("439.00"));
        journey.takeScreenshot("settlements");
        journey.type("77\t");
        QVERIFY(journey.focusField(journey.uiText("look_up_vy_bill_list")));
        journey.type("O'Neill & Sons");
        journey.takeScreenshot("entry");
        QVERIFY(journey.click(journey.uiText("okLabel")));
        QVERIFY(journey.waitForText(journey.uiText("invoice_sent")));
        journey.type("\n");
        journey.pressKey("Alt+5");
        QVERIFY(journey.click(journey.uiText("invoice")));
        QVERIFY(journey.waitForText("O'Neill & Sons"));
        QVERIFY(journey.waitForText("439.00"));
    }

    void restaurantBillIsInvoicedOnce()
    {
        Journey journey("outlet-invoice", "zh_CN");
        QVERIFY(journey.logIn("zhou"));
        for (const auto &answer : {journey.uiText("invoice_sent"), QString("该结账单已开票：R0001")}) {
            QVERIFY(openMenuEntry(journey, "outlet_invoice"));
            QVERIFY(journey.focusField(journey.uiText("bill_nono_vy_bill_list")));
            journey.type("R0001\t");
            QVERIFY(journey.focusField(journey.uiText("look_up_vy_bill_list")));
            journey.type("青禾软件");
            journey.takeScreenshot("entry");
            QVERIFY(journey.click(journey.uiText("okLabel")));
            QVERIFY(journey.waitForText(answer));
            journey.type("\n");
        }
    }

    void paymentIsFoundByDate_data() { addLanguageRows(); }
    void paymentIsFoundByDate()
    {
        QFETCH(QString, language);
        Journey journey("front-query-" + language, language);
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(openMenuEntry(journey, "stage_findacc_model"));
        QVERIFY(journey.waitForText(journey.uiText("front_query_open")));
        journey.pressKey("Return");
        QVERIFY(journey.focusField(journey.uiText("front_query_from")));
        journey.type(QDate::currentDate().addDays(-7).toString("yyyyMMdd"));
        QVERIFY(journey.focusField(journey.uiText("front_query_pay_from")));
        journey.type("500\t500");
        journey.takeScreenshot("conditions");
        journey.type("\n");
        QVERIFY(journey.waitForText("500.00"));
        journey.takeScreenshot("lines");
        // Returning from a guest's folio shows the search result again, with the same line selected.
        for (int guest = 0; guest < 2; ++guest) {
            journey.pressKey("Down");
            journey.pressKey("Return");
            QVERIFY(journey.waitForText(journey.uiText("folio_post")));
            journey.pressKey("Escape");
            QVERIFY(journey.waitForText(journey.uiText("front_query_open")));
        }
        QVERIFY(journey.click(journey.uiText("front_query_outlets")));
        QVERIFY(journey.waitForText(journey.uiText("reset_label")));
        QVERIFY(journey.click(journey.uiText("search_label")));
        QVERIFY(journey.waitForText("128.00"));
        QVERIFY(journey.click("B0001")); // this bill was charged to a room
        QVERIFY(journey.waitForTextGone("128.00"));
        journey.takeScreenshot("outlets");
        journey.pressKey("Tab");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("front_query_posted")));
        QVERIFY(journey.waitForText(journey.uiText("front_query_open")));
        journey.takeScreenshot("posted");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
    }

    // The hotel's server was offline when a guest paid by phone.
    void unpostedPhonePaymentIsPosted()
    {
        Journey journey("scan-log", "zh_CN");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(openMenuEntry(journey, "menu_phone_payments"));
        journey.takeScreenshot("empty");
        QVERIFY(journey.focusField(journey.uiText("scan_log_from")));
        journey.pressKey("Shift+Tab");
        journey.pressKey("Down");
        QVERIFY(journey.click(journey.uiText("search_label")));
        QVERIFY(journey.waitForText("188.00"));
        journey.takeScreenshot("listed");
        // The query for the result of the posting fails. A later search must not show an outdated message.
        journey.sendHotelCommand("trouble?call=listScanPayLogDto&kind=fail");
        QVERIFY(journey.click(journey.uiText("scan_log_mend")));
        QVERIFY(journey.waitForText("Trouble, as ordered"));
        journey.type("\n");
        QVERIFY(journey.click(journey.uiText("search_label")));
        QVERIFY(journey.waitForText(journey.uiText("list_nothing_found")));
        QVERIFY(!journey.visibleTexts().contains(journey.uiText("scan_log_posted")));
        journey.pressKey("Shift+Tab");
        QVERIFY(journey.focusField(journey.uiText("status")));
        journey.pressKey("Down");
        QVERIFY(journey.click(journey.uiText("search_label")));
        QVERIFY(journey.waitForText("50.00"));
        QVERIFY(journey.click(journey.uiText("scan_log_mend")));
        QVERIFY(journey.waitForText(journey.uiText("scan_log_mended")));
        journey.takeScreenshot("mended");
        journey.type("\n");
        // Pre-authorisations exist only for guests, no matter which type of account was selected.
        QVERIFY(journey.focusField(journey.uiText("scan_log_account")));
        journey.pressKey("Up");
        journey.pressKey("Shift+Tab");
        journey.pressKey("Shift+Tab");
        journey.pressKey("Down");
        QVERIFY(journey.click(journey.uiText("search_label")));
        QVERIFY(journey.waitForText("300.00"));
    }

    void marketplaceInvoiceIsIssuedOnce()
    {
        Journey journey("marketplace", "zh_CN");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(openMenuEntry(journey, "menu_marketplace"));
        QVERIFY(journey.waitForText("青禾软件"));
        journey.takeScreenshot("requests");
        QVERIFY(journey.click("青禾软件"));
        journey.sendHotelCommand("trouble?call=invoice&kind=cut");
        QVERIFY(journey.click(journey.uiText("make_invoice")));
        QVERIFY(journey.waitForTextGone("青禾软件"));
        QVERIFY(journey.click(journey.uiText("face_scans")));
        QVERIFY(journey.waitForText("林秋月"));
        journey.takeScreenshot("scans");
        QVERIFY(journey.click(journey.uiText("face_scan_match")));
        QVERIFY(journey.waitForText("R10110"));
        journey.takeScreenshot("match");
    }
};

QTEST_GUILESS_MAIN(CashierDeskJourney)
#include "cashier_desk.moc"
