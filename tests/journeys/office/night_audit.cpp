#include "journeys/journey.h"

// One person closes the hotel's day, and is called away, interrupted and switched off on the way.
class NightAuditJourney : public QObject
{
    Q_OBJECT

    static QVariant cell(const Journey &journey, const char *sql)
    {
        return Store(journey.folder.filePath("hotel.db")).cell(sql);
    }
    // All but one arrival, one departure and the shifts is settled.
    static void beginNight(Journey &journey)
    {
        journey.tellHotel("night");
        Store(journey.folder.filePath("hotel.db"))
            .runAll("update master_base set sta = 'X' where sta = 'R' and id <> 10108; update master_base set dep = "
                    "datetime(dep, '+3 days') where sta = 'I' and rmno <> '204'");
    }
    static bool openAudit(Journey &journey) { return journey.click(journey.text("night_audit_model")); }
    static bool openFigures(Journey &journey)
    {
        return journey.click(journey.text("home")) && journey.click(journey.text("report_model")) &&
               journey.click(journey.text("more")) && journey.click(journey.text("report_correct"));
    }
    static bool confirm(Journey &journey, const char *action)
    {
        return journey.click(journey.text(action)) && journey.click(journey.text("yesLabel"));
    }

private Q_SLOTS:
    void aWholeNight()
    {
        Journey journey("night_audit");
        beginNight(journey);
        const auto today = QDate::currentDate().toString("yyyy-MM-dd");
        QVERIFY(journey.logIn("zhou") && journey.shows(journey.text("bizdate_warning")));
        QVERIFY(journey.answer(journey.text("okLabel")) && journey.hides(journey.text("bizdate_warning")));
        QVERIFY(openAudit(journey));

        // Who never came
        QVERIFY(journey.click("R10108"));
        journey.picture("arrivals");
        QVERIFY(confirm(journey, "resrv_sta_no_show") && journey.hides("R10108"));

        // Who stays on
        QVERIFY(journey.click("204"));
        journey.key("Return");
        QVERIFY(journey.click("1. " + journey.text("cm_master_label")));
        journey.type("2\t");
        journey.key("Alt+S");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides(journey.text("okLabel")));
        QVERIFY(journey.click(journey.text("back_label")));

        // Who still has his books open
        QVERIFY(journey.click("CHEN"));
        journey.key("Ctrl+A");
        QVERIFY(confirm(journey, "books_close") && journey.hides("CHEN"));

        // What may wait leads to its screen, and back to where the night was.
        QVERIFY(journey.click(journey.text("house_price_adjust_audit")) && journey.shows(journey.text("rates_pass")));
        QVERIFY(journey.click(journey.text("back_label")));

        // What changes at another desk counts.
        const auto moveDeparture = [&](const char *by) {
            Store(journey.folder.filePath("hotel.db"))
                .run("update master_base set dep = datetime(dep, ?) where sta = 'I' and rmno = '210'", {by});
        };
        moveDeparture("-3 days");
        QVERIFY(journey.click(journey.text("night_audit_close")));
        QVERIFY(journey.shows(journey.text("night_audit_held").replace("{0}", "Departures still in house")));
        QVERIFY(journey.click(journey.text("okLabel")));
        moveDeparture("+3 days");

        // The room charges are on their way when the lights go out.
        Journey other("night_audit_beside", journey);
        other.type("lin\tmivo\n");
        QVERIFY(other.shows(other.text("inlive_model")));
        journey.tellHotel("trouble?call=updateAuditProcess&kind=late");
        journey.tellHotel("trouble?call=updateAuditProcess&kind=slow");
        QVERIFY(confirm(journey, "night_audit_close"));
        QVERIFY(journey.shows("Room charges..."));
        journey.picture("running");
        journey.restart();
        // Meanwhile the desk works.
        QVERIFY(other.click(other.text("inlive_model")) && other.shows(other.text("save")));

        journey.type("zhou\tmivo\n");
        QVERIFY(openAudit(journey) && journey.click(journey.text("night_audit_go_on")));
        QVERIFY(journey.shows(journey.text("night_audit_took")));
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides(journey.text("night_audit_took")));
        QVERIFY(journey.shows(today));
        journey.picture("closed");

        // One charge for each room, and the other desk works with the new day.
        QVERIFY(other.shows(other.text("business_day_begun").replace("{0}", today)));
        other.picture("new-day");
        QCOMPARE(cell(journey, "select count(*) || ' ' || count(distinct accnt) from account where create_user = "
                               "'AUDIT' and ta_code = '1000'"),
                 cell(journey, "select count(*) || ' ' || count(*) from room_now where occ_sta = 'O'"));
        QCOMPARE(cell(journey, "select sta from master_base where id = 10108"), QVariant("N"));

        // What the night brought stands in yesterday's figures.
        QVERIFY(openFigures(journey));
        QVERIFY(journey.shows(cell(journey, "select printf('%.2f', total(charge)) from account, business_day b where "
                                            "ta_code like '10%' and account.biz_date = datetime(b.biz_date, '-1 day')")
                                  .toString()));
        journey.picture("figures");
    }

    void whatOfficesDoWithIt()
    {
        Journey journey("audit_office");
        QVERIFY(journey.logIn("zhou"));
        // A figure is corrected, and what it was stands below.
        QVERIFY(openFigures(journey) && journey.shows("Room revenue"));
        journey.type("14000\n");
        QVERIFY(journey.waitsFor([&] { return !journey.texts().filter("→ 14000.00").isEmpty(); }));
        QTRY_COMPARE(cell(journey,
                          "select h.day from rep_jour_history_custom h, business_day b where code = 'ROOM' and "
                          "h.biz_date = datetime(b.biz_date, '-1 day')")
                         .toInt(),
                     14000);

        // An operation is passed once; another one was refused and is asked for again.
        const auto open = [&](const char *screen) {
            return journey.click(journey.text("home")) && journey.click(journey.text("more")) &&
                   journey.click(journey.text(screen));
        };
        QVERIFY(open("account_deal_record") && journey.click(journey.text("search_label")));
        QVERIFY(journey.click(journey.text("audit_not_pass")) && journey.click(journey.text("deal_record_again")));
        journey.type("Once more");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows("Once more"));
        QVERIFY(journey.click("Once more") && journey.click(journey.text("shenhe_lable")));
        journey.picture("decision");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows(journey.text("audit_pass")));
        QVERIFY(journey.click("Once more") && journey.click(journey.text("shenhe_lable")));
        QVERIFY(journey.shows(journey.text("deal_record_decided")) && journey.click(journey.text("okLabel")));

        // A voucher whose sides are the same, and its definition.
        QVERIFY(open("financial_certificate") && journey.shows("1131"));
        journey.picture("vouchers");
        QVERIFY(journey.click(journey.text("bursar_define")) && journey.click("PAY") && journey.shows("90*"));
        journey.picture("definition");
    }
};

QTEST_GUILESS_MAIN(NightAuditJourney)
#include "night_audit.moc"
