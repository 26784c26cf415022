#include "remote/tiny_server.h"

#include "base/program/config.h"
#include "base/text/language.h"
#include "hotel/file/file_service.h"
#include "hotel/message/notification_util.h"
#include "hotel/workstation/query_text.h"
#include "remote/remote_conn.h"

#include <QTemporaryDir>
#include <QTest>
#include <QUrl>

// Files on their way to the file service and back, and settings between workstations.
class TestTransfers : public QObject
{
    Q_OBJECT

    TinyServer server;
    QByteArray asked, sent, reply;
    QString outcome, why;

    template <class Result>
    FileUtil::Transfer<Result> transfer()
    {
        outcome.clear();
        return {.done = {this,
                         [this](const Result &result) { outcome = "done " + QVariant::fromValue(result).toString(); }},
                .failed = {this, [this](const QString &text) {
                               why = text;
                               outcome = "failed";
                           }}};
    }

private Q_SLOTS:
    void initTestCase()
    {
        server.answer = [this](const QByteArray &head, const QByteArray &body) {
            asked = head.left(head.indexOf(" HTTP"));
            sent = body;
            return reply;
        };
        LoadConfig::varoFileService = "file";
        RemoteConn::setEndpoint(server.url("hotel/messagebroker/amf"));
    }

    void upload_data()
    {
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<QString>("result");
        QTest::newRow("id") << TinyServer::page("17") << "done 17";
        QTest::newRow("refused") << TinyServer::page("0") << "failed";
        QTest::newRow("no number") << TinyServer::page("<html>") << "failed";
        QTest::newRow("error") << TinyServer::page("17", "500 Error") << "failed";
    }
    void upload()
    {
        QFETCH(QByteArray, answer);
        reply = answer;
        UploadFile file;
        file.realName = "7_id.png";
        file.remark = "a&b=c+d";
        FileUtil::saveUploadFileForSingleByteArray("\x89PNG", file, transfer<Num>());
        QTRY_VERIFY(!outcome.isEmpty());
        QTEST(outcome, "result");
        QCOMPARE(asked, "POST /hotel/fileupload?a=1&remark=a%26b%3Dc%2Bd&userCode=&hotelGroupId=1&hotelId=1");
        QVERIFY(sent.contains("filename=\"7_id.png\"") && sent.contains("\r\n\r\n\x89PNG\r\n"));
    }

    void whatMayHaveArrivedIsSaidSo()
    {
        reply = TinyServer::page("17").chopped(1);
        FileUtil::saveUploadFileForSingleByteArray("\x89PNG", {}, transfer<Num>());
        QTRY_COMPARE(outcome, "failed");
        QCOMPARE(why, Language::text("fault_in_doubt"));
    }

    void download()
    {
        QTemporaryDir folder;
        const auto path = folder.filePath("bill.pdf");
        reply = TinyServer::page("whole").chopped(2); // the line breaks
        FileUtil::downLoadFile("5", path, transfer<QString>());
        QTRY_COMPARE(outcome, "failed");
        QVERIFY(!QFile::exists(path));
        reply = TinyServer::page("whole");
        FileUtil::downLoadFile("5", path, transfer<QString>());
        QTRY_COMPARE(outcome, "done " + path);
        QCOMPARE(asked, "GET /hotel/filedownload?id=5");
    }

    void pushedSetting_data()
    {
        QTest::addColumn<QString>("to");
        QTest::addColumn<QString>("body");
        QTest::addColumn<bool>("taken");
        const auto row = [](const char *name, const char *to, const char *body, bool taken) {
            QTest::newRow(name) << to << body << taken;
        };
        row("for this one", "A,B", "t|1|1|C|ip|A,B|LocalStoreDB|fserver_print|Printer|10.0.0.9", true);
        row("for others", "A,BB", "t|1|1|C|ip|A,BB|LocalStoreDB|fserver_print|Printer|10.0.0.9", false);
        row("any key", "B", "t|1|1|C|ip|B|LocalStoreDB|url|Server|http://elsewhere/", false);
        row("a field too many", "B", "t|1|1|C|ip|B|LocalStoreDB|fserver_print|Pri|nter|x", false);
    }
    void pushedSetting()
    {
        QFETCH(QString, to);
        QFETCH(QString, body);
        AsyncMessage message;
        message.header = "LocalStoreDB";
        message.toClient = to;
        message.body = body;
        const auto setting = AsyncMessageUtil::settingOf(message, "B");
        QTEST(setting.has_value(), "taken");
        if (setting)
            QCOMPARE(setting->value, "10.0.0.9");
    }

    void messagesReachTheirReceivers()
    {
        const auto reaches = [](const char *from, const char *to, const char *header = "note") {
            AsyncMessage message;
            message.fromClient = from;
            message.toClient = to;
            message.header = header;
            return AsyncMessageUtil::isFor(message, "LIN", "FO");
        };
        QVERIFY(reaches("ZHOU", "") && reaches("ZHOU", "WANG,LIN") && reaches("ZHOU", "WANG,DEP:FO"));
        QVERIFY(!reaches("ZHOU", "WANG,DEP:HK") && !reaches("LIN", "LIN") && !reaches("ZHOU", "", "MARQUEE"));

        using Cycle = std::optional<int>;
        QCOMPARE(NotificationUtil::cycleOf("5"), Cycle(6));
        QCOMPARE(NotificationUtil::cycleOf("2.5"), Cycle(4));
        for (const auto *nothing : {"", "0", "-5", "often"})
            QCOMPARE(NotificationUtil::cycleOf(nothing), Cycle());
    }

    void theNextQuestionStartsFromTheNewestMessage()
    {
        const auto message = [](const char *header, int time) {
            AsyncMessage message;
            message.header = header;
            message.timestamp = time;
            return message;
        };
        QCOMPARE(AsyncMessageUtil::nextStamp({message("note", 7), message("note", 5), message("MARQUEE", 99)}, "3"),
                 "7");
        QCOMPARE(AsyncMessageUtil::nextStamp({message("MARQUEE", 99)}, "3"), "3");
    }

    void queryText()
    {
        const QString text = "g=GROUP1&h=HOTEL1";
        QCOMPARE(EncodeAndDecode::encode(text).size(), 48);
        QCOMPARE(EncodeAndDecode::decode(EncodeAndDecode::encode(text)), text);
        QCOMPARE(EncodeAndDecode::decode(EncodeAndDecode::encode("")), "");
    }
};

QTEST_GUILESS_MAIN(TestTransfers)
#include "transfers.moc"
