#include "local/sync.h"

#include "base/program/config.h"
#include "local/codes/code_lists.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "remote/compress.h"
#include "remote/envelope.h"
#include "remote/fake_http_server.h"
#include "remote/remote.h"
#include "remote/remote_conn.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

class CodeTableSyncTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    FakeHttpServer server;
    QVariantMap serverReply;
    QVariantList lastArguments;

    static QVariant createCodeRow(double id, const QString &code, double hotel = 1)
    {
        CodeBase row;
        row.id = id;
        row.hotelGroupId = 1;
        row.hotelId = hotel;
        row.parentCode = "sex";
        row.code = code;
        return QVariant::fromValue(row);
    }
    static QVariant createTableTimestamp(double id, const QString &entityName, int minute)
    {
        CodeCache timestamp;
        timestamp.id = id;
        timestamp.hotelGroupId = timestamp.hotelId = 1;
        timestamp.entityName = entityName;
        timestamp.modifyDatetime = time(minute);
        return QVariant::fromValue(timestamp);
    }
    static QDateTime time(int minute) { return QDateTime::fromMSecsSinceEpoch(1714527000123 + minute * 60000); }
    // Returns the timestamps that the client has sent with its last request: those of its tables, or null if it has
    // none.
    QVariant sentTimestamps() const { return lastArguments.value(0); }
    static QString storedCodes()
    {
        QStringList codes;
        for (const auto &row : LocalDBUtil::getCodeBaseByParentCode("sex"))
            codes.append(row.code);
        return codes.join(',');
    }
    // Returns "success" or the error message.
    static QString runSync()
    {
        SyncDBUtil sync;
        QSignalSpy success(&sync, &SyncDBUtil::syncSuccess), failure(&sync, &SyncDBUtil::syncFailed);
        sync.run();
        [&] { QTRY_VERIFY(success.size() + failure.size() == 1); }();
        return success.isEmpty() ? failure.value(0).value(0).toString() : "success";
    }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        Service::session_invalid = false;
        Service::hotelIdsProvider = [] { return HotelIds(1, 1); };
        RemoteConn::setEndpoint(server.url("messagebroker/amf"));
        server.createReply = [this](const QByteArray &, const QByteArray &body) {
            const auto call = amf::parsePacket(body, QVariant::fromValue(RemotingMessage()));
            lastArguments = call.message.value<RemotingMessage>().body.toList();
            const auto name = lastArguments.value(1).toString();
            const auto answer = name.isEmpty() ? QVariant(serverReply) : serverReply.value(name);
            return FakeHttpServer::response(amf::packReply(call, SimpleBytesCompress::compress(answer)));
        };
    }

    void firstSyncSkipsUnusableRows()
    {
        QCOMPARE(storedCodes(), QString());
        CodeArticle tea;
        tea.id = 5;
        tea.listOrder = "1a";
        serverReply = {{"com.ostrel.entity.CodeBase",
                        QVariantList{createCodeRow(1, "M"), QVariantMap{{"id", 7}}, createCodeRow(2, "F")}},
                       {"time.com.ostrel.entity.CodeBase", createTableTimestamp(10, "com.ostrel.entity.CodeBase", 1)},
                       {"com.ostrel.entity.CodeArticle", QVariantList{QVariant::fromValue(tea)}},
                       {"com.ostrel.entity.Nobody; DROP TABLE CodeBase", QVariantList{createCodeRow(1, "X")}}};
        QCOMPARE(runSync(), QString("success"));
        QVERIFY(sentTimestamps().isNull());
        QCOMPARE(storedCodes(), QString("M,F"));
        QCOMPARE(Database::getInstance().select<CodeArticle>().value(0).listOrder, QString("0"));
    }

    void laterSyncsFetchOnlyChanges()
    {
        serverReply = {};
        QCOMPARE(runSync(), QString("success"));
        QCOMPARE(sentTimestamps().toMap(), (QVariantMap{{"com.ostrel.entity.CodeBase", time(1)}}));
        QCOMPARE(storedCodes(), QString("M,F"));

        serverReply = {{"com.ostrel.entity.CodeBase",
                        QVariantList{createCodeRow(2, "F"), createCodeRow(3, "X"), createCodeRow(4, "Y", 2)}},
                       {"time.com.ostrel.entity.CodeBase", createTableTimestamp(11, "com.ostrel.entity.CodeBase", 2)}};
        QCOMPARE(runSync(), QString("success"));
        QCOMPARE(storedCodes(), QString("F,X"));
        serverReply = {};
        runSync();
        QCOMPARE(sentTimestamps().toMap(), (QVariantMap{{"com.ostrel.entity.CodeBase", time(2)}}));
    }

    // The training hotel has its own code tables. Their timestamps say nothing about the tables of the real hotel, so
    // all tables are fetched after each switch.
    void switchingToTrainingHotelFetchesEverything()
    {
        serverReply = {{"com.ostrel.entity.CodeBase", QVariantList{createCodeRow(2, "F"), createCodeRow(3, "X")}},
                       {"time.com.ostrel.entity.CodeBase", createTableTimestamp(11, "com.ostrel.entity.CodeBase", 2)}};
        for (const bool training : {true, false}) {
            LoadConfig::isTrain = training;
            QCOMPARE(runSync(), QString("success"));
            QVERIFY(sentTimestamps().isNull());
        }
        runSync();
        QVERIFY(!sentTimestamps().isNull());
    }

    void failedSyncChangesNothing()
    {
        EncryptedLocalStoreUtil::setItem("db_build_flag", "true");
        const auto answer = server.createReply;
        for (const auto &brokenReply :
             {FakeHttpServer::response("no packet"), FakeHttpServer::response("", "500 Broken"),
              QByteArray("HTTP/1.1 200 OK\r\nContent-Length: 99\r\n\r\ncut")}) {
            server.createReply = [&](auto &&...) { return brokenReply; };
            QVERIFY(runSync() != QString("success"));
        }
        server.createReply = [](const QByteArray &, const QByteArray &body) {
            const auto call = amf::parsePacket(body);
            return FakeHttpServer::response(amf::packReply(call, QByteArray("damaged")));
        };
        QVERIFY(runSync().contains("unreadable"));
        server.createReply = answer;
        QCOMPARE(storedCodes(), QString("F,X"));
        QCOMPARE(EncryptedLocalStoreUtil::getItem("db_build_flag"), QString("true"));

        serverReply = {{"com.ostrel.entity.CodeBase", QVariantList{createCodeRow(3, "X")}},
                       {"time.com.ostrel.entity.CodeBase", createTableTimestamp(11, "com.ostrel.entity.CodeBase", 3)}};
        QCOMPARE(runSync(), QString("success"));
        QCOMPARE(storedCodes(), QString("X"));
        QCOMPARE(EncryptedLocalStoreUtil::getItem("db_build_flag"), QString("false"));
    }

    // The login opens a shift on the server, and then starts the synchronisation. If only the synchronisation fails,
    // the message must not ask the user to check whether the shift was opened.
    void failedSyncAfterLoginOffersRetry()
    {
        static constexpr Remote<void()> openShift{"codeCacheFacadeService", "openShift"};
        const auto answer = server.createReply;
        QString result;
        openShift({this, [&] {
                       server.createReply = [](auto &&...) { return FakeHttpServer::response("", "500 Broken"); };
                       result = runSync();
                   }});
        QTRY_COMPARE(result, connectionFaultText(u"Channel.Call.Failed"_qs));
        server.createReply = answer;
    }

    void announcedChangeReloadsOneTable()
    {
        SyncDBUtil sync;
        const QString name = "com.ostrel.entity.CodeBase";
        serverReply = {{name, QVariantList{createCodeRow(8, "N")}}};
        QVERIFY(!sync.asyncCode({}, name, time(3)));
        QVERIFY(!sync.asyncCode({}, "com.ostrel.entity.Nobody", time(9)));
        QVERIFY(!sync.asyncCode({1, 2}, name, time(9)));
        Database::getInstance().execute("UPDATE CodeCache SET modifyDatetime = NULL"); // the table has no timestamp yet
        QVERIFY(sync.asyncCode({}, name, time(3)));
        QTRY_COMPARE(storedCodes(), QString("N"));
        serverReply = {{name, QVariantList{createCodeRow(8, "O")}}};
        QVERIFY(sync.asyncCode({}, name, time(4)));
        QTRY_COMPARE(storedCodes(), QString("O"));
        QVERIFY(!sync.asyncCode({}, name, time(4)));
    }

    // Another process stores newer rows before the reply arrives. The reply must not replace them by older ones.
    void outdatedReplyIsIgnored()
    {
        const QString name = "com.ostrel.entity.CodeBase";
        serverReply = {{name, QVariantList{createCodeRow(8, "OLD")}}};
        const auto answer = server.createReply;
        server.createReply = [&](const QByteArray &head, const QByteArray &body) {
            Database otherDatabase(Database::getInstance().path);
            otherDatabase.execute("UPDATE CodeBase SET code = 'NEW'");
            otherDatabase.execute("UPDATE CodeCache SET modifyDatetime = ?", {time(6)});
            return answer(head, body);
        };
        QVERIFY(SyncDBUtil().asyncCode({}, name, time(5)));
        QTRY_VERIFY(storedCodes() != "O");
        QCOMPARE(storedCodes(), QString("NEW"));
        server.createReply = answer;
    }

    void tablesStoredByOtherProcessAreUsed()
    {
        SyncDBUtil::clearCacheIfTablesChanged();
        const auto previousCodes = storedCodes();
        Database otherDatabase(Database::getInstance().path);
        otherDatabase.execute("UPDATE CodeBase SET code = 'Z'");
        otherDatabase.execute("UPDATE CodeCache SET modifyDatetime = '2030-01-01 00:00:00'");
        QCOMPARE(storedCodes(), previousCodes);
        SyncDBUtil::clearCacheIfTablesChanged();
        QCOMPARE(storedCodes(), QString("Z"));
    }

    // Another process on this workstation may be logged in to another hotel.
    void tablesAreSeparatePerHotel()
    {
        SyncDBUtil::selectHotelDatabaseAndTexts("LAKE");
        QCOMPARE(storedCodes(), QString("Z")); // unchanged by selecting the hotel
        serverReply = {{"com.ostrel.entity.CodeBase", QVariantList{createCodeRow(1, "S")}},
                       {"time.com.ostrel.entity.CodeBase", createTableTimestamp(11, "com.ostrel.entity.CodeBase", 1)}};
        for (const auto &[hotel, isTraining] : {std::pair("SEA:2/../..", false), {"LAKE", true}}) {
            SyncDBUtil::selectHotelDatabaseAndTexts(hotel, isTraining);
            EncryptedLocalStoreUtil::setItem("db_build_flag", "true");
            QCOMPARE(runSync(), QString("success"));
            QCOMPARE(storedCodes(), QString("S"));
            SyncDBUtil::selectHotelDatabaseAndTexts("LAKE");
            QCOMPARE(storedCodes(), QString("Z"));
        }
    }
};

QTEST_GUILESS_MAIN(CodeTableSyncTest)
#include "sync.moc"
