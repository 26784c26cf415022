#include "journeys/journey.h"

#include "hotel_database.h"

// Changes to the hotel's settings apply to the front desk at once.
class SettingsJourney : public QObject
{
    Q_OBJECT

    static bool openCodes(Journey &journey, const QString &catalogue)
    {
        return journey.click(journey.uiText("more")) && journey.click(journey.uiText("system_set")) &&
               journey.click(journey.uiText(catalogue));
    }

private Q_SLOTS:
    void newRoomsCanBeSold_data() { addLanguageRows(); }
    void newRoomsCanBeSold()
    {
        QFETCH(QString, language);
        Journey journey("settings", language), desk("settings-desk", journey);
        HotelDatabase books(journey.folder.filePath("hotel.db"));
        books.run("update sys_option set set_value = '1' where item = 'message_cycle'");
        QVERIFY(desk.logIn("lin") && journey.logIn("admin"));
        QVERIFY(openCodes(journey, "catalogue_floor"));
        QVERIFY(journey.click(journey.uiText("add_label")));
        journey.type("9\tNinth\tNinth");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForTextGone(journey.uiText("cancelLabel")));

        // Fields that a colleague has changed are kept.
        QVERIFY(journey.click("Ninth") && journey.click(journey.uiText("modify_label")));
        books.run("update room_floor set picture = 'ninth.png' where code = '9'");
        journey.type("\t\t3");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForTextGone(journey.uiText("cancelLabel")));
        QCOMPARE(books.cell("select picture || list_order from room_floor where code = '9'").toString(), "ninth.png3");

        books.run("update room_type set is_group = 'T', descript_short = 'Suite of the group' where code = 'SU'");
        QVERIFY(journey.click(journey.uiText("catalogue_room_type")) && journey.click("SU"));
        QVERIFY(journey.waitForText("Suite of the group") &&
                journey.waitForTextGone(journey.uiText("catalogue_of_group")));
        QVERIFY(journey.click(journey.uiText("add_label")));
        journey.type("LOFT\tLoft\tLoft\tLoft\tLoft\tN\t520");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForTextGone(journey.uiText("cancelLabel")));
        journey.takeScreenshot("type-" + language);

        QVERIFY(journey.click(journey.uiText("catalogue_room")) && journey.waitForText("201"));
        QVERIFY(journey.click(journey.uiText("catalogue_rooms_add")));
        journey.type("A\t9\tLOFT\t9\t01\t22\t4\t");
        QVERIFY(journey.waitForText(language == "en_US" ? "Makes 20 rooms: 901 – 922" : "将增加 20 间：901 – 922"));
        journey.takeScreenshot("rooms-" + language);
        QVERIFY(journey.click(journey.uiText("okLabel")) &&
                journey.waitForTextGone(journey.uiText("catalogue_rooms_skip")));

        // The floor has rooms now, so it can't be deleted.
        QVERIFY(journey.click(journey.uiText("catalogue_floor")) && journey.click("Ninth"));
        QVERIFY(journey.click(journey.uiText("delete_label")) && journey.click(journey.uiText("yesLabel")));
        QVERIFY(journey.waitForText(journey.uiText("okLabel")));
        journey.takeScreenshot("refused-" + language);
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText("Ninth"));

        QVERIFY(journey.click(journey.uiText("catalogue_pay")) && journey.click("9300"));
        QVERIFY(journey.click(journey.uiText("catalogue_stop")) && journey.waitForText(journey.uiText("start_use")));

        // The front desk uses the new codes at once.
        desk.pressKey("F6");
        QTRY_VERIFY_WITH_TIMEOUT(!desk.visibleTexts().filter(QRegularExpression("^80\\D")).isEmpty(),
                                 60000); // the hotel had 60 rooms before
        desk.takeScreenshot("board-" + language);
        desk.pressKey("Ctrl+W");
        QVERIFY(desk.focusField(desk.uiText("room_type_colon")));
        desk.type("LOFT");
        QVERIFY(desk.waitForText(desk.uiText("sellable")));
        desk.type("\t");
        QVERIFY(desk.waitForText("901"));
        desk.pressKey("Down");
        desk.type("\n");
        QVERIFY(desk.focusField(desk.uiText("name_colon")));
        desk.type("Nora Loft\t");
        QVERIFY(desk.focusField(desk.uiText("card_no_type_colon")));
        desk.type("02\tP7001299\t");
        QVERIFY(desk.focusField(desk.uiText("nationality_colon")));
        desk.type("GB\t");
        QVERIFY(desk.focusField(desk.uiText("commission_code_colon")) && desk.waitForText("520.00"));
        desk.takeScreenshot("sold-" + language);
        desk.pressKey("Tab");
        QVERIFY(desk.waitForText(desk.uiText("deposit_take")) && desk.focusField(desk.uiText("money_colon")));
        desk.pressKey("Shift+Tab");
        desk.type("9");
        QVERIFY(desk.waitForText("9100") && desk.waitForTextGone("9300"));
        desk.takeScreenshot("payment-" + language);
    }
};

QTEST_GUILESS_MAIN(SettingsJourney)
#include "settings.moc"
