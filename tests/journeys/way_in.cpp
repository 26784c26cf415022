#include "journey.h"

#include <QStringEncoder>

// What a hotel gets from the maker: its code, name and lines.
static QString registrationCode(const QString &addresses)
{
    QStringEncoder chinese("GB18030");
    const QByteArray text = chinese("PRACTICE|湖畔练习酒店|浙江|杭州|" + addresses);
    return text.toBase64();
}

class WayIn : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void aNewWorkstationIsRegisteredAndLogsIn()
    {
        Journey journey("registration", "zh_CN", Journey::New);
        QVERIFY(journey.shows("酒店注册"));
        journey.picture("new");
        journey.type("bm9uc2Vuc2U=\n");
        QVERIFY(journey.shows("无效的注册码！"));
        journey.key("Ctrl+A");
        journey.type(registrationCode(journey.address()) + '\n');
        QVERIFY(journey.shows("湖畔练习酒店"));
        journey.picture("registered");
        journey.type("lin\nmivo\n");
        QVERIFY(journey.shows("林晓"));
        QVERIFY(logsOut(journey, "LIN")); // who was here last
    }

    void aLineThatIsDownIsLeftForAnother()
    {
        Journey journey("lines", "en_US", Journey::New);
        QVERIFY(journey.shows("酒店注册"));
        journey.type(registrationCode("http://127.0.0.1:9/," + journey.address()) + '\n');
        QVERIFY(journey.click("线路"));
        QVERIFY(journey.click("测试速度"));
        QVERIFY(journey.shows("0KB/S"));
        journey.picture("speeds");
        QVERIFY(journey.click("湖畔练习酒店")); // the first line, which is dead
        QVERIFY(journey.click("选择"));
        QVERIFY(journey.shows("用户名"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.shows("林晓"));
    }

    void aForcedUpdateIsPutOffAndThenTaken()
    {
        QTemporaryDir updates;
        const auto write = [&](const QString &name, const QByteArray &text) {
            QFile file(updates.filePath(name));
            QVERIFY(file.open(QFile::WriteOnly) && file.write(text) == text.size());
        };
        write("resource.xml", "<files version='2' force='true'><file><name>en_US_local.xml</name><version>2</version>"
                              "<dirname/><url>en_US_local.xml</url></file></files>");
        write("en_US_local.xml", "<Strings><username>Staff code</username></Strings>");

        Journey journey("update", "en_US", Journey::Registered, {"--files", updates.path()});
        const QString offer = "New resource files are ready to install.";
        QVERIFY(journey.shows(offer));
        journey.picture("offer");
        QVERIFY(journey.click("Cancel"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.shows(offer));
        QVERIFY(journey.click("Cancel"));
        QVERIFY(journey.shows("This update is needed before you can log in."));
        journey.picture("refused");
        journey.type("lin\nmivo\n");
        QVERIFY(journey.shows("Lin Xiao")); // the update comes by itself
        QVERIFY(logsOut(journey, "Staff code"));
    }

    void aLostSessionIsTakenUpAgain()
    {
        Journey journey("lock");
        logInAndLoseTheSession(journey);
        journey.picture("locked");
        // The password that follows shall not end the program.
        QVERIFY(journey.click("Exit program") && journey.shows("Yes"));
        journey.key("Esc");
        journey.type("wrong\n");
        QVERIFY(journey.shows("Wrong password. Tries left:\u00a02."));
        journey.key("Esc");
        journey.type("mivo\n");
        QVERIFY(journey.hides("Screen lock"));
        QVERIFY(journey.texts().contains("Anna Lindqvist"));
        journey.picture("unlocked");
        journey.key("F5");
        journey.key("F1");
        journey.type("303\n");
        QVERIFY(journey.shows("6. Folio") && !journey.texts().contains("Screen lock"));
    }

    void whatWasHalfTypedIsStillThere()
    {
        Journey journey("lock-over-work");
        QVERIFY(journey.shows("User name"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.shows("Anna Lindqvist"));
        journey.key("Ctrl+W");
        QVERIFY(journey.shows("Room type"));
        journey.type("3\t\tDK");
        QVERIFY(journey.shows("DK"));
        journey.tellHotel("lose-sessions");
        journey.type("\t"); // the field asks the hotel
        QVERIFY(journey.shows("Enter your password to unlock."));
        journey.type("P7001234\t\n"); // without a look at the screen
        // These were refused, or a wrong password where the program was slow.
        const auto unlocks = [&] {
            journey.type("mivo\n");
            return QTest::qWaitFor([&] { return !journey.texts().contains("Screen lock"); }, 10000);
        };
        QVERIFY(unlocks() || unlocks());
        journey.picture("unlocked");
        for (const auto *typed : {"3", "DK"})
            QVERIFY2(journey.shows(typed), typed);
        // Left for something else, it waits in the tray.
        QVERIFY(QTest::qWaitFor([&] { return journey.key("Esc"), journey.texts().contains("Anna Lindqvist"); }, 15000));
        journey.key("F8");
        QVERIFY(journey.shows("Not saved"));
        journey.type("\n");
        QVERIFY(journey.shows("DK"));
    }

    void threeWrongPasswordsLeaveOnlyTheWayOut()
    {
        Journey journey("wrong-passwords");
        logInAndLoseTheSession(journey);
        for (const auto *rest : {"Wrong password. Tries left:\u00a02.", "Wrong password. Tries left:\u00a01.",
                                 "Too many wrong passwords. Exit and log in again."}) {
            journey.type("wrong\n");
            QVERIFY(journey.shows(rest));
        }
        journey.picture("out");
        QVERIFY(!journey.texts().contains("OK"));
        QVERIFY(journey.click("Exit program"));
        QVERIFY(journey.shows("Yes"));
        journey.click("Yes"); // the program ends before it can say that it was clicked
        QTRY_VERIFY(!journey.isRunning());
    }

private:
    // While the program is busy it takes no keys.
    static bool logsOut(Journey &journey, const QString &text)
    {
        return QTest::qWaitFor([&] { return journey.key("F12"), journey.texts().contains(text); }, 15000);
    }
    static void logInAndLoseTheSession(Journey &journey)
    {
        QVERIFY(journey.shows("User name"));
        journey.type("lin\nmivo\n");
        QVERIFY(journey.shows("Lin Xiao"));
        QVERIFY(journey.shows("Anna Lindqvist")); // on the list of arrivals
        journey.tellHotel("lose-sessions");
        const QString question = "Enter your password to unlock.";
        QVERIFY(QTest::qWaitFor([&] { return journey.key("F5"), journey.texts().contains(question); }, 15000));
        QVERIFY(journey.locks());
    }
};

QTEST_GUILESS_MAIN(WayIn)
#include "way_in.moc"
