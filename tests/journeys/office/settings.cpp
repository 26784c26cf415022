#include "journeys/journey.h"

#include "hotel_database.h"

// Changes to the hotel's settings apply to the front desk at once.
class SettingsJourney : public QObject
{
    Q_OBJECT

    static bool openCodeCatalogue(Journey &journey, const QString &catalogue)
    {
        return journey.click(journey.uiText("more")) && journey.click(journey.uiText("system_set")) &&
               journey.click(journey.uiText(catalogue));
    }

private Q_SLOTS:
    void newRoomsCanBeSold_data() { addLanguageRows(); }
    void newRoomsCanBeSold()
    {
        QFETCH(QString, language);
        Journey journey("settings", language), frontDesk("settings-desk", journey);
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        hotelDatabase.run("update sys_option set set_value = '1' where item = 'message_cycle'");
        QVERIFY(frontDesk.logIn("lin") && journey.logIn("admin"));

        // The hotel gets another floor.
        QVERIFY(openCodeCatalogue(journey, "catalogue_floor"));
        QVERIFY(journey.click(journey.uiText("add_label")));
        journey.type("9\tNinth\tNinth");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForTextGone(journey.uiText("cancelLabel")));

        // Fields that a colleague has changed are kept.
        QVERIFY(journey.click("Ninth") && journey.click(journey.uiText("modify_label")));
        hotelDatabase.run("update room_floor set picture = 'ninth.png' where code = '9'");
        journey.type("\t\t3");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForTextGone(journey.uiText("cancelLabel")));
        QCOMPARE(
            hotelDatabase.queryValue("select picture || ' ' || list_order from room_floor where code = '9'").toString(),
            "ninth.png 3");

        // The user renames a room type that the hotel group has defined.
        hotelDatabase.run(
            "update room_type set is_group = 'T', descript_short = 'Suite of the group' where code = 'SU'");
        QVERIFY(journey.click(journey.uiText("catalogue_room_type")) && journey.click("SU"));
        QVERIFY(journey.waitForText("Suite of the group") &&
                journey.waitForTextGone(journey.uiText("catalogue_of_group")));
        // A new name doesn't replace the stored short name.
        QVERIFY(journey.click(journey.uiText("modify_label")));
        journey.type("Suite with a view of the lake");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForTextGone(journey.uiText("cancelLabel")));
        QCOMPARE(hotelDatabase.queryValue("select descript || '/' || descript_short from room_type where code = 'SU'"),
                 "Suite with a view of the lake/Suite of the group");

        // The new floor gets rooms of a new type.
        QVERIFY(journey.click(journey.uiText("add_label")));
        journey.type("LOFT\tLoft\tLoft\tLoft\tLoft\tN\t520");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForTextGone(journey.uiText("cancelLabel")));
        journey.takeScreenshot("type-" + language);

        QVERIFY(journey.click(journey.uiText("catalogue_room")) && journey.waitForText("201"));
        QVERIFY(journey.click(journey.uiText("catalogue_rooms_add")));
        // Building, floor, room type, prefix of the room numbers, first and last room, and a digit to avoid. Without
        // 904 and 914, there are 20 rooms.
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

        // Cheques aren't accepted any more.
        QVERIFY(journey.click(journey.uiText("catalogue_pay")) && journey.click("9300"));
        QVERIFY(journey.click(journey.uiText("catalogue_stop")) && journey.waitForText(journey.uiText("start_use")));

        // The front desk uses the new codes at once.
        frontDesk.pressKey("F6");
        QTRY_VERIFY_WITH_TIMEOUT(!frontDesk.visibleTexts().filter(QRegularExpression("^80\\D")).isEmpty(),
                                 60000); // the hotel had 60 rooms before
        frontDesk.takeScreenshot("board-" + language);
        frontDesk.pressKey("Ctrl+W");
        QVERIFY(frontDesk.focusField(frontDesk.uiText("room_type_colon")));
        frontDesk.type("LOFT");
        QVERIFY(frontDesk.waitForText(frontDesk.uiText("sellable")));
        frontDesk.type("\t");
        QVERIFY(frontDesk.waitForText("901"));
        frontDesk.pressKey("Down");
        frontDesk.type("\n");
        QVERIFY(frontDesk.focusField(frontDesk.uiText("name_colon")));
        frontDesk.type("Nora Loft\t");
        QVERIFY(frontDesk.focusField(frontDesk.uiText("card_no_type_colon")));
        frontDesk.type("02\tP7001299\t");
        QVERIFY(frontDesk.focusField(frontDesk.uiText("nationality_colon")));
        frontDesk.type("GB\t");
        QVERIFY(frontDesk.focusField(frontDesk.uiText("commission_code_colon")) && frontDesk.waitForText("520.00"));
        frontDesk.takeScreenshot("sold-" + language);
        frontDesk.pressKey("Tab");
        QVERIFY(frontDesk.waitForText(frontDesk.uiText("deposit_take")) &&
                frontDesk.focusField(frontDesk.uiText("money_colon")));
        frontDesk.pressKey("Shift+Tab");
        frontDesk.type("9");
        QVERIFY(frontDesk.waitForText("9100") && frontDesk.waitForTextGone("9300"));
        frontDesk.takeScreenshot("payment-" + language);
    }
};

QTEST_GUILESS_MAIN(SettingsJourney)
#include "settings.moc"
