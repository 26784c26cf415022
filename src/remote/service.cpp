#include "remote/service.h"

#include "base/date_utils.h"
#include "base/program/config.h"
#include "base/text/language.h"
#include "base/user_action.h"
#include "remote/call_context.h"
#include "remote/compress.h"
#include "remote/http.h"
#include "remote/remote_conn.h"
#include "remote/service_analysis.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTimer>

std::chrono::milliseconds connectionCheckDelay{8000};

namespace {

int windowBlockingTokenCount = 0;
QHash<int, Callback<>> callbacksOnUserCancel; // the keys are the numbers of the WindowBlockingTokens
QHash<QString, QString> clientIdsByEndpoint;  // by endpoint

bool isHandlingWriteReply = false; // true while handling the reply to a call that may have changed data

struct PendingCall
{
    RemoteCall call;
    RemotingMessage message;
    QString endpoint;
    QByteArray packet;
    std::chrono::seconds timeout;
    WindowBlockingToken windowBlockingToken;
    Http::RunningRequest transfer;
    bool hasFailureCallback;
    ActionCallScope::Action action;
    UserActionId userAction = UserActionId::current();
    bool isSentFromWriteReplyHandler = isHandlingWriteReply;
    bool isRetried = false;
    bool isFromLostSession = false; // was sent in a session that was lost and has been resumed

    bool blocksWindow() const { return !(call.options & (NoBusyMask | FireAndForget)); }
    // Whether the call only reads data, so that it can safely be sent again. If its options don't say so, the first
    // word of the method's name decides: "find" reads, "save" doesn't.
    bool isReadOnly() const
    {
        if (call.options & (Writes | ReadOnly))
            return call.options & ReadOnly;
        static const QRegularExpression readOnlyNames(
            QStringLiteral("^(find|list|get|select|count|is|has|query|show|sum|preview|translate|calculate|rateQuery|"
                           "channelRateQuery)(?![a-z])"));
        return readOnlyNames.match(message.operation).hasMatch();
    }
};
QHash<QString, std::shared_ptr<PendingCall>> pendingCalls; // by message id
// Cancelled calls that the server may still execute, with the callbacks that run when their connections are closed.
QHash<QString, QList<Callback<>>> abandonedCalls;
// Calls that are queued until the user has restored the session.
QList<std::shared_ptr<PendingCall>> callsQueuedUntilSessionRestored;
bool isSessionLost = false;

void runLaterInEventLoop(std::function<void()> function)
{
    QMetaObject::invokeMethod(Service::dispatcher(), std::move(function), Qt::QueuedConnection);
}

Fault noSessionFault(const RemoteCall &call)
{
    Fault fault;
    fault.kind = Fault::NoSession;
    fault.faultString = Language::text(QStringLiteral("input_open_password"));
    fault.destination = call.destination;
    fault.operation = call.operation;
    return fault;
}

Fault connectionFault(const char *code, const QString &detail, Fault::Kind kind = Fault::Transport)
{
    Fault fault;
    fault.kind = kind;
    fault.faultCode = QLatin1String(code);
    fault.faultString = connectionFaultText(fault.faultCode);
    fault.faultDetail = detail;
    return fault;
}

Fault faultFromHttpResponse(const Http::Response &answer)
{
    if (!answer.mayHaveReachedServer)
        return connectionFault("Client.Error.MessageSend", answer.error);
    if (answer.hasTimedOut)
        return connectionFault("Client.Error.RequestTimeout", answer.error, Fault::TimedOut);
    return connectionFault(answer.status >= 400 ? "Channel.Call.Failed" : "Client.Error.DeliveryInDoubt", answer.error);
}

Fault serverFault(const ErrorMessage &error)
{
    Fault fault;
    fault.faultCode = error.faultCode;
    fault.faultString = error.faultString;
    fault.faultDetail = error.faultDetail;
    const bool isBusinessFault = error.extendedData.value(QStringLiteral("from")) == QLatin1String("VY");
    fault.kind = fault.isSessionLost() ? Fault::NoSession
                 : isBusinessFault     ? Fault::Business
                                       : Fault::UnexpectedServerError;
    fault.extendedData = error.extendedData;
    return fault;
}

void failCallWithoutSession(const RemoteCall &call)
{
    runLaterInEventLoop([fault = noSessionFault(call), failure = call.failureCallback] { failure(fault); });
}

bool tryQueueUntilSessionRestored(const std::shared_ptr<PendingCall> &pending)
{
    if (!isSessionLost || !pending->isReadOnly() || (pending->call.options & WithoutSession))
        return false;
    pending->windowBlockingToken.reset();
    // If a timer repeats the same request, only the latest one is queued.
    const auto isSameRequest = [&](const std::shared_ptr<PendingCall> &other) {
        return other->call.successCallback.owner() == pending->call.successCallback.owner() &&
               other->call.operation == pending->call.operation && other->call.arguments == pending->call.arguments;
    };
    const auto queuedCall =
        std::find_if(callsQueuedUntilSessionRestored.begin(), callsQueuedUntilSessionRestored.end(), isSameRequest);
    if (queuedCall != callsQueuedUntilSessionRestored.end()) {
        failCallWithoutSession((*queuedCall)->call);
        callsQueuedUntilSessionRestored.erase(queuedCall);
    }
    callsQueuedUntilSessionRestored.append(pending);
    return true;
}

void failCall(const std::shared_ptr<PendingCall> &pending, Fault fault)
{
    fault.messageId = pending->message.messageId;
    fault.destination = pending->message.destination;
    fault.operation = pending->message.operation;
    // Even if reading data fails, earlier calls of the same action may have changed something.
    fault.hasActionOnlyReadData =
        pending->isReadOnly() && !(pending->action.hasSentChange && *pending->action.hasSentChange);
    if (pending->call.options & FireAndForget)
        return;
    const bool isHandledByAction =
        !pending->hasFailureCallback && pending->action.failureCallback && !pending->isReadOnly();
    runCatchingErrors([&] {
        Q_EMIT Service::dispatcher()->remoteCallFailed(fault, !pending->hasFailureCallback && !isHandledByAction);
    });
    if (!fault.isSessionLost() || !tryQueueUntilSessionRestored(pending))
        (isHandledByAction ? pending->action.failureCallback : pending->call.failureCallback)(fault);
}

void handleReply(const QString &id, const Http::Response &response);

void abandonCall(const PendingCall &pending, const char *reason)
{
    auto transfer = pending.transfer;
    // If the call changes data, its connection stays open, so that the server can finish it. Qt allows only a few
    // connections, so at most three calls may do this.
    if (pending.isReadOnly() || abandonedCalls.size() >= 3)
        transfer.abort();
    else
        abandonedCalls[pending.message.messageId];
    Http::Response timeout;
    timeout.hasTimedOut = true;
    timeout.error = QLatin1String(reason);
    handleReply(pending.message.messageId, timeout);
}

// Checks the connection while a read-only call waits for its reply. If the server is only slow, it still answers a
// small request in time. If it doesn't, the connection is broken, and the call fails without waiting for its timeout.
void checkConnectionWhileWaiting(const std::shared_ptr<PendingCall> &pending, int attempt = 1)
{
    const auto findAwaitedCall = [call = std::weak_ptr(pending), transfer = pending->transfer] {
        const auto pending = call.lock();
        return pending && transfer.isAwaitingResponse() ? pending : nullptr;
    };
    const auto checkReply = [findAwaitedCall, attempt](const Http::Response &response) {
        const auto pending = findAwaitedCall();
        if (!pending)
            return;
        // After eight checks, the request was probably lost. But if it was already repeated and blocks the window, the
        // user can decide how long to wait.
        const bool mayBeLost = attempt >= 8 && !(pending->isRetried && pending->blocksWindow());
        if (response.status == 0 || mayBeLost)
            abandonCall(*pending, "no sign of an answer");
        else
            checkConnectionWhileWaiting(pending, attempt + 1);
    };
    QTimer::singleShot(connectionCheckDelay, Service::dispatcher(), [findAwaitedCall, checkReply] {
        if (const auto pending = findAwaitedCall())
            Http::get(QUrl(pending->endpoint), {Service::dispatcher(), checkReply},
                      {.timeout = connectionCheckDelay, .needsOwnConnection = true});
    });
}

void postCall(const std::shared_ptr<PendingCall> &pending)
{
    pending->transfer =
        Http::post(QUrl(pending->endpoint), amf::contentType.data(), pending->packet,
                   {Service::dispatcher(),
                    [id = pending->message.messageId](const Http::Response &answer) { handleReply(id, answer); }},
                   {.timeout = pending->timeout,
                    .isInBackground = pending->call.options.testFlag(NoBusyMask),
                    .canBeRepeated = pending->isReadOnly() && !pending->isRetried});
    if (pending->isReadOnly())
        checkConnectionWhileWaiting(pending);
}

void handleReply(const QString &id, const Http::Response &response)
{
    const auto pending = pendingCalls.value(id);
    if (!pending) {
        for (const auto &callback : abandonedCalls.take(id))
            callback();
        return;
    }
    if (!response && pending->isReadOnly() && !std::exchange(pending->isRetried, true))
        return QTimer::singleShot(200, Service::dispatcher(), [id] {
            if (const auto repeated = pendingCalls.value(id))
                postCall(repeated);
        });
    pendingCalls.remove(id);
    const UserActionScope userActionScope(pending->userAction);
    const auto type = pending->call.replyType;
    ErrorMessage expected;
    if (type.isValid())
        expected.body = QVariant(type);
    amf::Packet packet;
    std::optional<Fault> fault;
    if (!response)
        fault = faultFromHttpResponse(response);
    else if (packet = amf::parsePacket(response.body, QVariant::fromValue(expected)); !packet.error.isEmpty())
        fault = connectionFault("Server.Acknowledge.Failed", pending->endpoint + QLatin1String(": ") + packet.error);
    const auto reply = packet.message.value<ErrorMessage>();
    if (!fault && packet.isErrorReply())
        fault = serverFault(reply);
    else if (!fault && type.isValid() && !reply.body.isValid())
        fault = connectionFault("Server.Acknowledge.Failed", QStringLiteral("no %1").arg(QLatin1String(type.name())));

    if (fault)
        ServiceAnalysis::faultHandler(pending->endpoint, pending->message, response.body.size(), *fault);
    else
        ServiceAnalysis::resultHandler(pending->endpoint, pending->message, response.body.size());
    if (reply.timestamp > 0 && reply.timestamp < 1e15)
        DateUtils::setServerTimestamp(qint64(reply.timestamp));
    if (const auto client = reply.headers.value(amf::clientIdHeader).toString(); !client.isEmpty())
        clientIdsByEndpoint.insert(pending->endpoint, client);
    if (fault && fault->faultCode == QLatin1String("Server.Processing.DuplicateSessionDetected"))
        clientIdsByEndpoint.remove(pending->endpoint);
    if (fault && fault->isSessionLost() && !Service::session_invalid &&
        std::exchange(pending->isFromLostSession, false)) {
        pendingCalls.insert(id, pending);
        return postCall(pending);
    }
    pending->windowBlockingToken.reset();

    const bool hasChanged = !pending->isReadOnly() && (!fault || fault->isReplyLost());
    const QScopedValueRollback afterWriteScope(isHandlingWriteReply,
                                               pending->isSentFromWriteReplyHandler || hasChanged);
    // If data was saved and only loading it again fails, the message must not say that saving has failed. Otherwise,
    // the user would save it again.
    if (fault && !response && pending->isReadOnly())
        // If the call went to another server, the fault contains that server's address. With it, faultText() can tell
        // the user which server can't be reached.
        fault = connectionFault(
            pending->isSentFromWriteReplyHandler ? "Client.Error.DeliveryInDoubt" : "Channel.Call.Failed",
            pending->endpoint == RemoteConn::endpoint() ? QString() : pending->endpoint, fault->kind);
    if (fault)
        return failCall(pending, *fault);
    const ActionCallScope action(pending->action.failureCallback, pending->action.tokenHeldByPendingCalls);
    const void *const body = type.isValid() ? reply.body.constData() : &reply.body;
    pending->call.successCallback.call(&body);
}

QVariantMap makeMessageHeaders(CallOptions options, const QString &endpoint)
{
    QVariantMap headers{{amf::clientIdHeader, clientIdsByEndpoint.value(endpoint, amf::noClientId)}};
    if (options & FireAndForget)
        return headers;
    headers.insert(RemoteConn::LANGUAGE_HEADER, Language::locale());
    if (ServiceAnalysis::isDebuger())
        headers.insert(QStringLiteral("flex.messaging.request.debug"), QStringLiteral("Y"));
    headers.insert(QStringLiteral("userDtoBytes"),
                   SimpleBytesCompress::compressUtf8(
                       Service::userHeaderValueProvider ? Service::userHeaderValueProvider() : QString()));
    return headers;
}

void startCall(const std::shared_ptr<PendingCall> &pending)
{
    const auto facade = RemoteConn::FACADES_DICTIONARY().value(pending->call.destination);
    const auto &message = pending->message;
    if (pending->blocksWindow())
        pending->windowBlockingToken = Service::createWindowBlockingToken();
    pending->packet = amf::packRequest(QVariant::fromValue(message));
    pending->timeout =
        std::chrono::seconds(facade.destination.isEmpty() ? LoadConfig::requestTimeout : facade.requestTimeout);
    pendingCalls.insert(message.messageId, pending);
    ServiceAnalysis::invokeHandler(pending->endpoint, message, pending->packet.size());
    postCall(pending);
}

} // namespace

bool Service::session_invalid = true;
QDateTime Service::lockTime;
std::function<QString()> Service::userHeaderValueProvider;
std::function<HotelIds()> Service::hotelIdsProvider;

HotelIds::HotelIds()
{
    if (Service::hotelIdsProvider)
        *this = Service::hotelIdsProvider();
}

Service *Service::dispatcher()
{
    static Service service;
    return &service;
}

static RepeatableCallRecorder *currentCallRecorder = nullptr;

RepeatableCallRecorder::RepeatableCallRecorder()
    : outer(std::exchange(currentCallRecorder, this))
{}

RepeatableCallRecorder::~RepeatableCallRecorder() { currentCallRecorder = outer; }

void Service::send(const RemoteMethod &method, std::initializer_list<RemoteArgument> arguments,
                   const QMetaType &answerType, const CallbackBase &success, const Callback<Fault> &failure,
                   const QString &endpoint)
{
    RemoteCall call{QString::fromLatin1(method.destination),
                    QString::fromLatin1(method.name),
                    method.options,
                    {},
                    answerType,
                    success,
                    failure,
                    endpoint};
    for (const auto &[kind, type, value] : arguments) {
        if (kind == RemoteArgument::PlainValue || kind == RemoteArgument::MaybeNull) {
            const bool isUnset =
                type == QMetaType::fromType<QString>() && static_cast<const QString *>(value)->isNull();
            call.arguments.append(isUnset && kind == RemoteArgument::PlainValue ? QVariant(QString(""))
                                  : type == QMetaType::fromType<QVariant>()     ? *static_cast<const QVariant *>(value)
                                                                                : QVariant(type, value));
            continue;
        }
        const auto &ids = *static_cast<const HotelIds *>(value);
        for (const auto id : {ids.group, ids.hotel})
            call.arguments.append(kind == RemoteArgument::GroupAndHotelIds ? QVariant::fromValue(id)
                                                                           : QVariant(id.toString()));
    }
    send(std::move(call));
}

void Service::send(RemoteCall call)
{
    if (currentCallRecorder)
        currentCallRecorder->calls << RemoteCall{
            call.destination, call.operation, call.options, call.arguments, {}, {}, {}, call.endpoint};
    if (const auto *background = BackgroundCallScope::current()) {
        call.options |= NoBusyMask;
        if (!call.failureCallback)
            call.failureCallback = background->onFailure;
    }
    call.destination = call.destination.section(u'|', 0, 0);
    auto pending = std::make_shared<PendingCall>();
    const auto facade = RemoteConn::FACADES_DICTIONARY().value(call.destination);
    pending->endpoint = !call.endpoint.isEmpty()     ? call.endpoint
                        : !facade.endpoint.isEmpty() ? facade.endpoint
                                                     : RemoteConn::endpoint();
    pending->hasFailureCallback = bool(call.failureCallback);
    pending->action = ActionCallScope::current();
    auto &message = pending->message;
    message.messageId = amf::createMessageId();
    message.destination = call.destination;
    message.operation = call.operation;
    message.headers = makeMessageHeaders(call.options, pending->endpoint);
    message.body = call.arguments;
    pending->call = std::move(call);
    if (pending->action.hasSentChange && !pending->isReadOnly())
        *pending->action.hasSentChange = true;
    if (session_invalid && !(pending->call.options & (WithoutSession | FireAndForget))) {
        if (!tryQueueUntilSessionRestored(pending))
            failCallWithoutSession(pending->call);
        return;
    }
    if (lockTime.isValid() && lockTime.secsTo(QDateTime::currentDateTime()) > 30 * 60) {
        auto fault = noSessionFault(pending->call);
        fault.faultDetail = QStringLiteral("SESSION_INVALID");
        return runLaterInEventLoop([pending, fault] { failCall(pending, fault); });
    }
    startCall(pending);
}

void Service::handleLogout()
{
    session_invalid = true;
    isSessionLost = false;
    for (const auto &pending : std::exchange(callsQueuedUntilSessionRestored, {}))
        failCallWithoutSession(pending->call);
}

void Service::handleSessionLost() { session_invalid = isSessionLost = true; }

void Service::handleSessionRestored()
{
    session_invalid = isSessionLost = false;
    // The server may still reject calls that were sent in the old session. Rejected calls are sent again.
    for (const auto &pending : std::as_const(pendingCalls))
        pending->isFromLostSession = true;
    for (const auto &pending : std::exchange(callsQueuedUntilSessionRestored, {}))
        if (pending->call.successCallback || pending->call.failureCallback) // the caller still exists
            startCall(pending);
}

void Service::clearChannelSet()
{
    lockTime = {};
    clientIdsByEndpoint.clear();
    Http::clearCookies();
    // Calls that don't need the session continue, because they belong to the login screens.
    for (const auto &id : pendingCalls.keys()) {
        const auto &call = pendingCalls[id]->call;
        if (call.options & (WithoutSession | FireAndForget))
            continue;
        failCallWithoutSession(call);
        // A request that saves data may still be on its way to the server, so its connection is closed a few seconds
        // later.
        QTimer::singleShot(5000, dispatcher(),
                           [transfer = pendingCalls.take(id)->transfer]() mutable { transfer.abort(); });
    }
}

WindowBlockingToken Service::createWindowBlockingToken(const Callback<> &cancelled)
{
    static int last = 0;
    const int number = ++last;
    if (cancelled)
        callbacksOnUserCancel.insert(number, cancelled);
    if (++windowBlockingTokenCount == 1)
        Q_EMIT dispatcher()->windowBlocked();
    // Callers test the token, so it must not be null. It points to the dispatcher only for this reason.
    return {dispatcher(), [number](void *) {
                callbacksOnUserCancel.remove(number);
                // Nothing to signal if the program is exiting.
                if (--windowBlockingTokenCount == 0 && QCoreApplication::instance())
                    Q_EMIT dispatcher()->windowUnblocked();
            }};
}

bool Service::hasBlockingCalls()
{
    return !callbacksOnUserCancel.isEmpty() || std::any_of(pendingCalls.begin(), pendingCalls.end(),
                                                           [](const auto &pending) { return pending->blocksWindow(); });
}

void Service::cancelBlockingCalls()
{
    for (const auto callbacks = std::exchange(callbacksOnUserCancel, {}); const auto &cancelled : callbacks)
        cancelled();
    for (const auto &id : pendingCalls.keys())
        if (const auto pending = pendingCalls.value(id); pending && pending->blocksWindow()) {
            pending->isRetried = true; // prevents an automatic retry
            abandonCall(*pending, "not awaited any longer");
        }
}

void Service::notifyWhenCancelledCallEnds(const QString &messageId, const Callback<> &ended)
{
    if (const auto call = abandonedCalls.find(messageId); call != abandonedCalls.end())
        call->append(ended);
    else
        ended();
}

int Service::num() { return windowBlockingTokenCount; }
