#include "remote/http.h"
#include "fake_http_server.h"

#include <QAbstractEventDispatcher>
#include <QTest>

using namespace std::chrono_literals;

class HttpTest : public QObject
{
    Q_OBJECT

    FakeHttpServer server;

    Http::Response waitForResponse(const std::function<void(Http::ResponseCallback)> &ask)
    {
        std::optional<Http::Response> result;
        ask({this, [&](const Http::Response &answer) { result = answer; }});
        [&] { QVERIFY2(!result, "callbacks must not run before the call returns"); }();
        [&] { QTRY_VERIFY(result); }();
        return result.value_or(Http::Response());
    }

private Q_SLOTS:
    void init() { server.requestCount = 0; }

    void postsFormsAndFiles()
    {
        QByteArray head, body;
        server.createReply = [&](const QByteArray &h, const QByteArray &b) {
            head = h;
            body = b;
            return FakeHttpServer::response("登录");
        };
        const auto form = waitForResponse([&](auto done) {
            Http::postForm(server.url("login"), {{"user", "a&b=c d"}, {"密", "+"}}, done, {.headers = {{"X-Y", "z"}}});
        });
        QVERIFY(form);
        QCOMPARE(form.text(), "登录");
        QCOMPARE(body, "user=a%26b%3Dc%20d&%E5%AF%86=%2B");
        QVERIFY(head.startsWith("POST /login ") && head.contains("X-Y: z"));

        const auto file =
            waitForResponse([&](auto done) { Http::postFile(server.url("f"), "a\".png", "----mivo\r\n", done); });
        QVERIFY(file);
        const auto boundary = head.mid(head.indexOf("boundary=") + 9).split('\r').first();
        QCOMPARE(boundary, "----mivox");
        QVERIFY(body.startsWith("--" + boundary) && body.contains("filename=\"a%22.png\"") &&
                body.endsWith("\r\n\r\n----mivo\r\n\r\n--" + boundary + "--\r\n"));
    }

    void failuresAreReported_data()
    {
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<int>("status");
        QTest::addRow("no answer") << QByteArray() << 0;
        QTest::addRow("connection closed") << QByteArray("") << 0;
        QTest::addRow("HTTP error status") << FakeHttpServer::response("sorry", "500 Failed") << 500;
        QTest::addRow("truncated reply") << QByteArray("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nabc") << 200;
    }
    void failuresAreReported()
    {
        QFETCH(QByteArray, answer);
        server.createReply = [&](const QByteArray &, const QByteArray &) { return answer; };
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("/x: "));
        const auto result = waitForResponse([&](auto done) {
            Http::postForm(server.url("x?pw=1"), {{"amount", "9"}}, done, {.timeout = 300ms});
        });
        QVERIFY(!result);
        QVERIFY(result.error.contains(server.url("x")) && !result.error.contains("pw"));
        QCOMPARE(result.hasTimedOut, answer.isNull());
        QTEST(result.status, "status");
        QCOMPARE(server.requestCount, 1); // never sent twice
    }

    void cookiesAreCleared()
    {
        QByteArray head;
        server.createReply = [&](const QByteArray &h, const QByteArray &) {
            head = h;
            return FakeHttpServer::response("", "200 OK", "Set-Cookie: JSESSIONID=7\r\n");
        };
        const auto sendRequest = [&] { waitForResponse([&](auto done) { Http::get(server.url(""), done); }); };
        sendRequest();
        sendRequest();
        QVERIFY(head.contains("JSESSIONID=7"));
        Http::clearCookies();
        sendRequest();
        QVERIFY(!head.contains("JSESSIONID"));
    }

    // A timer that keeps running would hold its memory until the timeout.
    void responseStopsItsTimer()
    {
        server.createReply = [](const QByteArray &, const QByteArray &) { return FakeHttpServer::response(""); };
        const auto *dispatcher = QAbstractEventDispatcher::instance();
        const auto childCount = dispatcher->children().size();
        for (int i = 0; i < 3; ++i)
            waitForResponse([&](auto done) { Http::get(server.url(""), done, {.timeout = 1min}); });
        QCOMPARE(dispatcher->children().size(), childCount);
    }

    void abortedTransferGivesNoResponse()
    {
        server.createReply = [](const QByteArray &, const QByteArray &) { return QByteArray(); };
        bool answered = false;
        auto transfer =
            Http::get(server.url(""), {this, [&](const Http::Response &) { answered = true; }}, {.timeout = 1s});
        QTRY_COMPARE(server.requestCount, 1);
        transfer.abort();
        QTest::qWait(1100);
        QVERIFY(!answered);
    }
};

QTEST_GUILESS_MAIN(HttpTest)
#include "http.moc"
