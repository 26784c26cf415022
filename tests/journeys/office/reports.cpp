#include "journeys/journey.h"

// What the manager reads at breakfast, housekeeping at eight and the next shift at three.
class ReportsJourney : public QObject
{
    Q_OBJECT

    // Three keys and a part of its name.
    static bool run(Journey &journey, const QString &report)
    {
        journey.key("F7");
        if (!journey.shows(journey.text("copy_report")))
            return false;
        journey.type(report + "\n");
        return true;
    }
    static bool finds(const Journey &journey, const QString &file, const QByteArray &begin)
    {
        QFile written(journey.folder.filePath(file));
        return QTest::qWaitFor([&] { return written.size() > 100; }, 20000) && written.open(QFile::ReadOnly) &&
               written.readAll().startsWith(begin);
    }

private Q_SLOTS:
    void theShiftIsHandedOver()
    {
        Journey journey("reports");
        Store books(journey.folder.filePath("hotel.db"));
        QVERIFY(journey.logIn("chen"));
        QVERIFY(run(journey, "shift") && journey.shows(journey.text("biz_date_colon")));
        journey.picture("question");
        QVERIFY(journey.goTo(journey.text("classes_colon")));
        journey.key("Backspace"); // all of the day
        journey.type("\n");
        const auto taken = books.cell("select printf('%.2f', sum(pay)) from account join business_day using (biz_date) "
                                      "where create_user = 'CHEN' and arrange_code > '9'");
        QVERIFY(journey.shows("合计 Total") && journey.shows(taken.toString()));
        journey.picture("shift");

        QVERIFY(journey.click(journey.text("fit_width")) && journey.hides("100%"));
        journey.picture("zoomed");
        QVERIFY(journey.click(journey.text("print")) && journey.saysPrinted());
        QCOMPARE(journey.prints().size(), 1);
        QVERIFY(finds(journey, "prints/" + journey.prints().first(), "1\n2\n9\n")); // a report, group and hotel

        for (const auto &[format, name, begin] :
             {std::tuple("report_as_pdf", "shift.pdf", "%PDF-"), std::tuple("report_as_excel", "shift.xls", "<html")}) {
            QVERIFY(journey.click(journey.text("export")) && journey.click(journey.text(format)));
            QVERIFY(journey.shows("Cashier's Shift." + QString(name).section('.', 1)));
            journey.type(journey.folder.filePath(name) + "\n");
            QVERIFY(finds(journey, name, begin));
        }
    }

    void aReportIsAudited()
    {
        Journey journey("report-audit");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.click(journey.text("more")) && journey.click(journey.text("rep_audit")));
        QVERIFY(journey.click("Daily Revenue") && journey.click(journey.text("shenhe_lable")));
        QVERIFY(journey.goTo(journey.text("rmk")));
        journey.type("Rooms agree");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows("Rooms agree"));
        QVERIFY(journey.shows(journey.text("audit_pass")));
        journey.picture("list");
        QVERIFY(journey.click(journey.text("shenhe_lable")) && journey.shows(journey.text("rep_audit_has_audit")));
        QVERIFY(journey.click(journey.text("okLabel")) && journey.click("Daily Revenue"));
        journey.type("\n"); // the report itself
        QVERIFY(journey.shows(journey.text("arg_input_win")));
        journey.type("\n");
        QVERIFY(journey.shows("售出房晚  Nights sold"));
    }

    void eachHasAFirstPage()
    {
        Journey journey("report", "zh_CN");
        Store books(journey.folder.filePath("hotel.db"));
        QVERIFY(journey.logIn("zhou"));
        for (const auto &row : books.rows("select code, descript, rep_define from report_center order by id")) {
            const auto code = value(row, "code").toString();
            QVERIFY(run(journey, value(row, "descript").toString()));
            if (value(row, "rep_define").toString().contains("name=")) {
                QVERIFY(journey.shows(journey.text("okLabel")));
                journey.type("\n");
            }
            QVERIFY2(journey.shows("打印人 Printed by"), qPrintable(code));
            journey.picture(code.toLower());
        }
        // Reading on turns the page.
        QVERIFY(run(journey, "全年"));
        QStringList page; // a year has as many as its weekends make
        QVERIFY(journey.waitsFor([&] {
            page = journey.texts().filter(QRegularExpression("^1 / [0-9]{3}$"));
            return !page.isEmpty();
        }));
        const auto last = page[0].section(u' ', 2);
        for (int i = 0; i < 3; ++i)
            journey.key("PgDown");
        QVERIFY(journey.shows("2 / " + last) && journey.click(journey.text("page_last")) &&
                journey.shows(last + " / " + last));
    }
};

QTEST_GUILESS_MAIN(ReportsJourney)
#include "reports.moc"
