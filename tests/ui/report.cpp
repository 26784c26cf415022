#include "local/store/storage.h"
#include "ui/report/page_zoom.h"
#include "ui/report/printer_util.h"
#include "ui/report/report_view.h"

#include <QPrinter>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>

class ReportTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;

private Q_SLOTS:
    void initTestCase() { setStorageFolder(temporaryFolder.path()); }

    void initialZoomFollowsHotelOption_data()
    {
        QTest::addColumn<double>("factor");
        QTest::addColumn<int>("fit");
        QTest::addRow("1.234") << 1.23 << int(PageZoom::None);
        QTest::addRow("0.2") << 0.5 << int(PageZoom::None);
        QTest::addRow("12") << 8.0 << int(PageZoom::None);
        QTest::addRow("0") << 1.0 << int(PageZoom::ActualSize);
        QTest::addRow("large") << 1.0 << int(PageZoom::ActualSize);
    }
    void initialZoomFollowsHotelOption()
    {
        QFETCH(double, factor);
        QFETCH(int, fit);
        const auto zoom = PageZoom::fromHotelOption(QTest::currentDataTag());
        QCOMPARE(zoom.factor, factor);
        QCOMPARE(int(zoom.fit), fit);
    }

    void zoomChangesByStepsAndTyping()
    {
        PageZoom zoom{PageZoom::WholePage};
        zoom.fitTo({100, 1000}, {100, 630});
        QCOMPARE(zoom.factor, 0.63);
        auto zoomedOut = zoom;
        zoomedOut.zoomOut();
        QCOMPARE(zoomedOut.factor, 0.5);
        zoom.zoomIn();
        QCOMPARE(zoom.factor, 0.75);
        zoom.setFromText("150%");
        QCOMPARE(zoom.factor, 1.5);
        zoom.setFromText("5");
        QCOMPARE(zoom.factor, 0.5);
        zoom.setFromText("150%");
        for (const char *nothing : {" ", "1.2.3"}) {
            zoom.setFromText(nothing);
            QCOMPARE(zoom.factor, 1.5);
        }
    }

    // Pages that weren't viewed are printed, too. A failed print job is reported.
    void allPagesArePrinted()
    {
        ReportDocument report;
        report.pageCount = 3;
        ReportPageItem text;
        text.width = text.height = 100;
        text.content = "Lakeside";
        report.pages = {{0, {text}}, {1, {text}}, {2, {text}}};
        QList<int> requestedPages;
        ReportView view;
        view.open([&](const ReportDocument::PageRange &pages, const ReportView::PagesXmlCallback &answer) {
            requestedPages << pages.first;
            auto reportWithMissingPages = report;
            reportWithMissingPages.pages = {{pages.first, report.pages[pages.first]}};
            for (int page = pages.first + 1; page <= pages.last; ++page)
                reportWithMissingPages.pages[page] = report.pages[page];
            answer(reportWithMissingPages.toXml());
        });
        const auto file = temporaryFolder.filePath("printed.pdf");
        PrinterUtil::getPrinter().setOutputFileName(file);
        bool isPrinted = false;
        view.print("Bills", 2, {this, [&](bool printed) { isPrinted = printed; }});
        QVERIFY(isPrinted);
        QCOMPARE(requestedPages, (QList{0, 1}));
        QVERIFY(QFileInfo(file).size() > 1000);
        PrinterUtil::getPrinter().setOutputFileName(temporaryFolder.filePath("nowhere/printed.pdf"));
        view.print("Bills", 1, {this, [&](bool printed) { isPrinted = printed; }});
        QVERIFY(!isPrinted);
    }

    void newReportCancelsPendingPages()
    {
        ReportDocument first;
        first.pageCount = 2;
        ReportPageItem text;
        text.content = "first";
        first.pages = {{0, {text}}};
        ReportDocument second = first;
        second.pages[0][0].content = "second";
        QList<ReportView::PagesXmlCallback> pendingCallbacks;
        ReportView view;
        view.open([&](const ReportDocument::PageRange &pages, const ReportView::PagesXmlCallback &answer) {
            if (pages.first == 0)
                answer(first.toXml());
            else
                pendingCallbacks << answer;
        });
        bool isPrintFinished = false;
        view.print("first", 1, {this, [&](bool) { isPrintFinished = true; }});
        QCOMPARE(pendingCallbacks.size(), 1);
        view.open([&](const ReportDocument::PageRange &, const ReportView::PagesXmlCallback &answer) {
            answer(second.toXml());
        });
        first.pages = {{1, {text}}};
        pendingCallbacks[0](first.toXml());
        QVERIFY(!isPrintFinished);
        QCOMPARE(view.xml(), second.toXml());
    }
};

QTEST_MAIN(ReportTest)
#include "report.moc"
