#include "remote/remote_conn.h"
#include "base/text/language.h"
#include "remote/fault.h"

#include <QTest>

class RemoteConnTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void endpointChangeReloadsServiceSettings()
    {
        using namespace RemoteConn;
        url = QStringLiteral("http://hotel/");
        FACADE_TXT =
            QStringLiteral("# remark\r\n\n  #a,b\nalone\nlist,http://lists/x,45\r\nrate,,12.7\nrate,http://r/,-5");
        setEndpoint(QStringLiteral("http://hotel/varomivo/messagebroker/amf"));
        QCOMPARE(serverContextUrl(), "http://hotel/varomivo/");
        const auto &table = FACADES_DICTIONARY();
        QCOMPARE(table.size(), 3);
        QCOMPARE(table["alone"].endpoint, QString());
        QCOMPARE(table["list"].endpoint, "http://lists/x/messagebroker/amf");
        QCOMPARE(table["list"].requestTimeout, 45);
        QCOMPARE(table["rate"].endpoint, "http://r/messagebroker/amf");
        QCOMPARE(table["rate"].requestTimeout, 30);

        FACADE_TXT = QStringLiteral("rate,,12.7");
        setEndpoint(endpoint());
        QCOMPARE(table.size(), 3);
        const auto previousEndpoint = endpoint();
        setEndpoint({});
        QVERIFY(table.isEmpty());
        setEndpoint(previousEndpoint);
        QCOMPARE(table["rate"].endpoint, "http://hotel/");
        QCOMPARE(table["rate"].requestTimeout, 12);
    }

    void faultTextCombinesItsParts_data()
    {
        QTest::addColumn<QString>("string");
        QTest::addColumn<QString>("detail");
        QTest::addColumn<QString>("code");
        QTest::addColumn<QString>("text");
        QTest::addRow("text, detail and code") << "S"
                                               << "D"
                                               << "C"
                                               << "S\nD - C";
        QTest::addRow("detail repeats the text") << "S"
                                                 << "S"
                                                 << "C"
                                                 << "S - C";
        QTest::addRow("only a detail") << ""
                                       << "D"
                                       << ""
                                       << "D";
        QTest::addRow("only a code") << " "
                                     << "null"
                                     << "C"
                                     << " - C";
        QTest::addRow("no text") << ""
                                 << "null"
                                 << " "
                                 << "Fault Message";
        QTest::addRow("group server is unreachable") << "S"
                                                     << "http://g/rurudeder/messagebroker/amf"
                                                     << "C" << Language::text("zuv_groupserver_unable_connect");
        QTest::addRow("member server is unreachable") << "S"
                                                      << "http://g/dodurozuzo/messagebroker/amf"
                                                      << "C" << Language::text("zuv_memberserver_unable_connect");
    }
    void faultTextCombinesItsParts()
    {
        QFETCH(QString, string);
        QFETCH(QString, detail);
        QFETCH(QString, code);
        Fault fault;
        fault.faultString = string;
        fault.faultDetail = detail;
        fault.faultCode = code;
        QTEST(faultText(fault), "text");
        fault.kind = Fault::Business;
        QVERIFY2(string.trimmed().isEmpty() || !faultText(fault).endsWith(" - C"),
                 "a business fault shows its text without the code");
    }
};

QTEST_GUILESS_MAIN(RemoteConnTest)
#include "remote_conn.moc"
