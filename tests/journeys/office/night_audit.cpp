#include "journeys/journey.h"

// The night audit closes the hotel's business day. One user runs it, with interruptions and a power failure.
class NightAuditJourney : public QObject
{
    Q_OBJECT

    static QVariant queryHotelDatabase(const Journey &journey, const char *sql)
    {
        return HotelDatabase(journey.temporaryFolder.filePath("hotel.db")).queryValue(sql);
    }
    // Leaves only one arrival, one departure and the open shifts to be settled. Removes the wake-up calls, because a
    // reminder would cover the warning about the business date in the morning.
    static void prepareUnsettledNight(Journey &journey)
    {
        journey.sendHotelCommand("night");
        HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
            .runAll("update master_base set sta = 'X' where sta = 'R' and id <> 10108; update master_base set dep = "
                    "datetime(dep, '+3 days') where sta = 'I' and rmno <> '204'; delete from alarm_clock");
    }
    static bool openNightAudit(Journey &journey) { return journey.click(journey.uiText("night_audit_model")); }
    static bool openReportCorrections(Journey &journey)
    {
        return journey.click(journey.uiText("home")) && journey.click(journey.uiText("report_model")) &&
               journey.click(journey.uiText("more")) && journey.click(journey.uiText("report_correct"));
    }
    static bool clickAndConfirm(Journey &journey, const char *action)
    {
        return journey.click(journey.uiText(action)) && journey.click(journey.uiText("yesLabel"));
    }

private Q_SLOTS:
    void nightAuditResumesAfterInterruptions()
    {
        Journey journey("night_audit");
        prepareUnsettledNight(journey);
        const auto today = QDate::currentDate().toString("yyyy-MM-dd");
        QVERIFY(journey.logIn("zhou") && journey.waitForText(journey.uiText("bizdate_warning")));
        QVERIFY(journey.answerNotice(journey.uiText("okLabel")) &&
                journey.waitForTextGone(journey.uiText("bizdate_warning")));
        QVERIFY(openNightAudit(journey));

        QVERIFY(journey.click("R10108"));
        journey.takeScreenshot("arrivals");
        QVERIFY(clickAndConfirm(journey, "resrv_sta_no_show") && journey.waitForTextGone("R10108"));

        QVERIFY(journey.click("204"));
        journey.pressKey("Return");
        QVERIFY(journey.click("1. " + journey.uiText("cm_master_label")));
        journey.type("2\t");
        journey.pressKey("Alt+S");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForTextGone(journey.uiText("okLabel")));
        QVERIFY(journey.click(journey.uiText("back_label")));

        QVERIFY(journey.click("CHEN"));
        journey.pressKey("Ctrl+A");
        QVERIFY(clickAndConfirm(journey, "books_close") && journey.waitForTextGone("CHEN"));

        // Optional tasks open their own screen, and Back returns to the audit.
        QVERIFY(journey.click(journey.uiText("house_price_adjust_audit")) &&
                journey.waitForText(journey.uiText("rates_pass")));
        QVERIFY(journey.click(journey.uiText("back_label")));

        // On another workstation, the departure of a guest in the house is moved to an earlier day. This overdue guest
        // blocks the audit.
        const auto moveDepartureOfGuests = [&](const char *offset) {
            HotelDatabase(journey.temporaryFolder.filePath("hotel.db"))
                .run("update master_base set dep = datetime(dep, ?) where sta = 'I' and rmno = '210'", {offset});
        };
        moveDepartureOfGuests("-3 days");
        QVERIFY(journey.click(journey.uiText("night_audit_close")));
        QVERIFY(journey.waitForText(journey.uiText("night_audit_held").replace("{0}", "Departures still in house")));
        QVERIFY(journey.click(journey.uiText("okLabel")));
        moveDepartureOfGuests("+3 days");

        // The workstation loses its power while the room charges are being posted.
        Journey otherWorkstation("night_audit_beside", journey);
        otherWorkstation.type("lin\tmivo\n");
        QVERIFY(otherWorkstation.waitForText(otherWorkstation.uiText("inlive_model")));
        journey.sendHotelCommand("trouble?call=updateAuditProcess&kind=late");
        journey.sendHotelCommand("trouble?call=updateAuditProcess&kind=slow");
        QVERIFY(clickAndConfirm(journey, "night_audit_close"));
        QVERIFY(journey.waitForText("Room charges..."));
        journey.takeScreenshot("running");
        journey.restart();
        // Meanwhile the other workstation can be used.
        QVERIFY(otherWorkstation.click(otherWorkstation.uiText("inlive_model")) &&
                otherWorkstation.waitForText(otherWorkstation.uiText("save")));

        journey.type("zhou\tmivo\n");
        QVERIFY(openNightAudit(journey) && journey.click(journey.uiText("night_audit_go_on")));
        QVERIFY(journey.waitForText(journey.uiText("night_audit_took")));
        QVERIFY(journey.click(journey.uiText("okLabel")) &&
                journey.waitForTextGone(journey.uiText("night_audit_took")));
        QVERIFY(journey.waitForText(today));
        journey.takeScreenshot("closed");

        // Each room is charged once, and the other workstation switches to the new business date.
        QVERIFY(otherWorkstation.waitForText(otherWorkstation.uiText("business_day_begun").replace("{0}", today)));
        otherWorkstation.takeScreenshot("new-day");
        QCOMPARE(queryHotelDatabase(journey,
                                    "select count(*) || ' ' || count(distinct accnt) from account where create_user = "
                                    "'AUDIT' and ta_code = '1000'"),
                 queryHotelDatabase(journey, "select count(*) || ' ' || count(*) from room_now where occ_sta = 'O'"));
        QCOMPARE(queryHotelDatabase(journey, "select sta from master_base where id = 10108"), QVariant("N"));

        // After the audit, the report of the closed day includes the room charges of the night.
        QVERIFY(openReportCorrections(journey));
        QVERIFY(journey.waitForText(
            queryHotelDatabase(journey, "select printf('%.2f', total(charge)) from account, business_day b where "
                                        "ta_code like '10%' and account.biz_date = datetime(b.biz_date, '-1 day')")
                .toString()));
        journey.takeScreenshot("figures");
    }

    void auditedFiguresAreCorrectedAndApproved()
    {
        Journey journey("audit_office");
        QVERIFY(journey.logIn("zhou"));
        // A figure is corrected; the original value is displayed below it.
        QVERIFY(openReportCorrections(journey) && journey.waitForText("Room revenue"));
        journey.type("14000\n");
        QVERIFY(journey.waitUntil([&] { return !journey.visibleTexts().filter("→ 14000.00").isEmpty(); }));
        QTRY_COMPARE(queryHotelDatabase(
                         journey, "select h.day from rep_jour_history_custom h, business_day b where code = 'ROOM' and "
                                  "h.biz_date = datetime(b.biz_date, '-1 day')")
                         .toInt(),
                     14000);

        // A rejected operation is submitted again and approved.
        const auto openScreen = [&](const char *screen) {
            return journey.click(journey.uiText("home")) && journey.click(journey.uiText("more")) &&
                   journey.click(journey.uiText(screen));
        };
        QVERIFY(openScreen("account_deal_record") && journey.click(journey.uiText("search_label")));
        QVERIFY(journey.click(journey.uiText("audit_not_pass")) && journey.click(journey.uiText("deal_record_again")));
        journey.type("Once more");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText("Once more"));
        QVERIFY(journey.click("Once more") && journey.click(journey.uiText("shenhe_lable")));
        journey.takeScreenshot("decision");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText(journey.uiText("audit_pass")));
        QVERIFY(journey.click("Once more") && journey.click(journey.uiText("shenhe_lable")));
        QVERIFY(journey.waitForText(journey.uiText("deal_record_decided")) && journey.click(journey.uiText("okLabel")));

        // The user opens the vouchers for the accounting system, and then the definition of a voucher.
        QVERIFY(openScreen("financial_certificate") && journey.waitForText("1131"));
        journey.takeScreenshot("vouchers");
        QVERIFY(journey.click(journey.uiText("bursar_define")) && journey.click("PAY") && journey.waitForText("90*"));
        journey.takeScreenshot("definition");
    }
};

QTEST_GUILESS_MAIN(NightAuditJourney)
#include "night_audit.moc"
