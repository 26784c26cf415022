#pragma once

#include "../test_clock.h"
#include "../test_timeouts.h"
#include "device/channels.h"
#include "hotel_database.h"

#include <QtNetwork>
#include <QtTest>
#include <csignal>
#include <sys/prctl.h>

// Adds the data rows that run a journey once in Chinese and once in English.
inline void addLanguageRows()
{
    QTest::addColumn<QString>("language");
    for (const auto *language : {"zh_CN", "en_US"})
        QTest::addRow("%s", language) << language;
}

// Runs the real program on its own workstation, with a practice hotel and its devices:
//
//     Journey journey("login");
//     journey.type("lin\tmivo\n");
//     QVERIFY(journey.waitForText("Lakeside Practice Hotel"));
//
// The journeys type and expect data of the practice hotel, which is defined in peers/hotel/opening:
// - Payments: 9000 cash, 9001 cash returned, 9100 bank card, 9200 Alipay, 9300 cheque, 9400 member's card.
// - Charges: 1000 room, 2000 breakfast, 2010 room service, 2020 minibar.
// - Room types: SK king, ST twin, DK lake view, SU suite. Room 506 is a clean and vacant twin room.
// - Documents: 01 identity card, 02 passport.
// - Status of a stay (`sta`): R reserved, I in house, O checked out, X cancelled.
class Journey
{
public:
    // A new workstation isn't registered with a hotel yet.
    enum Workstation { Registered, New };
    explicit Journey(const QString &name, const QString &language = "en_US", Workstation workstation = Registered,
                     const QStringList &hotelArguments = {})
        : language(language)
        , name(name)
        , hotelArguments(hotelArguments)
    {
        if (workstation == Registered)
            this->hotelArguments << "--workstation" << temporaryFolder.path() << "--language" << language;
        startHotel();
        startDevicesAndProgram();
    }
    // Starts another workstation of the same hotel.
    Journey(const QString &name, const Journey &other)
        : hotelPort(other.hotelPort)
        , language(other.language)
        , name(name)
    {
        const QDir knownHotels(other.temporaryFolder.filePath("db"));
        QDir().mkpath(temporaryFolder.filePath("db"));
        for (const auto &file : knownHotels.entryList({"RegisterHotel.*", "LocalStore.*", "ServerUrl.*"}))
            QFile::copy(knownHotels.filePath(file), temporaryFolder.filePath("db/" + file));
        startDevicesAndProgram();
    }
    ~Journey()
    {
        programProcess.terminate();
        hotelProcess.terminate();
        otherHotelProcess.terminate();
        devicesProcess.terminate();
        programProcess.waitForFinished();
        hotelProcess.waitForFinished();
        otherHotelProcess.waitForFinished();
        devicesProcess.waitForFinished();
    }

    void startHotel()
    {
        hotelProcess.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        hotelProcess.start(buildFolder + "/bin/mivo-hotel",
                           QStringList{"--quiet", "--port", QString::number(hotelPort), "--database",
                                       temporaryFolder.filePath("hotel.db"), "--weekend", weekdaysOfNextTwoDays()} +
                               hotelArguments);
        if (!hotelProcess.waitForReadyRead(-1))
            qFatal("the practice hotel does not start");
        hotelPort = QUrl(hotelProcess.readLine().trimmed()).port();
    }
    // Starts a second hotel, PRACTICE10, for the same workstation. Its database is other.db.
    void startOtherHotel()
    {
        otherHotelProcess.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        otherHotelProcess.start(buildFolder + "/bin/mivo-hotel",
                                {"--quiet", "--port", "0", "--number", "10", "--database",
                                 temporaryFolder.filePath("other.db"), "--workstation", temporaryFolder.path()});
        if (!otherHotelProcess.waitForReadyRead(-1))
            qFatal("the other hotel does not start");
    }
    // Kills the program and starts it again, as after a power failure.
    void restart()
    {
        programProcess.kill();
        programProcess.waitForFinished();
        uiDriverSocket.abort();
        QFile::remove(temporaryFolder.filePath("hand"));
        startProgram();
    }
    void stopHotel()
    {
        hotelProcess.kill();
        hotelProcess.waitForFinished();
    }

    // Changes a setting of the hotel, such as "interface/fuzhu_screen". The program reads it at the next login.
    void setHotelOption(const QString &option, const QString &value)
    {
        HotelDatabase hotelDatabase(temporaryFolder.filePath("hotel.db"));
        const QVariantList optionKey{option.section('/', 0, 0), option.section('/', 1, 1)};
        hotelDatabase.run("delete from sys_option where catalog = ? and item = ?", optionKey);
        hotelDatabase.run(
            "insert into sys_option(catalog, item, set_value, lic_code, is_halt, hotel_group_id, hotel_id) "
            "values (?, ?, ?, 'MIVO', 'F', 2, 9)",
            optionKey + QVariantList{value});
    }

    // Simulates a fault of the device behind a channel, or an action at the device. For example, "lay" puts the next
    // document on the scanner. PracticeDevices::setSimulatedState() explains the commands.
    bool setDeviceBehaviour(const QString &channel, const QString &command)
    {
        QTcpSocket socket;
        socket.connectToHost(QHostAddress::LocalHost, devicePort);
        const auto text = "tell|" + channel + '|' + command;
        socket.write('C' + QByteArray::number(text.size()) + ':' + text.toUtf8());
        const bool isAccepted =
            socket.waitForConnected() && socket.waitForReadyRead() && socket.readAll().endsWith("SUCCESS");
        execute("waits"); // gives the program time to notice the change before the next key, even on a busy machine
        return isAccepted;
    }
    // Returns the files that the printer and the police system received, newest last.
    QStringList printedFiles() const
    {
        return QDir(temporaryFolder.filePath("prints")).entryList(QDir::Files, QDir::Name);
    }
    // Sends a test command such as "trouble?call=NAME&kind=fail" or "lose-sessions" to the practice hotel.
    // PracticeHotel::handleTestCommand() explains the commands and the kinds of trouble.
    void sendHotelCommand(const QString &command)
    {
        QNetworkAccessManager network;
        auto *reply = network.post(QNetworkRequest(QUrl(address() + "practice/" + command)), QByteArray());
        QTRY_VERIFY(reply->isFinished());
    }
    QString address() const { return QStringLiteral("http://127.0.0.1:%1/").arg(hotelPort); }

    // Logs in and waits until the home screen shows its first reservations.
    bool logIn(const QString &user)
    {
        type(user + "\tmivo\n");
        return waitForText("R10108");
    }
    // Logs in without restarting the program, for test classes with many journeys. The hotel keeps the data of the
    // previous journey.
    //     Journey journey{"screens"}; // a member of the test class
    //     QVERIFY(journey.logOutAndLogIn("lin"));
    bool logOutAndLogIn(const QString &user)
    {
        if (!isRunning())
            restart();
        // Close all screens that the previous journey left open.
        const auto closeScreens = [this] {
            if (execute("shows", MIVO_VERSION).toBool())
                return true;
            if (!execute("click", uiText("yesLabel")).toBool() && !execute("click", uiText("logout")).toBool())
                pressKey("Esc");
            return false;
        };
        if (!waitUntil(closeScreens))
            return false;
        type(user + "\tmivo\n");
        return click(uiText("today_no_arrive")) && waitForText("R10108"); // the home screen remembers its last list
    }
    // Logs in as a cashier and opens the folio, the list of charges and payments, of a guest who arrived today. The
    // guest in 807 has paid 1000.00. So have the guests of the linked rooms 201, 705 and 803, but 201 also has a
    // minibar charge of 45.00.
    bool logInAndOpenFolio(const QString &room = "807")
    {
        if (!logIn("zhou") || !click(uiText("today_arriving")) || !click(room))
            return false;
        pressKey("Return");
        return waitForText(uiText("folio_post"));
    }

    // Repeats the check until it succeeds or times out. Fails at once if the program has crashed.
    template <class Condition>
    bool waitUntil(const Condition &condition)
    {
        const QDeadlineTimer deadline(timeoutMs);
        while (!condition()) {
            if (uiDriverSocket.state() != QLocalSocket::ConnectedState) {
                programProcess.waitForFinished();
                qWarning() << "the program has ended:" << programProcess.exitStatus() << programProcess.exitCode();
                return false;
            }
            if (deadline.hasExpired())
                return false;
            QTest::qWait(50);
        }
        return true;
    }
    // Waits until the text is visible on the screen or, if `isVisible` is false, until it has disappeared.
    bool waitForText(const QString &text, bool isVisible = true)
    {
        return waitUntil([&] { return execute("shows", text).toBool() == isVisible; }) ||
               reportFailure((isVisible ? "not on the screen: " : "still on the screen: ") + text);
    }
    bool waitForTextGone(const QString &text) { return waitForText(text, false); }
    // Waits for the message that a code isn't in the list. Then waits half a second longer, as a user who reads it.
    bool waitForUnknownCodeMessage(const QString &code)
    {
        const bool isRejected = waitForText(uiText("code_not_in_list").replace("{0}", code));
        QTest::qWait(500);
        return isRejected;
    }
    // Waits for the message that names the printed document, and until it has disappeared.
    bool waitForPrintConfirmation()
    {
        const auto isMessageVisible = [this] { return !visibleTexts().filter(uiText("print_success")).isEmpty(); };
        return waitUntil(isMessageVisible) && waitUntil([&] { return !isMessageVisible(); });
    }
    // Clicks the widget with this text as soon as it is visible and enabled.
    bool click(const QString &text)
    {
        return waitUntil([&] { return tryClick(text); }) || reportFailure("can't be clicked: " + text);
    }
    bool tryClick(const QString &text) { return execute("click", text).toBool(); }
    // Waits for a message. Then waits half a second longer, because clicks on a new notice are ignored at first, and so
    // are keys after a shortcut that was refused.
    bool waitForNotice(const QString &text)
    {
        const bool isShown = waitForText(text);
        QTest::qWait(500);
        return isShown;
    }
    bool answerNotice(const QString &text) { return waitForNotice(text) && click(text); }
    bool waitForPasswordPrompt() { return waitForText(uiText("input_open_password")); }
    // Types a text. Tabs and line feeds are sent as the Tab and Return keys.
    void type(const QString &text)
    {
        const auto parts = text.split(QRegularExpression("(?<=[\t\n])|(?=[\t\n])"), Qt::SkipEmptyParts);
        for (const auto &part : parts) // sent together, so that a busy machine can't delay the next key
            if (part == "\t")
                sendDriverCommand("key", "Tab");
            else if (part == "\n")
                sendDriverCommand("key", "Return");
            else
                sendDriverCommand("type", part);
        for (int i = 0; i < parts.size(); ++i)
            readDriverResult();
    }
    void pressKey(const QString &keys) { execute("key", keys); }
    // Returns a text of the program in the language of the journey, without the colon of a caption.
    QString uiText(const QString &key) const
    {
        QFile file("assets/language/" + language + ".xml");
        if (!file.open(QFile::ReadOnly))
            qFatal("journeys must run in the source folder");
        const QRegularExpression element('<' + key + "(?: [^>]*)?>([^<]*)</");
        return element.match(QString::fromUtf8(file.readAll()))
            .captured(1)
            .trimmed()
            .remove(QRegularExpression("[:：]$"));
    }
    // Presses Tab, or Shift+Tab, until the field with this caption has the focus.
    bool focusField(const QString &caption, const QString &tab = "Tab")
    {
        return !focusFieldAndReturnTabs(caption, tab).isNull();
    }
    // Like focusField(), but also returns the Tabs that were needed. Tests can type them later without waiting for each
    // field. Null if no field has the caption.
    QString focusFieldAndReturnTabs(const QString &caption, const QString &tab = "Tab")
    {
        // Keys may still be queued until a reply of the hotel arrives. They would move the focus again.
        const auto isReady = [this] { return execute("ready").toBool(); };
        QStringList passedCaptions;
        // A late key may skip the field, so more than one round through the form may be necessary.
        for (int i = 0; i < 60 && waitUntil(isReady); ++i) {
            passedCaptions << execute("field").toString();
            if (passedCaptions.last() == caption)
                return QString(i, '\t');
            pressKey(tab);
        }
        reportFailure("no field " + caption + " among " + passedCaptions.join(", "));
        return {};
    }
    // Returns the keys that complete the check-in form, from the field of the guest's sex to the Tab that checks the
    // guest in. The nationality is GB. To count the Tabs, this function fills a form and leaves it open.
    QString findKeysToCompleteCheckIn()
    {
        pressKey("Ctrl+W");
        type("1\t\tST\t506\tAnybody\t\t02\tP1\t"); // nights, room type, room, name, type and number of the document
        if (!waitUntil([this] { return execute("field").toString() == uiText("sex_colon"); }))
            reportFailure("the keys don't lead to the field of the guest's sex");
        const auto tabsToCountry = focusFieldAndReturnTabs(uiText("nationality_colon"));
        type("GB");
        return tabsToCountry + "GB" + focusFieldAndReturnTabs(uiText("commission_code_colon")) + '\t';
    }
    // Fills the single-page check-in form with a guest for room 506 and a deposit of 500.
    bool fillOnePageForm()
    {
        type("Ann Able\t02\tP1230001\tGB\t");
        if (!focusField(uiText("room_type_colon")))
            return false;
        type("ST\t506\t");
        if (!focusField(uiText("money_colon")))
            return false;
        type("500");
        return waitForText("388.00");
    }
    // Types into the quick search and waits for a result that contains the text. Other places that show the text don't
    // count.
    bool waitForSearchResult(const QString &typed)
    {
        pressKey("F1");
        const auto matchCountBefore = visibleTexts().filter(typed).size();
        type(typed);
        const bool isFound = waitUntil([&] { return visibleTexts().filter(typed).size() > matchCountBefore + 1; });
        QTest::qWait(500); // a user needs this time to read the results before Enter opens the first of them
        return isFound;
    }
    QStringList visibleTexts() { return execute("texts").toVariant().toStringList(); }
    // Saves a screenshot in the build folder. Before that, waits up to a second for pending replies, unless the test
    // has typed since it last checked the screen.
    void takeScreenshot(const QString &step)
    {
        const QDeadlineTimer deadline(1000);
        while (!deadline.hasExpired() && execute("waits").toBool())
            QTest::qWait(20);
        QDir().mkpath(buildFolder + "/pictures");
        execute("picture", QStringLiteral("%1/pictures/%2-%3.png").arg(buildFolder, name, step));
    }
    void takeGuestDisplayScreenshot(const QString &step)
    {
        execute("guestPicture", QStringLiteral("%1/pictures/%2-%3.png").arg(buildFolder, name, step));
    }
    bool drawSignature() { return execute("sign").toBool(); }
    bool isRunning() const { return programProcess.state() == QProcess::Running; }

    QTemporaryDir temporaryFolder;
    int hotelPort = 0;
    int timeoutMs = 60000; // tests with slow replies set a longer timeout
    const QString language;

private:
    bool reportFailure(const QString &message)
    {
        if (isRunning()) {
            qWarning().noquote() << message << "in" << visibleTexts();
            takeScreenshot("missing");
        }
        return false;
    }
    void startDevicesAndProgram()
    {
        environment = QProcessEnvironment::systemEnvironment();
        environment.insert("MIVO_STORAGE", temporaryFolder.path());
        environment.insert("MIVO_JOURNEY", temporaryFolder.filePath("hand"));
        environment.insert("QT_QPA_GENERIC_PLUGINS", "hand");
        environment.insert("QT_PLUGIN_PATH", buildFolder + "/plugins");
        startDevices();
        startProgram();
    }
    void startDevices()
    {
        devicesProcess.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        devicesProcess.start(buildFolder + "/bin/mivo-devices", {"--port", "0", "--workstation", temporaryFolder.path(),
                                                                 "--folder", temporaryFolder.filePath("prints")});
        if (!devicesProcess.waitForReadyRead(-1))
            qFatal("the practice devices do not start");
        devicePort = devicesProcess.readLine().trimmed().split(':').last().toUShort();
    }
    void startProgram()
    {
        programProcess.setProcessChannelMode(QProcess::ForwardedChannels);
        programProcess.setProcessEnvironment(environment);
        programProcess.start(qEnvironmentVariable("MIVO_PROGRAM", buildFolder + "/bin/mivo"), {});
        do {
            QTest::qWait(50);
            uiDriverSocket.connectToServer(temporaryFolder.filePath("hand"));
        } while (!uiDriverSocket.waitForConnected(100) && programProcess.state() != QProcess::NotRunning);
        if (uiDriverSocket.state() != QLocalSocket::ConnectedState)
            qFatal("the program does not start");
    }

    QJsonValue execute(const QString &command, const QString &argument = {})
    {
        sendDriverCommand(command, argument);
        return readDriverResult();
    }
    void sendDriverCommand(const QString &command, const QString &argument)
    {
        uiDriverSocket.write(QJsonDocument(QJsonArray{command, argument}).toJson(QJsonDocument::Compact) + '\n');
    }
    QJsonValue readDriverResult()
    {
        // Even a late result must be read; otherwise it would be mistaken for that of the next command.
        while (!uiDriverSocket.canReadLine())
            if (!uiDriverSocket.waitForReadyRead(30000) && uiDriverSocket.state() != QLocalSocket::ConnectedState)
                return {};
        return QJsonDocument::fromJson(uiDriverSocket.readLine()).array()[0];
    }

    // A process that is killed when the test ends, even if the test crashes.
    struct ChildProcess : QProcess
    {
        ChildProcess()
        {
            setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
        }
    };

    const QString buildFolder = QFileInfo(QCoreApplication::applicationDirPath()).path();
    QString name;
    QStringList hotelArguments;
    QProcessEnvironment environment;
    ChildProcess hotelProcess, otherHotelProcess, devicesProcess, programProcess;
    quint16 devicePort = 0;
    QLocalSocket uiDriverSocket;
};
