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

// Collects the replies and errors of a device.
struct RecordingDeviceClient : QObject
{
    explicit RecordingDeviceClient(const QString &channel)
        : device(
              channel, nullptr, [this](const DeviceReply &reply) { replies += reply.text; },
              [this](const QString &error) { errors += error; })
    {}
    QStringList replies, errors;
    DeviceChannel device;
};

class DeviceChannelTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeDevices> practiceDevices;

    static void setAddress(const char *device, const QString &address)
    {
        EncryptedLocalStoreUtil::setItem(QLatin1String("fserver_") + device, address);
    }
    static QString findUnusedAddress()
    {
        QTcpServer server;
        server.listen(QHostAddress::LocalHost);
        return QString("127.0.0.1:%1").arg(server.serverPort());
    }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        LogUtil::start(temporaryFolder.path(), 7);
        Language::setLocale("en_US");
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
    }
    void init()
    {
        practiceDevices = std::make_unique<PracticeDevices>(temporaryFolder.filePath("prints"));
        QVERIFY(practiceDevices->listen(QHostAddress::LocalHost));
        for (const auto *device : {"scan", "print", "doorcard", "membercard", "ps", "fuzhu", "ipdaSignature"})
            setAddress(device, QString("127.0.0.1:%1").arg(practiceDevices->serverPort()));
    }

    void devicesReply_data()
    {
        QTest::addColumn<DeviceCommand>("command");
        QTest::addColumn<QString>("expectedCommand"); // the command on the wire; "*" matches any text
        QTest::addColumn<QString>("expectedReply");
        const WorkstationAndUser desk{2, 9, 5, "FD1", "LIN"};
        DoorCardData card;
        card.rmno = card.lockNo = "0302";
        card.cardType = "true";
        card.arr = QDateTime(QDate(2024, 2, 29), QTime(23, 59, 59));
        card.name = "周敏";
        card.accnt = "10001";
        QTest::newRow("read a door card") << doorCard(DoorCardOperation::Read) << "206|20"
                                          << "206|SUCCESS|20|0301|*||C1001|10001|M1001";
        QTest::newRow("write a door card")
            << doorCard(DoorCardOperation::Write, card) << "206|10|0302|0302|1|20240229235959||周敏||||10001||"
            << "206|SUCCESS|10|0302|20240229235959|*";
        QTest::newRow("special card") << doorCard(DoorCardOperation::Read, {}, StaffDoorCard{"3", "1", "L9", "T"})
                                      << "206|20|3|1|L9|T"
                                      << "206|SUCCESS|24|3|L9|*";
        QTest::newRow("member card") << memCard(MemberCardOperation::Read) << "208|4|1|115200|4|A37C05D9E2B4"
                                     << "208|SUCCESS|4|MIVOGROUP,*";
        QTest::newRow("document") << scanIdCard() << "101|E|10"
                                  << "101|SUCCESS|TEXT:周敏,*";
        QTest::newRow("bill")
            << printBill(desk,
                         {.code = "RC", .printedRecordId = "10001", .parameters = {{"copy", true}}, .language = "C"}, 2)
            << R"(103|2|2|9|5|FD1|LIN|10001|RC|||{"copy":true}|C|2|)"
            << "103|SUCCESS|*|RC|10001|2";
        QTest::newRow("signature on a signature pad")
            << wacomSignature(SignaturePadOperation::CaptureSignature, desk, "/bill.pdf")
            << "212|10|2|2|9|5|FD1|LIN|||||null||||/bill.pdf|T"
            << "212|SUCCESS|*|*|";
        QTest::newRow("signature on a tablet") << ipdaSignature(desk, {.code = "RC", .printedRecordId = "10001"})
                                               << "213|LIN|10001|5|RC||||null||fileupload|2|9|config|config|config|Mivo"
                                               << "213|SUCCESS|*";
    }
    void devicesReply()
    {
        QFETCH(DeviceCommand, command);
        QFETCH(QString, expectedCommand);
        QFETCH(QString, expectedReply);
        RecordingDeviceClient client(command.channel);
        QVERIFY(client.device.send(command));
        QTRY_COMPARE(client.replies.size(), 1);
        QCOMPARE(practiceDevices->receivedCommands, QStringList{expectedCommand});
        const auto pattern = QRegularExpression::escape(expectedReply).replace("\\*", ".*");
        QVERIFY2(QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(client.replies[0]).hasMatch(),
                 qPrintable(client.replies[0]));
        QCOMPARE(client.errors, QStringList());
    }

    // The bill service expects JavaScript's long date format.
    void billDatesIncludeTimeZone()
    {
        const QDateTime date(QDate(2024, 5, 3), QTime(14, 5));
        const auto command =
            printBill({}, {.code = "RC", .printedRecordId = "10001", .parameters = {{"arr", date}}, .language = "C"});
        const auto bill = command.fields.join('|');
        const QRegularExpression expected("Fri May 3 14:05:00 GMT[+-][01]\\d[0-5]\\d 2024");
        QVERIFY2(bill.contains(expected), qPrintable(bill));
    }

    void deviceFailuresAreReportedOnce_data()
    {
        QTest::addColumn<QString>("simulatedState"); // see PracticeDevices::setSimulatedState()
        QTest::addColumn<QString>("expectedReply");
        QTest::addColumn<QString>("expectedError");
        QTest::newRow("device reports a fault") << "fail"
                                                << "206|FAILED|设备故障"
                                                << "";
        QTest::newRow("reply arrives in two parts") << "halves"
                                                    << "206|FAILED|20|空白卡" // blank card
                                                    << "";
        QTest::newRow("connection is closed")
            << "close"
            << ""
            << "The device gateway Kestrin has closed the connection. Restart Kestrin.";
    }
    void deviceFailuresAreReportedOnce()
    {
        QFETCH(QString, simulatedState);
        QFETCH(QString, expectedReply);
        QFETCH(QString, expectedError);
        RecordingDeviceClient client(DOORCARD);
        client.device.send(doorCard(DoorCardOperation::Cancel));
        QTRY_COMPARE(client.replies.size(), 1);
        practiceDevices->setSimulatedState(DOORCARD, simulatedState);
        client.device.send(doorCard(DoorCardOperation::Read));
        QTRY_COMPARE(client.replies.value(1), expectedReply);
        QTRY_COMPARE(client.errors.value(0), expectedError);
        // The command isn't sent a second time, and its result isn't reported again.
        QTest::qWait(150);
        QCOMPARE(practiceDevices->receivedCommands, QStringList({"206|30", "206|20"}));
        QCOMPARE(client.replies.size() + client.errors.size(), 2);
        practiceDevices->setSimulatedState(DOORCARD, "works");
        client.device.send(doorCard(DoorCardOperation::Read));
        QTRY_COMPARE(client.replies.last(), "206|FAILED|20|空白卡");
    }

    void unreachableGatewayIsReportedOnce()
    {
        setAddress("scan", findUnusedAddress());
        setAddress("ps", "config");
        DeviceChannel::commandInterval = std::chrono::milliseconds(300);
        RecordingDeviceClient scanner(SCAN), encoder(DOORCARD), police(POLICE);
        scanner.device.send(scanIdCard());
        scanner.device.send(scanIdCardPic("1"));
        encoder.device.send(doorCard(DoorCardOperation::Read));
        QTRY_COMPARE(encoder.replies.size(), 1);
        QCOMPARE(scanner.errors, QStringList());
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
        // The message contains the host and the scanner's channel. 101 isn't the port.
        QTRY_COMPARE(scanner.errors,
                     QStringList{"Couldn't reach the device gateway 127.0.0.1:101. Check whether it is running."});
        QTest::qWait(150);
        QCOMPARE(scanner.errors.size(), 1);
        police.device.send(scanPolice());
        QTRY_COMPARE(police.errors, QStringList{"This device has no address yet. Enter it in the device settings."});
    }

    void invalidReplyClosesConnection_data()
    {
        QTest::addColumn<QByteArray>("invalidReply");
        QTest::addRow("no length before the text") << QByteArray(1'000'000, 'x');
        QTest::addRow("length of gigabytes") << QByteArray("C999999999:x");
    }
    void invalidReplyClosesConnection()
    {
        QFETCH(QByteArray, invalidReply);
        QTcpServer server;
        QVERIFY(server.listen(QHostAddress::LocalHost));
        int connections = 0;
        connect(&server, &QTcpServer::newConnection, &server, [&] {
            ++connections;
            server.nextPendingConnection()->write(invalidReply);
        });
        setAddress("scan", QString("127.0.0.1:%1").arg(server.serverPort()));
        RecordingDeviceClient scanner(SCAN);
        scanner.device.send(scanIdCard());
        QTRY_COMPARE(scanner.errors.size(), 1);
        QVERIFY(connections > 0);
        QCOMPARE(scanner.replies, QStringList());
    }

    void commandIsRetriedWhileGatewayStarts()
    {
        const auto port = practiceDevices->serverPort();
        practiceDevices->close();
        RecordingDeviceClient client(DOORCARD);
        int sent = 0;
        client.device.send(doorCard(DoorCardOperation::Read), [&] { ++sent; });
        QTest::qWait(10);
        QCOMPARE(sent, 0);
        QVERIFY(practiceDevices->listen(QHostAddress::LocalHost, port));
        QTRY_COMPARE(client.replies.size(), 1);
        QCOMPARE(sent, 1);
        QCOMPARE(practiceDevices->receivedCommands.size(), 1);
        QCOMPARE(client.errors, QStringList());
    }

    void deviceRepliesGoToSendingWindow()
    {
        RecordingDeviceClient lowerWindow(MEMCARD);
        lowerWindow.device.send(memCard(MemberCardOperation::Read));
        QTRY_COMPARE(lowerWindow.replies.size(), 1);
        {
            RecordingDeviceClient upperWindow(MEMCARD);
            upperWindow.device.send(memCard(MemberCardOperation::Write, "new card"));
            QTRY_COMPARE(upperWindow.replies.size(), 1);
            QVERIFY(upperWindow.replies[0].startsWith("208|SUCCESS|3"));
            QCOMPARE(lowerWindow.replies.size(), 1);
            // The interval is longer, so that the last command is still waiting when its window closes.
            DeviceChannel::commandInterval = std::chrono::milliseconds(100);
            lowerWindow.device.send(memCard(MemberCardOperation::Read));
            lowerWindow.device.send(memCard(MemberCardOperation::Read));
            upperWindow.device.send(memCard(MemberCardOperation::Write, "dropped"));
        }
        QTRY_COMPARE(lowerWindow.replies.size(), 3);
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
        QCOMPARE(lowerWindow.replies.last(), "208|SUCCESS|4|new card");
        QCOMPARE(practiceDevices->receivedCommands.filter("dropped"), QStringList());
        QCOMPARE(practiceDevices->receivedCommands.count("close"), 1);
    }

    void commandsAreSentAtIntervals()
    {
        DeviceChannel::commandInterval = std::chrono::milliseconds(120);
        RecordingDeviceClient encoder(DOORCARD), reader(MEMCARD);
        QList<qint64> sendTimes;
        QElapsedTimer clock;
        clock.start();
        const auto recordSendTime = [&] { sendTimes += clock.elapsed(); };
        encoder.device.send(doorCard(DoorCardOperation::Read), recordSendTime);
        encoder.device.send(doorCard(DoorCardOperation::Read), recordSendTime);
        reader.device.send(memCard(MemberCardOperation::Read), recordSendTime);
        QTRY_COMPARE(sendTimes.size(), 3);
        DeviceChannel::commandInterval = std::chrono::milliseconds(20);
        for (const int i : {1, 2})
            QVERIFY2(sendTimes[i] - sendTimes[i - 1] > 100,
                     qPrintable(QString::number(sendTimes[i] - sendTimes[i - 1])));
    }

    void separatorIsRefusedAndContentIsNotLogged()
    {
        QString refusalMessage;
        QObject listener;
        EventLocator::listen(COMMAND_REJECTED_BEFORE_SENDING, &listener,
                             [&](const QString &text) { refusalMessage = text; });
        RecordingDeviceClient client(MEMCARD);
        QVERIFY(!client.device.send(memCard(MemberCardOperation::PrintOnSurface, "a|b")));
        QCOMPARE(refusalMessage, R"(The text must not contain "|".)");
        client.device.send(memCard(MemberCardOperation::Write, "secret record"));
        QTRY_COMPARE(client.replies.size(), 1);
        QCOMPARE(practiceDevices->receivedCommands.size(), 1);

        QString log;
        for (QDirIterator files(temporaryFolder.path(), {"kestrin_*.log"}, QDir::Files, QDirIterator::Subdirectories);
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
        connect(queue, &PoliceReportQueue::systemUnreachable, this, [&](const QString &error) { errors += error; });
        connect(queue, &PoliceReportQueue::reportFailed, this,
                [&](const PoliceReport &report, const QString &error) { refused += report.name + error; });
        const auto report = [&](const QString &name) {
            PoliceReport report;
            report.flag = "checkin";
            report.masterId = "100" + name;
            report.name = name;
            report.idNo = "1";
            return queue->add(
                report, {this, [&sent, name](bool isSent) { sent += isSent ? QStringList{name} : QStringList(); }});
        };
        practiceDevices->setSimulatedState(POLICE, "off");
        QVERIFY(report("a") && report("b") && report("a") && !report("|"));
        QTRY_VERIFY(practiceDevices->receivedCommands.size() >= 3);
        QCOMPARE(errors, QStringList{"服务未开启"});
        QCOMPARE(queue->pendingCount(), 2);
        QCOMPARE(sent, QStringList());
        practiceDevices->setSimulatedState(POLICE, "works");
        QTRY_COMPARE(sent, QStringList({"a", "b"}));
        practiceDevices->setSimulatedState(POLICE, "fail");
        report("c");
        QTRY_COMPARE(refused, QStringList{"c设备故障"});
        practiceDevices->setSimulatedState(POLICE, "close");
        report("d");
        QTRY_COMPARE(refused.value(1), "d" + Language::text("intsocket_closed"));
        QCOMPARE(queue->pendingCount(), 0);
        QCOMPARE(sent.size(), 2);
    }

    void changedAddressIsUsedImmediately()
    {
        RecordingDeviceClient client(PRINT);
        client.device.send(printFile("first"));
        QTRY_COMPARE(client.replies.size(), 1);
        PracticeDevices otherDevices(temporaryFolder.filePath("elsewhere"));
        QVERIFY(otherDevices.listen(QHostAddress::LocalHost));
        setAddress("print", QString("127.0.0.1:%1").arg(otherDevices.serverPort()));
        client.device.send(printFile("second"));
        QTRY_COMPARE(client.replies.size(), 2);
        QCOMPARE(QDir(temporaryFolder.filePath("elsewhere")).entryList(QDir::Files).size(), 1);
        QCOMPARE(client.errors, QStringList());
    }
};

QTEST_GUILESS_MAIN(DeviceChannelTest)
#include "device_channel.moc"
