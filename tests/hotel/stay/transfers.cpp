#include "remote/fake_http_server.h"

#include "base/program/config.h"
#include "base/text/language.h"
#include "hotel/file/file_service.h"
#include "hotel/message/notification_util.h"
#include "hotel/workstation/query_text.h"
#include "remote/remote_conn.h"

#include <QTemporaryDir>
#include <QTest>
#include <QUrl>

class FileTransfersTest : public QObject
{
    Q_OBJECT

    FakeHttpServer server;
    QByteArray requestHead, requestBody, reply;
    QString transferResult, errorText;

    template <class Result>
    FileUtil::TransferOptions<Result> transfer()
    {
        transferResult.clear();
        return {.done = {this,
                         [this](const Result &result) {
                             transferResult = "done " + QVariant::fromValue(result).toString();
                         }},
                .failed = {this, [this](const QString &text) {
                               errorText = text;
                               transferResult = "failed";
                           }}};
    }

private Q_SLOTS:
    void initTestCase()
    {
        server.createReply = [this](const QByteArray &head, const QByteArray &body) {
            requestHead = head.left(head.indexOf(" HTTP"));
            requestBody = body;
            return reply;
        };
        LoadConfig::varoFileService = "file";
        RemoteConn::setEndpoint(server.url("hotel/messagebroker/amf"));
    }

    void uploadReportsOutcome_data()
    {
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<QString>("result");
        QTest::newRow("file id") << FakeHttpServer::response("17") << "done 17";
        QTest::newRow("upload refused") << FakeHttpServer::response("0") << "failed";
        QTest::newRow("reply without a number") << FakeHttpServer::response("<html>") << "failed";
        QTest::newRow("HTTP error status") << FakeHttpServer::response("17", "500 Error") << "failed";
    }
    void uploadReportsOutcome()
    {
        QFETCH(QByteArray, answer);
        reply = answer;
        UploadFile file;
        file.realName = "7_id.png";
        file.remark = "a&b=c+d";
        FileUtil::saveUploadFileForSingleByteArray("\x89PNG", file, transfer<Num>());
        QTRY_VERIFY(!transferResult.isEmpty());
        QTEST(transferResult, "result");
        QCOMPARE(requestHead, "POST /hotel/fileupload?a=1&remark=a%26b%3Dc%2Bd&userCode=&hotelGroupId=1&hotelId=1");
        QVERIFY(requestBody.contains("filename=\"7_id.png\"") && requestBody.contains("\r\n\r\n\x89PNG\r\n"));
    }

    void truncatedReplyIsReportedAsUncertain()
    {
        reply = FakeHttpServer::response("17").chopped(1);
        FileUtil::saveUploadFileForSingleByteArray("\x89PNG", {}, transfer<Num>());
        QTRY_COMPARE(transferResult, "failed");
        QCOMPARE(errorText, Language::text("fault_in_doubt"));
    }

    void downloadReturnsFile()
    {
        QTemporaryDir temporaryFolder;
        const auto path = temporaryFolder.filePath("bill.pdf");
        reply = FakeHttpServer::response("whole").chopped(2); // the connection breaks during the download
        FileUtil::downLoadFile("5", path, transfer<QString>());
        QTRY_COMPARE(transferResult, "failed");
        QVERIFY(!QFile::exists(path));
        reply = FakeHttpServer::response("whole");
        FileUtil::downLoadFile("5", path, transfer<QString>());
        QTRY_COMPARE(transferResult, "done " + path);
        QCOMPARE(requestHead, "GET /hotel/filedownload?id=5");
    }

    void pushedSettingIsParsed_data()
    {
        QTest::addColumn<QString>("to");
        QTest::addColumn<QString>("body");
        QTest::addColumn<bool>("isAccepted");
        const auto addRow = [](const char *name, const char *to, const char *body, bool isAccepted) {
            QTest::newRow(name) << to << body << isAccepted;
        };
        addRow("for this workstation", "A,B", "t|1|1|C|ip|A,B|LocalStoreDB|fserver_print|Printer|10.0.0.9", true);
        addRow("for another workstation", "A,BB", "t|1|1|C|ip|A,BB|LocalStoreDB|fserver_print|Printer|10.0.0.9", false);
        addRow("setting that can't be pushed", "B", "t|1|1|C|ip|B|LocalStoreDB|url|Server|http://elsewhere/", false);
        addRow("one field too many", "B", "t|1|1|C|ip|B|LocalStoreDB|fserver_print|Pri|nter|x", false);
    }
    void pushedSettingIsParsed()
    {
        QFETCH(QString, to);
        QFETCH(QString, body);
        AsyncMessage message;
        message.header = "LocalStoreDB";
        message.toClient = to;
        message.body = body;
        const auto setting = AsyncMessageUtil::parseSharedSetting(message, "B");
        QTEST(setting.has_value(), "isAccepted");
        if (setting)
            QCOMPARE(setting->value, "10.0.0.9");
    }

    void messagesReachTheirReceivers()
    {
        const auto isDelivered = [](const char *from, const char *to, const char *header = "note") {
            AsyncMessage message;
            message.fromClient = from;
            message.toClient = to;
            message.header = header;
            return AsyncMessageUtil::isAddressedToUser(message, "LIN", "FO");
        };
        QVERIFY(isDelivered("ZHOU", "") && isDelivered("ZHOU", "WANG,LIN") && isDelivered("ZHOU", "WANG,DEP:FO"));
        QVERIFY(!isDelivered("ZHOU", "WANG,DEP:HK") && !isDelivered("LIN", "LIN") &&
                !isDelivered("ZHOU", "", "MARQUEE"));

        using Cycle = std::optional<int>;
        QCOMPARE(NotificationUtil::pollSecondsToTicks("5"), Cycle(6));
        QCOMPARE(NotificationUtil::pollSecondsToTicks("2.5"), Cycle(4));
        for (const auto *nothing : {"", "0", "-5", "often"})
            QCOMPARE(NotificationUtil::pollSecondsToTicks(nothing), Cycle());
    }

    void nextPollStartsAtNewestMessage()
    {
        const auto createMessage = [](const char *header, int time) {
            AsyncMessage message;
            message.header = header;
            message.timestamp = time;
            return message;
        };
        QCOMPARE(AsyncMessageUtil::latestTimestamp(
                     {createMessage("note", 7), createMessage("note", 5), createMessage("MARQUEE", 99)}, "3"),
                 "7");
        QCOMPARE(AsyncMessageUtil::latestTimestamp({createMessage("MARQUEE", 99)}, "3"), "3");
    }

    void encodedQueryTextCanBeDecoded()
    {
        const QString text = "g=GROUP1&h=HOTEL1";
        QCOMPARE(EncodeAndDecode::encode(text).size(), 48);
        QCOMPARE(EncodeAndDecode::decode(EncodeAndDecode::encode(text)), text);
        QCOMPARE(EncodeAndDecode::decode(EncodeAndDecode::encode("")), "");
    }
};

QTEST_GUILESS_MAIN(FileTransfersTest)
#include "transfers.moc"
