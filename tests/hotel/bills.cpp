#include "hotel/bill/bill_edition.h"
#include "hotel/bill/signature.h"

#include <QTest>

// Pages of the server, where guests sign them, and bills that are corrected by hand.
class BillsTest : public QObject
{
    Q_OBJECT

    static QString pages(const QVariantMap &parameters, const QString &anchor = SignAnchor::GUEST_SIGN)
    {
        PageItem place;
        place.hyperlinkAnchor = anchor;
        place.parameters = parameters;
        place.content = "<b> & ]]> \n签名";
        ReportPages report;
        report.pageCount = 4;
        report.pages = {{2, {{}, place}}, {3, {}}};
        return report.write();
    }

private Q_SLOTS:
    void pagesComeAsTheyWereWritten()
    {
        const auto text = pages({{"serviceId", "7"}});
        QVERIFY(text.contains("hyperlinkAnchor=\"GUEST_SIGN\""));
        const auto report = ReportPages::read(text);
        QVERIFY(report);
        QCOMPARE(report->write(), text);
        QCOMPARE(report->pages[2][1].content, "<b> & ]]> \n签名");
        for (const auto *broken : {"", "noupdate", "<report><page>", "<report pageWidth='595'/>"})
            QVERIFY2(!ReportPages::read(broken), broken);
    }

    void onlyMissingPagesAreAskedFor()
    {
        auto report = *ReportPages::read(pages({}));
        using Window = ReportPages::Window;
        QCOMPARE(report.missing(2), std::nullopt);
        QCOMPARE(report.missing(4), std::nullopt);
        QVERIFY(report.missing(0) == Window({0, 1}));
        ReportPages first;
        first.pageCount = 4;
        first.pages = {{0, {}}};
        report.add(first);
        QVERIFY(report.missing(1) == Window({0, 2})); // between those that are here
    }

    void aSignatureNeedsItsPlace_data()
    {
        QTest::addColumn<QString>("missing");
        for (const auto *name : SignAnchor::names)
            QTest::addRow("%s", name) << name;
    }
    void aSignatureNeedsItsPlace()
    {
        QFETCH(QString, missing);
        QVariantMap all;
        for (const auto *name : SignAnchor::names)
            all[name] = "20";
        QCOMPARE(SignAnchor::read(pages(all)).error, QString());
        QCOMPARE(SignAnchor::read(pages(all)).extraFlagIndex(), 20);
        QVERIFY(SignAnchor::read(pages(all, "PICTURE")).error.endsWith("GUEST_SIGN"));
        all[missing] = "";
        QVERIFY(SignAnchor::read(pages(all)).error.endsWith(missing));
    }

    void aCorrectedBillAddsUp()
    {
        using namespace BillEdition;
        QCOMPARE(statement("select 1 where 1=1 UNION select 2 where 1=1", "a.id = 3"), "select 1 where a.id = 3 ");
        QCOMPARE(statement("select 1", ""), QString());
        const QVariantList row{"807", QDateTime(), "1000", "房费", QDateTime(), 10.004, 0};
        auto bill = lines("checkoutBill", {row, QVariantList{"", {}, "9000", "现金", {}, 0, "5.5"}});
        QCOMPARE(sums(bill), Sums({10.0, 5.5}));
        QCOMPARE(sums(lines("summary", {QVariant(QVariantList{"房费", 8, 3})})), Sums({8.0, 3.0}));
        QVERIFY(!newLine("resBill").contains("date"));
        bill << newLine("checkoutBill");
        QCOMPARE(sums(bill), Sums({10.0, 5.5}));
    }
};

QTEST_GUILESS_MAIN(BillsTest)
#include "bills.moc"
