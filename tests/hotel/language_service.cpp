#include "hotel/texts/language_service.h"

#include "base/text/language.h"
#include "remote/envelope.h"
#include "remote/fake_http_server.h"
#include "remote/remote_conn.h"

#include <QTest>

class LanguageServiceTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void eachTextIsRequestedOnce()
    {
        FakeHttpServer server;
        server.createReply = [](const QByteArray &, const QByteArray &body) {
            const auto request = amf::parsePacket(body);
            const auto text = value(request.message, "body").toList().value(0).toString();
            return FakeHttpServer::response(amf::packReply(request, text == "标准间" ? "Standard room" : ""));
        };
        RemoteConn::setEndpoint(server.url("amf"));
        Service::session_invalid = false;

        // Only the three cells in English are updated: the callback isn't called in Chinese, or if there is no
        // translation.
        int updateCount = 0;
        const Callback<> countUpdate{this, [&] { ++updateCount; }};
        Language::setLocale("zh_CN");
        QCOMPARE(LangFacadeService::translate("标准间", countUpdate), "标准间");
        Language::setLocale("en_US");
        for (int cell = 0; cell < 3; ++cell)
            QCOMPARE(LangFacadeService::translate("标准间", countUpdate), "标准间");
        LangFacadeService::translate("A-101", countUpdate);
        QTRY_COMPARE(updateCount, 3);
        QTRY_COMPARE(server.requestCount, 2);
        QCOMPARE(LangFacadeService::translate("标准间", countUpdate), "Standard room");
        QCOMPARE(LangFacadeService::translate("A-101", countUpdate), "A-101"); // has no translation
        QCOMPARE(server.requestCount, 2);
    }
};

QTEST_GUILESS_MAIN(LanguageServiceTest)
#include "language_service.moc"
