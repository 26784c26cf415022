#include "journey.h"

class HomeJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void showsTheDay_data()
    {
        QTest::addColumn<QStringList>("lists");
        QTest::addColumn<QString>("empty");
        QTest::addRow("zh_CN") << QStringList{"今日应离未离", "今日已到", "今日已离", "今日应到未到"}
                               << "没有待处理单据";
        QTest::addRow("en_US") << QStringList{"Due out, not left", "Arrived today", "Departed today",
                                              "Due in, not arrived"}
                               << "No open records";
    }
    // The practice hotel's day is the same in every run.
    void showsTheDay()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("home-" + language, language);
        QVERIFY(journey.logIn("lin"));
        journey.picture("arrivals");
        QFETCH(QStringList, lists);
        const QStringList seen{"204", "201", "206", "R10108"};
        for (int list = 0; list < lists.size(); ++list) {
            QVERIFY(journey.click(lists[list]));
            QVERIFY(journey.shows(seen[list]));
            journey.picture(QString::number(list));
        }
        // It follows the lists of all stays to departures, and stays there behind those that it has nothing like.
        journey.key("F2");
        for (const auto *list : {"today_leave", "now_sta_in_S", "all_prebook", "history_note"})
            QVERIFY(journey.click(journey.text(list)));
        QVERIFY(journey.click(journey.text("home")));
        QVERIFY(journey.shows("204") && journey.hides("R10108"));
        journey.key("F8");
        QFETCH(QString, empty);
        QVERIFY(journey.shows(empty));
        journey.picture("tray");
    }

    void showsTheHouseAndTheMoney()
    {
        Journey journey("home-panels");
        journey.type("lin\tmivo\n");
        QVERIFY(journey.shows("Vacant, clean"));
        QVERIFY(journey.click("Vacant, dirty"));
        journey.picture("dirty");
        QVERIFY(journey.click("Rates"));
        QVERIFY(journey.shows("Long Stay"));
        journey.picture("rates");
        QVERIFY(journey.click("House status"));
        QVERIFY(journey.shows("Staying Overnight"));
        journey.picture("house");
        // What a shift began with counts as cash, and what was cancelled doesn't.
        for (const auto &[typed, answer] : {std::pair("200\n", ""), {"500", "Cancel"}}) {
            QVERIFY(journey.click("Cash float"));
            QVERIFY(journey.shows("Cancel"));
            journey.type(typed);
            QVERIFY((!*answer || journey.click(answer)) && journey.hides("Cancel"));
            journey.key("F5");
            QVERIFY(journey.shows("6200.00"));
        }
        QVERIFY(journey.click("Close books"));
        journey.type("wrong\n");
        QVERIFY(journey.shows("The password is wrong"));
        journey.picture("refused");
        journey.key("Ctrl+A");
        journey.type("mivo\n");
        QVERIFY(journey.shows("The books are closed.\nThis user can no longer post to accounts."));
        journey.key("Return");
        QVERIFY(journey.shows("Open books"));
    }

    // The power was gone, and the line still is.
    void opensTheListsForEmergencies()
    {
        Journey journey("emergency");
        QVERIFY(journey.shows("User name"));
        journey.stopHotel();
        journey.restart();
        QVERIFY(journey.click("Emergency lists"));
        QVERIFY(journey.shows("Guests in house"));
        journey.picture("lists");
        QVERIFY(journey.click("Save and open"));
        QVERIFY(journey.shows("File &name:"));
        journey.picture("save");
        journey.key("Ctrl+A");
        const auto path = journey.folder.filePath("guests");
        journey.type(path + '\n');
        QTRY_VERIFY(QFile::exists(path + ".csv"));
        QFile guests(path + ".csv");
        QVERIFY(guests.open(QFile::ReadOnly) && guests.readAll().contains("204,"));
    }

    void logsInByPhone()
    {
        Journey journey("phone");
        QVERIFY(journey.click("Log in by phone"));
        journey.picture("code");
        QVERIFY(journey.hides("User name"));
        // Nobody has linked this one, and the user name is typed after all.
        journey.tellHotel("scan?status=authFailed");
        QVERIFY(journey.shows(journey.text("qr_no_user")));
        journey.type("meifang");
        QVERIFY(journey.shows("meifang") && journey.click("Log in by phone"));
        Store books(journey.folder.filePath("hotel.db"));
        QTRY_COMPARE(books.cell("select count(*) from scan").toInt(), 2); // the next code
        journey.tellHotel("scan?status=scan");
        QVERIFY(journey.shows("Confirm the login on your phone."));
        journey.tellHotel("scan?status=success&user_code=LIN&shift=2");
        QVERIFY(journey.shows("R10108"));
        journey.picture("in");
    }

    // The phone has confirmed, but new files are still looked for, and a colleague takes the desk.
    void whoTypesIsNotWhoScanned()
    {
        Journey journey("phone-and-password");
        QVERIFY(journey.shows("Password"));
        journey.tellHotel("trouble?call=resource.xml&kind=stall");
        journey.restart();
        QVERIFY(journey.click("Log in by phone") && journey.hides("User name"));
        Store books(journey.folder.filePath("hotel.db"));
        QTRY_COMPARE(books.cell("select count(*) from scan").toInt(), 1);
        journey.tellHotel("scan?status=success&user_code=ZHOU&shift=2");
        QVERIFY(journey.shows("Logging in") && journey.click("Log in with a password"));
        journey.key("Ctrl+A");
        journey.type("lin\tmivo\n");
        QVERIFY(journey.shows("Lin Xiao"));
    }

    void linksAPhone()
    {
        Journey journey("staff-link");
        QVERIFY(journey.logIn("lin"));
        QVERIFY(journey.click(journey.text("wechat_link")));
        journey.picture("choice");
        journey.key("Return"); // the first choice is called as the button that shows them
        journey.type("mivo\n");
        QVERIFY(journey.shows(journey.text("scan_by_wechart")));
        journey.picture("link");
        journey.tellHotel("scan?status=success");
        QVERIFY(journey.hides(journey.text("scan_by_wechart")));
        for (const auto *key : {"mobile_pms_login", "mobile_pms_download"}) {
            QVERIFY(journey.click(journey.text("wechat_link")));
            QVERIFY(journey.click(journey.text(key)));
            if (key == QByteArrayView("mobile_pms_login"))
                journey.type("mivo\n");
            QVERIFY(journey.shows(journey.text("scan_by_mobile")));
            journey.picture(key);
            journey.key("Esc");
            QVERIFY(journey.hides(journey.text("scan_by_mobile")));
        }
    }

    void offersToSynchroniseAgain()
    {
        Journey journey("home-without-codes");
        journey.tellHotel("trouble?kind=stall&call=listCompressedCache");
        journey.type("lin\tmivo\n");
        QVERIFY(journey.shows("The hotel's server hasn't answered yet. You can wait or try again."));
        journey.picture("slow");
        journey.tellHotel("trouble?kind=refuse&call=listCompressedCache");
        QVERIFY(journey.click("Try again"));
        QVERIFY(journey.shows("Couldn't update the hotel's codes and settings"));
        journey.picture("failed");
        // Nor does a session that is lost meanwhile keep the day's work away.
        journey.tellHotel("lose-sessions");
        QVERIFY(journey.click("Try again"));
        QVERIFY(journey.locks());
        journey.type("mivo\n");
        QVERIFY(journey.shows("R10108"));
    }
};

QTEST_GUILESS_MAIN(HomeJourney)
#include "home.moc"
