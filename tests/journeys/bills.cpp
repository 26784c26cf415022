#include "journey.h"

#include "local/store/key_value_store.h"
#include "local/store/storage.h"

// What a guest takes home.
class BillsJourney : public QObject
{
    Q_OBJECT

    // What the printer got last: the number of a kind of bill, or another line of it.
    static QString printed(const Journey &journey, int line = 7)
    {
        const auto prints = journey.prints();
        QFile file(journey.folder.filePath("prints/" + prints.value(prints.size() - 1)));
        return prints.isEmpty() || !file.open(QFile::ReadOnly)
                   ? QString()
                   : QString::fromUtf8(file.readAll()).split('\n').value(line);
    }

private Q_SLOTS:
    void signedAndPaid_data() { inTwoLanguages(); }
    // The registration form is signed on the guest's own screen, a deposit gets its receipt, and the folio is printed.
    void signedAndPaid()
    {
        QFETCH(QString, language);
        Journey journey("bills-" + language, language);
        Store hotel(journey.folder.filePath("hotel.db"));
        journey.setOption("interface/fuzhu_screen", "T");
        journey.setOption("account/print_deposit_in", "T");
        journey.setOption("account/bill_amount_editable", "F");
        QVERIFY(journey.openFolio());

        journey.key("Alt+4");
        journey.type("200\n\n");
        QTRY_COMPARE(printed(journey), QString("210"));
        QVERIFY(printed(journey, 10).contains("\"groupName\":\"\"")); // she came alone
        QVERIFY(journey.saysPrinted());

        journey.key("Alt+P");
        QVERIFY(journey.shows(journey.text("bills_print_choise")));
        journey.picture("choice");
        QVERIFY(journey.click(journey.text("preview")));
        QVERIFY(journey.shows(journey.text("bill_sign")));
        journey.picture("form");
        QVERIFY(journey.click(journey.text("bill_sign")));
        QVERIFY(journey.shows(journey.text("sign_here")));
        QVERIFY(journey.sign());
        journey.guestPicture("signing");
        QVERIFY(journey.click(journey.text("sure")));
        QVERIFY(journey.shows(journey.text("sign_complete")));
        journey.key("Return");
        QVERIFY(journey.hides(journey.text("sign_complete")));
        journey.picture("signed");
        QVERIFY(hotel.cell("select substr(extra_flag, 20, 1) from master_base where rmno = '807' and sta = 'I'") ==
                "1");

        journey.key("Alt+P");
        QTRY_COMPARE(printed(journey), QString("201"));
        QVERIFY(journey.saysPrinted());

        journey.key("Escape");
        QVERIFY(journey.shows(journey.text("deposit_take")));
        journey.key("Alt+6");
        QVERIFY(journey.shows(journey.text("folio_post")));
        // Nobody reads of a minibar that was a mistake.
        hotel.run(
            "insert into account(accnt, rmno, ta_code, arrange_code, charge, close_flag, close_id) select id, rmno, "
            "'2020', '20', 35, 'C', 77 from master_base where rmno = '807' and sta = 'I'");
        QVERIFY(journey.click(journey.text("print_bills")));
        QVERIFY(journey.shows(journey.text("bills_print_choise")));
        QVERIFY(journey.click(journey.text("preview")));
        QVERIFY(journey.shows(journey.text("bill_edit")));
        journey.picture("bill");
        QVERIFY(journey.click(journey.text("bill_edit")));
        QVERIFY(journey.shows(journey.text("bill_line_add")));
        QVERIFY(journey.shows("9000") && !journey.texts().contains("2020"));
        journey.type("Ms. Wang"); // in the first field
        QVERIFY(journey.shows("Ms. Wang"));
        // The hotel lets nobody change what a bill comes to, not even by what is still being typed.
        journey.key("Alt+Ins");
        journey.type("Lunch\t\t25");
        QVERIFY(journey.shows("Lunch"));
        journey.key("Alt+P");
        QVERIFY(journey.shows(journey.text("total_money_not_modify")));
        journey.picture("correcting");
        journey.key("Return");
        journey.key("Alt+Del");
        journey.key("Alt+P");
        QTRY_COMPARE(printed(journey), QString("205"));
        QVERIFY(journey.saysPrinted());
        QTRY_COMPARE(hotel.cell("select group_concat(bill_code) from bill_print_log"), "210,201,205");

        // What a guest is to sign is gone as soon as reception looks at something else.
        QVERIFY(journey.click(journey.text("bill_edit_end")));
        QVERIFY(journey.click(journey.text("bill_sign")));
        QVERIFY(journey.shows(journey.text("sign_here")));
        QVERIFY(journey.click(journey.text("home")));
        QVERIFY(journey.hides(journey.text("sign_here")));
    }

    // On the pad, and kept among the signed bills.
    void signedOnAPad()
    {
        Journey journey("pad");
        setStorageFolder(journey.folder.path());
        EncryptedLocalStoreUtil::setItem("fserver_ipdaSignature", "F"); // it has a tablet, too
        Store hotel(journey.folder.filePath("hotel.db"));
        journey.setOption("interface/fserver_use_wacom", "T");
        journey.setOption("interface/wacom_share_path", journey.folder.path());
        QFile left(journey.folder.filePath("wacom_temp_preview.pdf")); // by a crash
        QVERIFY(left.open(QFile::WriteOnly));
        QVERIFY(journey.openFolio());
        journey.key("Alt+P");
        QVERIFY(journey.click(journey.text("preview")));
        QVERIFY(journey.shows(journey.text("bill_sign")));
        QVERIFY(!left.exists());
        QTest::qWait(500);
        QVERIFY(journey.click(journey.text("bill_sign")));
        QVERIFY(journey.shows(journey.text("sign_preview_close")));
        QTRY_VERIFY(QFile::exists(journey.folder.filePath("wacom_temp_preview.pdf")));
        journey.picture("signed");
        QVERIFY(journey.click(journey.text("sign_preview_close")));
        QTRY_VERIFY(hotel.cell("select count(*) from upload_file where file_type = '.pdf'") == 1);
        QVERIFY(!QFile::exists(journey.folder.filePath("wacom_temp.pdf")));
        QVERIFY(!QFile::exists(journey.folder.filePath("wacom_temp_preview.pdf")));

        // Nor does one that nobody signs, once reception looks at something else.
        QVERIFY(journey.tellDevice("212", "stall"));
        QVERIFY(journey.click(journey.text("bill_sign")));
        QTRY_VERIFY(QFile::exists(journey.folder.filePath("wacom_temp.pdf")));
        QVERIFY(journey.click(journey.text("home")));
        QTRY_VERIFY(!QFile::exists(journey.folder.filePath("wacom_temp.pdf")));
        QVERIFY(journey.tellDevice("212", "works"));

        // The next user's guests sign, too, and nothing is lost when nobody closes the preview.
        QVERIFY(journey.logInAgain("zhou"));
        QVERIFY(journey.click(journey.text("today_arriving")) && journey.click("807"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("folio_post")));
        journey.key("Alt+P");
        QVERIFY(journey.click(journey.text("preview")));
        QVERIFY(journey.click(journey.text("bill_sign")));
        QVERIFY(journey.shows(journey.text("sign_preview_close")));
        QTRY_VERIFY(hotel.cell("select count(*) from upload_file where file_type = '.pdf'") == 2);
        hotel.run("delete from upload_file where id = (select max(id) from upload_file where file_type = '.pdf')");

        QVERIFY(journey.click(journey.text("home")));
        QVERIFY(journey.click(journey.text("more")));
        QVERIFY(journey.click(journey.text("menu_signed_bills")));
        QVERIFY(journey.shows("201-10057.pdf"));
        QVERIFY(journey.click("201-10057.pdf"));
        journey.picture("kept");
        QVERIFY(journey.click(journey.text("print")));
        QTRY_COMPARE(journey.prints().size(), 1);
        QVERIFY(journey.saysPrinted());
        QVERIFY(journey.click(journey.text("preview")));
        QVERIFY(journey.shows(journey.text("preview_no_program")));
        QVERIFY(QDir(journey.folder.filePath("previewTemp")).isEmpty());
        journey.key("Return");
        QVERIFY(journey.click(journey.text("delete_label")));
        QVERIFY(journey.shows(journey.text("signed_bill_delete")));
        QVERIFY(journey.click(journey.text("yesLabel")));
        QVERIFY(journey.hides("201-10057.pdf"));
        QCOMPARE(hotel.cell("select count(*) from upload_file where file_type = '.pdf'"), 0);
    }
};

QTEST_GUILESS_MAIN(BillsJourney)
#include "bills.moc"
