#include "journeys/journey.h"

// What guests leave, borrow and buy, and what they ask for at the kiosk.
class HousekeepingJourney : public QObject
{
    Q_OBJECT

    static bool open(Journey &journey, const char *screen)
    {
        return journey.click(journey.uiText("home")) && journey.click(journey.uiText("more")) &&
               journey.click(journey.uiText(screen));
    }

private Q_SLOTS:
    void lostItemsRentalsAndStockAreRecorded_data() { addLanguageRows(); }
    void lostItemsRentalsAndStockAreRecorded()
    {
        QFETCH(QString, language);
        Journey journey("housekeeping-" + language, language, Journey::Registered,
                        {"--set", "house/roomCheck_refresh=1"});
        const auto say = [&](const char *key) { return journey.uiText(key); };
        HotelDatabase books(journey.folder.filePath("hotel.db"));
        books.run("update code_rental_plu set price = 12.5 where code = 'UMB'");
        QVERIFY(journey.logIn("zhou"));

        // A phone was found, and nobody hears that it is written down: once more would be twice.
        QVERIFY(open(journey, "lost_and_found") && journey.waitForText("F1004"));
        QVERIFY(journey.click(say("add_label")));
        journey.type("F2000\tPhone\tBlack, a crack in the glass\tSpa\t\tMei\t");
        journey.sendHotelCommand("trouble?call=saveLostAndFoundDto&kind=cut");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(say("underway_look")));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(say("underway_look")));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(say("again_in_doubt")));
        journey.takeScreenshot("twice");
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(say("again_in_doubt")) && journey.click(say("cancelLabel")));
        // The owner comes for the phone and signs the receipt.
        QVERIFY(journey.waitForTextGone(say("cancelLabel")) && journey.click("F2000"));
        QVERIFY(journey.click(say("modify_label")) && journey.focusField(say("lost_fetched_by")));
        journey.type("Patrick O'Brien\tP7710\t");
        journey.takeScreenshot("found");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(say("lost_print_receipt")) && journey.click(say("yesLabel")));
        QVERIFY(journey.waitForPrintConfirmation());
        QCOMPARE(journey.printedFiles().size(), 1);
        QVERIFY(open(journey, "lost_and_found") && journey.waitForText("F1004"));
        journey.type("\tO'Bri"); // by the owner, which the hotel doesn't know
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(say("list_nothing_found")));

        // An umbrella goes out with a guest, and comes back to this screen.
        QVERIFY(journey.searchFinds("Lindq"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(say("account_info_6")));
        journey.pressKey("Alt+5");
        QVERIFY(journey.waitForText(say("cyc_recieve_cost")));
        journey.pressKey("Alt+R");
        QVERIFY(journey.waitForText(say("rental_thing")));
        journey.type("UMB\t");
        QVERIFY(journey.click(say("okLabel")) && journey.waitForText(say("rental_out")));
        journey.pressKey("Escape");
        QVERIFY(open(journey, "rental") && journey.waitForText("Anna Lindqvist") &&
                journey.waitForText("12.50")); // a piece
        journey.takeScreenshot("rented");
        QVERIFY(journey.click("Anna Lindqvist") && journey.click(say("rental_return")));
        QVERIFY(journey.waitForTextGone("Anna Lindqvist"));

        // Noodles come into stock once, though no answer does, and two are sold.
        QVERIFY(open(journey, "article_storage") && journey.click(say("article_storage")));
        QVERIFY(journey.click(say("add_label")) && journey.waitForText(say("article_receipt_ta_no")));
        journey.type("RK77\t\tNoodles\t\t\t\t\tW04\t12\t6\n");
        QVERIFY(journey.waitForText("72.00"));
        journey.pressKey("Escape"); // the list of articles
        journey.takeScreenshot("receipt");
        journey.sendHotelCommand("trouble?call=saveOrUpdateArticleReceiptDto&kind=cut");
        QVERIFY(journey.click(say("okLabel")) && journey.waitForTextGone(say("okLabel")) &&
                journey.waitForText("RK77"));
        // A colleague counts again while a remark is typed.
        QVERIFY(journey.click("RK77") && journey.click(say("modify_label")) && journey.focusField(say("remark")));
        journey.type("Cellar");
        books.run("update article_receipt_detail set num = 13 where article_code = 'W04'");
        QVERIFY(journey.click(say("okLabel")) && journey.waitForTextGone(say("okLabel")) &&
                journey.waitForText("Cellar"));
        // What came in days ago is only read.
        QVERIFY(journey.click("RK0001") && journey.click(say("modify_label")));
        QVERIFY(journey.waitForText(say("article_not_today_modify")) && journey.waitForText("W03"));
        journey.takeScreenshot("earlier-receipt");
        QVERIFY(journey.click(say("okLabel")) && journey.waitForTextGone(say("okLabel")));
        journey.pressKey("F9");
        QVERIFY(journey.waitForText(say("sale_new")));
        journey.pressKey("Alt+N");
        journey.type("2020\tW04\t2\n");
        QVERIFY(journey.waitForText("20.00"));
        journey.type("\n\n");
        QVERIFY(journey.waitForTextGone(say("sale_pay")));
        QVERIFY(open(journey, "article_storage") && journey.click(say("article_balances")) &&
                journey.waitForText("W04"));
        QVERIFY(journey.waitForText("11"));
        journey.takeScreenshot("stock");
        // While an article gets its name, a colleague changes its price.
        QVERIFY(journey.click(say("article_manager")) && journey.click("W04") && journey.click(say("modify_label")));
        QVERIFY(journey.focusField(say("descript")));
        journey.pressKey("Ctrl+A");
        journey.type("Noodles");
        books.run("update code_article set price = 11 where code = 'W04'");
        QVERIFY(journey.click(say("okLabel")) && journey.waitForTextGone(say("okLabel")));
        QCOMPARE(books.cell("select descript || ' ' || price from code_article where code = 'W04'"), "Noodles 11");

        // Somebody checked in at the kiosk. A colleague deals with the one above while the question stands.
        QVERIFY(open(journey, "self_service") && journey.waitForText("306") && journey.click("505"));
        QVERIFY(journey.click(say("inlive_model")) && journey.waitForText(say("yes_need_choise_note_inlive")));
        books.run("update self_service set sta = 'O' where id = 1");
        QVERIFY(journey.waitForTextGone("306"));
        journey.takeScreenshot("kiosk");
        QVERIFY(journey.click(say("yesLabel")) && journey.waitForTextGone(say("yesLabel")));
        const auto arrived = [&] {
            return books.cell(
                "select group_concat(rmno) from master_base where rmno in ('306', '505', '702') and sta = 'I'");
        };
        QTRY_COMPARE(arrived().toString(), "505");
        QVERIFY(journey.click("505") && journey.click(say("self_done")) && journey.click(say("yesLabel")));
        QVERIFY(journey.waitForTextGone("505"));
    }
};

QTEST_GUILESS_MAIN(HousekeepingJourney)
#include "housekeeping.moc"
