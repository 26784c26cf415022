#include "journeys/journey.h"

class ReportsJourney : public QObject
{
    Q_OBJECT

    static bool openReport(Journey &journey, const QString &report)
    {
        journey.pressKey("F7");
        if (!journey.waitForText(journey.uiText("copy_report")))
            return false;
        journey.type(report + "\n");
        return true;
    }
    static bool doesFileStartWith(const Journey &journey, const QString &file, const QByteArray &begin)
    {
        QFile writtenFile(journey.temporaryFolder.filePath(file));
        return QTest::qWaitFor([&] { return writtenFile.size() > 100; }, 20000) && writtenFile.open(QFile::ReadOnly) &&
               writtenFile.readAll().startsWith(begin);
    }

private Q_SLOTS:
    void shiftReportIsPrinted()
    {
        Journey journey("reports");
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        QVERIFY(journey.logIn("chen"));
        QVERIFY(openReport(journey, "shift") && journey.waitForText(journey.uiText("biz_date_colon")));
        journey.takeScreenshot("question");
        QVERIFY(journey.focusField(journey.uiText("classes_colon")));
        journey.pressKey("Backspace"); // an empty shift selects all shifts of the day
        journey.type("\n");
        const auto expectedPaymentTotal =
            hotelDatabase.queryValue("select printf('%.2f', sum(pay)) from account join business_day using (biz_date) "
                                     "where create_user = 'CHEN' and arrange_code > '9'");
        QVERIFY(journey.waitForText("合计 Total") && journey.waitForText(expectedPaymentTotal.toString()));
        journey.takeScreenshot("shift");

        QVERIFY(journey.click(journey.uiText("fit_width")) && journey.waitForTextGone("100%"));
        journey.takeScreenshot("zoomed");
        QVERIFY(journey.click(journey.uiText("print")) && journey.waitForPrintConfirmation());
        QCOMPARE(journey.printedFiles().size(), 1);
        QVERIFY(
            doesFileStartWith(journey, "prints/" + journey.printedFiles().first(),
                              "1\n2\n9\n")); // 1 stands for a report, 2 and 9 are the ids of the group and the hotel

        for (const auto &[format, name, begin] :
             {std::tuple("report_as_pdf", "shift.pdf", "%PDF-"), std::tuple("report_as_excel", "shift.xls", "<html")}) {
            QVERIFY(journey.click(journey.uiText("export")) && journey.click(journey.uiText(format)));
            QVERIFY(journey.waitForText("Cashier's Shift." + QString(name).section('.', 1)));
            journey.type(journey.temporaryFolder.filePath(name) + "\n");
            QVERIFY(doesFileStartWith(journey, name, begin));
        }
    }

    void reportIsApproved()
    {
        Journey journey("report-audit");
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.click(journey.uiText("more")) && journey.click(journey.uiText("rep_audit")));
        QVERIFY(journey.click("Daily Revenue") && journey.click(journey.uiText("shenhe_lable")));
        QVERIFY(journey.focusField(journey.uiText("rmk")));
        journey.type("Rooms agree");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText("Rooms agree"));
        QVERIFY(journey.waitForText(journey.uiText("audit_pass")));
        journey.takeScreenshot("list");
        QVERIFY(journey.click(journey.uiText("shenhe_lable")) &&
                journey.waitForText(journey.uiText("rep_audit_has_audit")));
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.click("Daily Revenue"));
        journey.type("\n"); // Return opens the selected report
        QVERIFY(journey.waitForText(journey.uiText("arg_input_win")));
        journey.type("\n");
        QVERIFY(journey.waitForText("售出房晚  Nights sold"));
    }

    void everyReportShowsFirstPage()
    {
        Journey journey("report", "zh_CN");
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        QVERIFY(journey.logIn("zhou"));
        for (const auto &row :
             hotelDatabase.queryRows("select code, descript, rep_define from report_center order by id")) {
            const auto code = value(row, "code").toString();
            QVERIFY(openReport(journey, value(row, "descript").toString()));
            if (value(row, "rep_define").toString().contains("name=")) {
                QVERIFY(journey.waitForText(journey.uiText("okLabel")));
                journey.type("\n");
            }
            QVERIFY2(journey.waitForText("打印人 Printed by"), qPrintable(code));
            journey.takeScreenshot(code.toLower());
        }
        // Scrolling past the end of a page shows the next one.
        QVERIFY(openReport(journey, "全年"));
        QStringList pageNumberTexts; // the number of pages depends on the weekends of the year
        QVERIFY(journey.waitUntil([&] {
            pageNumberTexts = journey.visibleTexts().filter(QRegularExpression("^1 / [0-9]{3}$"));
            return !pageNumberTexts.isEmpty();
        }));
        const auto lastPageNumber = pageNumberTexts[0].section(u' ', 2);
        for (int i = 0; i < 3; ++i)
            journey.pressKey("PgDown");
        QVERIFY(journey.waitForText("2 / " + lastPageNumber) && journey.click(journey.uiText("page_last")) &&
                journey.waitForText(lastPageNumber + " / " + lastPageNumber));
    }
};

QTEST_GUILESS_MAIN(ReportsJourney)
#include "reports.moc"
