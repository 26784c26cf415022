#include "journeys/journey.h"

// Who may do what, and how a workstation behaves.
class UsersJourney : public QObject
{
    Q_OBJECT

    static bool open(Journey &journey, const QString &command)
    {
        return journey.click(journey.text("more")) && journey.click(journey.text(command));
    }
    // The dialog of one of this workstation's settings.
    static bool openSetting(Journey &journey, const QString &setting)
    {
        if (!journey.click(journey.text(setting)))
            return false;
        journey.key("Return");
        return journey.shows(journey.text("cancelLabel"));
    }

private Q_SLOTS:
    void aNewCashier_data() { inTwoLanguages(); }
    void aNewCashier()
    {
        QFETCH(QString, language);
        Journey journey("users-" + language, language);
        journey.setOption("system/message_cycle", "1");
        Journey desk("users-desk-" + language, journey);
        QVERIFY(journey.logIn("admin") && open(journey, "house_keep_to_auth") && journey.shows("LIN"));
        QVERIFY(journey.click(journey.text("add_label")));
        journey.type("han\tHan Yu\t\tFIN\tCASHIER\t");
        QVERIFY(journey.shows("SUPER")); // the roles
        for (const auto *key : {"Down", "Down", "Space", "Return"})
            journey.key(key);
        journey.picture("new");
        journey.key("Alt+S");
        QVERIFY(journey.hides(journey.text("cancelLabel")) && journey.shows("HAN"));

        // What the role doesn't have can't be done, until she gets that right as well.
        QVERIFY(desk.logIn("han") && open(desk, "system_set") && desk.shows(desk.text("okLabel")));
        desk.picture("refused");
        QVERIFY(desk.click(desk.text("okLabel")));
        QVERIFY(journey.click("HAN") && journey.click(journey.text("users_rights")));
        QVERIFY(journey.shows(journey.text("users_rights_reset")));
        for (const auto *key : {"Space", "Escape"})
            journey.key(key);
        QVERIFY(journey.click(journey.text("tray_give_up")) && journey.hides(journey.text("users_rights_reset")));
        QVERIFY(journey.click(journey.text("users_rights")));
        QVERIFY(journey.click(language == "en_US" ? "System" : "系统"));
        journey.key("Right");
        QVERIFY(journey.click(language == "en_US" ? "System Settings" : "系统设置"));
        journey.key("Space");
        journey.picture("rights");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides(journey.text("users_rights_reset")));
        desk.restart();
        QVERIFY(desk.logIn("han") && open(desk, "system_set") && desk.click(desk.text("settings_workstation")));

        // She takes over a setting from the other workstation. On one machine both have one name.
        QVERIFY(journey.click(journey.text("quit")) && open(journey, "system_set"));
        QVERIFY(journey.click(journey.text("settings_workstation")) && openSetting(journey, "setting_of_fuzhu"));
        journey.type("desk-2:2100\t");
        QVERIFY(journey.shows("FO01"));
        for (const auto *key : {"Down", "Space", "Return"})
            journey.key(key);
        journey.picture("offer");
        QVERIFY(journey.hides(journey.text("cancelLabel")) && journey.shows("desk-2:2100"));
        QVERIFY(desk.answer(desk.text("yesLabel")));
        desk.picture("offered");
        desk.key("F5");
        QVERIFY(desk.shows("desk-2:2100"));
    }

    void whatTheHotelSetsUp()
    {
        Journey journey("users-hotel");
        Store hotel(journey.folder.filePath("hotel.db"));
        QVERIFY(journey.logIn("admin") && open(journey, "system_set") &&
                journey.click(journey.text("settings_options")));
        QVERIFY(journey.click("business_accnt"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("cancelLabel")));
        journey.type("10092\n"); // over the former value, and the Enter isn't part of it
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows("10092"));

        // A bill has its printers, and a layout of its own.
        QVERIFY(journey.click(journey.text("settings_printers")) && journey.click(journey.text("add_label")));
        journey.type("205\t\tLaser 2\t");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows("Laser 2"));
        QVERIFY(journey.click(journey.text("bills_set")) && journey.click("201"));
        journey.key("Return");
        QVERIFY(journey.goTo(journey.text("bill_template")));
        journey.type("T202\t");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.hides(journey.text("cancelLabel")));
        QCOMPARE(hotel.cell("select template from bill_define where code = '201'").toString(), QString("T202"));

        // Another word on screen is there at once.
        QVERIFY(journey.click(journey.text("settings_texts")) && journey.click(journey.text("settings_find")));
        journey.type("Bill printers");
        QVERIFY(journey.click("settings_printers"));
        journey.key("Return");
        QVERIFY(journey.goTo("English"));
        journey.key("Ctrl+A");
        journey.type("Where bills go");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.click("Where bills go"));
    }

    void printedByTheProgram()
    {
        Journey journey("users-printer");
        QVERIFY(journey.logIn("admin") && open(journey, "system_set"));
        QVERIFY(journey.click(journey.text("settings_workstation")) && openSetting(journey, "setting_of_printing"));
        journey.key("Down");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows(journey.text("setting_by_program")));
        QVERIFY(openSetting(journey, "setting_of_printer"));
        journey.type("PDF\t");
        QVERIFY(journey.click(journey.text("okLabel")) && journey.shows("PDF"));

        QVERIFY(journey.click(journey.text("home")) && journey.click(journey.text("today_arriving")));
        QVERIFY(journey.click("807"));
        journey.key("Return");
        QVERIFY(journey.shows(journey.text("folio_post")) && journey.click(journey.text("print_bills")));
        QVERIFY(journey.click(journey.text("preview")) && journey.shows(journey.text("bill_edit")));
        journey.key("Alt+P");
        const QDir printed(journey.folder.filePath("printed"));
        QTRY_VERIFY(!printed.entryInfoList({"*.pdf"}).isEmpty() && printed.entryInfoList({"*.pdf"})[0].size() > 1000);
    }
};

QTEST_GUILESS_MAIN(UsersJourney)
#include "users.moc"
