#include "journey.h"

#include "local/store/key_value_store.h"
#include "local/store/storage.h"

class BillsJourney : public QObject
{
    Q_OBJECT

    // The codes of the documents that are printed.
    static constexpr const char *registrationForm = "201", *guestBill = "205", *depositReceipt = "210";

    // Returns a line of the last printed document. By default, this is the line with the code of the document.
    static QString lineOfLastPrint(const Journey &journey, int line = 7)
    {
        const auto printFileNames = journey.printedFiles();
        QFile file(journey.temporaryFolder.filePath("prints/" + printFileNames.value(printFileNames.size() - 1)));
        return printFileNames.isEmpty() || !file.open(QFile::ReadOnly)
                   ? QString()
                   : QString::fromUtf8(file.readAll()).split('\n').value(line);
    }

private Q_SLOTS:
    void billsAreSignedOnGuestScreenAndPrinted_data() { addLanguageRows(); }
    // The guest signs the registration form on the guest's own screen. The receipt of a deposit and the folio are
    // printed.
    void billsAreSignedOnGuestScreenAndPrinted()
    {
        QFETCH(QString, language);
        Journey journey("bills-" + language, language);
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        journey.setHotelOption("interface/fuzhu_screen", "T");
        journey.setHotelOption("account/print_deposit_in", "T");
        journey.setHotelOption("account/bill_amount_editable", "F");
        QVERIFY(journey.logInAndOpenFolio());

        journey.pressKey("Alt+4");
        journey.type("200\n\n");
        QTRY_COMPARE(lineOfLastPrint(journey), depositReceipt);
        QVERIFY(lineOfLastPrint(journey, 10).contains("\"groupName\":\"\"")); // the guest isn't part of a group
        QVERIFY(journey.waitForPrintConfirmation());

        journey.pressKey("Alt+P");
        QVERIFY(journey.waitForText(journey.uiText("bills_print_choise")));
        journey.takeScreenshot("choice");
        QVERIFY(journey.click(journey.uiText("preview")));
        QVERIFY(journey.waitForText(journey.uiText("bill_sign")));
        journey.takeScreenshot("form");
        QVERIFY(journey.click(journey.uiText("bill_sign")));
        QVERIFY(journey.waitForText(journey.uiText("sign_here")));
        QVERIFY(journey.drawSignature());
        journey.takeGuestDisplayScreenshot("signing");
        QVERIFY(journey.click(journey.uiText("sure")));
        QVERIFY(journey.waitForText(journey.uiText("sign_complete")));
        journey.pressKey("Escape"); // accepts the signature, and doesn't ask the guest to sign again
        QVERIFY(journey.waitForTextGone(journey.uiText("sign_complete")));
        QVERIFY(!journey.visibleTexts().contains(journey.uiText("sign_here")));
        journey.takeScreenshot("signed");
        // Flag 20 of a stay: the registration form is signed.
        QVERIFY(hotel.queryValue(
                    "select substr(extra_flag, 20, 1) from master_base where rmno = '807' and sta = 'I'") == "1");

        journey.pressKey("Alt+P");
        QTRY_COMPARE(lineOfLastPrint(journey), registrationForm);
        QVERIFY(journey.waitForPrintConfirmation());

        journey.pressKey("Escape");
        QVERIFY(journey.waitForText(journey.uiText("deposit_take")));
        journey.pressKey("Alt+6");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        // A reversed minibar charge doesn't appear on the bill.
        hotel.run(
            "insert into account(accnt, rmno, ta_code, arrange_code, charge, close_flag, close_id) select id, rmno, "
            "'2020', '20', 35, 'C', 77 from master_base where rmno = '807' and sta = 'I'");
        QVERIFY(journey.click(journey.uiText("print_bills")));
        QVERIFY(journey.waitForText(journey.uiText("bills_print_choise")));
        QVERIFY(journey.click(journey.uiText("preview")));
        QVERIFY(journey.waitForText(journey.uiText("bill_edit")));
        journey.takeScreenshot("bill");
        QVERIFY(journey.click(journey.uiText("bill_edit")));
        QVERIFY(journey.waitForText(journey.uiText("bill_line_add")));
        QVERIFY(journey.waitForText("9000") && !journey.visibleTexts().contains("2020"));
        journey.type("Ms. Wang"); // the name is typed into the first field
        QVERIFY(journey.waitForText("Ms. Wang"));
        // The total of a bill can't be changed, not even by text that is still being typed.
        journey.pressKey("Alt+Ins");
        journey.type("Lunch\t\t25");
        QVERIFY(journey.waitForText("Lunch"));
        journey.pressKey("Alt+P");
        QVERIFY(journey.waitForText(journey.uiText("total_money_not_modify")));
        journey.takeScreenshot("correcting");
        journey.pressKey("Return");
        journey.pressKey("Alt+Del");
        journey.pressKey("Alt+P");
        QTRY_COMPARE(lineOfLastPrint(journey), guestBill);
        QVERIFY(journey.waitForPrintConfirmation());
        QTRY_COMPARE(hotel.queryValue("select group_concat(bill_code) from bill_print_log"), "210,201,205");

        // The document disappears from the guest's screen when the receptionist opens another screen.
        QVERIFY(journey.click(journey.uiText("bill_edit_end")));
        QVERIFY(journey.click(journey.uiText("bill_sign")));
        QVERIFY(journey.waitForText(journey.uiText("sign_here")));
        QVERIFY(journey.click(journey.uiText("home")));
        QVERIFY(journey.waitForTextGone(journey.uiText("sign_here")));
    }

    void billSignedOnPadIsStored()
    {
        Journey journey("pad");
        setStorageFolder(journey.temporaryFolder.path());
        EncryptedLocalStoreUtil::setItem("fserver_ipdaSignature", "F"); // the workstation also has a tablet
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        journey.setHotelOption("interface/fserver_use_wacom", "T");
        journey.setHotelOption("interface/wacom_share_path", journey.temporaryFolder.path());
        QFile oldPreview(
            journey.temporaryFolder.filePath("wacom_temp_preview.pdf")); // a previous crash left this file behind
        QVERIFY(oldPreview.open(QFile::WriteOnly));
        QVERIFY(journey.logInAndOpenFolio());
        journey.pressKey("Alt+P");
        QVERIFY(journey.click(journey.uiText("preview")));
        QVERIFY(journey.waitForText(journey.uiText("bill_sign")));
        QVERIFY(!oldPreview.exists());
        QTest::qWait(500);
        QVERIFY(journey.click(journey.uiText("bill_sign")));
        QVERIFY(journey.waitForText(journey.uiText("sign_preview_close")));
        QTRY_VERIFY(QFile::exists(journey.temporaryFolder.filePath("wacom_temp_preview.pdf")));
        journey.takeScreenshot("signed");
        QVERIFY(journey.click(journey.uiText("sign_preview_close")));
        QTRY_VERIFY(hotel.queryValue("select count(*) from upload_file where file_type = '.pdf'") == 1);
        QVERIFY(!QFile::exists(journey.temporaryFolder.filePath("wacom_temp.pdf")));
        QVERIFY(!QFile::exists(journey.temporaryFolder.filePath("wacom_temp_preview.pdf")));

        // The gateway names files that aren't signatures. They are neither uploaded nor deleted.
        QFile olderPicture(journey.temporaryFolder.filePath("holiday.pgm"));
        QVERIFY(olderPicture.open(QFile::WriteOnly) && olderPicture.write("P5 1 1 255\n.") > 0);
        olderPicture.close();
        for (const auto &otherFile : {journey.temporaryFolder.filePath("hotel.db"), olderPicture.fileName()}) {
            QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::WACOM, "file," + otherFile));
            QVERIFY(journey.click(journey.uiText("bill_sign")));
            QVERIFY(journey.waitForText(journey.uiText("sign_failed")));
            QVERIFY(QFile::exists(otherFile));
            journey.pressKey("Return");
            QVERIFY(journey.waitForTextGone(journey.uiText("sign_failed")));
        }

        // A document that wasn't signed is also removed when the receptionist opens another screen.
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::WACOM, "stall"));
        QVERIFY(journey.click(journey.uiText("bill_sign")));
        const auto billOnPad = journey.temporaryFolder.filePath("wacom_temp.pdf");
        QTRY_VERIFY(QFile::exists(billOnPad));
        QVERIFY(QFile::resize(billOnPad, 0)); // "Sign again" would write the file again
        QVERIFY(journey.click(journey.uiText("bill_sign")));
        QVERIFY(journey.waitForNotice(journey.uiText("last_sign_finish")));
        journey.pressKey("Esc");
        QVERIFY(journey.waitForTextGone(journey.uiText("last_sign_finish")));
        QTest::qWait(500);
        QVERIFY2(QFileInfo(billOnPad).size() == 0, "Esc has interrupted the guest");
        QVERIFY(journey.click(journey.uiText("home")));
        QTRY_VERIFY(!QFile::exists(billOnPad));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::WACOM, "works"));

        // The pad also works for the next user, although the preview was never closed.
        QVERIFY(journey.logOutAndLogIn("zhou"));
        QVERIFY(journey.click(journey.uiText("today_arriving")) && journey.click("807"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")));
        journey.pressKey("Alt+P");
        QVERIFY(journey.click(journey.uiText("preview")));
        QVERIFY(journey.click(journey.uiText("bill_sign")));
        QVERIFY(journey.waitForText(journey.uiText("sign_preview_close")));
        QTRY_VERIFY(hotel.queryValue("select count(*) from upload_file where file_type = '.pdf'") == 2);
        hotel.run("delete from upload_file where id = (select max(id) from upload_file where file_type = '.pdf')");

        QVERIFY(journey.click(journey.uiText("home")));
        QVERIFY(journey.click(journey.uiText("more")));
        QVERIFY(journey.click(journey.uiText("menu_signed_bills")));
        QVERIFY(journey.waitForText("201-10057.pdf"));
        QVERIFY(journey.click("201-10057.pdf"));
        journey.takeScreenshot("kept");
        QVERIFY(journey.click(journey.uiText("print")));
        QTRY_COMPARE(journey.printedFiles().size(), 1);
        QVERIFY(journey.waitForPrintConfirmation());
        QVERIFY(journey.click(journey.uiText("preview")));
        QVERIFY(journey.waitForText(journey.uiText("preview_no_program")));
        QVERIFY(QDir(journey.temporaryFolder.filePath("previewTemp")).isEmpty());
        journey.pressKey("Return");
        QVERIFY(journey.click(journey.uiText("delete_label")));
        QVERIFY(journey.waitForText(journey.uiText("signed_bill_delete")));
        QVERIFY(journey.click(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForTextGone("201-10057.pdf"));
        QCOMPARE(hotel.queryValue("select count(*) from upload_file where file_type = '.pdf'"), 0);
    }
};

QTEST_GUILESS_MAIN(BillsJourney)
#include "bills.moc"
