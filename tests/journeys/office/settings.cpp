#include "journeys/journey.h"

#include "store.h"

// Somebody who sets up a hotel, and the desk that works with it a moment later.
class SettingsJourney : public QObject
{
    Q_OBJECT

    static bool openCodes(Journey &journey, const QString &catalogue)
    {
        return journey.click(journey.text("more")) && journey.click(journey.text("system_set")) &&
               journey.click(journey.text(catalogue));
    }

private Q_SLOTS:
    void aNewFloorIsSold_data() { inTwoLanguages(); }
    void aNewFloorIsSold()
    {
        QFETCH(QString, language);
        Journey journey("settings", language), desk("settings-desk", journey);
        Store books(journey.folder.filePath("hotel.db"));
        books.run("update sys_option set set_value = '1' where item = 'message_cycle'");
        QVERIFY(desk.logIn("lin") && journey.logIn("admin"));
        QVERIFY(openCodes(journey, "catalogue_floor"));
        QVERIFY(journey.click(journey.text("add_label")));
        journey.type("9\tNinth\tNinth");
        journey.key("Alt+S");
        QVERIFY(journey.hides(journey.text("cancelLabel")));

        // What else a colleague has changed of it stays.
        QVERIFY(journey.click("Ninth") && journey.click(journey.text("modify_label")));
        books.run("update room_floor set picture = 'ninth.png' where code = '9'");
        journey.type("\t\t3");
        journey.key("Alt+S");
        QVERIFY(journey.hides(journey.text("cancelLabel")));
        QCOMPARE(books.cell("select picture || list_order from room_floor where code = '9'").toString(), "ninth.png3");

        books.run("update room_type set is_group = 'T', descript_short = 'Suite of the group' where code = 'SU'");
        QVERIFY(journey.click(journey.text("catalogue_room_type")) && journey.click("SU"));
        QVERIFY(journey.shows("Suite of the group") && journey.hides(journey.text("catalogue_of_group")));
        QVERIFY(journey.click(journey.text("add_label")));
        journey.type("LOFT\tLoft\tLoft\tLoft\tLoft\tN\t520");
        journey.key("Alt+S");
        QVERIFY(journey.hides(journey.text("cancelLabel")));
        journey.picture("type-" + language);

        QVERIFY(journey.click(journey.text("catalogue_room")) && journey.shows("201"));
        QVERIFY(journey.click(journey.text("catalogue_rooms_add")));
        journey.type("A\t9\tLOFT\t9\t01\t22\t4\t");
        QVERIFY(journey.shows(language == "en_US" ? "Makes 20 rooms: 901 – 922" : "将增加 20 间：901 – 922"));
        journey.picture("rooms-" + language);
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides(journey.text("catalogue_rooms_skip")));

        // The floor has rooms now, and stays.
        QVERIFY(journey.click(journey.text("catalogue_floor")) && journey.click("Ninth"));
        QVERIFY(journey.click(journey.text("delete_label")) && journey.click(journey.text("yesLabel")));
        QVERIFY(journey.shows(journey.text("okLabel")));
        journey.picture("refused-" + language);
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows("Ninth"));

        // A way to pay that nobody takes any more.
        QVERIFY(journey.click(journey.text("catalogue_pay")) && journey.click("9300"));
        QVERIFY(journey.click(journey.text("catalogue_stop")) && journey.shows(journey.text("start_use")));

        // The desk works with all that a moment later.
        desk.key("F6");
        QTRY_VERIFY_WITH_TIMEOUT(!desk.texts().filter(QRegularExpression("^80\\D")).isEmpty(), 60000); // were 60
        desk.picture("board-" + language);
        desk.key("Ctrl+W");
        QVERIFY(desk.goTo(desk.text("room_type_colon")));
        desk.type("LOFT");
        QVERIFY(desk.shows(desk.text("sellable")));
        desk.type("\t");
        QVERIFY(desk.shows("901"));
        desk.key("Down");
        desk.type("\n");
        QVERIFY(desk.goTo(desk.text("name_colon")));
        desk.type("Nora Loft\t");
        QVERIFY(desk.goTo(desk.text("card_no_type_colon")));
        desk.type("02\tP7001299\t");
        QVERIFY(desk.goTo(desk.text("nationality_colon")));
        desk.type("GB\t");
        QVERIFY(desk.goTo(desk.text("commission_code_colon")) && desk.shows("520.00"));
        desk.picture("sold-" + language);
        desk.key("Tab");
        QVERIFY(desk.shows(desk.text("deposit_take")) && desk.goTo(desk.text("money_colon")));
        desk.key("Shift+Tab");
        desk.type("9");
        QVERIFY(desk.shows("9100") && desk.hides("9300"));
        desk.picture("payment-" + language);
    }
};

QTEST_GUILESS_MAIN(SettingsJourney)
#include "settings.moc"
