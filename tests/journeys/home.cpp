#include "journey.h"

class HomeJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void homeScreenShowsDaysArrivals_data()
    {
        QTest::addColumn<QStringList>("lists");
        QTest::addColumn<QString>("empty");
        QTest::addRow("zh_CN") << QStringList{"今日应离未离", "今日已到", "今日已离", "今日应到未到"}
                               << "没有待处理单据";
        QTest::addRow("en_US") << QStringList{"Due out, not left", "Arrived today", "Departed today",
                                              "Due in, not arrived"}
                               << "No open records";
    }
    // The practice hotel has the same arrivals in every run.
    void homeScreenShowsDaysArrivals()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("home-" + language, language);
        QVERIFY(journey.logIn("lin"));
        journey.takeScreenshot("arrivals");
        QFETCH(QStringList, lists);
        const QStringList expectedTexts{"204", "201", "206", "R10108"};
        for (int list = 0; list < lists.size(); ++list) {
            QVERIFY(journey.click(lists[list]));
            QVERIFY(journey.waitForText(expectedTexts[list]));
            journey.takeScreenshot(QString::number(list));
        }
        // If the list selected on the front-desk screen also exists on the home screen, it is selected there, too.
        journey.pressKey("F2");
        for (const auto *list : {"today_leave", "now_sta_in_S", "all_prebook", "history_note"})
            QVERIFY(journey.click(journey.uiText(list)));
        QVERIFY(journey.click(journey.uiText("home")));
        QVERIFY(journey.waitForText("204") && journey.waitForTextGone("R10108"));
        journey.pressKey("F8");
        QFETCH(QString, empty);
        QVERIFY(journey.waitForText(empty));
        journey.takeScreenshot("tray");
    }

    void homeScreenShowsOccupancyAndRevenue()
    {
        Journey journey("home-panels");
        journey.type("lin\tmivo\n");
        QVERIFY(journey.waitForText("Vacant, clean"));
        QVERIFY(journey.click("Vacant, dirty"));
        journey.takeScreenshot("dirty");
        QVERIFY(journey.click("Rates"));
        QVERIFY(journey.waitForText("Long Stay"));
        journey.takeScreenshot("rates");
        QVERIFY(journey.click("House status"));
        QVERIFY(journey.waitForText("Staying Overnight"));
        journey.takeScreenshot("house");
        // A cash float of 200 is added to the cash. An amount of 500 that the user cancels isn't.
        for (const auto &[typed, answer] : {std::pair("200\n", ""), {"500", "Cancel"}}) {
            QVERIFY(journey.click("Cash float"));
            QVERIFY(journey.waitForText("Cancel"));
            journey.type(typed);
            QVERIFY((!*answer || journey.click(answer)) && journey.waitForTextGone("Cancel"));
            journey.pressKey("F5");
            QVERIFY(journey.waitForText("6200.00"));
        }
        QVERIFY(journey.click("Close books"));
        journey.type("wrong\n");
        QVERIFY(journey.waitForText("The password is wrong"));
        journey.takeScreenshot("refused");
        journey.pressKey("Ctrl+A");
        journey.type("mivo\n");
        QVERIFY(journey.waitForText("The books are closed.\nThis user can no longer post to accounts."));
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("Open books"));
    }

    // The workstation restarts while the server is unreachable.
    void emergencyListsOpenWhileOffline()
    {
        Journey journey("emergency");
        QVERIFY(journey.waitForText("User name"));
        journey.stopHotel();
        journey.restart();
        QVERIFY(journey.click("Emergency lists"));
        QVERIFY(journey.waitForText("Guests in house"));
        journey.takeScreenshot("lists");
        QVERIFY(journey.click("Save and open"));
        QVERIFY(journey.waitForText("File &name:"));
        journey.takeScreenshot("save");
        journey.pressKey("Ctrl+A");
        const auto guestListPath = journey.temporaryFolder.filePath("guests");
        journey.type(guestListPath + '\n');
        QTRY_VERIFY(QFile::exists(guestListPath + ".csv"));
        QFile guestListFile(guestListPath + ".csv");
        QVERIFY(guestListFile.open(QFile::ReadOnly) && guestListFile.readAll().contains("204,"));
    }

    void userLogsInByPhone()
    {
        Journey journey("phone");
        QVERIFY(journey.click("Log in by phone"));
        journey.takeScreenshot("code");
        QVERIFY(journey.waitForTextGone("User name"));
        // This phone isn't linked to a user, so the user name is typed.
        journey.sendHotelCommand("scan?status=authFailed");
        QVERIFY(journey.waitForText(journey.uiText("qr_no_user")));
        journey.type("meifang");
        QVERIFY(journey.waitForText("meifang") && journey.click("Log in by phone"));
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        QTRY_COMPARE(hotelDatabase.queryValue("select count(*) from scan").toInt(),
                     2); // the program requests the next QR code
        journey.sendHotelCommand("scan?status=scan");
        QVERIFY(journey.waitForText("Confirm the login on your phone."));
        journey.sendHotelCommand("scan?status=success&user_code=LIN&shift=2");
        QVERIFY(journey.waitForText("R10108"));
        journey.takeScreenshot("in");
    }

    // The phone has confirmed the login, but the program is still checking for updates when a colleague logs in with a
    // password.
    void passwordLoginCancelsPhoneLogin()
    {
        Journey journey("phone-and-password");
        QVERIFY(journey.waitForText("Password"));
        journey.sendHotelCommand("trouble?call=resource.xml&kind=stall");
        journey.restart();
        QVERIFY(journey.click("Log in by phone") && journey.waitForTextGone("User name"));
        HotelDatabase hotelDatabase(journey.temporaryFolder.filePath("hotel.db"));
        QTRY_COMPARE(hotelDatabase.queryValue("select count(*) from scan").toInt(), 1);
        journey.sendHotelCommand("scan?status=success&user_code=ZHOU&shift=2");
        QVERIFY(journey.waitForText("Logging in") && journey.click("Log in with a password"));
        journey.pressKey("Ctrl+A");
        journey.type("lin\tmivo\n");
        QVERIFY(journey.waitForText("Lin Xiao"));
    }

    void phoneIsLinkedToUser()
    {
        Journey journey("staff-link");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click(journey.uiText("wechat_link")));
        journey.takeScreenshot("choice");
        journey.pressKey("Return"); // not click(), because the button of the menu has the same name
        journey.type("mivo\n");
        QVERIFY(journey.waitForText(journey.uiText("scan_by_wechart")));
        journey.takeScreenshot("link");
        journey.sendHotelCommand("scan?status=success");
        QVERIFY(journey.waitForTextGone(journey.uiText("scan_by_wechart")));
        for (const auto *key : {"mobile_pms_login", "mobile_pms_download"}) {
            QVERIFY(journey.click(journey.uiText("wechat_link")));
            QVERIFY(journey.click(journey.uiText(key)));
            if (key == QByteArrayView("mobile_pms_login"))
                journey.type("mivo\n");
            QVERIFY(journey.waitForText(journey.uiText("scan_by_mobile")));
            journey.takeScreenshot(key);
            QVERIFY(!journey.visibleTexts().contains(journey.uiText("service_error")));
            journey.pressKey("Esc");
            QVERIFY(journey.waitForTextGone(journey.uiText("scan_by_mobile")));
        }
    }

    void failedSyncOffersRetry()
    {
        Journey journey("home-without-codes");
        journey.sendHotelCommand("trouble?kind=stall&call=listCompressedCache");
        journey.type("lin\tmivo\n");
        QVERIFY(journey.waitForText("The hotel's server hasn't answered yet. You can wait or try again."));
        journey.takeScreenshot("slow");
        journey.sendHotelCommand("trouble?kind=refuse&call=listCompressedCache");
        QVERIFY(journey.click("Try again"));
        QVERIFY(journey.waitForText("Couldn't update the hotel's codes and settings"));
        journey.takeScreenshot("failed");
        // A lost session doesn't prevent the screen from loading.
        journey.sendHotelCommand("lose-sessions");
        QVERIFY(journey.click("Try again"));
        QVERIFY(journey.waitForPasswordPrompt());
        journey.type("mivo\n");
        QVERIFY(journey.waitForText("R10108"));
    }
};

QTEST_GUILESS_MAIN(HomeJourney)
#include "home.moc"
