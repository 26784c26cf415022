#include "hotel/bill/bill_correction.h"
#include "hotel/bill/signature.h"

#include <QTest>

class BillsTest : public QObject
{
    Q_OBJECT

    static QString createPagesXml(const QVariantMap &parameters,
                                  const QString &anchor = SignaturePlaceholderParameters::GUEST_SIGN)
    {
        ReportPageItem signatureItem;
        signatureItem.hyperlinkAnchor = anchor;
        signatureItem.parameters = parameters;
        signatureItem.content = "<b> & ]]> \n签名";
        ReportDocument report;
        report.pageCount = 4;
        report.pages = {{2, {{}, signatureItem}}, {3, {}}};
        return report.toXml();
    }

private Q_SLOTS:
    void pagesSurviveSerialization()
    {
        const auto text = createPagesXml({{"serviceId", "7"}});
        QVERIFY(text.contains("hyperlinkAnchor=\"GUEST_SIGN\""));
        const auto report = ReportDocument::fromXml(text);
        QVERIFY(report);
        QCOMPARE(report->toXml(), text);
        QCOMPARE(report->pages[2][1].content, "<b> & ]]> \n签名");
        for (const auto *broken : {"", "noupdate", "<report><page>", "<report pageWidth='595'/>"})
            QVERIFY2(!ReportDocument::fromXml(broken), broken);
    }

    void onlyMissingPagesAreRequested()
    {
        auto report = *ReportDocument::fromXml(createPagesXml({}));
        using Range = ReportDocument::PageRange;
        QCOMPARE(report.pageRangeToLoad(2), std::nullopt);
        QCOMPARE(report.pageRangeToLoad(4), std::nullopt);
        QVERIFY(report.pageRangeToLoad(0) == Range({0, 1}));
        ReportDocument first;
        first.pageCount = 4;
        first.pages = {{0, {}}};
        report.addPages(first);
        QVERIFY(report.pageRangeToLoad(1) == Range({0, 2})); // the pages before and after are already loaded
    }

    void missingSignatureParameterIsReported_data()
    {
        QTest::addColumn<QString>("missing");
        for (const auto *name : SignaturePlaceholderParameters::requiredParameters)
            QTest::addRow("%s", name) << name;
    }
    void missingSignatureParameterIsReported()
    {
        QFETCH(QString, missing);
        QVariantMap all;
        for (const auto *name : SignaturePlaceholderParameters::requiredParameters)
            all[name] = "20";
        QCOMPARE(SignaturePlaceholderParameters::fromXml(createPagesXml(all)).error, QString());
        QCOMPARE(SignaturePlaceholderParameters::fromXml(createPagesXml(all)).extraFlagIndex(), 20);
        QVERIFY(SignaturePlaceholderParameters::fromXml(createPagesXml(all, "PICTURE")).error.endsWith("GUEST_SIGN"));
        all[missing] = "";
        QVERIFY(SignaturePlaceholderParameters::fromXml(createPagesXml(all)).error.endsWith(missing));
    }

    void correctedBillRecomputesSums()
    {
        using namespace BillCorrection;
        QCOMPARE(linesSql("select 1 where 1=1 UNION select 2 where 1=1", "a.id = 3"), "select 1 where a.id = 3 ");
        QCOMPARE(linesSql("select 1", ""), QString());
        // The columns are room, date, code, text, time, charge and payment.
        const QVariantList row{"807", QDateTime(), "1000", "房费", QDateTime(), 10.004, 0};
        auto bill = billLinesFromServerRows("checkoutBill", {row, QVariantList{"", {}, "9000", "现金", {}, 0, "5.5"}});
        QCOMPARE(sumLines(bill), ChargeAndPaymentSums({10.0, 5.5}));
        QCOMPARE(sumLines(billLinesFromServerRows("summary", {QVariant(QVariantList{"房费", 8, 3})})),
                 ChargeAndPaymentSums({8.0, 3.0}));
        QVERIFY(!createEmptyBillLine("resBill").contains("date"));
        bill << createEmptyBillLine("checkoutBill");
        QCOMPARE(sumLines(bill), ChargeAndPaymentSums({10.0, 5.5}));
    }
};

QTEST_GUILESS_MAIN(BillsTest)
#include "bills.moc"
