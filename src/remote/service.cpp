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

std::chrono::milliseconds connectionCheckDelay{8000}; // not constant, because tests shorten it

namespace {

int windowBlockingTokenCount = 0;
QHash<int, Callback<>> callbacksOnUserCancel; // the keys are the numbers of the WindowBlockingTokens
QHash<QString, QString> clientIdsByEndpoint;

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
    bool hasFailureCallback; // stays true if the owner of the callback is destroyed
    ActionCallScope::Action action;
    UserActionId userAction = UserActionId::current();
    bool isSentFromWriteReplyHandler = isHandlingWriteReply;
    bool isLastAttempt = false;     // isn't sent again if it fails
    bool isFromLostSession = false; // was sent in a session that was lost and has been resumed

    bool blocksWindow() const { return !(call.options & (NoBusyMask | FireAndForget)); }
    // Whether the call only reads data, so that it can safely be sent again. If its options don't say so, the first
    // word of the method's name decides: "find" reads, "save" doesn't.
    bool isReadOnly() const
    {
        const bool isDeclared = call.options & (Writes | ReadOnly);
        if (isDeclared)
            return call.options & ReadOnly;
        // The end of the pattern accepts "isFree", but not "issue".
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
bool isSessionLost = false; // unlike after a logout, the user can restore the session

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

Fault faultFromHttpResponse(const Http::Response &response)
{
    if (!response.mayHaveReachedServer)
        return connectionFault("Client.Error.MessageSend", response.error);
    if (response.hasTimedOut)
        return connectionFault("Client.Error.RequestTimeout", response.error, Fault::TimedOut);
    const bool isRefused = response.status >= 400;
    return connectionFault(isRefused ? "Channel.Call.Failed" : "Client.Error.DeliveryInDoubt", response.error);
}

Fault serverFault(const ErrorMessage &error)
{
    Fault fault;
    fault.faultCode = error.faultCode;
    fault.faultString = error.faultString;
    fault.faultDetail = error.faultDetail;
    // The hotel's software marks its own faults with this text.
    const bool isBusinessFault = error.extendedData.value(QStringLiteral("from")) == QLatin1String("VY");
    if (fault.isSessionLost())
        fault.kind = Fault::NoSession;
    else if (isBusinessFault)
        fault.kind = Fault::Business;
    else
        fault.kind = Fault::UnexpectedServerError;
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
    pending->windowBlockingToken.reset(); // the user has to enter the password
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

// Reports the fault. If the session was lost and the call only reads data, queues it instead.
void failCall(const std::shared_ptr<PendingCall> &pending, Fault fault)
{
    if (pending->call.options & FireAndForget)
        return;
    fault.messageId = pending->message.messageId;
    fault.destination = pending->message.destination;
    fault.operation = pending->message.operation;
    // Even if reading data fails, earlier calls of the same action may have changed something.
    const bool hasActionSentChange = pending->action.hasSentChange && *pending->action.hasSentChange;
    fault.hasActionOnlyReadData = pending->isReadOnly() && !hasActionSentChange;
    const bool isHandledByAction =
        !pending->hasFailureCallback && pending->action.failureCallback && !pending->isReadOnly();
    const bool showAlert = !pending->hasFailureCallback && !isHandledByAction;
    // If the session was lost, the handler of this signal calls handleSessionLost(), so that the call can be queued.
    runCatchingErrors([&] { Q_EMIT Service::dispatcher()->remoteCallFailed(fault, showAlert); });
    const bool isQueuedAgain = fault.isSessionLost() && tryQueueUntilSessionRestored(pending);
    if (isQueuedAgain)
        return;
    if (isHandledByAction)
        pending->action.failureCallback(fault);
    else
        pending->call.failureCallback(fault);
}

void handleReply(const QString &id, const Http::Response &response);

// Stops waiting for the reply, and treats the call as if it had timed out.
void abandonCall(const PendingCall &pending, const char *reason)
{
    // If the call changes data, its connection stays open, so that the server can finish it. Qt allows only a few
    // connections.
    constexpr int maxOpenConnections = 3;
    const bool staysOpen = !pending.isReadOnly() && abandonedCalls.size() < maxOpenConnections;
    auto transfer = pending.transfer; // refers to the same request
    if (!staysOpen)
        transfer.abort();
    else
        abandonedCalls.insert(pending.message.messageId, {});
    Http::Response timeout;
    timeout.hasTimedOut = true;
    timeout.error = QLatin1String(reason);
    handleReply(pending.message.messageId, timeout);
}

void handleConnectionCheck(const std::shared_ptr<PendingCall> &pending, int attempt, const Http::Response &response);

// Checks the connection while a read-only call waits for its reply. If the server is only slow, it still answers a
// small request in time. If it doesn't, the connection is broken, and the call fails without waiting for its timeout.
void checkConnectionWhileWaiting(const std::shared_ptr<PendingCall> &pending, int attempt = 1)
{
    const auto findAwaitedCall = [call = std::weak_ptr(pending), transfer = pending->transfer] {
        const auto awaitedCall = call.lock();
        return awaitedCall && transfer.isAwaitingResponse() ? awaitedCall : nullptr;
    };
    QTimer::singleShot(connectionCheckDelay, Service::dispatcher(), [findAwaitedCall, attempt] {
        const auto awaitedCall = findAwaitedCall();
        if (!awaitedCall)
            return;
        const auto checkResponse = [findAwaitedCall, attempt](const Http::Response &response) {
            if (const auto stillAwaitedCall = findAwaitedCall())
                handleConnectionCheck(stillAwaitedCall, attempt, response);
        };
        Http::get(QUrl(awaitedCall->endpoint), {Service::dispatcher(), checkResponse},
                  {.timeout = connectionCheckDelay, .needsOwnConnection = true});
    });
}

void handleConnectionCheck(const std::shared_ptr<PendingCall> &pending, int attempt, const Http::Response &response)
{
    const bool isConnectionBroken = response.status == 0; // the server hasn't responded at all
    constexpr int maxChecks = 8;                          // after that, the request was probably lost
    // If the call blocks the window and isn't sent again, the user decides how long to wait for it.
    const bool isLeftToUser = pending->isLastAttempt && pending->blocksWindow();
    const bool mustGiveUp = attempt >= maxChecks && !isLeftToUser;
    if (isConnectionBroken || mustGiveUp)
        abandonCall(*pending, "no sign of an answer");
    else
        checkConnectionWhileWaiting(pending, attempt + 1);
}

// Sends the call, for the first time or again.
void postCall(const std::shared_ptr<PendingCall> &pending)
{
    const auto passOnResponse = [id = pending->message.messageId](const Http::Response &response) {
        handleReply(id, response);
    };
    // The first attempt may use an open connection. If that was broken, the second one opens a new connection.
    const bool canUseOpenConnection = pending->isReadOnly() && !pending->isLastAttempt;
    pending->transfer = Http::post(QUrl(pending->endpoint), amf::contentType.data(), pending->packet,
                                   {Service::dispatcher(), passOnResponse},
                                   {.timeout = pending->timeout,
                                    .isInBackground = pending->call.options.testFlag(NoBusyMask),
                                    .canBeRepeated = canUseOpenConnection});
    if (pending->isReadOnly())
        checkConnectionWhileWaiting(pending);
}

// Parses the response into `reply`. Returns a fault if the response contains one, or if it isn't a valid reply.
std::optional<Fault> parseReply(const PendingCall &pending, const Http::Response &response, ErrorMessage &reply)
{
    if (!response)
        return faultFromHttpResponse(response);
    const auto type = pending.call.replyType;
    ErrorMessage expectedReply; // has the fields of all kinds of replies
    if (type.isValid())
        expectedReply.body = QVariant(type);
    const auto packet = amf::parsePacket(response.body, QVariant::fromValue(expectedReply));
    reply = packet.message.value<ErrorMessage>();
    if (!packet.error.isEmpty())
        return connectionFault("Server.Acknowledge.Failed", pending.endpoint + QLatin1String(": ") + packet.error);
    if (packet.isErrorReply())
        return serverFault(reply);
    if (type.isValid() && !reply.body.isValid())
        return connectionFault("Server.Acknowledge.Failed", QStringLiteral("no %1").arg(QLatin1String(type.name())));
    return {};
}

// Stores the server's time, and the id that it has given to this client.
void storeServerState(const QString &endpoint, const ErrorMessage &reply, const std::optional<Fault> &fault)
{
    constexpr double maxTimestamp = 1e15; // in milliseconds
    const bool hasValidTimestamp = reply.timestamp > 0 && reply.timestamp < maxTimestamp;
    if (hasValidTimestamp)
        DateUtils::setServerTimestamp(qint64(reply.timestamp));
    const auto clientId = reply.headers.value(amf::clientIdHeader).toString();
    if (!clientId.isEmpty())
        clientIdsByEndpoint.insert(endpoint, clientId);
    if (fault && fault->faultCode == QLatin1String("Server.Processing.DuplicateSessionDetected"))
        clientIdsByEndpoint.remove(endpoint); // the server assigns a new id to the next call
}

// Returns the fault to report if the connection has failed while data was read.
Fault failedReadFault(const PendingCall &pending, Fault::Kind kind)
{
    // If data was saved and only loading it again fails, the message must not say that saving has failed. Otherwise,
    // the user would save it again.
    const auto *code = pending.isSentFromWriteReplyHandler ? "Client.Error.DeliveryInDoubt" : "Channel.Call.Failed";
    // With the address of another server, faultText() can tell the user which server can't be reached.
    const auto otherServer = pending.endpoint == RemoteConn::endpoint() ? QString() : pending.endpoint;
    return connectionFault(code, otherServer, kind);
}

void retryCallAfterDelay(const std::shared_ptr<PendingCall> &pending)
{
    pending->isLastAttempt = true;
    constexpr int retryDelay = 200; // milliseconds
    QTimer::singleShot(retryDelay, Service::dispatcher(), [id = pending->message.messageId] {
        if (const auto stillPending = pendingCalls.value(id))
            postCall(stillPending);
    });
}

void runSuccessCallback(const PendingCall &pending, const ErrorMessage &reply)
{
    const ActionCallScope action(pending.action.failureCallback, pending.action.tokenHeldByPendingCalls);
    // The callback expects the reply type or, if there is none, a QVariant.
    const void *const argument = pending.call.replyType.isValid() ? reply.body.constData() : &reply.body;
    pending.call.successCallback.call(&argument);
}

void handleReply(const QString &id, const Http::Response &response)
{
    const auto pending = pendingCalls.value(id);
    if (!pending) { // the call was cancelled, and its connection is closed now
        for (const auto &callback : abandonedCalls.take(id))
            callback();
        return;
    }
    const bool canBeRetried = !response && pending->isReadOnly() && !pending->isLastAttempt;
    if (canBeRetried)
        return retryCallAfterDelay(pending);
    pendingCalls.remove(id);
    const UserActionScope userActionScope(pending->userAction);
    ErrorMessage reply;
    auto fault = parseReply(*pending, response, reply);

    if (fault)
        ServiceAnalysis::faultHandler(pending->endpoint, pending->message, response.body.size(), *fault);
    else
        ServiceAnalysis::resultHandler(pending->endpoint, pending->message, response.body.size());
    storeServerState(pending->endpoint, reply, fault);
    const bool isRejectedWithOldSession =
        fault && fault->isSessionLost() && !Service::session_invalid && pending->isFromLostSession;
    if (isRejectedWithOldSession) { // the user has restored the session meanwhile
        pending->isFromLostSession = false;
        pendingCalls.insert(id, pending);
        return postCall(pending);
    }
    pending->windowBlockingToken.reset();

    const bool mayHaveChangedData = !pending->isReadOnly() && (!fault || fault->isReplyLost());
    // If the callback reloads the data and that fails, failedReadFault() has to know this.
    const QScopedValueRollback afterWriteScope(isHandlingWriteReply,
                                               pending->isSentFromWriteReplyHandler || mayHaveChangedData);
    if (fault && !response && pending->isReadOnly())
        fault = failedReadFault(*pending, fault->kind);
    if (fault)
        return failCall(pending, *fault);
    runSuccessCallback(*pending, reply);
}

QVariantMap makeMessageHeaders(CallOptions options, const QString &endpoint)
{
    QVariantMap headers{{amf::clientIdHeader, clientIdsByEndpoint.value(endpoint, amf::noClientId)}};
    if (options & FireAndForget)
        return headers;
    headers.insert(RemoteConn::LANGUAGE_HEADER, Language::locale());
    if (ServiceAnalysis::isDebuger())
        headers.insert(QStringLiteral("flex.messaging.request.debug"), QStringLiteral("Y"));
    const QString userData = Service::userHeaderValueProvider ? Service::userHeaderValueProvider() : QString();
    headers.insert(QStringLiteral("userDtoBytes"), SimpleBytesCompress::compressUtf8(userData));
    return headers;
}

void startCall(const std::shared_ptr<PendingCall> &pending)
{
    const auto service = RemoteConn::FACADES_DICTIONARY().value(pending->call.destination);
    const auto &message = pending->message;
    if (pending->blocksWindow())
        pending->windowBlockingToken = Service::createWindowBlockingToken();
    pending->packet = amf::packRequest(QVariant::fromValue(message));
    const bool hasOwnTimeout = !service.destination.isEmpty(); // only if the dictionary contains the service
    pending->timeout = std::chrono::seconds(hasOwnTimeout ? service.requestTimeout : LoadConfig::requestTimeout);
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

static QString endpointOfCall(const RemoteCall &call)
{
    if (!call.endpoint.isEmpty())
        return call.endpoint;
    const auto service = RemoteConn::FACADES_DICTIONARY().value(call.destination);
    return service.endpoint.isEmpty() ? RemoteConn::endpoint() : service.endpoint;
}

static void appendArgument(QVariantList &arguments, const RemoteArgument &argument)
{
    const auto &[kind, type, value] = argument;
    if (kind == RemoteArgument::GroupAndHotelIds) {
        const auto &ids = *static_cast<const HotelIds *>(value);
        arguments.append(QVariant::fromValue(ids.group));
        arguments.append(QVariant::fromValue(ids.hotel));
    } else if (kind == RemoteArgument::GroupAndHotelIdTexts) {
        const auto &ids = *static_cast<const HotelIds *>(value);
        arguments.append(ids.group.toString());
        arguments.append(ids.hotel.toString());
    } else if (kind == RemoteArgument::NullGroupAndHotelIds) {
        arguments << QVariant() << QVariant();
    } else if (type == QMetaType::fromType<QVariant>()) {
        arguments.append(*static_cast<const QVariant *>(value));
    } else {
        const bool isNullText = type == QMetaType::fromType<QString>() && static_cast<const QString *>(value)->isNull();
        const bool mustBeEmptyText = isNullText && kind != RemoteArgument::MaybeNull;
        arguments.append(mustBeEmptyText ? QVariant(QString("")) : QVariant(type, value));
    }
}

void Service::send(const RemoteMethod &method, std::initializer_list<RemoteArgument> arguments,
                   const QMetaType &replyType, const CallbackBase &success, const Callback<Fault> &failure,
                   const QString &endpoint)
{
    RemoteCall call;
    call.destination = QString::fromLatin1(method.destination);
    call.operation = QString::fromLatin1(method.name);
    call.options = method.options;
    for (const auto &argument : arguments)
        appendArgument(call.arguments, argument);
    call.replyType = replyType;
    call.successCallback = success;
    call.failureCallback = failure;
    call.endpoint = endpoint;
    send(std::move(call));
}

void Service::send(RemoteCall call)
{
    if (currentCallRecorder) {
        auto recordedCall = call; // only contains what is needed to send the call again
        recordedCall.replyType = {};
        recordedCall.successCallback = {};
        recordedCall.failureCallback = {};
        currentCallRecorder->calls << recordedCall;
    }
    if (const auto *background = BackgroundCallScope::current()) {
        call.options |= NoBusyMask;
        if (!call.failureCallback)
            call.failureCallback = background->onFailure;
    }
    call.destination = call.destination.section(u'|', 0, 0);
    auto pending = std::make_shared<PendingCall>();
    pending->endpoint = endpointOfCall(call);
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
    const bool needsSession = !(pending->call.options & (WithoutSession | FireAndForget));
    if (session_invalid && needsSession) {
        if (!tryQueueUntilSessionRestored(pending))
            failCallWithoutSession(pending->call);
        return;
    }
    constexpr int halfAnHour = 30 * 60; // in seconds
    const bool isLockedTooLong = lockTime.isValid() && lockTime.secsTo(QDateTime::currentDateTime()) > halfAnHour;
    if (isLockedTooLong) {
        auto fault = noSessionFault(pending->call);
        fault.faultDetail = QStringLiteral("SESSION_INVALID"); // so that Fault::isSessionLost() is true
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
    static int lastNumber = 0;
    const int number = ++lastNumber;
    if (cancelled)
        callbacksOnUserCancel.insert(number, cancelled);
    if (++windowBlockingTokenCount == 1)
        Q_EMIT dispatcher()->windowBlocked();
    // Nobody uses the pointer in the token, but it must not be null, because callers test the token.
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

static void runCallbacksOnUserCancel()
{
    const auto callbacks = std::exchange(callbacksOnUserCancel, {});
    for (const auto &cancelled : callbacks)
        cancelled();
}

void Service::cancelBlockingCalls()
{
    runCallbacksOnUserCancel();
    for (const auto &id : pendingCalls.keys())
        if (const auto pending = pendingCalls.value(id); pending && pending->blocksWindow()) {
            pending->isLastAttempt = true;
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
