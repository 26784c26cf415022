#include "remote/http.h"
#include "tiny_server.h"

#include <QAbstractEventDispatcher>
#include <QTest>

using namespace std::chrono_literals;

class HttpTest : public QObject
{
    Q_OBJECT

    TinyServer server;

    Http::Answer answerTo(const std::function<void(Http::Done)> &ask)
    {
        std::optional<Http::Answer> result;
        ask({this, [&](const Http::Answer &answer) { result = answer; }});
        [&] { QVERIFY2(!result, "answers come later"); }();
        [&] { QTRY_VERIFY(result); }();
        return result.value_or(Http::Answer());
    }

private Q_SLOTS:
    void init() { server.requests = 0; }

    void postsFormsAndFiles()
    {
        QByteArray head, body;
        server.answer = [&](const QByteArray &h, const QByteArray &b) {
            head = h;
            body = b;
            return TinyServer::page("登录");
        };
        const auto form = answerTo([&](auto done) {
            Http::postForm(server.url("login"), {{"user", "a&b=c d"}, {"密", "+"}}, done, {.headers = {{"X-Y", "z"}}});
        });
        QVERIFY(form);
        QCOMPARE(form.text(), "登录");
        QCOMPARE(body, "user=a%26b%3Dc%20d&%E5%AF%86=%2B");
        QVERIFY(head.startsWith("POST /login ") && head.contains("X-Y: z"));

        const auto file =
            answerTo([&](auto done) { Http::postFile(server.url("f"), "a\".png", "----mivo\r\n", done); });
        QVERIFY(file);
        const auto boundary = head.mid(head.indexOf("boundary=") + 9).split('\r').first();
        QCOMPARE(boundary, "----mivox");
        QVERIFY(body.startsWith("--" + boundary) && body.contains("filename=\"a%22.png\"") &&
                body.endsWith("\r\n\r\n----mivo\r\n\r\n--" + boundary + "--\r\n"));
    }

    void tellsWhatWentWrong_data()
    {
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<int>("status");
        QTest::addRow("no answer") << QByteArray() << 0;
        QTest::addRow("closed") << QByteArray("") << 0;
        QTest::addRow("status") << TinyServer::page("sorry", "500 Failed") << 500;
        QTest::addRow("cut off") << QByteArray("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nabc") << 200;
    }
    void tellsWhatWentWrong()
    {
        QFETCH(QByteArray, answer);
        server.answer = [&](const QByteArray &, const QByteArray &) { return answer; };
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("/x: ")); // which the log tells
        const auto result = answerTo([&](auto done) {
            Http::postForm(server.url("x?pw=1"), {{"amount", "9"}}, done, {.timeout = 300ms});
        });
        QVERIFY(!result);
        QVERIFY(result.error.contains(server.url("x")) && !result.error.contains("pw"));
        QCOMPARE(result.timedOut, answer.isNull());
        QTEST(result.status, "status");
        QCOMPARE(server.requests, 1); // never sent twice
    }

    void forgetsItsCookies()
    {
        QByteArray head;
        server.answer = [&](const QByteArray &h, const QByteArray &) {
            head = h;
            return TinyServer::page("", "200 OK", "Set-Cookie: JSESSIONID=7\r\n");
        };
        const auto ask = [&] { answerTo([&](auto done) { Http::get(server.url(""), done); }); };
        ask();
        ask();
        QVERIFY(head.contains("JSESSIONID=7"));
        Http::forgetCookies();
        ask();
        QVERIFY(!head.contains("JSESSIONID"));
    }

    // Timers would hold their memory until a time is up that nobody waits for.
    void anAnswerLeavesNoTimerBehind()
    {
        server.answer = [](const QByteArray &, const QByteArray &) { return TinyServer::page(""); };
        const auto *waits = QAbstractEventDispatcher::instance();
        const auto before = waits->children().size();
        for (int i = 0; i < 3; ++i)
            answerTo([&](auto done) { Http::get(server.url(""), done, {.timeout = 1min}); });
        QCOMPARE(waits->children().size(), before);
    }

    void endsWithoutAnswer()
    {
        server.answer = [](const QByteArray &, const QByteArray &) { return QByteArray(); };
        bool answered = false;
        auto transfer =
            Http::get(server.url(""), {this, [&](const Http::Answer &) { answered = true; }}, {.timeout = 1s});
        QTRY_COMPARE(server.requests, 1);
        transfer.close();
        QTest::qWait(1100);
        QVERIFY(!answered);
    }
};

QTEST_GUILESS_MAIN(HttpTest)
#include "http.moc"
