#include "hotel/workstation/server_urls.h"

#include "base/program/config.h"
#include "hotel/folio/cashier_shift.h"
#include "hotel/workstation/registration.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "remote/fake_http_server.h"
#include "remote/remote_conn.h"

#include <QStringEncoder>
#include <QTemporaryDir>

using namespace EncryptedLocalStoreUtil;

class ServerAddressesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    FakeHttpServer server;

    static server_url createServerAddress(const QString &url, double speed)
    {
        server_url line;
        line.url = url;
        line.speed = speed;
        return line;
    }
    static QString encodeRegistrationCode(const QString &text)
    {
        QStringEncoder chinese("GB18030");
        return QByteArray(chinese(text)).toBase64();
    }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        LoadConfig::load();
    }

    void fastestLineIsSelected()
    {
        const QString vendorUrl = "https://h1.mivo.example/", hotelUrl = "http://10.0.0.1/";
        using Selected = std::pair<QString, double>;
        using ServerUrlUtil::findFastestMeasuredUrl;
        enum AddressPreference : bool { AnyAddress = false, PreferHotelAddresses = true };
        QCOMPARE(findFastestMeasuredUrl({createServerAddress(vendorUrl, 800), createServerAddress(hotelUrl, 20)}, {},
                                        PreferHotelAddresses),
                 Selected(hotelUrl, 20));
        QCOMPARE(findFastestMeasuredUrl({createServerAddress(vendorUrl, 800), createServerAddress(hotelUrl, 20)}, {},
                                        AnyAddress),
                 Selected(vendorUrl, 800));
        QCOMPARE(findFastestMeasuredUrl({createServerAddress(vendorUrl, 800), createServerAddress(hotelUrl, 0)}, {},
                                        PreferHotelAddresses),
                 Selected(vendorUrl, 800));
        QCOMPARE(findFastestMeasuredUrl({createServerAddress("http://a/", 7), createServerAddress("http://b/", 7)}, {},
                                        AnyAddress),
                 Selected("http://a/", 7));
        QCOMPARE(findFastestMeasuredUrl({createServerAddress("http://a/", 0), createServerAddress("http://b/", 0)},
                                        "a,b", PreferHotelAddresses),
                 Selected("a", 0));
        QCOMPARE(ServerUrlUtil::speedText(createServerAddress(vendorUrl, 900)), "256KB/S");
        QCOMPARE(ServerUrlUtil::speedText(createServerAddress(hotelUrl, 900)), "900KB/S");
    }

    void speedTestUsesGrowingDownloads()
    {
        QList<int> sizes;
        server.createReply = [&](const QByteArray &head, const QByteArray &) {
            sizes << head.split(' ')[1].split('=').last().toInt();
            return FakeHttpServer::response(QByteArray(sizes.last() * 1024, 'm'));
        };
        QList<server_url> tested;
        ServerUrlUtil::getUrlSpeed("127.0.0.1:9," + server.url("").chopped(1),
                                   {this, [&](const QList<server_url> &lines) { tested = lines; }});
        QTRY_COMPARE(tested.size(), 2);
        QCOMPARE(tested[0].url, "http://127.0.0.1:9/");
        QCOMPARE(tested[0].speed, Num(0));
        QCOMPARE(tested[1].url, server.url(""));
        QVERIFY(tested[1].speed > Num(1000));
        QCOMPARE(sizes, QList<int>({1, 10, 100, 500, 1000}));
    }

    void fastestSavedServerIsUsed()
    {
        server.createReply = [](const QByteArray &, const QByteArray &) {
            return FakeHttpServer::response(QByteArray(9999, 'm'));
        };
        const auto saveAndSelectLines = [this](const QString &code, const QList<server_url> &lines) {
            bool saved = false;
            ServerUrlUtil::saveUrls(code, lines, {this, [&] { saved = true; }});
            return QTest::qWaitFor([&] { return saved; });
        };
        const auto workingLine = createServerAddress(' ' + server.url("").chopped(1), 0);
        QVERIFY(saveAndSelectLines("H2", {createServerAddress("127.0.0.1:9", 0), workingLine}));
        const auto selectedLine = ServerUrlUtil::getSelectedUrl("H2").value_or(server_url());
        QCOMPARE(selectedLine.url, server.url(""));
        QCOMPARE(RemoteConn::url.value(), server.url(""));
        ServerUrlUtil::deleteUrl(selectedLine);
        QVERIFY(!ServerUrlUtil::getSelectedUrl("H2"));
        QVERIFY(RemoteConn::endpoint().isEmpty());
        QCOMPARE(ServerUrlUtil::getAllUrlItems("H2").size(), 1);
        // The encrypted line fails. The unencrypted one works, but must not be selected instead.
        QVERIFY(saveAndSelectLines("H3", {createServerAddress("https://127.0.0.1:9", 0), workingLine}));
        QVERIFY(!ServerUrlUtil::getSelectedUrl("H3"));
    }

    void groupServerAddressIsParsed_data()
    {
        QTest::addColumn<QString>("answer");
        QTest::addColumn<QString>("url");
        QTest::newRow("second entry") << "x=1,rurudeder=http://g/"
                                      << "http://g/";
        QTest::newRow("empty reply") << ""
                                     << "";
        QTest::newRow("two equal signs") << "rurudeder=http://g/?a=1"
                                         << "";
    }
    void groupServerAddressIsParsed()
    {
        QFETCH(QString, answer);
        QTEST(AppUrl::groupUrlFromReply(answer), "url");
    }

    void registrationCodesAreParsed()
    {
        const QString valid = encodeRegistrationCode("H1|湖畔酒店|浙江||http://a/,https://b/");
        QCOMPARE(Registration::parseRegistrationCode(valid).value_or(QStringList()),
                 QStringList({"H1", "湖畔酒店", "浙江", "", "http://a/,https://b/"}));
        QVERIFY(Registration::parseRegistrationCode(valid.left(20) + "\r\n " + valid.mid(20)));
        for (const auto &invalid : {encodeRegistrationCode("H1|a|b|c"), encodeRegistrationCode("H1|a|b|c|d|e"),
                                    encodeRegistrationCode("|a|b|c|http://a/"), encodeRegistrationCode("H1|a|b|c|"),
                                    QString("no code!"), QString()})
            QVERIFY2(!Registration::parseRegistrationCode(invalid), qPrintable(invalid));
    }

    void registeredHotelBecomesCurrent()
    {
        setServerItem("H1", "http://old/", 9);
        Registration::saveHotel({"H1", "Lake", "", "", "http://a/,http://b/"}, {"One", "Two"});
        QCOMPARE(getItem(HOTEL_OR_GROUP_CODE), "H1");
        QCOMPARE(getItem(DB_BUILD_FLAG), "true");
        QCOMPARE(getServerItem("H1"), "");
        auto hotel = listRegisteredHotel().value(0);
        QCOMPARE(ServerUrlUtil::displayNamesOfServerUrls(hotel), QStringList({"One", "Two"}));
        hotel.url += ",http://c/";
        QCOMPARE(ServerUrlUtil::displayNamesOfServerUrls(hotel), QStringList({"Lake", "Lake1", "Lake2"}));
        Registration::removeHotel(hotel);
        QCOMPARE(getItem(HOTEL_OR_GROUP_CODE), "");
        QVERIFY(listRegisteredHotel().isEmpty());
    }

    void linesAreFetchedFromPlatform()
    {
        QByteArray requestedPath;
        server.createReply = [&](const QByteArray &head, const QByteArray &) {
            requestedPath = head.split(' ')[1];
            return FakeHttpServer::response("{\"code\":\"0\",\"data\":[{\"url\":\"http://a/varomivo\",\"name\":\" \"},"
                                            "{\"url\":\"https://b\"}]}");
        };
        LoadConfig::varoPlatformURLNew = server.url("lines/");
        Registration::ServerUrlsAndNames lines;
        GlobalPlatformUtil::getServerUrl("MIVO", "H/1", {this, [&](const QVariantList &answer) {
                                                             lines = Registration::parseServerUrlsFromVendor(answer);
                                                         }});
        QTRY_COMPARE(lines.urls, QStringList({"http://a/", "https://b/"}));
        QCOMPARE(lines.names, QStringList({"unknown", "unknown"}));
        QCOMPARE(requestedPath, "/lines/H%2F1_MIVO");
    }

    void httpsLinesReplaceHttpLines()
    {
        const std::pair<const char *, const char *> cases[] = {
            {"http://a/,b", "http://a/,b"},
            {"http://a/,HTTPS://b/,https://c/", "HTTPS://b/,https://c/"},
            {"", ""},
        };
        for (const auto &[lines, selectable] : cases)
            QCOMPARE(ServerUrlUtil::autoSelectableUrls(lines), selectable);
    }

    void shiftDependsOnHour()
    {
        const QList<std::pair<int, Shift>> byHour{{0, Evening},  {1, Night},      {6, Night},      {7, Morning},
                                                  {12, Morning}, {13, Afternoon}, {18, Afternoon}, {19, Evening}};
        for (const auto &[hour, shift] : byHour) {
            QCOMPARE(shiftAt(hour), shift);
            QCOMPARE(shiftAt(hour, "1|7;7|13;13|19;19|1"), std::optional(shift));
        }
        QCOMPARE(shiftAt(15, "0|24"), std::optional(Night));
        QCOMPARE(shiftAt(9, "x|y;8|20"), std::optional(Morning));
        QCOMPARE(shiftAt(20, "x|y;8|20"), std::nullopt);
    }
};

QTEST_GUILESS_MAIN(ServerAddressesTest)
#include "server_urls.moc"
