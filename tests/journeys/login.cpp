#include "journey.h"

class LoginJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void homeOpensAfterLoginAndClosesAtLogout_data()
    {
        QTest::addColumn<QString>("refusal");
        QTest::addColumn<QString>("hotel");
        QTest::addColumn<QString>("user");
        QTest::addColumn<QString>("progressText");
        QTest::addRow("zh_CN") << "用户名或密码不正确"
                               << "湖畔练习酒店"
                               << "林晓"
                               << "正在登录";
        QTest::addRow("en_US") << "The user or the password is wrong"
                               << "Lakeside Practice Hotel"
                               << "Lin Xiao"
                               << "Logging in";
    }
    void homeOpensAfterLoginAndClosesAtLogout()
    {
        const QString language = QTest::currentDataTag();
        Journey journey("login-" + language, language);
        QVERIFY(journey.waitForText("湖畔练习酒店"));
        journey.takeScreenshot("form");
        journey.type("lin\nwrong\n");
        QFETCH(QString, refusal);
        QVERIFY(journey.waitForText(refusal));
        journey.takeScreenshot("refused");
        journey.type("lin\nmivo\n");
        QFETCH(QString, user);
        QVERIFY(journey.waitForText(user));
        QFETCH(QString, hotel);
        QVERIFY(journey.waitForText(hotel));
        journey.takeScreenshot("home");
        journey.pressKey("F12");
        QVERIFY(journey.waitForText(MIVO_VERSION));
        journey.sendHotelCommand("trouble?call=loginAppById&kind=stall");
        journey.type("\nmivo\n");
        QFETCH(QString, progressText);
        QVERIFY(journey.waitForText(progressText));
    }

    void selectedLanguageIsKeptAfterRestart()
    {
        Journey journey("language");
        QVERIFY(journey.waitForText("Password") && journey.click("English"));
        journey.pressKey("Down");
        journey.pressKey("Return");
        QVERIFY(journey.waitForText("비밀번호"));
        journey.stopHotel();
        journey.startHotel(); // the new hotel has English as its default language
        journey.restart();
        QVERIFY(journey.waitForText("비밀번호"));
    }

    void logoutClearsDataOfPreviousUser()
    {
        Journey journey("next-user");
        HotelDatabase hotel(journey.temporaryFolder.filePath("hotel.db"));
        hotel.run(
            "insert into upload_file(service_name, service_id, file_type, real_name) select 'MASTER', id, '.pdf', "
            "'first.pdf' from master_base where sta = 'I' limit 1");
        const auto openSignedBills = [&] {
            return journey.click(journey.uiText("more")) && journey.click(journey.uiText("menu_signed_bills"));
        };
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(openSignedBills());
        QVERIFY(journey.waitForText("first.pdf"));
        journey.pressKey("F1");
        journey.type("Nobody");
        QVERIFY(journey.waitForText("Nobody"));
        hotel.run("update upload_file set real_name = 'second.pdf'");
        QVERIFY(journey.logOutAndLogIn("zhou"));
        QVERIFY(!journey.visibleTexts().contains("Nobody"));
        QVERIFY(openSignedBills());
        QVERIFY(journey.waitForText("second.pdf"));
        QVERIFY(!journey.visibleTexts().contains("first.pdf"));
    }

    // The user switches between two hotels on one workstation. They have different shifts, codes and guests.
    void hotelSwitchClearsDataOfPreviousHotel()
    {
        Journey journey("next-hotel");
        journey.startOtherHotel();
        // In the first hotel, the night shift lasts all day. In the other one, the morning shift does.
        for (const auto &[database, name, shiftHours] :
             {std::tuple("hotel.db", " of Nine", "0|24"), {"other.db", " of Ten", "24|24;0|24"}}) {
            HotelDatabase hotel(journey.temporaryFolder.filePath(database));
            hotel.run("update sys_option set set_value = ? where item = 'cashierTime'", {shiftHours});
            for (const auto *table : {"master_guest set name = name", "room_type set descript_en = descript_en",
                                      "async_message set body = body", "alarm_clock set body = body"})
                hotel.run(QStringLiteral("update %1 || ?").arg(table), {name});
        }
        const auto isTextVisible = [&](const char *name) { return !journey.visibleTexts().filter(name).isEmpty(); };
        const auto showsOnlyDataOfHotel = [&](const char *ownText, const char *otherText) {
            for (const auto *key : {"F4", "F7", "Esc", "Esc"}) {
                journey.pressKey(key);
                if (isTextVisible(otherText))
                    return false;
            }
            return journey.waitForText("R10108") && journey.waitUntil([&] { return isTextVisible(ownText); }) &&
                   !isTextVisible(otherText);
        };
        const auto switchToHotel = [&](const QString &hotel) {
            const bool isSwitched = journey.click("Switch hotel") && journey.click(hotel);
            journey.pressKey("Return");
            return isSwitched && journey.waitForText(MIVO_VERSION);
        };
        const auto printBillWithCopies = [&](const QString &copies) {
            journey.pressKey("F1");
            journey.type("807\n");
            if (!journey.waitForText(journey.uiText("folio_post")))
                return false;
            journey.pressKey("Alt+P");
            const bool isDialogOpen = journey.focusField(journey.uiText("print_num"));
            journey.type(copies + "\t\n");
            return isDialogOpen && journey.waitForPrintConfirmation() && journey.click("Home");
        };
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(showsOnlyDataOfHotel("of Nine", "of Ten"));
        QVERIFY(printBillWithCopies("3"));
        QVERIFY(switchToHotel("PRACTICE10"));
        QVERIFY(journey.logIn("zhou"));
        QVERIFY(showsOnlyDataOfHotel("of Ten", "of Nine"));
        QVERIFY(printBillWithCopies({}));
        HotelDatabase otherHotelDatabase(journey.temporaryFolder.filePath("other.db"));
        QTRY_COMPARE(otherHotelDatabase.queryValue("select print_count from bill_print_log").toInt(), 1);
        QVERIFY(switchToHotel("PRACTICE"));
        QVERIFY(journey.waitForText("Night"));
        QVERIFY(switchToHotel("PRACTICE10"));
        QVERIFY(journey.waitForText("Morning"));
    }

    void storageFolderIsPrivate()
    {
        Journey journey("storage");
        QVERIFY(journey.waitForText("User name"));
        const auto storageFolder = journey.temporaryFolder.path();
        constexpr auto permissionsOfOthers = QFile::ReadGroup | QFile::ExeGroup | QFile::ReadOther | QFile::ExeOther;
        QVERIFY(QFile::setPermissions(storageFolder, QFile::permissions(storageFolder) | permissionsOfOthers));
        journey.restart();
        QVERIFY(journey.waitForText("User name"));
        QVERIFY(!(QFile::permissions(storageFolder) & permissionsOfOthers));
    }

    void loginScreenWorksWithoutServer()
    {
        Journey journey("no-server");
        QVERIFY(journey.waitForText("User name"));
        journey.stopHotel();
        journey.type("lin\nmivo\n");
        QVERIFY(journey.waitForText("The hotel's server can't be reached. Check the network and try again."));
        journey.takeScreenshot("unreachable");
        journey.startHotel();
        journey.type("lin\nmivo\n");
        QVERIFY(journey.waitForText("Lin Xiao"));
    }
};

QTEST_GUILESS_MAIN(LoginJourney)
#include "login.moc"
