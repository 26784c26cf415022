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
#include "remote/with_timeout.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTimer>
#include <span>

std::chrono::milliseconds connectionCheckDelay{8000};

namespace {

int busyCalls = 0;
QHash<int, Callback<>> cancelCallbacks; // whoever waits for more than a call
QHash<QString, QString> clientIds;      // by endpoint

bool isAfterWrite = false; // what runs now follows from one that was made, or may have been

// A call whose answer is out.
struct PendingCall
{
    RemoteCall call;
    RemotingMessage message;
    QString endpoint;
    QByteArray packet;
    std::chrono::seconds timeout;
    BusyToken busy;
    Http::Transfer transfer;
    bool failureIsHandled;
    ActionScope::Action action; // that it belongs to
    UserAction userAction = UserAction::current();
    bool followsWrite = isAfterWrite;
    bool isRetried = false;
    bool isFromLostSession = false; // which is there again

    bool showsBusy() const { return !(call.options & (NoBusyMask | FireAndForget)); }
    // Changes nothing at the hotel, so it may be sent again. A method's first word tells, unless its line does.
    bool isReadOnly() const
    {
        if (call.options & (Writes | ReadOnly))
            return call.options & ReadOnly;
        static const QRegularExpression asks(
            QStringLiteral("^(find|list|get|select|count|is|has|query|show|sum|preview|translate|calculate|rateQuery|"
                           "channelRateQuery)(?![a-z])"));
        return asks.match(message.operation).hasMatch();
    }
};
QHash<QString, std::shared_ptr<PendingCall>> pendingCalls; // by message id
QHash<QString, QList<Callback<>>> abandonedCalls;          // changes, and who wants to know when they end
QList<std::shared_ptr<PendingCall>> callsForNextSession;   // questions
bool isSessionLost = false;

void runLater(std::function<void()> answer)
{
    QMetaObject::invokeMethod(Service::dispatcher(), std::move(answer), Qt::QueuedConnection);
}

Fault refusal(const RemoteCall &call)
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

Fault transportFault(const Http::Response &answer)
{
    if (!answer.mayHaveArrived)
        return connectionFault("Client.Error.MessageSend", answer.error);
    if (answer.timedOut)
        return connectionFault("Client.Error.RequestTimeout", answer.error, Fault::TimedOut);
    return connectionFault(answer.status >= 400 ? "Channel.Call.Failed" : "Client.Error.DeliveryInDoubt", answer.error);
}

Fault serverFault(const ErrorMessage &error)
{
    Fault fault;
    fault.faultCode = error.faultCode;
    fault.faultString = error.faultString;
    fault.faultDetail = error.faultDetail;
    const bool isOfHotel = error.extendedData.value(QStringLiteral("from")) == QLatin1String("VY");
    fault.kind = fault.isSessionLost() ? Fault::NoSession : isOfHotel ? Fault::Business : Fault::Server;
    fault.extendedData = error.extendedData;
    return fault;
}

void rejectCall(const RemoteCall &call)
{
    runLater([fault = refusal(call), failure = call.failure] { failure(fault); });
}

bool queueForNextSession(const std::shared_ptr<PendingCall> &asked)
{
    if (!isSessionLost || !asked->isReadOnly() || (asked->call.options & WithoutSession))
        return false;
    asked->busy.reset();
    // Who asks the same every minute needs one answer.
    const auto isSame = [&](const std::shared_ptr<PendingCall> &other) {
        return other->call.success.owner() == asked->call.success.owner() &&
               other->call.operation == asked->call.operation && other->call.arguments == asked->call.arguments;
    };
    const auto same = std::find_if(callsForNextSession.begin(), callsForNextSession.end(), isSame);
    if (same != callsForNextSession.end()) {
        rejectCall((*same)->call);
        callsForNextSession.erase(same);
    }
    callsForNextSession.append(asked);
    return true;
}

void fail(const std::shared_ptr<PendingCall> &asked, Fault fault)
{
    fault.messageId = asked->message.messageId;
    fault.destination = asked->message.destination;
    fault.operation = asked->message.operation;
    // What an action asks after a change may be all that has failed of it.
    fault.isReadOnly = asked->isReadOnly() && !(asked->action.hasChanged && *asked->action.hasChanged);
    if (asked->call.options & FireAndForget)
        return;
    const bool isOfAction = !asked->failureIsHandled && asked->action.failed && !asked->isReadOnly();
    runCatchingErrors(
        [&] { Q_EMIT Service::dispatcher()->serviceError(fault, !asked->failureIsHandled && !isOfAction); });
    if (!fault.isSessionLost() || !queueForNextSession(asked))
        (isOfAction ? asked->action.failed : asked->call.failure)(fault);
}

void handleReply(const QString &id, const Http::Response &http);

void giveUp(const PendingCall &asked, const char *why)
{
    auto transfer = asked.transfer;
    // Each holds one of the few connections.
    if (asked.isReadOnly() || abandonedCalls.size() >= 3)
        transfer.abort();
    else
        abandonedCalls[asked.message.messageId];
    Http::Response none;
    none.timedOut = true;
    none.error = QLatin1String(why);
    handleReply(asked.message.messageId, none);
}

// A question that stays without an answer got lost, or the hotel needs long for it. Then the hotel answers a small
// request meanwhile; where it doesn't, nobody has to wait until the time is up.
void watchConnection(const std::shared_ptr<PendingCall> &asked, int looks = 1)
{
    const auto goOn = [question = std::weak_ptr(asked), transfer = asked->transfer] {
        const auto asked = question.lock();
        return asked && transfer.isAwaitingResponse() ? asked : nullptr;
    };
    const auto heard = [goOn, looks](const Http::Response &answer) {
        const auto asked = goOn();
        if (!asked)
            return;
        // Who sees that the program waits may wait on, or end it.
        const bool mayBeLost = looks >= 8 && !(asked->isRetried && asked->showsBusy());
        if (answer.status == 0 || mayBeLost)
            giveUp(*asked, "no sign of an answer");
        else
            watchConnection(asked, looks + 1);
    };
    QTimer::singleShot(connectionCheckDelay, Service::dispatcher(), [goOn, heard] {
        if (const auto asked = goOn())
            Http::get(QUrl(asked->endpoint), {Service::dispatcher(), heard},
                      {.timeout = connectionCheckDelay, .ownConnection = true});
    });
}

void post(const std::shared_ptr<PendingCall> &asked)
{
    asked->transfer =
        Http::post(QUrl(asked->endpoint), amf::contentType.data(), asked->packet,
                   {Service::dispatcher(),
                    [id = asked->message.messageId](const Http::Response &answer) { handleReply(id, answer); }},
                   {.timeout = asked->timeout,
                    .background = asked->call.options.testFlag(NoBusyMask),
                    .repeatable = asked->isReadOnly() && !asked->isRetried});
    if (asked->isReadOnly())
        watchConnection(asked);
}

void handleReply(const QString &id, const Http::Response &http)
{
    const auto asked = pendingCalls.value(id);
    if (!asked) {
        for (const auto &ended : abandonedCalls.take(id))
            ended();
        return;
    }
    if (!http && asked->isReadOnly() && !std::exchange(asked->isRetried, true))
        return QTimer::singleShot(200, Service::dispatcher(), [id] {
            if (const auto again = pendingCalls.value(id))
                post(again);
        });
    pendingCalls.remove(id);
    const UserActionScope later(asked->userAction);
    const auto type = asked->call.replyType;
    ErrorMessage expected;
    if (type.isValid())
        expected.body = QVariant(type);
    amf::Packet packet;
    std::optional<Fault> fault;
    if (!http)
        fault = transportFault(http);
    else if (packet = amf::unpack(http.body, QVariant::fromValue(expected)); !packet.error.isEmpty())
        fault = connectionFault("Server.Acknowledge.Failed", asked->endpoint + QLatin1String(": ") + packet.error);
    const auto answer = packet.message.value<ErrorMessage>();
    if (!fault && packet.isError())
        fault = serverFault(answer);
    else if (!fault && type.isValid() && !answer.body.isValid())
        fault = connectionFault("Server.Acknowledge.Failed", QStringLiteral("no %1").arg(QLatin1String(type.name())));

    if (fault)
        ServiceAnalysis::faultHandler(asked->endpoint, asked->message, http.body.size(), *fault);
    else
        ServiceAnalysis::resultHandler(asked->endpoint, asked->message, http.body.size());
    if (answer.timestamp > 0 && answer.timestamp < 1e15)
        DateUtils::setLastTimestamp(qint64(answer.timestamp));
    if (const auto client = answer.headers.value(amf::clientIdHeader).toString(); !client.isEmpty())
        clientIds.insert(asked->endpoint, client);
    if (fault && fault->faultCode == QLatin1String("Server.Processing.DuplicateSessionDetected"))
        clientIds.remove(asked->endpoint);
    if (fault && fault->isSessionLost() && !Service::session_invalid &&
        std::exchange(asked->isFromLostSession, false)) {
        pendingCalls.insert(id, asked);
        return post(asked);
    }
    asked->busy.reset();

    const bool hasChanged = !asked->isReadOnly() && (!fault || fault->isReplyLost());
    const QScopedValueRollback follows(isAfterWrite, asked->followsWrite || hasChanged);
    // Whoever heard only that a list can't be read would do once more what is done.
    if (fault && !http && asked->isReadOnly())
        // The servers of the group and of its members are told by their address.
        fault = connectionFault(asked->followsWrite ? "Client.Error.DeliveryInDoubt" : "Channel.Call.Failed",
                                asked->endpoint == RemoteConn::endpoint() ? QString() : asked->endpoint, fault->kind);
    if (fault)
        return fail(asked, *fault);
    const ActionScope action(asked->action.failed, asked->action.token);
    const void *const body = type.isValid() ? answer.body.constData() : &answer.body;
    asked->call.success.call(&body);
}

QVariantMap headers(CallOptions options, const QString &endpoint)
{
    QVariantMap headers{{amf::clientIdHeader, clientIds.value(endpoint, amf::noClientId)}};
    if (options & FireAndForget)
        return headers;
    headers.insert(RemoteConn::LANGUAGE_HEADER, Language::locale());
    if (ServiceAnalysis::isDebuger())
        headers.insert(QStringLiteral("flex.messaging.request.debug"), QStringLiteral("Y"));
    headers.insert(QStringLiteral("userDtoBytes"),
                   SimpleBytesCompress::compressUtf8(Service::userHeaderText ? Service::userHeaderText() : QString()));
    return headers;
}

void ask(const std::shared_ptr<PendingCall> &asked)
{
    const auto facade = RemoteConn::FACADES_DICTIONARY().value(asked->call.destination);
    const auto &message = asked->message;
    if (asked->showsBusy())
        asked->busy = Service::showBusy();
    asked->packet = amf::packRequest(QVariant::fromValue(message));
    asked->timeout =
        std::chrono::seconds(facade.destination.isEmpty() ? LoadConfig::requestTimeout : facade.requestTimeout);
    pendingCalls.insert(message.messageId, asked);
    ServiceAnalysis::invokeHandler(asked->endpoint, message, asked->packet.size());
    post(asked);
}

} // namespace

bool Service::session_invalid = true;
QDateTime Service::lockTime;
std::function<QString()> Service::userHeaderText;
std::function<HotelIds()> Service::hotelIds;

HotelIds::HotelIds()
{
    if (Service::hotelIds)
        *this = Service::hotelIds();
}

Service *Service::dispatcher()
{
    static Service service;
    return &service;
}

static CallRecorder *currentRecorder = nullptr;

CallRecorder::CallRecorder()
    : outer(std::exchange(currentRecorder, this))
{}

CallRecorder::~CallRecorder() { currentRecorder = outer; }

void Service::send(const RemoteMethod &method, const RemoteArgument *arguments, qsizetype count,
                   const QMetaType &answerType, const AnyCallback &success, const Callback<Fault> &failure,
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
    for (const auto &[kind, type, value] : std::span(arguments, count)) {
        if (kind == RemoteArgument::Plain || kind == RemoteArgument::MaybeNull) {
            const bool isUnset =
                type == QMetaType::fromType<QString>() && static_cast<const QString *>(value)->isNull();
            call.arguments.append(isUnset && kind == RemoteArgument::Plain  ? QVariant(QString(""))
                                  : type == QMetaType::fromType<QVariant>() ? *static_cast<const QVariant *>(value)
                                                                            : QVariant(type, value));
            continue;
        }
        const auto &ids = *static_cast<const HotelIds *>(value);
        for (const auto id : {ids.group, ids.hotel})
            call.arguments.append(kind == RemoteArgument::Ids ? QVariant::fromValue(id) : QVariant(id.toString()));
    }
    send(std::move(call));
}

void Service::send(RemoteCall call)
{
    if (currentRecorder)
        currentRecorder->calls << RemoteCall{call.destination, call.operation, call.options, call.arguments, {}, {}, {},
                                             call.endpoint};
    if (const auto *background = BackgroundScope::current()) {
        call.options |= NoBusyMask;
        if (!call.failure)
            call.failure = background->onFailure;
    }
    call.destination = call.destination.section(u'|', 0, 0);
    auto asked = std::make_shared<PendingCall>();
    const auto facade = RemoteConn::FACADES_DICTIONARY().value(call.destination);
    asked->endpoint = !call.endpoint.isEmpty()     ? call.endpoint
                      : !facade.endpoint.isEmpty() ? facade.endpoint
                                                   : RemoteConn::endpoint();
    asked->failureIsHandled = bool(call.failure);
    asked->action = ActionScope::current();
    auto &message = asked->message;
    message.messageId = amf::newId();
    message.destination = call.destination;
    message.operation = call.operation;
    message.headers = headers(call.options, asked->endpoint);
    message.body = call.arguments;
    asked->call = std::move(call);
    if (asked->action.hasChanged && !asked->isReadOnly())
        *asked->action.hasChanged = true;
    if (session_invalid && !(asked->call.options & (WithoutSession | FireAndForget))) {
        if (!queueForNextSession(asked))
            rejectCall(asked->call);
        return;
    }
    if (lockTime.isValid() && lockTime.secsTo(QDateTime::currentDateTime()) > 30 * 60) {
        auto fault = refusal(asked->call);
        fault.faultDetail = QStringLiteral("SESSION_INVALID");
        return runLater([asked, fault] { fail(asked, fault); });
    }
    ask(asked);
}

void Service::endSession()
{
    session_invalid = true;
    isSessionLost = false;
    for (const auto &asked : std::exchange(callsForNextSession, {}))
        rejectCall(asked->call);
}

void Service::suspendSession() { session_invalid = isSessionLost = true; }

void Service::resumeSession()
{
    session_invalid = isSessionLost = false;
    // What was asked before may be refused only now, and goes out once more.
    for (const auto &asked : std::as_const(pendingCalls))
        asked->isFromLostSession = true;
    for (const auto &asked : std::exchange(callsForNextSession, {}))
        if (asked->call.success || asked->call.failure) // somebody still wants to know
            ask(asked);
}

void Service::clearChannelSet()
{
    lockTime = {};
    clientIds.clear();
    Http::clearCookies();
    // What was asked in the login that ended. Forced calls belong to the login screens.
    for (const auto &id : pendingCalls.keys()) {
        const auto &call = pendingCalls[id]->call;
        if (call.options & (WithoutSession | FireAndForget))
            continue;
        rejectCall(call);
        // A save may still be on its way. What hangs would hold one of the few connections.
        QTimer::singleShot(5000, dispatcher(),
                           [transfer = pendingCalls.take(id)->transfer]() mutable { transfer.abort(); });
    }
}

BusyToken Service::showBusy(const Callback<> &stopped)
{
    static int last = 0;
    const int number = ++last;
    if (stopped)
        cancelCallbacks.insert(number, stopped);
    if (++busyCalls == 1)
        Q_EMIT dispatcher()->busyStarted();
    // Who holds this asks whether it is busy, so it points to something.
    return {dispatcher(), [number](void *) {
                cancelCallbacks.remove(number);
                // Not for calls that the end of the program cuts off.
                if (--busyCalls == 0 && QCoreApplication::instance())
                    Q_EMIT dispatcher()->busyEnded();
            }};
}

bool Service::hasAwaitedCalls()
{
    return !cancelCallbacks.isEmpty() ||
           std::any_of(pendingCalls.begin(), pendingCalls.end(), [](const auto &asked) { return asked->showsBusy(); });
}

void Service::cancelAwaitedCalls()
{
    for (const auto who = std::exchange(cancelCallbacks, {}); const auto &stopped : who)
        stopped();
    for (const auto &id : pendingCalls.keys())
        if (const auto asked = pendingCalls.value(id); asked && asked->showsBusy()) {
            asked->isRetried = true; // the user has waited long enough
            giveUp(*asked, "not awaited any longer");
        }
}

void Service::notifyWhenEnded(const QString &messageId, const Callback<> &ended)
{
    if (const auto asked = abandonedCalls.find(messageId); asked != abandonedCalls.end())
        asked->append(ended);
    else
        ended();
}

int Service::num() { return busyCalls; }
