#pragma once

#include "../test_clock.h"
#include "../test_timeouts.h"
#include "hotel_database.h"

#include <QtNetwork>
#include <QtTest>
#include <csignal>
#include <sys/prctl.h>

// The rows of a journey that is made in Chinese and in English.
inline void addLanguageRows()
{
    QTest::addColumn<QString>("language");
    for (const auto *language : {"zh_CN", "en_US"})
        QTest::addRow("%s", language) << language;
}

// A practice hotel, its devices and the real program on a workstation of its own. The journey says what a person does
// and sees:
//
//     Journey journey("login");
//     journey.type("lin\tmivo\n");
//     QVERIFY(journey.shows("Lakeside Practice Hotel"));
class Journey
{
public:
    // A new workstation knows no hotel yet.
    enum Workstation { Registered, New };
    explicit Journey(const QString &name, const QString &language = "en_US", Workstation workstation = Registered,
                     const QStringList &hotelArguments = {})
        : name(name)
        , language(language)
        , hotelArguments(hotelArguments)
    {
        if (workstation == Registered)
            this->hotelArguments << "--workstation" << folder.path() << "--language" << language;
        startHotel();
        startDevicesAndProgram();
    }
    // Another workstation of the same hotel.
    Journey(const QString &name, const Journey &beside)
        : port(beside.port)
        , name(name)
        , language(beside.language)
    {
        const QDir known(beside.folder.filePath("db"));
        QDir().mkpath(folder.filePath("db"));
        for (const auto &file : known.entryList({"RegisterHotel.*", "LocalStore.*", "ServerUrl.*"}))
            QFile::copy(known.filePath(file), folder.filePath("db/" + file));
        startDevicesAndProgram();
    }
    ~Journey()
    {
        program.terminate();
        hotel.terminate();
        otherHotel.terminate();
        devices.terminate();
        program.waitForFinished();
        hotel.waitForFinished();
        otherHotel.waitForFinished();
        devices.waitForFinished();
    }

    void startHotel()
    {
        hotel.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        hotel.start(buildFolder + "/bin/mivo-hotel",
                    QStringList{"--quiet", "--port", QString::number(port), "--database", folder.filePath("hotel.db"),
                                "--weekend", expensiveWeekdaysFromTomorrow()} +
                        hotelArguments);
        if (!hotel.waitForReadyRead(-1))
            qFatal("the practice hotel does not start");
        port = QUrl(hotel.readLine().trimmed()).port();
    }
    // The workstation serves this one as well, PRACTICE10, whose books are in other.db.
    void startOtherHotel()
    {
        otherHotel.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        otherHotel.start(buildFolder + "/bin/mivo-hotel",
                         {"--quiet", "--port", "0", "--number", "10", "--database", folder.filePath("other.db"),
                          "--workstation", folder.path()});
        if (!otherHotel.waitForReadyRead(-1))
            qFatal("the other hotel does not start");
    }
    // As when the workstation loses its power.
    void restart()
    {
        program.kill();
        program.waitForFinished();
        uiDriver.abort();
        QFile::remove(folder.filePath("hand"));
        startProgram();
    }
    void stopHotel()
    {
        hotel.kill();
        hotel.waitForFinished();
    }

    // A setting of the hotel, such as "interface/fuzhu_screen"; the program reads it at its next login.
    void setOption(const QString &option, const QString &value)
    {
        HotelDatabase books(folder.filePath("hotel.db"));
        const QVariantList name{option.section('/', 0, 0), option.section('/', 1, 1)};
        books.run("delete from sys_option where catalog = ? and item = ?", name);
        books.run("insert into sys_option(catalog, item, set_value, lic_code, is_halt, hotel_group_id, hotel_id) "
                  "values (?, ?, ?, 'MIVO', 'F', 2, 9)",
                  name + QVariantList{value});
    }

    // Makes the device behind a channel "fail", "stall", "close" and more; "works" mends it.
    bool simulateDevice(const QString &channel, const QString &trouble)
    {
        QTcpSocket socket;
        socket.connectToHost(QHostAddress::LocalHost, devicePort);
        const auto text = "tell|" + channel + '|' + trouble;
        socket.write('C' + QByteArray::number(text.size()) + ':' + text.toUtf8());
        const bool isTold =
            socket.waitForConnected() && socket.waitForReadyRead() && socket.readAll().endsWith("SUCCESS");
        execute("waits"); // the program has heard of it before the next key, however busy the machine is
        return isTold;
    }
    // What the printer and the police system took, newest last.
    QStringList printedFiles() const { return QDir(folder.filePath("prints")).entryList(QDir::Files, QDir::Name); }
    // "trouble?call=NAME&kind=fail" or "lose-sessions"
    void sendHotelCommand(const QString &order)
    {
        QNetworkAccessManager network;
        auto *reply = network.post(QNetworkRequest(QUrl(address() + "practice/" + order)), QByteArray());
        QTRY_VERIFY(reply->isFinished());
    }
    QString address() const { return QStringLiteral("http://127.0.0.1:%1/").arg(port); }

    // With the home screen and its first reservations there.
    bool logIn(const QString &user)
    {
        type(user + "\tmivo\n");
        return waitForText("R10108");
    }
    // Many journeys in one program: each takes a login instead of a start, and finds the hotel as the last one left it.
    //     Journey journey{"screens"}; // of the test class
    //     QVERIFY(journey.logInAgain("lin"));
    bool logOutAndLogIn(const QString &user)
    {
        if (!isRunning())
            restart();
        // Whatever the last one left open is given up.
        const auto leave = [this] {
            if (execute("shows", "1.0.0").toBool())
                return true;
            if (!execute("click", uiText("yesLabel")).toBool() && !execute("click", uiText("logout")).toBool())
                pressKey("Esc");
            return false;
        };
        if (!waitUntil(leave))
            return false;
        type(user + "\tmivo\n");
        return click(uiText("today_no_arrive")) && waitForText("R10108"); // the home screen keeps its list
    }
    // A cashier opens the folio of a guest who arrived today; the one in 807 has paid 1000.00.
    bool openFolio(const QString &room = "807")
    {
        if (!logIn("zhou") || !click(uiText("today_arriving")) || !click(room))
            return false;
        pressKey("Return");
        return waitForText(uiText("folio_post"));
    }

    // Tries again for as long as a busy machine may take, and gives up at once when the program has crashed.
    template <class Condition>
    bool waitUntil(const Condition &condition)
    {
        const QDeadlineTimer late(timeoutMs);
        while (!condition()) {
            if (uiDriver.state() != QLocalSocket::ConnectedState) {
                program.waitForFinished();
                qWarning() << "the program has ended:" << program.exitStatus() << program.exitCode();
                return false;
            }
            if (late.hasExpired())
                return false;
            QTest::qWait(50);
        }
        return true;
    }
    // True as soon as the text stands somewhere on the screen.
    bool waitForText(const QString &text, bool isThere = true)
    {
        return waitUntil([&] { return execute("shows", text).toBool() == isThere; }) ||
               reportFailure((isThere ? "not on the screen: " : "still on the screen: ") + text);
    }
    bool waitForTextGone(const QString &text) { return waitForText(text, false); }
    // Whoever has read it types on then.
    bool waitForCodeRejected(const QString &code)
    {
        const bool isRefused = waitForText(uiText("code_not_in_list").replace("{0}", code));
        QTest::qWait(500);
        return isRefused;
    }
    // A printed document is named, and the message goes by itself.
    bool waitForPrintConfirmation()
    {
        const auto isSaid = [this] { return !visibleTexts().filter(uiText("print_success")).isEmpty(); };
        return waitUntil(isSaid) && waitUntil([&] { return !isSaid(); });
    }
    // Presses what stands free and can be pressed.
    bool click(const QString &text)
    {
        return waitUntil([&] { return tryClick(text); }) || reportFailure("can't be pressed: " + text);
    }
    // The same, without waiting for it.
    bool tryClick(const QString &text) { return execute("click", text).toBool(); }
    // A notice that has just appeared takes no press yet.
    bool waitForNotice(const QString &text)
    {
        const bool isShown = waitForText(text);
        QTest::qWait(500);
        return isShown;
    }
    bool answerNotice(const QString &text) { return waitForNotice(text) && click(text); }
    bool waitForPasswordPrompt() { return waitForText(uiText("input_open_password")); }
    // Tabs and line feeds are pressed as keys.
    void type(const QString &text)
    {
        const auto parts = text.split(QRegularExpression("(?<=[\t\n])|(?=[\t\n])"), Qt::SkipEmptyParts);
        for (const auto &part : parts) // in one breath, however busy the machine is
            part == "\t"   ? sendCommand("key", "Tab")
            : part == "\n" ? sendCommand("key", "Return")
                           : sendCommand("type", part);
        for (int i = 0; i < parts.size(); ++i)
            readResult();
    }
    void pressKey(const QString &keys) { execute("key", keys); }
    // What the program says in the language of the journey; without the colon of a caption.
    QString uiText(const QString &key) const
    {
        QFile file("assets/language/" + language + ".xml");
        if (!file.open(QFile::ReadOnly))
            qFatal("journeys start in the folder of the sources");
        const QRegularExpression element('<' + key + "(?: [^>]*)?>([^<]*)</");
        return element.match(QString::fromUtf8(file.readAll()))
            .captured(1)
            .trimmed()
            .remove(QRegularExpression("[:：]$"));
    }
    // Presses Tab, or Shift+Tab, until the field with this caption has the focus.
    bool focusField(const QString &caption, const QString &tab = "Tab") { return !tabsToField(caption, tab).isNull(); }
    // The same, and answers the Tabs, for who will type on without a look; null where no field has the caption.
    QString tabsToField(const QString &caption, const QString &tab = "Tab")
    {
        // Keys that still wait for the hotel would lead on from there.
        const auto isReady = [this] { return execute("ready").toBool(); };
        QStringList passed;
        for (int i = 0; i < 60 && waitUntil(isReady); ++i) { // around the screen, where a late key passed it
            passed << execute("field").toString();
            if (passed.last() == caption)
                return QString(i, '\t');
            pressKey(tab);
        }
        reportFailure("no field " + caption + " among " + passed.join(", "));
        return {};
    }
    // The Tabs from a guest's document to the check-in, learned with a guest who is left half typed.
    QString keysToCheckIn()
    {
        pressKey("Ctrl+W");
        type("1\t\tST\t506\tAnybody\t\t02\tP1\t");
        // The way begins where these keys end.
        if (!waitUntil([this] { return execute("field").toString() == uiText("sex_colon"); }))
            reportFailure("the keys don't end at the sex");
        const auto toCountry = tabsToField(uiText("nationality_colon"));
        type("GB");
        return toCountry + "GB" + tabsToField(uiText("commission_code_colon")) + '\t';
    }
    // A guest for 506 with a deposit of 500, on the form that is one page.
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
    // What the search finds for half a name or a room stands below it, and may stand elsewhere on the screen, too.
    bool searchFinds(const QString &typed)
    {
        pressKey("F1");
        const auto before = visibleTexts().filter(typed).size();
        type(typed);
        return waitUntil([&] { return visibleTexts().filter(typed).size() > before + 1; });
    }
    QStringList visibleTexts() { return execute("texts").toVariant().toStringList(); }
    // Left in the build folder for whoever wants to see what the user saw, with the answers to what was done; who types
    // on doesn't wait for them.
    void takeScreenshot(const QString &step)
    {
        const QDeadlineTimer late(1000);
        while (!late.hasExpired() && execute("waits").toBool())
            QTest::qWait(20);
        QDir().mkpath(buildFolder + "/pictures");
        execute("picture", QStringLiteral("%1/pictures/%2-%3.png").arg(buildFolder, name, step));
    }
    void takeGuestScreenshot(const QString &step)
    {
        execute("guestPicture", QStringLiteral("%1/pictures/%2-%3.png").arg(buildFolder, name, step));
    }
    // The guest writes on the place for the signature.
    bool drawSignature() { return execute("sign").toBool(); }
    bool isRunning() const { return program.state() == QProcess::Running; }

    QTemporaryDir folder;
    int port = 0;
    int timeoutMs = 60000; // longer where each answer takes its time

private:
    bool reportFailure(const QString &what)
    {
        if (isRunning()) {
            qWarning().noquote() << what << "in" << visibleTexts();
            takeScreenshot("missing");
        }
        return false;
    }
    void startDevicesAndProgram()
    {
        environment = QProcessEnvironment::systemEnvironment();
        environment.insert("MIVO_STORAGE", folder.path());
        environment.insert("MIVO_JOURNEY", folder.filePath("hand"));
        environment.insert("QT_QPA_GENERIC_PLUGINS", "hand");
        environment.insert("QT_PLUGIN_PATH", buildFolder + "/plugins");
        startDevices();
        startProgram();
    }
    void startDevices()
    {
        devices.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        devices.start(buildFolder + "/bin/mivo-devices",
                      {"--port", "0", "--workstation", folder.path(), "--folder", folder.filePath("prints")});
        if (!devices.waitForReadyRead(-1))
            qFatal("the practice devices do not start");
        devicePort = devices.readLine().trimmed().split(':').last().toUShort();
    }
    void startProgram()
    {
        program.setProcessChannelMode(QProcess::ForwardedChannels);
        program.setProcessEnvironment(environment);
        program.start(qEnvironmentVariable("MIVO_PROGRAM", buildFolder + "/bin/mivo"), {});
        do {
            QTest::qWait(50);
            uiDriver.connectToServer(folder.filePath("hand"));
        } while (!uiDriver.waitForConnected(100) && program.state() != QProcess::NotRunning);
        if (uiDriver.state() != QLocalSocket::ConnectedState)
            qFatal("the program does not start");
    }

    QJsonValue execute(const QString &what, const QString &argument = {})
    {
        sendCommand(what, argument);
        return readResult();
    }
    void sendCommand(const QString &what, const QString &argument)
    {
        uiDriver.write(QJsonDocument(QJsonArray{what, argument}).toJson(QJsonDocument::Compact) + '\n');
    }
    QJsonValue readResult()
    {
        // A late answer would be taken for that of the next order.
        while (!uiDriver.canReadLine())
            if (!uiDriver.waitForReadyRead(30000) && uiDriver.state() != QLocalSocket::ConnectedState)
                return {};
        return QJsonDocument::fromJson(uiDriver.readLine()).array()[0];
    }

    // However the journey ends, what it has started ends with it.
    struct ChildProcess : QProcess
    {
        ChildProcess()
        {
            setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
        }
    };

    const QString buildFolder = QFileInfo(QCoreApplication::applicationDirPath()).path();
    QString name, language;
    QStringList hotelArguments;
    QProcessEnvironment environment;
    ChildProcess hotel, otherHotel, devices, program;
    quint16 devicePort = 0;
    QLocalSocket uiDriver;
};
