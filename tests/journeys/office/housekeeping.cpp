#include "journeys/journey.h"

class HousekeepingJourney : public QObject
{
    Q_OBJECT

    static bool openScreen(Journey &journey, const char *screen)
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
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        hotelDatabase.run("update code_rental_plu set price = 12.5 where code = 'UMB'");
        QVERIFY(journey.logIn("zhou"));

        // A lost phone is registered, but the reply is lost. Saving again would create a duplicate.
        QVERIFY(openScreen(journey, "lost_and_found") && journey.waitForText("F1004"));
        QVERIFY(journey.click(uiText("add_label")));
        journey.type("F2000\tPhone\tBlack, a crack in the glass\tSpa\t\tMei\t");
        journey.sendHotelCommand("trouble?call=saveLostAndFoundDto&kind=cut");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(uiText("underway_look")));
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(uiText("underway_look")));
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(uiText("again_in_doubt")));
        journey.takeScreenshot("twice");
        journey.pressKey("Escape");
        QVERIFY(journey.waitForTextGone(uiText("again_in_doubt")) && journey.click(uiText("cancelLabel")));
        // The owner collects the phone and signs the receipt.
        QVERIFY(journey.waitForTextGone(uiText("cancelLabel")) && journey.click("F2000"));
        QVERIFY(journey.click(uiText("modify_label")) && journey.focusField(uiText("lost_fetched_by")));
        journey.type("Patrick O'Brien\tP7710\t");
        journey.takeScreenshot("found");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForText(uiText("lost_print_receipt")) && journey.click(uiText("yesLabel")));
        QVERIFY(journey.waitForPrintConfirmation());
        QCOMPARE(journey.printedFiles().size(), 1);
        QVERIFY(openScreen(journey, "lost_and_found") && journey.waitForText("F1004"));
        journey.type("\tO'Bri"); // searches by the owner's name, which the server can't do
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(uiText("list_nothing_found")));

        // An umbrella is lent to a guest and returned on this screen.
        QVERIFY(journey.waitForSearchResult("Lindq"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(uiText("account_info_6")));
        journey.pressKey("Alt+5");
        QVERIFY(journey.waitForText(uiText("cyc_recieve_cost")));
        journey.pressKey("Alt+R");
        QVERIFY(journey.waitForText(uiText("rental_thing")));
        journey.type("UMB\t");
        QVERIFY(journey.click(uiText("okLabel")) && journey.waitForText(uiText("rental_out")));
        journey.pressKey("Escape");
        QVERIFY(openScreen(journey, "rental") && journey.waitForText("Anna Lindqvist") &&
                journey.waitForText("12.50")); // the price per item
        journey.takeScreenshot("rented");
        QVERIFY(journey.click("Anna Lindqvist") && journey.click(uiText("rental_return")));
        QVERIFY(journey.waitForTextGone("Anna Lindqvist"));

        // Noodles are added to the stock once, although the reply is lost, and two are sold.
        QVERIFY(openScreen(journey, "article_storage") && journey.click(uiText("article_storage")));
        QVERIFY(journey.click(uiText("add_label")) && journey.waitForText(uiText("article_receipt_ta_no")));
        journey.type("RK77\t\tNoodles\t\t\t\t\tW04\t12\t6\n");
        QVERIFY(journey.waitForText("72.00"));
        journey.pressKey("Escape"); // closes the list of articles
        journey.takeScreenshot("receipt");
        journey.sendHotelCommand("trouble?call=saveOrUpdateArticleReceiptDto&kind=cut");
        QVERIFY(journey.click(uiText("okLabel")) && journey.waitForTextGone(uiText("okLabel")) &&
                journey.waitForText("RK77"));
        // A colleague corrects the quantity while a remark is being typed.
        QVERIFY(journey.click("RK77") && journey.click(uiText("modify_label")) && journey.focusField(uiText("remark")));
        journey.type("Cellar");
        hotelDatabase.run("update article_receipt_detail set num = 13 where article_code = 'W04'");
        QVERIFY(journey.click(uiText("okLabel")) && journey.waitForTextGone(uiText("okLabel")) &&
                journey.waitForText("Cellar"));
        // Receipts of earlier days are read-only.
        QVERIFY(journey.click("RK0001") && journey.click(uiText("modify_label")));
        QVERIFY(journey.waitForText(uiText("article_not_today_modify")) && journey.waitForText("W03"));
        journey.takeScreenshot("earlier-receipt");
        QVERIFY(journey.click(uiText("okLabel")) && journey.waitForTextGone(uiText("okLabel")));
        journey.pressKey("F9");
        QVERIFY(journey.waitForText(uiText("sale_new")));
        journey.pressKey("Alt+N");
        journey.type("2020\tW04\t2\n");
        QVERIFY(journey.waitForText("20.00"));
        journey.type("\n\n");
        QVERIFY(journey.waitForTextGone(uiText("sale_pay")));
        QVERIFY(openScreen(journey, "article_storage") && journey.click(uiText("article_balances")) &&
                journey.waitForText("W04"));
        QVERIFY(journey.waitForText("11"));
        journey.takeScreenshot("stock");
        // A colleague changes the price of an article while its name is being edited.
        QVERIFY(journey.click(uiText("article_manager")) && journey.click("W04") &&
                journey.click(uiText("modify_label")));
        QVERIFY(journey.focusField(uiText("descript")));
        journey.pressKey("Ctrl+A");
        journey.type("Noodles");
        hotelDatabase.run("update code_article set price = 11 where code = 'W04'");
        QVERIFY(journey.click(uiText("okLabel")) && journey.waitForTextGone(uiText("okLabel")));
        QCOMPARE(hotelDatabase.queryValue("select descript || ' ' || price from code_article where code = 'W04'"),
                 "Noodles 11");

        // The user checks in a guest who has registered for room 505 at the kiosk. While the program asks for a
        // confirmation, a colleague handles the request for room 306, so the rows below it move up.
        QVERIFY(openScreen(journey, "self_service") && journey.waitForText("306") && journey.click("505"));
        QVERIFY(journey.click(uiText("inlive_model")) && journey.waitForText(uiText("yes_need_choise_note_inlive")));
        hotelDatabase.run("update self_service set sta = 'O' where id = 1");
        QVERIFY(journey.waitForTextGone("306"));
        journey.takeScreenshot("kiosk");
        QVERIFY(journey.click(uiText("yesLabel")) && journey.waitForTextGone(uiText("yesLabel")));
        const auto checkedInRooms = [&] {
            return hotelDatabase.queryValue(
                "select group_concat(rmno) from master_base where rmno in ('306', '505', '702') and sta = 'I'");
        };
        QTRY_COMPARE(checkedInRooms().toString(), "505");
        QVERIFY(journey.click("505") && journey.click(uiText("self_done")) && journey.click(uiText("yesLabel")));
        QVERIFY(journey.waitForTextGone("505"));
    }
};

QTEST_GUILESS_MAIN(HousekeepingJourney)
#include "housekeeping.moc"
