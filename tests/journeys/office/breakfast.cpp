#include "journeys/journey.h"

// The first guests of the morning: the station is set up, and reads one card after the other.
class BreakfastJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void mealsAreRecordedByDoorCard_data() { addLanguageRows(); }
    void mealsAreRecordedByDoorCard()
    {
        QFETCH(QString, language);
        Journey journey("breakfast-" + language, language);
        const auto say = [&](const char *key) { return journey.uiText(key); };
        const auto answer = [&](const char *key, const QString &room, int one = 0, int two = 0) {
            auto text = say(key).replace("&#10;", "\n").replace("{0}", room);
            return text.replace("{1}", QString::number(one)).replace("{2}", QString::number(two));
        };
        QVERIFY(journey.simulateDevice("206", "card"));
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.click(say("more")) && journey.click(say("dax_packages_blend")));
        QVERIFY(journey.waitForText(say("meal_category")));
        journey.type("2000\t");
        journey.sendHotelCommand("trouble?call=bfStationSave&kind=cut"); // the station is there, and nobody heard of it
        QVERIFY(journey.click(say("okLabel")) && journey.click(say("underway_look")));
        QVERIFY(journey.waitForTextGone(say("okLabel")));

        QVERIFY(journey.click(say("vuz_cycle_readcard")) && journey.waitForText(say("meal_card_wanted") + "  空白卡"));
        QVERIFY(journey.simulateDevice("206", "card,0202,,,1,C1"));
        QVERIFY(journey.waitForText(answer("meal_eaten", "202", 1, 0)));
        journey.takeScreenshot("eats");
        QVERIFY(journey.simulateDevice("206", "card,9999,,,1,C2"));
        QVERIFY(journey.waitForText(say("read_doorcard_failed") + '\n' + say("no_room_no")));
        journey.takeScreenshot("stranger");

        // Without breakfast, who pays for it.
        QVERIFY(journey.simulateDevice("206", "card,0201,,,1,C3"));
        QVERIFY(journey.waitForText(answer("meal_none", "201")));
        journey.takeScreenshot("offer");
        QVERIFY(journey.click(say("yesLabel")) && journey.waitForText(answer("meal_posted", "201")));

        // A room that is free has nobody to charge.
        QVERIFY(journey.click(say("vuz_stop")));
        journey.type("206\n");
        QVERIFY(journey.waitForText(answer("meal_nobody", "206")));

        // One comes without a card, and is here for the second time.
        journey.type("202\n");
        QVERIFY(journey.waitForText(say("noLabel")));
        journey.type("203\n"); // who looks at the next guest pays for nobody
        QVERIFY(journey.click(say("noLabel")) && journey.waitForText(answer("meal_all_used", "202")));

        journey.type("210\n\n"); // one of two, however often Enter is pressed on it
        QVERIFY(journey.waitForText(answer("meal_eaten", "210", 1, 1)));

        HotelDatabase books(journey.folder.filePath("hotel.db"));
        QCOMPARE(books.cell("select group_concat(rmno || ' ' || quantity) from pos_bf_cost").toString(), "202 1,210 1");
        QCOMPARE(books
                     .cell("select group_concat(rmno || ' ' || charge) from account where ta_code = '2000' and "
                           "create_user = 'ZHOU'")
                     .toString(),
                 "201 38");
        QVERIFY(journey.click(say("vuz_todayused_and_detail")) && journey.click("202"));
        QVERIFY(journey.click(say("meal_take_back")) && journey.click(say("yesLabel")));
        QVERIFY(journey.waitForTextGone(say("yesLabel")) && journey.click(say("vuz_revocation_details")));
        QVERIFY(journey.waitForText("202"));
        journey.takeScreenshot("taken-back");
    }
};

QTEST_GUILESS_MAIN(BreakfastJourney)
#include "breakfast.moc"
