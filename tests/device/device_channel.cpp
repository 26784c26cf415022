#include "base/program/log.h"
#include "base/text/language.h"
#include "device/commands.h"
#include "device/police_report_queue.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "practice_devices.h"

#include <QDirIterator>
#include <QTemporaryDir>
#include <QTest>

using namespace IntSocketUtil;

// A client of a device that collects its replies and errors.
struct Screen : QObject
{
    explicit Screen(const QString &channel)
        : device(
              channel, nullptr, [this](const DeviceReply &reply) { heard += reply.text; },
              [this](const QString &error) { errors += error; })
    {}
    QStringList heard, errors;
    DeviceChannel device;
};

class DeviceChannelTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    std::unique_ptr<PracticeDevices> devices;

    static void setAddress(const char *device, const QString &address)
    {
        EncryptedLocalStoreUtil::setItem(QLatin1String("fserver_") + device, address);
    }
    static QString unusedAddress()
    {
        QTcpServer server;
        server.listen(QHostAddress::LocalHost);
        return QString("127.0.0.1:%1").arg(server.serverPort());
    }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(folder.path());
        LogUtil::start(folder.path(), 7);
        Language::setLocale("en_US");
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
    }
    void init()
    {
        devices = std::make_unique<PracticeDevices>(folder.filePath("prints"));
        QVERIFY(devices->listen(QHostAddress::LocalHost));
        for (const auto *device : {"scan", "print", "doorcard", "membercard", "ps", "fuzhu", "ipdaSignature"})
            setAddress(device, QString("127.0.0.1:%1").arg(devices->serverPort()));
    }

    void devicesReply_data()
    {
        QTest::addColumn<DeviceCommand>("command");
        QTest::addColumn<QString>("arrives"); // the command on the wire; "*" matches any text
        QTest::addColumn<QString>("answer");
        const CommandOrigin desk{2, 9, 5, "FD1", "LIN"};
        DoorCardJob card;
        card.rmno = card.lockNo = "0302";
        card.cardType = "true";
        card.arr = QDateTime(QDate(2024, 2, 29), QTime(23, 59, 59));
        card.name = "周敏";
        card.accnt = "10001";
        QTest::newRow("read a door card") << doorCard("20") << "206|20"
                                          << "206|SUCCESS|20|0301|*||C1001|10001|M1001";
        QTest::newRow("write a door card")
            << doorCard("10", card) << "206|10|0302|0302|1|20240229235959||周敏||||10001||"
            << "206|SUCCESS|10|0302|20240229235959|*";
        QTest::newRow("special card") << doorCard("20", {}, SpecialCard{"3", "1", "L9", "T"}) << "206|20|3|1|L9|T"
                                      << "206|SUCCESS|24|3|L9|*";
        QTest::newRow("member card") << memCard("4") << "208|4|1|115200|4|A37C05D9E2B4"
                                     << "208|SUCCESS|4|MIVOGROUP,*";
        QTest::newRow("document") << scanIdCard() << "101|E|10"
                                  << "101|SUCCESS|TEXT:周敏,*";
        QTest::newRow("bill") << printBill(desk, {"RC", "10001", {}, {}, {{"copy", true}}, "C"}, 2)
                              << R"(103|2|2|9|5|FD1|LIN|10001|RC|||{"copy":true}|C|2|)"
                              << "103|SUCCESS|*|RC|10001|2";
        QTest::newRow("signature") << wacomSignature("10", desk, "/bill.pdf")
                                   << "212|10|2|2|9|5|FD1|LIN|||||null||||/bill.pdf|T"
                                   << "212|SUCCESS|*|*|";
        QTest::newRow("tablet") << ipdaSignature(desk, {"RC", "10001"})
                                << "213|LIN|10001|5|RC||||null||fileupload|2|9|config|config|config|Mivo"
                                << "213|SUCCESS|*";
    }
    void devicesReply()
    {
        QFETCH(DeviceCommand, command);
        QFETCH(QString, arrives);
        QFETCH(QString, answer);
        Screen screen(command.channel);
        QVERIFY(screen.device.send(command));
        QTRY_COMPARE(screen.heard.size(), 1);
        QCOMPARE(devices->receivedCommands, QStringList{arrives});
        const auto pattern = QRegularExpression::escape(answer).replace("\\*", ".*");
        QVERIFY2(QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(screen.heard[0]).hasMatch(),
                 qPrintable(screen.heard[0]));
        QCOMPARE(screen.errors, QStringList());
    }

    // The bill service expects JavaScript's long date format.
    void billDatesIncludeTimeZone()
    {
        const QDateTime date(QDate(2024, 5, 3), QTime(14, 5));
        const auto bill = printBill({}, {"RC", "10001", {}, {}, {{"arr", date}}, "C"}).fields.join('|');
        const QRegularExpression expected("Fri May 3 14:05:00 GMT[+-][01]\\d[0-5]\\d 2024");
        QVERIFY2(bill.contains(expected), qPrintable(bill));
    }

    void deviceFailuresAreReportedOnce_data()
    {
        QTest::addColumn<QString>("heard");
        QTest::addColumn<QString>("error");
        QTest::newRow("fail") << "206|FAILED|设备故障"
                              << "";
        QTest::newRow("halves") << "206|FAILED|20|空白卡"
                                << "";
        QTest::newRow("close") << ""
                               << "The device gateway Kestrin has closed the connection. Restart Kestrin.";
    }
    void deviceFailuresAreReportedOnce()
    {
        QFETCH(QString, heard);
        QFETCH(QString, error);
        Screen screen(DOORCARD);
        screen.device.send(doorCard("30"));
        QTRY_COMPARE(screen.heard.size(), 1);
        devices->setSimulatedState(DOORCARD, QTest::currentDataTag());
        screen.device.send(doorCard("20"));
        QTRY_COMPARE(screen.heard.value(1) + screen.errors.value(0), heard + error);
        // After the reply, neither the command nor the message is repeated.
        QTest::qWait(150);
        QCOMPARE(devices->receivedCommands, QStringList({"206|30", "206|20"}));
        QCOMPARE(screen.heard.size() + screen.errors.size(), 2);
        devices->setSimulatedState(DOORCARD, "works");
        screen.device.send(doorCard("20"));
        QTRY_COMPARE(screen.heard.last(), "206|FAILED|20|空白卡");
    }

    void unreachableGatewayIsReportedOnce()
    {
        setAddress("scan", unusedAddress());
        setAddress("ps", "config");
        DeviceChannel::commandInterval = std::chrono::milliseconds(300);
        Screen scanner(SCAN), encoder(DOORCARD), police(POLICE);
        scanner.device.send(scanIdCard());
        scanner.device.send(scanIdCardPic("1"));
        encoder.device.send(doorCard("20"));
        QTRY_COMPARE(encoder.heard.size(), 1);
        QCOMPARE(scanner.errors, QStringList());
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
        QTRY_COMPARE(scanner.errors,
                     QStringList{"Couldn't reach the device gateway 127.0.0.1:101. Check whether it is running."});
        QTest::qWait(150);
        QCOMPARE(scanner.errors.size(), 1);
        police.device.send(scanPolice());
        QTRY_COMPARE(police.errors, QStringList{"This device has no address yet. Enter it in the device settings."});
    }

    void invalidReplyClosesConnection_data()
    {
        QTest::addColumn<QByteArray>("nonsense");
        QTest::addRow("no text") << QByteArray(1'000'000, 'x');
        QTest::addRow("a text of gigabytes") << QByteArray("C999999999:x");
    }
    void invalidReplyClosesConnection()
    {
        QFETCH(QByteArray, nonsense);
        QTcpServer babbler;
        QVERIFY(babbler.listen(QHostAddress::LocalHost));
        int connections = 0;
        connect(&babbler, &QTcpServer::newConnection, &babbler, [&] {
            ++connections;
            babbler.nextPendingConnection()->write(nonsense);
        });
        setAddress("scan", QString("127.0.0.1:%1").arg(babbler.serverPort()));
        Screen scanner(SCAN);
        scanner.device.send(scanIdCard());
        QTRY_COMPARE(scanner.errors.size(), 1);
        QVERIFY(connections > 0);
        QCOMPARE(scanner.heard, QStringList());
    }

    void commandIsRetriedWhileGatewayStarts()
    {
        const auto port = devices->serverPort();
        devices->close();
        Screen screen(DOORCARD);
        int sent = 0;
        screen.device.send(doorCard("20"), [&] { ++sent; });
        QTest::qWait(10);
        QCOMPARE(sent, 0);
        QVERIFY(devices->listen(QHostAddress::LocalHost, port));
        QTRY_COMPARE(screen.heard.size(), 1);
        QCOMPARE(sent, 1);
        QCOMPARE(devices->receivedCommands.size(), 1);
        QCOMPARE(screen.errors, QStringList());
    }

    void twoWindowsShareADevice()
    {
        Screen below(MEMCARD);
        below.device.send(memCard("4"));
        QTRY_COMPARE(below.heard.size(), 1);
        {
            Screen above(MEMCARD);
            above.device.send(memCard("3", "new card"));
            QTRY_COMPARE(above.heard.size(), 1);
            QVERIFY(above.heard[0].startsWith("208|SUCCESS|3"));
            QCOMPARE(below.heard.size(), 1);
            DeviceChannel::commandInterval = std::chrono::milliseconds(100);
            below.device.send(memCard("4"));
            below.device.send(memCard("4"));
            above.device.send(memCard("3", "dropped"));
        }
        QTRY_COMPARE(below.heard.size(), 3);
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
        QCOMPARE(below.heard.last(), "208|SUCCESS|4|new card");
        QCOMPARE(devices->receivedCommands.filter("dropped"), QStringList());
        QCOMPARE(devices->receivedCommands.count("close"), 1);
    }

    void commandsAreSentInSequence()
    {
        DeviceChannel::commandInterval = std::chrono::milliseconds(120);
        Screen encoder(DOORCARD), reader(MEMCARD);
        QList<qint64> times;
        QElapsedTimer clock;
        clock.start();
        const auto sent = [&] { times += clock.elapsed(); };
        encoder.device.send(doorCard("20"), sent);
        encoder.device.send(doorCard("20"), sent);
        reader.device.send(memCard("4"), sent);
        QTRY_COMPARE(times.size(), 3);
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
        for (const int i : {1, 2})
            QVERIFY2(times[i] - times[i - 1] > 100, qPrintable(QString::number(times[i] - times[i - 1])));
    }

    void refusesSeparatorsAndLogsNoContent()
    {
        QString refused;
        QObject user;
        EventLocator::listen(COMMAND_REFUSED, &user, [&](const QString &text) { refused = text; });
        Screen screen(MEMCARD);
        QVERIFY(!screen.device.send(memCard("5", "a|b")));
        QCOMPARE(refused, R"(The text must not contain "|".)");
        screen.device.send(memCard("3", "secret record"));
        QTRY_COMPARE(screen.heard.size(), 1);
        QCOMPARE(devices->receivedCommands.size(), 1);

        QString log;
        for (QDirIterator files(folder.path(), {"kestrin_*.log"}, QDir::Files, QDirIterator::Subdirectories);
             files.hasNext();) {
            QFile file(files.next());
            QVERIFY(file.open(QFile::ReadOnly));
            log += file.readAll();
        }
        QVERIFY2(log.contains(" 208 sent 3, length 43\n"), qPrintable(log));
        QVERIFY(log.contains(" 208 received SUCCESS, length "));
        QVERIFY(!log.contains("secret") && !log.contains("A37C05D9E2B4") && !log.contains("周敏"));
    }

    void policeReportsAreQueuedWhileOffline()
    {
        PoliceReportQueue::retryInterval = std::chrono::milliseconds(50);
        auto *queue = PoliceReportQueue::instance();
        QStringList errors, refused, sent;
        connect(queue, &PoliceReportQueue::failed, this, [&](const QString &error) { errors += error; });
        connect(queue, &PoliceReportQueue::rejected, this,
                [&](const PoliceReport &report, const QString &error) { refused += report.name + error; });
        const auto report = [&](const QString &name) {
            PoliceReport report{"checkin", "100" + name, name, "1", "HA", "", "01", "1", "", "", "", "", "0301"};
            return queue->add(
                report, {this, [&sent, name](bool hasLeft) { sent += hasLeft ? QStringList{name} : QStringList(); }});
        };
        devices->setSimulatedState(POLICE, "off");
        QVERIFY(report("a") && report("b") && report("a") && !report("|"));
        QTRY_VERIFY(devices->receivedCommands.size() >= 3);
        QCOMPARE(errors, QStringList{"服务未开启"});
        QCOMPARE(queue->pendingCount(), 2);
        QCOMPARE(sent, QStringList());
        devices->setSimulatedState(POLICE, "works");
        QTRY_COMPARE(sent, QStringList({"a", "b"}));
        devices->setSimulatedState(POLICE, "fail");
        report("c");
        QTRY_COMPARE(refused, QStringList{"c设备故障"});
        devices->setSimulatedState(POLICE, "close");
        report("d");
        QTRY_COMPARE(refused.value(1), "d" + Language::text("intsocket_closed"));
        QCOMPARE(queue->pendingCount(), 0);
        QCOMPARE(sent.size(), 2);
    }

    void changedAddressIsUsedImmediately()
    {
        Screen screen(PRINT);
        screen.device.send(printFile("first"));
        QTRY_COMPARE(screen.heard.size(), 1);
        PracticeDevices other(folder.filePath("elsewhere"));
        QVERIFY(other.listen(QHostAddress::LocalHost));
        setAddress("print", QString("127.0.0.1:%1").arg(other.serverPort()));
        screen.device.send(printFile("second"));
        QTRY_COMPARE(screen.heard.size(), 2);
        QCOMPARE(QDir(folder.filePath("elsewhere")).entryList(QDir::Files).size(), 1);
        QCOMPARE(screen.errors, QStringList());
    }
};

QTEST_GUILESS_MAIN(DeviceChannelTest)
#include "device_channel.moc"
