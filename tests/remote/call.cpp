/*
 * Runs remote calls against an HTTP server inside the test process and checks the request, the
 * callbacks and the signals of Service. A call goes from a constant in BedFacade to
 * server.createReply, which stores the request in lastRequest and answers with result or, if set,
 * rawReply. The callbacks run later from the event loop, so tests wait with the QTRY macros.
 * init() resets the replies, the request count and the session before every test, but not
 * server.createReply. A test that replaces it must therefore put it back or leave one that still
 * answers normally.
 */
#include "base/date_utils.h"
#include "base/entity.h"
#include "base/program/config.h"
#include "base/text/language.h"
#include "base/user_action.h"
#include "fake_http_server.h"
#include "remote/call_context.h"
#include "remote/compress.h"
#include "remote/envelope.h"
#include "remote/remote.h"
#include "remote/remote_conn.h"
#include "remote/service_analysis.h"
#include "remote/with_timeout.h"

#include <QSignalSpy>
#include <QTest>

// password is there for passwordsAreNotLogged(), which checks that its value is hidden while name
// stays readable.
struct Bed : EntityInfo
{
    Q_GADGET
    FIELD(QString, name)
    FIELD(QString, password)
};
RECORDS(Bed)

namespace BedFacade {
// Only the part before the bar is sent as the destination, as requestContainsArgumentsAndHeaders()
// checks.
inline constexpr auto destination = "bedFacade|group";
// The caller doesn't pass the hotel ids. They come from Service::hotelIdsProvider and are inserted
// where the signature has HotelIds, so listBeds("double") sends 2, 9 and "double".
inline constexpr Remote<QList<Bed>(HotelIds, QString name)> listBeds{destination, "listBeds"};
inline constexpr Remote<std::optional<Bed>(Bed)> find{destination, "find", NoBusyMask};
inline constexpr Remote<int()> countQuietly{destination, "countQuietly", NoBusyMask};
// HotelIdTexts sends the two ids as texts instead of numbers, here between name and floor.
inline constexpr Remote<void(QString name, HotelIdTexts, int floor)> moveBed{destination, "moveBed"};
inline constexpr Remote<void()> makeBed{destination, "makeBed"};
inline constexpr Remote<void(QString password)> unlockBed{destination, "unlockBed", WithoutSession};
inline constexpr Remote<void()> leave{destination, "leave", FireAndForget};
} // namespace BedFacade

class CallTest : public QObject
{
    Q_OBJECT

    FakeHttpServer server;
    RemotingMessage lastRequest;
    // A null result is a valid reply to makeBed and also to listBeds, so tests that need no data
    // leave it unset.
    QVariant result;
    QByteArray rawReply; // the whole HTTP reply, sent instead of `result` if set

    // Waits until the call succeeds or fails. Returns the fault, if any.
    std::optional<Fault> runAndGetFault(const std::function<void(Callback<> done, Callback<Fault> failed)> &call)
    {
        bool isFinished = false;
        std::optional<Fault> fault;
        call({this, [&] { isFinished = true; }}, {this, [&](const Fault &error) {
                                                      fault = error;
                                                      isFinished = true;
                                                  }});
        // QVERIFY returns from the enclosing function, which must not have a result.
        [&] { QVERIFY2(!isFinished, "callbacks must not run before the call returns"); }();
        [&] { QTRY_VERIFY(isFinished); }();
        return fault;
    }
    // Use this for a call that counts as a query and is sent again after a lost reply;
    // makeBedAndGetFault() is the counterpart for a change, which isn't.
    std::optional<Fault> listBedsAndGetFault()
    {
        // done is copied into the inner callback, because the object it refers to is gone when the
        // reply arrives.
        return runAndGetFault([this](const auto &done, const auto &failed) {
            BedFacade::listBeds({}, {this, [done](const QList<Bed> &) { done(); }}, failed);
        });
    }
    std::optional<Fault> makeBedAndGetFault()
    {
        return runAndGetFault([](const auto &done, const auto &failed) { BedFacade::makeBed(done, failed); });
    }

private Q_SLOTS:
    void initTestCase()
    {
        qputenv("MIVO_DESCRIPTION", "@");
        server.createReply = [this](const QByteArray &, const QByteArray &body) {
            const auto request = amf::parsePacket(body);
            lastRequest = request.message.value<RemotingMessage>();
            // To leave a request without an answer, a test has to return an empty QByteArray from
            // its own createReply, since an empty rawReply selects result here.
            return rawReply.isEmpty() ? FakeHttpServer::response(amf::packReply(request, result)) : rawReply;
        };
    }
    // Qt Test calls this before every test function and also before every row of its data.
    void init()
    {
        server.requestCount = 0;
        rawReply = {};
        result = {};
        LoadConfig::requestTimeout = 30;
        RemoteConn::setEndpoint(server.url("messagebroker/amf"));
        Service::session_invalid = false;
        Service::userHeaderValueProvider = [] { return QStringLiteral("{user:7}"); };
        Service::hotelIdsProvider = [] { return HotelIds(2, 9); };
        // This also ends calls that the previous test left pending, as logoutCancelsPendingCalls()
        // shows.
        Service::clearChannelSet();
    }

    void requestContainsArgumentsAndHeaders()
    {
        // One item is an untyped map and the other a Bed record. Both must arrive as a Bed.
        result = QVariantList{QVariantMap{{"name", "double"}}, QVariant::fromValue(Bed())};
        QList<Bed> beds;
        BedFacade::listBeds("double", {this, [&](const QList<Bed> &answer) { beds = answer; }});
        QTRY_COMPARE(beds.size(), 2);
        QCOMPARE(beds[0].name, "double");
        QCOMPARE(lastRequest.destination, "bedFacade");
        QCOMPARE(lastRequest.operation, "listBeds");
        QCOMPARE(lastRequest.body, QVariant(QVariantList{2.0, 9.0, "double"}));
        QCOMPARE(lastRequest.headers["DSId"], "nil");
        QCOMPARE(lastRequest.headers["flex.messaging.request.language"], "zh_CN");
        QCOMPARE(lastRequest.headers["flex.messaging.request.debug"], "Y");
        // The header holds the text of userHeaderValueProvider in compressed form.
        QCOMPARE(SimpleBytesCompress::uncompress(lastRequest.headers["userDtoBytes"].toByteArray()), "{user:7}");
        QVERIFY(qAbs(DateUtils::serverTime().secsTo(QDateTime::currentDateTime())) < 5);

        QVERIFY(!listBedsAndGetFault());
        QVERIFY2(lastRequest.headers["DSId"] != "nil", "later calls must contain the client id from the server");
    }

    void hotelIdsAreSentAtDeclaredPosition()
    {
        // forHotel() replaces the provider's ids for this call, so "9" becomes "12" while the
        // first id stays "2". The order must follow the signature of moveBed: name, both ids,
        // floor.
        for (const auto &[moveBed, hotel] :
             {std::pair(BedFacade::moveBed, "9"), {BedFacade::moveBed.forHotel({2, 12}), "12"}}) {
            // bind_front fixes the name and the floor; runAndGetFault() supplies the two callbacks
            // as the remaining arguments.
            QVERIFY(!runAndGetFault(std::bind_front(moveBed, "double", 3)));
            QCOMPARE(lastRequest.body, QVariant(QVariantList{"double", "2", hotel, 3}));
        }
    }

    void missingRecordIsNotEmptyRecord()
    {
        // The outer optional tells whether a reply has come, the inner one whether it contained a
        // record. The null result of init() gives an empty inner one, while a Bed with nothing but
        // defaults gives a filled one.
        std::optional<std::optional<Bed>> found;
        const Callback<std::optional<Bed>> storeReply{this, [&](const std::optional<Bed> &bed) { found = bed; }};
        BedFacade::find({}, storeReply);
        QTRY_VERIFY(found);
        QVERIFY(!*found);
        result = QVariant::fromValue(Bed());
        BedFacade::find({}, storeReply);
        QTRY_VERIFY(*found);
    }

    void failureIsReportedOnce_data()
    {
        QTest::addColumn<QByteArray>("raw");
        QTest::addColumn<QVariant>("result");
        QTest::addColumn<int>("kind");
        QTest::addColumn<QString>("code");
        const auto error = [](const char *code, const QVariantMap &extended) {
            ErrorMessage error;
            error.faultCode = QString::fromLatin1(code);
            error.extendedData = extended;
            return QVariant::fromValue(error);
        };
        // The rows with this empty text are answered from the result column. The last two rows set
        // raw and bypass the AMF reply.
        const QByteArray raw;
        QTest::addRow("error of the server")
            << raw << error("Server.Processing", {}) << int(Fault::UnexpectedServerError) << "Server.Processing";
        QTest::addRow("request refused by a business rule")
            << raw << error("7", {{"from", "VY"}}) << int(Fault::Business) << "7";
        QTest::addRow("reply of another type")
            << raw << QVariant(5) << int(Fault::Transport) << "Server.Acknowledge.Failed";
        QTest::addRow("reply that isn't AMF")
            << FakeHttpServer::response("<html>") << QVariant() << int(Fault::Transport) << "Server.Acknowledge.Failed";
        QTest::addRow("HTTP error status")
            << FakeHttpServer::response("", "503 Busy") << QVariant() << int(Fault::Transport) << "Channel.Call.Failed";
    }
    void failureIsReportedOnce()
    {
        QFETCH(QByteArray, raw);
        QFETCH(QVariant, result);
        // The fetched variables hide the members of the same name, so this-> is needed to hand the
        // values to the server callback.
        this->rawReply = raw;
        this->result = result;
        QSignalSpy masks(Service::dispatcher(), &Service::windowUnblocked);
        QSignalSpy serviceErrors(Service::dispatcher(), &Service::remoteCallFailed);
        const auto fault = listBedsAndGetFault();
        QVERIFY(fault);
        QTEST(int(fault->kind), "kind");
        QTEST(fault->faultCode, "code");
        QCOMPARE(fault->operation, "listBeds");
        // The mask must be removed exactly once, and one failure must give exactly one signal.
        QCOMPARE(masks.size(), 1);
        QCOMPARE(serviceErrors.size(), 1);
        // The second argument of the signal asks for a message to the user. It is false here,
        // because the call has its own callback for failures.
        const bool isShownToUser = serviceErrors[0][1].toBool();
        QVERIFY(!isShownToUser);
    }

    void callTimesOutWithoutServer()
    {
        LoadConfig::requestTimeout = 1;
        // This wrapper stays in place for later tests. It passes requests on unless rawReply is
        // "never", and init() clears that.
        server.createReply = [answer = server.createReply, this](const QByteArray &head, const QByteArray &body) {
            return rawReply == "never" ? QByteArray() : answer(head, body);
        };
        rawReply = "never";
        auto fault = makeBedAndGetFault();
        QVERIFY(fault && fault->kind == Fault::TimedOut);
        QCOMPARE(fault->faultCode, "Client.Error.RequestTimeout");

        // Nothing is expected to listen on port 1, so the connection fails before a request can be
        // sent. The code therefore differs from that of a timeout or a lost reply.
        RemoteConn::setEndpoint("http://127.0.0.1:1/messagebroker/amf");
        fault = makeBedAndGetFault();
        QVERIFY(fault && fault->kind == Fault::Transport);
        QCOMPARE(fault->faultCode, "Client.Error.MessageSend");
        QVERIFY(faultText(*fault).contains("127.0.0.1:1"));
    }

    void onlyQueriesAreRetried()
    {
        int truncatedReplies = 1;
        // The replacement below refers to a local variable, so the old function must return even
        // if a check ends the test early.
        const auto restore = qScopeGuard([this, answer = server.createReply] { server.createReply = answer; });
        server.createReply = [&, answer = server.createReply](const QByteArray &head, const QByteArray &body) {
            // The header promises 99 bytes of content that never come in full. The server has seen
            // the request, but the client can't tell what became of it. With truncatedReplies at
            // 1, only the first attempt is cut off.
            return truncatedReplies-- > 0 ? QByteArray("HTTP/1.1 200 OK\r\nContent-Length: 99\r\n\r\n\0\3")
                                          : answer(head, body);
        };
        QVERIFY(!listBedsAndGetFault());
        QCOMPARE(server.requestCount, 2);

        // Enough to spoil every attempt. The count of 2 below shows that a query is repeated once
        // and then fails.
        truncatedReplies = 9;
        server.requestCount = 0;
        auto fault = listBedsAndGetFault();
        QVERIFY(fault);
        QCOMPARE(faultText(*fault), Language::text("fault_cannot_connect") + " - Channel.Call.Failed");
        QCOMPARE(server.requestCount, 2);
        server.requestCount = 0;
        fault = makeBedAndGetFault();
        QVERIFY(fault);
        // makeBed may have taken effect before the reply was lost, so it isn't repeated, and its
        // code says that the outcome is unknown.
        QCOMPARE(fault->faultCode, "Client.Error.DeliveryInDoubt");
        QCOMPARE(server.requestCount, 1);

        // The method's name decides whether it is a query. Its options can override this.
        const std::tuple<const char *, CallOptions, int> operations[] = {
            {"queryByCode", {}, 2}, {"showAlerts", {}, 2}, {"calculateRate", {}, 2},  {"rateQueryp", ReadOnly, 2},
            {"checkOut", {}, 1},    {"listen", {}, 1},     {"getLastScan", Writes, 1}};
        // Two requests mean that the operation counts as a query. "listen" begins with "list" but
        // is sent once, so the beginning of a name isn't enough. ReadOnly and Writes reverse what
        // "rateQueryp" and "getLastScan" would get from their names.
        for (const auto &[name, options, requests] : operations) {
            truncatedReplies = 1;
            server.requestCount = 0;
            runAndGetFault([name = name, options = options](const auto &done, const auto &failed) {
                Service::send({"beds", name, options, {}, {}, done, failed, {}});
            });
            QCOMPARE(server.requestCount, requests);
        }
    }

    // The data was changed, but can't be reloaded. If the message only mentioned the loading, the user would repeat the
    // change.
    void failedReloadAfterChangeAsksToVerify()
    {
        const auto restore = qScopeGuard([this, answer = server.createReply] { server.createReply = answer; });
        bool isChangeReplyLost = false;
        server.createReply = [&, answer = server.createReply](const QByteArray &head, const QByteArray &body) {
            // The usual function must run first, because it sets lastRequest, which the next line
            // reads.
            const auto reply = answer(head, body);
            if (lastRequest.operation == u"listBeds")
                return FakeHttpServer::response("", "503 Busy");
            // Cutting the reply after 99 bytes loses it, although the server has handled the
            // change.
            return isChangeReplyLost ? reply.first(99) : reply;
        };
        QSignalSpy serviceErrors(Service::dispatcher(), &Service::remoteCallFailed);
        const auto requestBeds = [] { BedFacade::listBeds({}, Callback<QList<Bed>>()); };
        const auto reportedFaultCode = [&](const std::function<void()> &action) {
            serviceErrors.clear();
            // Each round starts a new user action. Without this, the change of the first round
            // could still affect the code reported for the plain reload in the second.
            UserActionId::begin();
            action();
            // A failed change comes first as a signal without a message, since it has its own
            // callback. The loop therefore waits until the last signal asks for one, which is that
            // of the reload.
            [&] { QTRY_VERIFY(!serviceErrors.isEmpty() && serviceErrors.last()[1].toBool()); }();
            return serviceErrors.last()[0].value<Fault>().faultCode;
        };
        const auto changeThenReload = [&] {
            // The reload follows success and failure alike, so the last round loses both replies.
            BedFacade::makeBed({this, requestBeds}, {this, [requestBeds](const Fault &) { requestBeds(); }});
        };
        QCOMPARE(reportedFaultCode(changeThenReload), "Client.Error.DeliveryInDoubt");
        QCOMPARE(reportedFaultCode(requestBeds), "Channel.Call.Failed");
        isChangeReplyLost = true; // the reply to the change is lost, too
        QCOMPARE(reportedFaultCode(changeThenReload), "Client.Error.DeliveryInDoubt");
    }

    void queryIsRetriedAfterTimeout()
    {
        LoadConfig::requestTimeout = 1;
        const auto restore = qScopeGuard([this, answer = server.createReply] { server.createReply = answer; });
        server.createReply = [&, answer = server.createReply](const QByteArray &head, const QByteArray &body) {
            // The server counts a request before it asks for the reply, so only the first one
            // stays unanswered and has to run into the timeout.
            return server.requestCount == 1 ? QByteArray() : answer(head, body);
        };
        QVERIFY(!listBedsAndGetFault());
        QCOMPARE(server.requestCount, 2);
    }

    void lostRequestIsDetectedBeforeTimeout()
    {
        // init() resets neither postDelayMs nor connectionCheckDelay, so this guard has to restore
        // them as well.
        const auto restore = qScopeGuard([this, answer = server.createReply, usualDelay = connectionCheckDelay] {
            server.createReply = answer;
            server.postDelayMs = 0;
            connectionCheckDelay = usualDelay;
        });
        // The check starts after 100 ms, while requestTimeout keeps the 30 from init(). The
        // results below thus come from the check and not from the timeout.
        connectionCheckDelay = std::chrono::milliseconds(100);
        int receivedPosts = 0, lostPosts = 0;
        bool isServerUnreachable = false;
        server.createReply = [&, answer = server.createReply](const QByteArray &head, const QByteArray &body) {
            // Requests other than POST are the connection checks. They are answered as long as the
            // server counts as reachable, and they aren't included in receivedPosts.
            if (!head.startsWith("POST"))
                return isServerUnreachable ? QByteArray() : FakeHttpServer::response({});
            ++receivedPosts;
            return isServerUnreachable || receivedPosts <= lostPosts ? QByteArray() : answer(head, body);
        };
        // An answer that is merely slow, 500 ms against a check after 100 ms, must not lead to a
        // second POST.
        server.postDelayMs = 500;
        QVERIFY(!listBedsAndGetFault());
        QCOMPARE(receivedPosts, 1);

        server.postDelayMs = 0;
        receivedPosts = 0;
        // The first POST gets no answer but the checks do, so the query is sent again and
        // succeeds.
        lostPosts = 1;
        QVERIFY(!listBedsAndGetFault());
        QCOMPARE(receivedPosts, 2);

        receivedPosts = 0;
        // Now neither POSTs nor checks are answered. The query is still tried only twice before it
        // fails.
        isServerUnreachable = true;
        const auto fault = listBedsAndGetFault();
        QVERIFY(fault);
        QCOMPARE(faultText(*fault), Language::text("fault_cannot_connect") + " - Channel.Call.Failed");
        QCOMPARE(receivedPosts, 2);
    }

    void closedIdleConnectionIsReplaced()
    {
        QVERIFY(!listBedsAndGetFault());
        // The server closes the connections as the next request arrives.
        for (auto *socket : server.findChildren<QTcpSocket *>()) {
            // The server must no longer handle these sockets, or it would answer the request
            // before the connection is aborted. Connections opened later aren't affected.
            socket->disconnect(&server);
            connect(socket, &QTcpSocket::readyRead, socket, &QTcpSocket::abort);
        }
        // Even makeBed, which isn't repeated after a truncated reply, has to succeed when its idle
        // connection turns out to be closed.
        QVERIFY(!makeBedAndGetFault());
        QVERIFY(!listBedsAndGetFault());
    }

    void hangingCallsDoNotBlockOthers()
    {
        const auto answer = server.createReply;
        server.createReply = [](auto &&...) { return QByteArray(); };
        int failedCount = 0;
        for (int i = 0; i < 6; ++i) { // uses all connections of the pool
            BedFacade::listBeds({}, {}, {this, [&](const Fault &) { ++failedCount; }});
            BedFacade::countQuietly();
        }
        // Six rounds of two calls must all reach the server before the cancelling starts, although
        // none is ever answered.
        QTRY_COMPARE(server.requestCount, 12);
        Service::cancelBlockingCalls();
        // There is no waiting here, so cancelBlockingCalls() must run the failure callbacks before
        // it returns. Only the six listBeds calls have one.
        QCOMPARE(failedCount, 6);
        server.createReply = answer;
        QVERIFY(!listBedsAndGetFault());
    }

    void ordinaryCallsAreNotSentWithoutSession()
    {
        Service::session_invalid = true;
        const auto fault = listBedsAndGetFault();
        QVERIFY(fault && fault->kind == Fault::NoSession);
        // The call is refused locally, before anything is sent.
        QCOMPARE(server.requestCount, 0);
        bool isUnlocked = false;
        BedFacade::unlockBed("secret", {this, [&] { isUnlocked = true; }});
        QTRY_VERIFY(isUnlocked);

        BedFacade::leave();
        // leave has no callback that could end a wait, so the test watches what the server
        // receives.
        QTRY_COMPARE(lastRequest.operation, "leave");
        QVERIFY(!lastRequest.headers.contains("userDtoBytes"));
    }

    // The user has logged in again when the reply to an earlier, slow call arrives. It must not lock the program again.
    void lateReplyOfLostSessionDoesNotLockAgain()
    {
        const auto restore = qScopeGuard([this, answer = server.createReply] { server.createReply = answer; });
        server.createReply = [this, answer = server.createReply](const QByteArray &head, const QByteArray &body) {
            const auto reply = answer(head, body);
            // Only the first reply reports the lost session. If the request is sent again, it gets
            // the normal empty answer.
            result = {};
            return reply;
        };
        ErrorMessage lost;
        lost.faultDetail = "SESSION_INVALID";
        QSignalSpy serviceErrors(Service::dispatcher(), &Service::remoteCallFailed);
        // The spy covers both rounds and isn't cleared. The resumed session has to come first,
        // because it adds no signal; the second round then adds the only one.
        for (const bool isSessionResumed : {true, false}) {
            result = QVariant::fromValue(lost);
            server.requestCount = 0;
            const auto fault = runAndGetFault([&](const auto &done, const auto &failed) {
                BedFacade::makeBed(done, failed);
                // The reply can't be handled before the event loop runs, so the session is already
                // restored when the refusal arrives. The request is then repeated, which gives 2
                // requests and no fault.
                if (isSessionResumed)
                    Service::handleSessionRestored();
            });
            QCOMPARE(fault.has_value(), !isSessionResumed);
            QCOMPARE(server.requestCount, isSessionResumed ? 2 : 1);
            QCOMPARE(serviceErrors.size(), isSessionResumed ? 0 : 1);
        }
    }

    // The session is lost while a screen loads its data. The queries are sent again after the next login, so that the
    // screen doesn't stay empty.
    void queriesWaitForNextSession()
    {
        // The tested program's reaction is imitated here: a lost session found by a call suspends
        // all ordinary calls.
        const auto suspendOnLostSession =
            connect(Service::dispatcher(), &Service::remoteCallFailed, this, [](const Fault &fault) {
                if (fault.isSessionLost())
                    Service::handleSessionLost();
            });
        ErrorMessage sessionLostError;
        sessionLostError.faultDetail = "SESSION_INVALID";
        result = QVariant::fromValue(sessionLostError);
        int replyCount = 0;
        QStringList failedCalls;
        const auto requestBeds = [&](const char *name) {
            // name is copied, because the callback can run after requestBeds has returned. The
            // counters live until the end of the test and can be taken by reference.
            BedFacade::listBeds(name, {this, [&](const QList<Bed> &) { ++replyCount; }},
                                {this, [&failedCalls, name](const Fault &) { failedCalls << name; }});
        };
        requestBeds("first");
        QTRY_VERIFY(Service::session_invalid);
        requestBeds("second");
        requestBeds("second"); // repeated by a timer; replaces the waiting request, which fails
        // A change doesn't wait for the next login but fails at once.
        BedFacade::makeBed({}, {this, [&](const Fault &) { failedCalls << "change"; }});
        QTRY_COMPARE(failedCalls, QStringList({"second", "change"}));
        QCOMPARE(replyCount, 0);
        // Waiting queries must not keep the busy mask on the screen.
        QCOMPARE(Service::num(), 0);
        result = QVariantList();
        Service::handleSessionRestored();
        // The two replies are those of "first" and of the later "second". The replaced query isn't
        // sent again.
        QTRY_COMPARE(replyCount, 2);
        QCOMPARE(failedCalls.size(), 2);

        Service::handleSessionLost();
        requestBeds("before logout");
        // A logout ends the waiting for good, so the held query fails instead of being sent for
        // the next user.
        Service::handleLogout();
        QTRY_COMPARE(failedCalls.size(), 3);
        disconnect(suspendOnLostSession);
    }

    void sessionLocksAfterThirtyIdleMinutes()
    {
        // One minute beyond the limit. The call must fail without reaching the server, as the
        // request count shows.
        Service::lockTime = QDateTime::currentDateTime().addSecs(-31 * 60);
        QSignalSpy serviceErrors(Service::dispatcher(), &Service::remoteCallFailed);
        const auto fault = listBedsAndGetFault();
        QVERIFY(fault && fault->isSessionLost());
        QCOMPARE(serviceErrors.size(), 1);
        QCOMPARE(server.requestCount, 0);
    }

    void busyMaskIsShownOnceForAllCalls()
    {
        QSignalSpy started(Service::dispatcher(), &Service::windowBlocked),
            ended(Service::dispatcher(), &Service::windowUnblocked);
        int replyCount = 0;
        const auto countReply = [&](const auto &) { ++replyCount; };
        BedFacade::countQuietly({this, countReply});
        QCOMPARE(started.size(), 0);
        BedFacade::listBeds({}, {this, countReply});
        BedFacade::listBeds({}, {this, countReply});
        // Only the two listBeds calls count. countQuietly has NoBusyMask and neither shows the
        // mask nor appears in this number.
        QCOMPARE(Service::num(), 2);
        QTRY_COMPARE(replyCount, 3);
        QCOMPARE(started.size(), 1);
        QCOMPARE(ended.size(), 1);
        QCOMPARE(Service::num(), 0);
    }

    void backgroundCallsShowNoErrors()
    {
        rawReply = "no answer";
        int alertCount = 0, failureCount = 0;
        const auto errorConnection = connect(Service::dispatcher(), &Service::remoteCallFailed, this,
                                             [&](const Fault &, bool alert) { alertCount += alert; });
        {
            // The scope ends before the reply arrives, so a call must remember its scope at the
            // moment it is made. It also suppresses the mask that listBeds otherwise shows.
            const BackgroundCallScope background({this, [&](const Fault &) { ++failureCount; }});
            BedFacade::listBeds({});
        }
        QCOMPARE(Service::num(), 0);
        QTRY_COMPARE(failureCount, 1);
        QCOMPARE(alertCount, 0);
        disconnect(errorConnection);
    }

    // After an action has changed data, it sends two more calls without a callback for failures. Both fail. The action
    // is told that the second change failed. The failure of the query is only shown to the user.
    void unhandledFailureReachesItsAction()
    {
        QStringList reported;
        const auto errorConnection =
            connect(Service::dispatcher(), &Service::remoteCallFailed, this,
                    [&](const Fault &fault, bool alert) { reported << (alert ? "notice " : "") + fault.operation; });
        QStringList failedCalls;
        const auto restore = qScopeGuard([&, answer = server.createReply] {
            server.createReply = answer;
            disconnect(errorConnection);
        });
        server.createReply = [&, answer = server.createReply](const QByteArray &head, const QByteArray &body) {
            // The first request, makeBed, is answered normally. The two that its callback sends
            // get an unusable reply, including repeated attempts of the query.
            rawReply = server.requestCount > 1 ? "no answer" : "";
            return answer(head, body);
        };
        {
            // The inner calls start when this object is already gone, yet they must still belong
            // to the action.
            const ActionCallScope action({this, [&](const Fault &fault) { failedCalls << fault.operation; }});
            BedFacade::makeBed({this, [] {
                                    BedFacade::makeBed();
                                    BedFacade::listBeds({});
                                }});
        }
        QTRY_COMPARE(reported.size(), 2);
        // The two failures can arrive in either order.
        reported.sort();
        QCOMPARE(reported, QStringList({"makeBed", "notice listBeds"}));
        QCOMPARE(failedCalls, QStringList("makeBed"));
    }

    void logoutCancelsPendingCalls()
    {
        bool answered = false;
        std::optional<Fault> fault;
        BedFacade::listBeds({}, {this, [&](const QList<Bed> &) { answered = true; }},
                            {this, [&](const Fault &f) { fault = f; }});
        Service::clearChannelSet();
        QCOMPARE(Service::num(), 0);
        QTRY_VERIFY(fault);
        QCOMPARE(fault->kind, Fault::NoSession);
        QTRY_COMPARE(server.requestCount, 1); // the request is sent nevertheless, because it may save data
        // This leaves time for a reply to arrive, so that a callback running after the cancelling
        // would be noticed.
        QTest::qWait(50);
        QVERIFY(!answered);
    }

    void passwordsAreNotLogged()
    {
        Bed bed;
        bed.name = "double";
        bed.password = "secret";
        RemotingMessage call;
        call.operation = "save";
        call.body = QVariantList{
            QVariant::fromValue(bed),        7, "plain", QByteArray("abc"), QVariantMap{{"idNo", "E12345678"}},
            "b.id_no = '990101199001010027'"};
        const auto text = ServiceAnalysis::argumentsTextForLog(call);
        QVERIFY2(!text.contains("secret") && text.contains("double") && text.contains("plain"), qPrintable(text));
        // Bytes are logged as their length, idNo is hidden by its name, and the number inside the
        // condition keeps only its last four digits, 0027.
        QVERIFY2(text.endsWith(",7,\"plain\",\"3 bytes\",{\"idNo\":\"***\"},\"b.id_no = '****0027'\"]"),
                 qPrintable(text));
        // The name of this operation hides all arguments, even the harmless 7, because a bare list
        // doesn't tell which one is the password.
        call.operation = "updateUserPassword";
        call.body = QVariantList{7, "secret"};
        QCOMPARE(ServiceAnalysis::argumentsTextForLog(call), "[\"***\",\"***\"]");

        for (const auto &operation : ServiceAnalysis::statisticsOfAllOperations())
            if (operation.operation == u"unlockBed")
                QCOMPARE(operation.count, 2);
    }
};

// moc's output has to be included below the class, since a class with Q_OBJECT is defined in this
// source and not in a header.
QTEST_GUILESS_MAIN(CallTest)
#include "call.moc"
