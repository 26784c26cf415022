#include "journeys/journey.h"

class BreakfastJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void mealsAreRecordedByDoorCard_data() { addLanguageRows(); }
    void mealsAreRecordedByDoorCard()
    {
        QFETCH(QString, language);
        Journey journey("breakfast-" + language, language);
        const auto uiText = [&](const char *key) { return journey.uiText(key); };
        const auto mealMessage = [&](const char *key, const QString &room, int first = 0, int second = 0) {
            auto text = uiText(key).replace("&#10;", "\n").replace("{0}", room);
            return text.replace("{1}", QString::number(first)).replace("{2}", QString::number(second));
        };
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::DOORCARD, "card"));
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(journey.click(uiText("more")) && journey.click(uiText("dax_packages_blend")));
        QVERIFY(journey.waitForText(uiText("meal_category")));
        journey.type("2000\t");
        journey.sendHotelCommand("trouble?call=bfStationSave&kind=cut"); // the station is saved, but the reply is lost
        QVERIFY(journey.click(uiText("okLabel")) && journey.click(uiText("underway_look")));
        QVERIFY(journey.waitForTextGone(uiText("okLabel")));

        QVERIFY(journey.click(uiText("vuz_cycle_readcard")) &&
                journey.waitForText(uiText("meal_card_wanted") + "  空白卡"));
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::DOORCARD, "card,0202,,,1,C1"));
        QVERIFY(journey.waitForText(mealMessage("meal_eaten", "202", 1, 0)));
        journey.takeScreenshot("eats");
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::DOORCARD, "card,9999,,,1,C2"));
        QVERIFY(journey.waitForText(uiText("read_doorcard_failed") + '\n' + uiText("no_room_no")));
        journey.takeScreenshot("stranger");

        // A guest without breakfast pays for it.
        QVERIFY(journey.setDeviceBehaviour(IntSocketUtil::DOORCARD, "card,0201,,,1,C3"));
        QVERIFY(journey.waitForText(mealMessage("meal_none", "201")));
        journey.takeScreenshot("offer");
        QVERIFY(journey.click(uiText("yesLabel")) && journey.waitForText(mealMessage("meal_posted", "201")));

        // An empty room has no folio to charge.
        QVERIFY(journey.click(uiText("vuz_stop")));
        journey.type("206\n");
        QVERIFY(journey.waitForText(mealMessage("meal_nobody", "206")));

        // The guest of room 202 comes again, without the door card, and has no breakfast left.
        journey.type("202\n21"); // the question interrupts the next room number
        QVERIFY(journey.waitForText(uiText("noLabel")));
        journey.type("203\n"); // typing the next room must not post a breakfast for the previous one
        QVERIFY(journey.click(uiText("noLabel")) && journey.waitForText(mealMessage("meal_all_used", "202")));

        journey.type("210\n\n"); // the second Enter must not use the room's second breakfast
        QVERIFY(journey.waitForText(mealMessage("meal_eaten", "210", 1, 1)));

        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        QCOMPARE(hotelDatabase.queryValue("select group_concat(rmno || ' ' || quantity) from pos_bf_cost").toString(),
                 "202 1,210 1");
        QCOMPARE(hotelDatabase
                     .queryValue("select group_concat(rmno || ' ' || charge) from account where ta_code = '2000' and "
                                 "create_user = 'ZHOU'")
                     .toString(),
                 "201 38");
        QVERIFY(journey.click(uiText("vuz_todayused_and_detail")) && journey.click("202"));
        QVERIFY(journey.click(uiText("meal_take_back")) && journey.click(uiText("yesLabel")));
        QVERIFY(journey.waitForTextGone(uiText("yesLabel")) && journey.click(uiText("vuz_revocation_details")));
        QVERIFY(journey.waitForText("202"));
        journey.takeScreenshot("taken-back");
    }
};

QTEST_GUILESS_MAIN(BreakfastJourney)
#include "breakfast.moc"
