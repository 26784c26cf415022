#include "journeys/journey.h"

class UsersJourney : public QObject
{
    Q_OBJECT

    static bool openSettingsTab(Journey &journey, const QString &command)
    {
        return journey.click(journey.uiText("more")) && journey.click(journey.uiText(command));
    }
    static bool openSetting(Journey &journey, const QString &setting)
    {
        if (!journey.click(journey.uiText(setting)))
            return false;
        journey.pressKey("Return");
        return journey.waitForText(journey.uiText("cancelLabel"));
    }

private Q_SLOTS:
    void newCashierLogsInWithRights_data() { addLanguageRows(); }
    void newCashierLogsInWithRights()
    {
        QFETCH(QString, language);
        Journey journey("users-" + language, language);
        journey.setHotelOption("system/message_cycle", "1");
        Journey cashierDesk("users-desk-" + language, journey);
        QVERIFY(journey.logIn("admin") && openSettingsTab(journey, "house_keep_to_auth") && journey.waitForText("LIN"));
        QVERIFY(journey.click(journey.uiText("add_label")));
        journey.type("han\tHan Yu\t\tFIN\tCASHIER\t");
        QVERIFY(journey.waitForText("SUPER")); // the list of roles is displayed
        for (const auto *key : {"Down", "Down", "Space", "Return"})
            journey.pressKey(key);
        journey.takeScreenshot("new");
        journey.pressKey("Alt+S");
        QVERIFY(journey.waitForTextGone(journey.uiText("cancelLabel")) && journey.waitForText("HAN"));

        // An action without permission is rejected until the user gets the right.
        QVERIFY(cashierDesk.logIn("han") && openSettingsTab(cashierDesk, "system_set") &&
                cashierDesk.waitForText(cashierDesk.uiText("okLabel")));
        cashierDesk.takeScreenshot("refused");
        QVERIFY(cashierDesk.click(cashierDesk.uiText("okLabel")));
        QVERIFY(journey.click("HAN") && journey.click(journey.uiText("users_rights")));
        QVERIFY(journey.waitForText(journey.uiText("users_rights_reset")));
        for (const auto *key : {"Space", "Escape"})
            journey.pressKey(key);
        QVERIFY(journey.click(journey.uiText("tray_give_up")) &&
                journey.waitForTextGone(journey.uiText("users_rights_reset")));
        QVERIFY(journey.click(journey.uiText("users_rights")));
        QVERIFY(journey.click(language == "en_US" ? "System" : "系统"));
        journey.pressKey("Right");
        QVERIFY(journey.click(language == "en_US" ? "System Settings" : "系统设置"));
        journey.pressKey("Space");
        journey.takeScreenshot("rights");
        QVERIFY(journey.click(journey.uiText("okLabel")) &&
                journey.waitForTextGone(journey.uiText("users_rights_reset")));
        cashierDesk.restart();
        QVERIFY(cashierDesk.logIn("han") && openSettingsTab(cashierDesk, "system_set") &&
                cashierDesk.click(cashierDesk.uiText("settings_workstation")));

        // The user copies a setting from the other workstation. Both have the same name, because they run on one
        // machine.
        QVERIFY(journey.click(journey.uiText("quit")) && openSettingsTab(journey, "system_set"));
        QVERIFY(journey.click(journey.uiText("settings_workstation")) && openSetting(journey, "setting_of_fuzhu"));
        journey.type("desk-2:2100\t");
        QVERIFY(journey.waitForText("FO01"));
        for (const auto *key : {"Down", "Space", "Return"})
            journey.pressKey(key);
        journey.takeScreenshot("offer");
        QVERIFY(journey.waitForTextGone(journey.uiText("cancelLabel")) && journey.waitForText("desk-2:2100"));
        QVERIFY(cashierDesk.answerNotice(cashierDesk.uiText("yesLabel")));
        cashierDesk.takeScreenshot("offered");
        cashierDesk.pressKey("F5");
        QVERIFY(cashierDesk.waitForText("desk-2:2100"));
    }

    void hotelOptionsAreChanged()
    {
        Journey journey("users-hotel");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        QVERIFY(journey.logIn("admin") && openSettingsTab(journey, "system_set") &&
                journey.click(journey.uiText("settings_options")));
        QVERIFY(journey.click("business_accnt"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("cancelLabel")));
        journey.type("10092\n"); // replaces the previous value; the line break at the end isn't saved
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText("10092"));

        // A bill gets a printer and its own layout.
        QVERIFY(journey.click(journey.uiText("settings_printers")) && journey.click(journey.uiText("add_label")));
        journey.type("205\t\tLaser 2\t");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText("Laser 2"));
        QVERIFY(journey.click(journey.uiText("bills_set")) && journey.click("201"));
        journey.pressKey("Return");
        QVERIFY(journey.focusField(journey.uiText("bill_template")));
        journey.type("T202\t");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForTextGone(journey.uiText("cancelLabel")));
        QCOMPARE(hotel.queryValue("select template from bill_define where code = '201'").toString(), QString("T202"));

        // A changed text of the user interface appears at once.
        QVERIFY(journey.click(journey.uiText("settings_texts")) && journey.click(journey.uiText("settings_find")));
        journey.type("Bill printers");
        QVERIFY(journey.click("settings_printers"));
        journey.pressKey("Return");
        QVERIFY(journey.focusField("English"));
        journey.pressKey("Ctrl+A");
        journey.type("Where bills go");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.click("Where bills go"));
    }

    void billsArePrintedWithoutGateway()
    {
        Journey journey("users-printer");
        QVERIFY(journey.logIn("admin") && openSettingsTab(journey, "system_set"));
        QVERIFY(journey.click(journey.uiText("settings_workstation")) && openSetting(journey, "setting_of_printing"));
        journey.pressKey("Down");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText(journey.uiText("setting_by_program")));
        QVERIFY(openSetting(journey, "setting_of_printer"));
        journey.type("PDF\t");
        QVERIFY(journey.click(journey.uiText("okLabel")) && journey.waitForText("PDF"));

        QVERIFY(journey.click(journey.uiText("home")) && journey.click(journey.uiText("today_arriving")));
        QVERIFY(journey.click("807"));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText(journey.uiText("folio_post")) && journey.click(journey.uiText("print_bills")));
        QVERIFY(journey.click(journey.uiText("preview")) && journey.waitForText(journey.uiText("bill_edit")));
        journey.pressKey("Alt+P");
        const QDir printed(journey.temporaryFolder.filePath("printed"));
        QTRY_VERIFY(!printed.entryInfoList({"*.pdf"}).isEmpty() && printed.entryInfoList({"*.pdf"})[0].size() > 1000);
    }
};

QTEST_GUILESS_MAIN(UsersJourney)
#include "users.moc"
