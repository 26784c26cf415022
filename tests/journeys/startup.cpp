#include "journey.h"

#include <QStringEncoder>

// Returns the registration code that the vendor gives to a hotel. It contains the code, the name and the server
// addresses of the hotel.
static QString registrationCode(const QString &addresses)
{
    QStringEncoder chinese("GB18030");
    const QByteArray text = chinese("PRACTICE|湖畔练习酒店|浙江|杭州|" + addresses);
    return text.toBase64();
}

class StartupJourney : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void aNewWorkstationIsRegisteredAndLogsIn()
    {
        Journey journey("registration", "zh_CN", Journey::New);
        QVERIFY(journey.waitForText("酒店注册"));
        journey.takeScreenshot("new");
        journey.type("bm9uc2Vuc2U=\n");
        QVERIFY(journey.waitForText("无效的注册码！"));
        journey.pressKey("Ctrl+A");
        journey.type(registrationCode(journey.address()) + '\n');
        QVERIFY(journey.waitForText("湖畔练习酒店"));
        journey.takeScreenshot("registered");
        journey.type("lin\nmivo\n");
        QVERIFY(journey.waitForText("林晓"));
        QVERIFY(pressKeyUntilText(journey, "F12", "LIN")); // the user name of the last login is filled in
    }

    void unreachableServerAddressIsReplaced()
    {
        Journey journey("lines", "en_US", Journey::New);
        QVERIFY(journey.waitForText("酒店注册"));
        journey.type(registrationCode("http://127.0.0.1:9/," + journey.address()) + '\n');
        QVERIFY(journey.click("线路"));
        QVERIFY(journey.click("测试速度"));
        QVERIFY(journey.waitForText("0KB/S"));
        journey.takeScreenshot("speeds");
        QVERIFY(journey.click("湖畔练习酒店")); // the first server address, which is unreachable
        QVERIFY(journey.click("选择"));
        QVERIFY(journey.waitForText("用户名"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.waitForText("林晓"));
    }

    void postponedForcedUpdateIsInstalled()
    {
        QTemporaryDir updates;
        const auto writeUpdateFile = [&](const QString &name, const QByteArray &text) {
            QFile file(updates.filePath(name));
            QVERIFY(file.open(QFile::WriteOnly) && file.write(text) == text.size());
        };
        writeUpdateFile("resource.xml",
                        "<files version='2' force='true'><file><name>en_US_local.xml</name><version>2</version>"
                        "<dirname/><url>en_US_local.xml</url></file></files>");
        writeUpdateFile("en_US_local.xml", "<Strings><username>Staff code</username></Strings>");

        Journey journey("update", "en_US", Journey::Registered, {"--files", updates.path()});
        const QString updateOfferText = "New resource files are ready to install.";
        QVERIFY(journey.waitForText(updateOfferText));
        journey.takeScreenshot("offer");
        QVERIFY(journey.click("Cancel"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.waitForText(updateOfferText));
        QVERIFY(journey.click("Cancel"));
        QVERIFY(journey.waitForText("This update is needed before you can log in."));
        journey.takeScreenshot("refused");
        journey.type("lin\nmivo\n");
        QVERIFY(journey.waitForText("Lin Xiao")); // the update is installed automatically
        QVERIFY(pressKeyUntilText(journey, "F12", "Staff code"));
    }

    void lostSessionResumesAfterPassword()
    {
        Journey journey("lock");
        logInAndLoseTheSession(journey);
        journey.takeScreenshot("locked");
        // The user wants to exit the program, and then cancels. Enter after the next password must unlock the screen,
        // not press "Exit program" again.
        QVERIFY(journey.click("Exit program") && journey.waitForText("Yes"));
        journey.pressKey("Esc");
        journey.type("wrong\n");
        QVERIFY(journey.waitForText("Wrong password. Tries left:\u00a02."));
        journey.pressKey("Esc");
        journey.type("mivo\n");
        QVERIFY(journey.waitForTextGone("Screen lock"));
        QVERIFY(journey.visibleTexts().contains("Anna Lindqvist"));
        journey.takeScreenshot("unlocked");
        journey.pressKey("F5");
        journey.pressKey("F1");
        journey.type("303\n");
        QVERIFY(journey.waitForText("6. Folio") && !journey.visibleTexts().contains("Screen lock"));
    }

    void lostSessionKeepsTypedText()
    {
        Journey journey("lock-over-work");
        QVERIFY(journey.waitForText("User name"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.waitForText("Anna Lindqvist"));
        journey.pressKey("Ctrl+W");
        QVERIFY(journey.waitForText("Room type"));
        journey.type("3\t\tDK");
        QVERIFY(journey.waitForText("DK"));
        journey.sendHotelCommand("lose-sessions");
        journey.type("\t"); // leaving the field sends a request
        QVERIFY(journey.waitForText("Enter your password to unlock."));
        journey.type("P7001234\t\n"); // the user types without looking at the screen
        // A slow program may have taken the keys above for a wrong password, so the second attempt may be necessary.
        const auto enterPasswordAndCheckLock = [&] {
            journey.type("mivo\n");
            return QTest::qWaitFor([&] { return !journey.visibleTexts().contains("Screen lock"); }, 10000);
        };
        QVERIFY(enterPasswordAndCheckLock() || enterPasswordAndCheckLock());
        journey.takeScreenshot("unlocked");
        for (const auto *typed : {"3", "DK"})
            QVERIFY2(journey.waitForText(typed), typed);
        // The unfinished stay is in the list of open records (F8).
        QVERIFY(pressKeyUntilText(journey, "Esc", "Anna Lindqvist"));
        journey.pressKey("F8");
        QVERIFY(journey.waitForText("Not saved"));
        journey.type("\n");
        QVERIFY(journey.waitForText("DK"));
    }

    void threeWrongPasswordsForceLogout()
    {
        Journey journey("wrong-passwords");
        logInAndLoseTheSession(journey);
        for (const auto *message : {"Wrong password. Tries left:\u00a02.", "Wrong password. Tries left:\u00a01.",
                                    "Too many wrong passwords. Exit and log in again."}) {
            journey.type("wrong\n");
            QVERIFY(journey.waitForText(message));
        }
        journey.takeScreenshot("out");
        QVERIFY(!journey.visibleTexts().contains("OK"));
        QVERIFY(journey.click("Exit program"));
        QVERIFY(journey.waitForText("Yes"));
        journey.click("Yes"); // the program may end before it confirms the click
        QTRY_VERIFY(!journey.isRunning());
    }

private:
    // Presses the key until the text appears, because a busy program ignores keys.
    static bool pressKeyUntilText(Journey &journey, const QString &key, const QString &text)
    {
        const auto pressAndCheckText = [&] {
            journey.pressKey(key);
            return journey.visibleTexts().contains(text);
        };
        return QTest::qWaitFor(pressAndCheckText, 15000);
    }
    static void logInAndLoseTheSession(Journey &journey)
    {
        QVERIFY(journey.waitForText("User name"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.waitForText("Lin Xiao"));
        QVERIFY(journey.waitForText("Anna Lindqvist")); // the guest is in the list of arrivals
        journey.sendHotelCommand("lose-sessions");
        QVERIFY(pressKeyUntilText(journey, "F5", "Enter your password to unlock."));
        QVERIFY(journey.waitForPasswordPrompt());
    }
};

QTEST_GUILESS_MAIN(StartupJourney)
#include "startup.moc"
