#include "app/window/module_area.h"
#include "app/window/notice_bar.h"
#include "base/program/config.h"
#include "hotel/bill/bill_service.h"
#include "hotel/report/report_document.h"
#include "hotel/shared/constants.h"
#include "local/store/key_value_store.h"
#include "peers/hotel_fixture.h"
#include "screens/cashier/bills/bill_viewer_client.h"
#include "screens/cashier/bills/list_bill_file.h"
#include "screens/cashier/bills/print_bills.h"
#include "screens/cashier/bills/report_sign_wnd.h"
#include "ui/panels/the_alert.h"
#include "ui/report/printer_util.h"

#include <QPrinter>
#include <QPushButton>

class BillScreensTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;

private Q_SLOTS:
    void directPrintReturnsUnlessItFails_data()
    {
        QTest::addColumn<QString>("from");
        QTest::addColumn<bool>("canPrint");
        QTest::addRow("from a screen") << "stay" << true;
        QTest::addRow("from home") << "" << true;
        QTest::addRow("without a printer") << "stay" << false;
    }
    void directPrintReturnsUnlessItFails()
    {
        QFETCH(QString, from);
        QFETCH(bool, canPrint);
        const auto hotel = startHotelAndLogIn(temporaryFolder.path());
        QVERIFY(hotel);
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::FLASHPRINT, "N");
        const auto file = temporaryFolder.filePath(canPrint ? "printed.pdf" : "missing/printed.pdf");
        PrinterUtil::getPrinter().setOutputFileName(file);
        MiddleContent area(
            {{"stay", createScreen<HistroyClient>}, {StaticConst::CLIENT_BILL_VIEWER, createScreen<BillViewerClient>}});
        area.show();
        if (!from.isEmpty())
            area.openView(from);
        BillView form;
        form.billCode = "201"; // registration form
        form.billDataId = "10006";
        form.immediatelyPrint = true;
        BillUtil::openViewer(form);
        if (canPrint) {
            QTRY_VERIFY(QFileInfo(file).size() > 1000);
            QCOMPARE(area.currentScreenKey(), from);
            QFile::remove(file);
        } else {
            QTRY_VERIFY(area.findChild<TheAlert *>());
            QCOMPARE(area.currentScreenKey(), StaticConst::CLIENT_BILL_VIEWER);
        }
    }

    // The server sends a long bill in several replies.
    void allPagesArePrintedInBackground()
    {
        const auto hotel = startHotelAndLogIn(temporaryFolder.path());
        QVERIFY(hotel);
        hotel->database.run("with numbers(n) as (select 1 union all select n + 1 from numbers where n < 400) "
                            "insert into account(accnt, ta_code, charge) select 10002, '2020', n from numbers");
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::FLASHPRINT, "N");
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::PRINTER, PrinterUtil::pdfPrinterName);
        BillPrintWndPM::printBill({.sceneCode = BillScene::Folio,
                                   .billDataId = "10002",
                                   .parameters = {{"isAutoPrint", "T"}},
                                   .listMetaCode = "checkoutBill",
                                   .filterSql = "a.accnt = 10002"});
        const auto firstReply = callAndWait(BillFacadeService::getXmlFormat, 10002, "205", "checkoutBill",
                                            "a.accnt = 10002", QVariantMap(), 0, QVariant(), "zh_CN");
        const auto firstPages = ReportDocument::fromXml(firstReply.result.toString());
        QVERIFY(firstPages && firstPages->pages.size() < firstPages->pageCount);
        const QDir printedPages(PrinterUtil::pdfOutputFolder());
        QTRY_COMPARE(int(printedPages.entryList(QDir::Files).size()), firstPages->pageCount);
        EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::PRINTER, {});
    }

    void missingSignatureIsReportedUntilItIsSaved()
    {
        const auto hotel = startHotelAndLogIn(temporaryFolder.path());
        QVERIFY(hotel);
        LoadConfig::varoFileService = "file";
        const NoticeBar notices;
        auto *guestWindow = new QWidget;
        guestWindow->setAttribute(Qt::WA_DeleteOnClose);
        auto *signatureArea = new ReportSignWnd("Bill 807", guestWindow);
        guestWindow->show();
        const auto signAccountBill = [signatureArea] {
            signatureArea->open({.parameters = {{"serviceId", "10006"}, {"extraFlagIndex", "21"}}});
            QTest::mouseClick(signatureArea->findChild<SignatureField *>(), Qt::LeftButton);
            for (auto *button : signatureArea->findChildren<QPushButton *>())
                if (button->text() == Language::text("sure"))
                    button->click();
        };
        failNextCall(*hotel, "updateGuestSignAndPic");
        signAccountBill();
        QTRY_VERIFY(NoticeBar::hasNotice("Bill 807"));
        signAccountBill();
        QTRY_VERIFY(!NoticeBar::hasNotice("Bill 807"));

        failNextCall(*hotel, "updateGuestSignAndPic");
        signAccountBill();
        guestWindow->close(); // before the reply
        QTRY_VERIFY(NoticeBar::hasNotice("Bill 807"));
    }

    void previewsAreDeletedAfterTenMinutes()
    {
        const QDir previews(temporaryFolder.filePath("previewTemp"));
        QVERIFY(previews.mkpath("."));
        // The name of a preview contains the time in milliseconds. The last three files aren't previews.
        const QStringList keptFiles{"i_1000000.pdf", "i_9000000.pdf", "i_12x.pdf", "x_5.pdf", "i_5.txt"};
        for (const auto &name : keptFiles + QStringList{"i_999999.pdf", "i_5.doc"})
            QVERIFY(QFile(previews.filePath(name)).open(QFile::WriteOnly));
        deleteOldPreviews(1'600'000);
        for (const auto &name : keptFiles)
            QVERIFY2(previews.exists(name), qPrintable(name));
        QVERIFY(!previews.exists("i_999999.pdf") && !previews.exists("i_5.doc"));
        deleteAllPreviews();
        QVERIFY(!previews.exists("i_9000000.pdf"));
    }
};

QTEST_MAIN(BillScreensTest)
#include "bills.moc"
