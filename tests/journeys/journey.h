#pragma once

#include "../patient.h"
#include "../today.h"
#include "store.h"

#include <QtNetwork>
#include <QtTest>
#include <csignal>
#include <sys/prctl.h>

// The rows of a journey that is made in Chinese and in English.
inline void inTwoLanguages()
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
        open();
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
        open();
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
        hotel.start(built + "/bin/mivo-hotel",
                    QStringList{"--quiet", "--port", QString::number(port), "--database", folder.filePath("hotel.db"),
                                "--weekend", weekendFromTomorrow()} +
                        hotelArguments);
        if (!hotel.waitForReadyRead(-1))
            qFatal("the practice hotel does not start");
        port = QUrl(hotel.readLine().trimmed()).port();
    }
    // The workstation serves this one as well, PRACTICE10, whose books are in other.db.
    void startOtherHotel()
    {
        otherHotel.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        otherHotel.start(built + "/bin/mivo-hotel", {"--quiet", "--port", "0", "--number", "10", "--database",
                                                     folder.filePath("other.db"), "--workstation", folder.path()});
        if (!otherHotel.waitForReadyRead(-1))
            qFatal("the other hotel does not start");
    }
    // As when the workstation loses its power.
    void restart()
    {
        program.kill();
        program.waitForFinished();
        hand.abort();
        QFile::remove(folder.filePath("hand"));
        start();
    }
    void stopHotel()
    {
        hotel.kill();
        hotel.waitForFinished();
    }

    // A setting of the hotel, such as "interface/fuzhu_screen"; the program reads it at its next login.
    void setOption(const QString &option, const QString &value)
    {
        Store books(folder.filePath("hotel.db"));
        const QVariantList name{option.section('/', 0, 0), option.section('/', 1, 1)};
        books.run("delete from sys_option where catalog = ? and item = ?", name);
        books.run("insert into sys_option(catalog, item, set_value, lic_code, is_halt, hotel_group_id, hotel_id) "
                  "values (?, ?, ?, 'MIVO', 'F', 2, 9)",
                  name + QVariantList{value});
    }

    // Makes the device behind a channel "fail", "stall", "close" and more; "works" mends it.
    bool tellDevice(const QString &channel, const QString &trouble)
    {
        QTcpSocket socket;
        socket.connectToHost(QHostAddress::LocalHost, devicePort);
        const auto text = "tell|" + channel + '|' + trouble;
        socket.write('C' + QByteArray::number(text.size()) + ':' + text.toUtf8());
        const bool isTold =
            socket.waitForConnected() && socket.waitForReadyRead() && socket.readAll().endsWith("SUCCESS");
        order("waits"); // the program has heard of it before the next key, however busy the machine is
        return isTold;
    }
    // What the printer and the police system took, newest last.
    QStringList prints() const { return QDir(folder.filePath("prints")).entryList(QDir::Files, QDir::Name); }
    // "trouble?call=NAME&kind=fail" or "lose-sessions"
    void tellHotel(const QString &order)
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
        return shows("R10108");
    }
    // Many journeys in one program: each takes a login instead of a start, and finds the hotel as the last one left it.
    //     Journey journey{"screens"}; // of the test class
    //     QVERIFY(journey.logInAgain("lin"));
    bool logInAgain(const QString &user)
    {
        if (!isRunning())
            restart();
        // Whatever the last one left open is given up.
        const auto leave = [this] {
            if (order("shows", "1.0.0").toBool())
                return true;
            if (!order("click", text("yesLabel")).toBool() && !order("click", text("logout")).toBool())
                key("Esc");
            return false;
        };
        if (!waitsFor(leave))
            return false;
        type(user + "\tmivo\n");
        return click(text("today_no_arrive")) && shows("R10108"); // the home screen keeps its list
    }
    // A cashier opens the folio of a guest who arrived today; the one in 807 has paid 1000.00.
    bool openFolio(const QString &room = "807")
    {
        if (!logIn("zhou") || !click(text("today_arriving")) || !click(room))
            return false;
        key("Return");
        return shows(text("folio_post"));
    }

    // Tries again for as long as a busy machine may take, and gives up at once when the program has crashed.
    template <class Condition>
    bool waitsFor(const Condition &condition)
    {
        const QDeadlineTimer late(patience);
        while (!condition()) {
            if (hand.state() != QLocalSocket::ConnectedState) {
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
    bool shows(const QString &text, bool isThere = true)
    {
        return waitsFor([&] { return order("shows", text).toBool() == isThere; }) ||
               fails((isThere ? "not on the screen: " : "still on the screen: ") + text);
    }
    bool hides(const QString &text) { return shows(text, false); }
    // Whoever has read it types on then.
    bool refuses(const QString &code)
    {
        const bool isRefused = shows(text("code_not_in_list").replace("{0}", code));
        QTest::qWait(500);
        return isRefused;
    }
    // A printed document is named, and the message goes by itself.
    bool saysPrinted()
    {
        const auto isSaid = [this] { return !texts().filter(text("print_success")).isEmpty(); };
        return waitsFor(isSaid) && waitsFor([&] { return !isSaid(); });
    }
    // Presses what stands free and can be pressed.
    bool click(const QString &text)
    {
        return waitsFor([&] { return presses(text); }) || fails("can't be pressed: " + text);
    }
    // The same, without waiting for it.
    bool presses(const QString &text) { return order("click", text).toBool(); }
    // A notice that has just appeared takes no press yet.
    bool rings(const QString &text)
    {
        const bool isShown = shows(text);
        QTest::qWait(500);
        return isShown;
    }
    bool answer(const QString &text) { return rings(text) && click(text); }
    bool locks() { return shows(text("input_open_password")); }
    // Tabs and line feeds are pressed as keys.
    void type(const QString &text)
    {
        const auto parts = text.split(QRegularExpression("(?<=[\t\n])|(?=[\t\n])"), Qt::SkipEmptyParts);
        for (const auto &part : parts) // in one breath, however busy the machine is
            part == "\t" ? send("key", "Tab") : part == "\n" ? send("key", "Return") : send("type", part);
        for (int i = 0; i < parts.size(); ++i)
            result();
    }
    void key(const QString &keys) { order("key", keys); }
    // What the program says in the language of the journey; without the colon of a caption.
    QString text(const QString &key) const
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
    bool goTo(const QString &caption, const QString &tab = "Tab") { return !wayTo(caption, tab).isNull(); }
    // The same, and answers the Tabs, for who will type on without a look; null where no field has the caption.
    QString wayTo(const QString &caption, const QString &tab = "Tab")
    {
        // Keys that still wait for the hotel would lead on from there.
        const auto isReady = [this] { return order("ready").toBool(); };
        QStringList passed;
        for (int i = 0; i < 60 && waitsFor(isReady); ++i) { // around the screen, where a late key passed it
            passed << order("field").toString();
            if (passed.last() == caption)
                return QString(i, '\t');
            key(tab);
        }
        fails("no field " + caption + " among " + passed.join(", "));
        return {};
    }
    // The Tabs from a guest's document to the check-in, learned with a guest who is left half typed.
    QString wayToCheckIn()
    {
        key("Ctrl+W");
        type("1\t\tST\t506\tAnybody\t\t02\tP1\t");
        // The way begins where these keys end.
        if (!waitsFor([this] { return order("field").toString() == text("sex_colon"); }))
            fails("the keys don't end at the sex");
        const auto toCountry = wayTo(text("nationality_colon"));
        type("GB");
        return toCountry + "GB" + wayTo(text("commission_code_colon")) + '\t';
    }
    // A guest for 506 with a deposit of 500, on the form that is one page.
    bool typeOnePage()
    {
        type("Ann Able\t02\tP1230001\tGB\t");
        if (!goTo(text("room_type_colon")))
            return false;
        type("ST\t506\t");
        if (!goTo(text("money_colon")))
            return false;
        type("500");
        return shows("388.00");
    }
    // What the search finds for half a name or a room stands below it, and may stand elsewhere on the screen, too.
    bool finds(const QString &typed)
    {
        key("F1");
        const auto before = texts().filter(typed).size();
        type(typed);
        return waitsFor([&] { return texts().filter(typed).size() > before + 1; });
    }
    QStringList texts() { return order("texts").toVariant().toStringList(); }
    // Left in the build folder for whoever wants to see what the user saw, with the answers to what was done; who types
    // on doesn't wait for them.
    void picture(const QString &step)
    {
        const QDeadlineTimer late(1000);
        while (!late.hasExpired() && order("waits").toBool())
            QTest::qWait(20);
        QDir().mkpath(built + "/pictures");
        order("picture", QStringLiteral("%1/pictures/%2-%3.png").arg(built, name, step));
    }
    void guestPicture(const QString &step)
    {
        order("guestPicture", QStringLiteral("%1/pictures/%2-%3.png").arg(built, name, step));
    }
    // The guest writes on the place for the signature.
    bool sign() { return order("sign").toBool(); }
    bool isRunning() const { return program.state() == QProcess::Running; }

    QTemporaryDir folder;
    int port = 0;
    int patience = 60000; // longer where each answer takes its time

private:
    bool fails(const QString &what)
    {
        if (isRunning()) {
            qWarning().noquote() << what << "in" << texts();
            picture("missing");
        }
        return false;
    }
    void open()
    {
        environment = QProcessEnvironment::systemEnvironment();
        environment.insert("MIVO_STORAGE", folder.path());
        environment.insert("MIVO_JOURNEY", folder.filePath("hand"));
        environment.insert("QT_QPA_GENERIC_PLUGINS", "hand");
        environment.insert("QT_PLUGIN_PATH", built + "/plugins");
        startDevices();
        start();
    }
    void startDevices()
    {
        devices.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        devices.start(built + "/bin/mivo-devices",
                      {"--port", "0", "--workstation", folder.path(), "--folder", folder.filePath("prints")});
        if (!devices.waitForReadyRead(-1))
            qFatal("the practice devices do not start");
        devicePort = devices.readLine().trimmed().split(':').last().toUShort();
    }
    void start()
    {
        program.setProcessChannelMode(QProcess::ForwardedChannels);
        program.setProcessEnvironment(environment);
        program.start(qEnvironmentVariable("MIVO_PROGRAM", built + "/bin/mivo"), {});
        do {
            QTest::qWait(50);
            hand.connectToServer(folder.filePath("hand"));
        } while (!hand.waitForConnected(100) && program.state() != QProcess::NotRunning);
        if (hand.state() != QLocalSocket::ConnectedState)
            qFatal("the program does not start");
    }

    QJsonValue order(const QString &what, const QString &argument = {})
    {
        send(what, argument);
        return result();
    }
    void send(const QString &what, const QString &argument)
    {
        hand.write(QJsonDocument(QJsonArray{what, argument}).toJson(QJsonDocument::Compact) + '\n');
    }
    QJsonValue result()
    {
        // A late answer would be taken for that of the next order.
        while (!hand.canReadLine())
            if (!hand.waitForReadyRead(30000) && hand.state() != QLocalSocket::ConnectedState)
                return {};
        return QJsonDocument::fromJson(hand.readLine()).array()[0];
    }

    // However the journey ends, what it has started ends with it.
    struct Program : QProcess
    {
        Program()
        {
            setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
        }
    };

    const QString built = QFileInfo(QCoreApplication::applicationDirPath()).path();
    QString name, language;
    QStringList hotelArguments;
    QProcessEnvironment environment;
    Program hotel, otherHotel, devices, program;
    quint16 devicePort = 0;
    QLocalSocket hand;
};
