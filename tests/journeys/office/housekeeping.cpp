#include "journeys/journey.h"

// What guests leave, borrow and buy, and what they ask for at the kiosk.
class HousekeepingJourney : public QObject
{
    Q_OBJECT

    static bool open(Journey &journey, const char *screen)
    {
        return journey.click(journey.text("home")) && journey.click(journey.text("more")) &&
               journey.click(journey.text(screen));
    }

private Q_SLOTS:
    void aDayBehindTheScenes_data() { inTwoLanguages(); }
    void aDayBehindTheScenes()
    {
        QFETCH(QString, language);
        Journey journey("housekeeping-" + language, language, Journey::Registered,
                        {"--set", "house/roomCheck_refresh=1"});
        const auto say = [&](const char *key) { return journey.text(key); };
        Store books(journey.folder.filePath("hotel.db"));
        books.run("update code_rental_plu set price = 12.5 where code = 'UMB'");
        QVERIFY(journey.logIn("zhou"));

        // A phone was found, and nobody hears that it is written down: once more would be twice.
        QVERIFY(open(journey, "lost_and_found") && journey.shows("F1004"));
        QVERIFY(journey.click(say("add_label")));
        journey.type("F2000\tPhone\tBlack, a crack in the glass\tSpa\t\tMei\t");
        journey.tellHotel("trouble?call=saveLostAndFoundDto&kind=cut");
        journey.key("Alt+S");
        QVERIFY(journey.shows(say("underway_look")));
        journey.key("Escape");
        QVERIFY(journey.hides(say("underway_look")));
        journey.key("Alt+S");
        QVERIFY(journey.shows(say("again_in_doubt")));
        journey.picture("twice");
        journey.key("Escape");
        QVERIFY(journey.hides(say("again_in_doubt")) && journey.click(say("cancelLabel")));
        // The owner comes for the phone and signs the receipt.
        QVERIFY(journey.hides(say("cancelLabel")) && journey.click("F2000"));
        QVERIFY(journey.click(say("modify_label")) && journey.goTo(say("lost_fetched_by")));
        journey.type("Patrick O'Brien\tP7710\t");
        journey.picture("found");
        journey.key("Alt+S");
        QVERIFY(journey.shows(say("lost_print_receipt")) && journey.click(say("yesLabel")));
        QVERIFY(journey.saysPrinted());
        QCOMPARE(journey.prints().size(), 1);
        QVERIFY(open(journey, "lost_and_found") && journey.shows("F1004"));
        journey.type("\tO'Bri"); // by the owner, which the hotel doesn't know
        journey.key("Return");
        QVERIFY(journey.shows(say("list_nothing_found")));

        // An umbrella goes out with a guest, and comes back to this screen.
        QVERIFY(journey.finds("Lindq"));
        journey.key("Return");
        QVERIFY(journey.shows(say("account_info_6")));
        journey.key("Alt+5");
        QVERIFY(journey.shows(say("cyc_recieve_cost")));
        journey.key("Alt+R");
        QVERIFY(journey.shows(say("rental_thing")));
        journey.type("UMB\t");
        QVERIFY(journey.click(say("okLabel")) && journey.shows(say("rental_out")));
        journey.key("Escape");
        QVERIFY(open(journey, "rental") && journey.shows("Anna Lindqvist") && journey.shows("12.50")); // a piece
        journey.picture("rented");
        QVERIFY(journey.click("Anna Lindqvist") && journey.click(say("rental_return")));
        QVERIFY(journey.hides("Anna Lindqvist"));

        // Noodles come into stock once, though no answer does, and two are sold.
        QVERIFY(open(journey, "article_storage") && journey.click(say("article_storage")));
        QVERIFY(journey.click(say("add_label")) && journey.shows(say("article_receipt_ta_no")));
        journey.type("RK77\t\tNoodles\t\t\t\t\tW04\t12\t6\n");
        QVERIFY(journey.shows("72.00"));
        journey.key("Escape"); // the list of articles
        journey.picture("receipt");
        journey.tellHotel("trouble?call=saveOrUpdateArticleReceiptDto&kind=cut");
        QVERIFY(journey.click(say("okLabel")) && journey.hides(say("okLabel")) && journey.shows("RK77"));
        // A colleague counts again while a remark is typed.
        QVERIFY(journey.click("RK77") && journey.click(say("modify_label")) && journey.goTo(say("remark")));
        journey.type("Cellar");
        books.run("update article_receipt_detail set num = 13 where article_code = 'W04'");
        QVERIFY(journey.click(say("okLabel")) && journey.hides(say("okLabel")) && journey.shows("Cellar"));
        // What came in days ago is only read.
        QVERIFY(journey.click("RK0001") && journey.click(say("modify_label")));
        QVERIFY(journey.shows(say("article_not_today_modify")) && journey.shows("W03"));
        journey.picture("earlier-receipt");
        QVERIFY(journey.click(say("okLabel")) && journey.hides(say("okLabel")));
        journey.key("F9");
        QVERIFY(journey.shows(say("sale_new")));
        journey.key("Alt+N");
        journey.type("2020\tW04\t2\n");
        QVERIFY(journey.shows("20.00"));
        journey.type("\n\n");
        QVERIFY(journey.hides(say("sale_pay")));
        QVERIFY(open(journey, "article_storage") && journey.click(say("article_balances")) && journey.shows("W04"));
        QVERIFY(journey.shows("11"));
        journey.picture("stock");
        // While an article gets its name, a colleague changes its price.
        QVERIFY(journey.click(say("article_manager")) && journey.click("W04") && journey.click(say("modify_label")));
        QVERIFY(journey.goTo(say("descript")));
        journey.key("Ctrl+A");
        journey.type("Noodles");
        books.run("update code_article set price = 11 where code = 'W04'");
        QVERIFY(journey.click(say("okLabel")) && journey.hides(say("okLabel")));
        QCOMPARE(books.cell("select descript || ' ' || price from code_article where code = 'W04'"), "Noodles 11");

        // Somebody checked in at the kiosk. A colleague deals with the one above while the question stands.
        QVERIFY(open(journey, "self_service") && journey.shows("306") && journey.click("505"));
        QVERIFY(journey.click(say("inlive_model")) && journey.shows(say("yes_need_choise_note_inlive")));
        books.run("update self_service set sta = 'O' where id = 1");
        QVERIFY(journey.hides("306"));
        journey.picture("kiosk");
        QVERIFY(journey.click(say("yesLabel")) && journey.hides(say("yesLabel")));
        const auto arrived = [&] {
            return books.cell(
                "select group_concat(rmno) from master_base where rmno in ('306', '505', '702') and sta = 'I'");
        };
        QTRY_COMPARE(arrived().toString(), "505");
        QVERIFY(journey.click("505") && journey.click(say("self_done")) && journey.click(say("yesLabel")));
        QVERIFY(journey.hides("505"));
    }
};

QTEST_GUILESS_MAIN(HousekeepingJourney)
#include "housekeeping.moc"
