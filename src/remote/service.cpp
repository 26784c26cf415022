#include "remote/service.h"

#include "base/date_utils.h"
#include "base/occasion.h"
#include "base/program/config.h"
#include "base/text/language.h"
#include "remote/background.h"
#include "remote/compress.h"
#include "remote/http.h"
#include "remote/patience.h"
#include "remote/remote_conn.h"
#include "remote/service_analysis.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTimer>
#include <span>

std::chrono::milliseconds silence{8000};

namespace {

int busyCalls = 0;
QHash<int, Reply<>> stoppable;     // whoever waits for more than a call
QHash<QString, QString> clientIds; // by endpoint

bool isAfterChange = false; // what runs now follows from one that was made, or may have been

// A call whose answer is out.
struct Waiting
{
    RemoteCall call;
    RemotingMessage message;
    QString endpoint;
    QByteArray packet;
    std::chrono::seconds timeout;
    Busy busy;
    Http::Transfer transfer;
    bool failureIsHandled;
    OnBehalf::Action action; // that it belongs to
    Occasion occasion = Occasion::now();
    bool followsChange = isAfterChange;
    bool isRepeated = false;
    bool isOfLostSession = false; // which is there again

    bool masks() const { return !(call.options & (NoMask | Bare)); }
    // Changes nothing at the hotel, so it may be sent again. A method's first word tells, unless its line does.
    bool onlyAsks() const
    {
        if (call.options & (Writes | Asks))
            return call.options & Asks;
        static const QRegularExpression asks(
            QStringLiteral("^(find|list|get|select|count|is|has|query|show|sum|preview|translate|calculate|rateQuery|"
                           "channelRateQuery)(?![a-z])"));
        return asks.match(message.operation).hasMatch();
    }
};
QHash<QString, std::shared_ptr<Waiting>> waiting; // by message id
QHash<QString, QList<Reply<>>> abandoned;         // changes, and who wants to know when they end
QList<std::shared_ptr<Waiting>> forNextSession;   // questions
bool isSessionLost = false;

void later(std::function<void()> answer)
{
    QMetaObject::invokeMethod(Service::dispatcher(), std::move(answer), Qt::QueuedConnection);
}

Fault refusal(const RemoteCall &call)
{
    Fault fault;
    fault.kind = Fault::Refused;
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
    fault.faultString = standardText(fault.faultCode);
    fault.faultDetail = detail;
    return fault;
}

Fault transportFault(const Http::Answer &answer)
{
    if (!answer.left)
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
    fault.kind = fault.isSessionLost() ? Fault::Refused : isOfHotel ? Fault::Business : Fault::Server;
    fault.extendedData = error.extendedData;
    return fault;
}

void refuse(const RemoteCall &call)
{
    later([fault = refusal(call), failure = call.failure] { failure(fault); });
}

bool waitsForSession(const std::shared_ptr<Waiting> &asked)
{
    if (!isSessionLost || !asked->onlyAsks() || (asked->call.options & Forced))
        return false;
    asked->busy.reset();
    // Who asks the same every minute needs one answer.
    const auto isSame = [&](const std::shared_ptr<Waiting> &other) {
        return other->call.success.owner() == asked->call.success.owner() &&
               other->call.operation == asked->call.operation && other->call.arguments == asked->call.arguments;
    };
    const auto same = std::find_if(forNextSession.begin(), forNextSession.end(), isSame);
    if (same != forNextSession.end()) {
        refuse((*same)->call);
        forNextSession.erase(same);
    }
    forNextSession.append(asked);
    return true;
}

void fail(const std::shared_ptr<Waiting> &asked, Fault fault)
{
    fault.messageId = asked->message.messageId;
    fault.destination = asked->message.destination;
    fault.operation = asked->message.operation;
    // What an action asks after a change may be all that has failed of it.
    fault.isQuestion = asked->onlyAsks() && !(asked->action.hasChanged && *asked->action.hasChanged);
    if (asked->call.options & Bare)
        return;
    const bool isOfAction = !asked->failureIsHandled && asked->action.failed && !asked->onlyAsks();
    guarded([&] { Q_EMIT Service::dispatcher()->serviceError(fault, !asked->failureIsHandled && !isOfAction); });
    if (!fault.isSessionLost() || !waitsForSession(asked))
        (isOfAction ? asked->action.failed : asked->call.failure)(fault);
}

void answered(const QString &id, const Http::Answer &http);

void giveUp(const Waiting &asked, const char *why)
{
    auto transfer = asked.transfer;
    // Each holds one of the few connections.
    if (asked.onlyAsks() || abandoned.size() >= 3)
        transfer.close();
    else
        abandoned[asked.message.messageId];
    Http::Answer none;
    none.timedOut = true;
    none.error = QLatin1String(why);
    answered(asked.message.messageId, none);
}

// A question that stays without an answer got lost, or the hotel needs long for it. Then the hotel answers a small
// request meanwhile; where it doesn't, nobody has to wait until the time is up.
void lookAfter(const std::shared_ptr<Waiting> &asked, int looks = 1)
{
    const auto goOn = [question = std::weak_ptr(asked), transfer = asked->transfer] {
        const auto asked = question.lock();
        return asked && transfer.isSilent() ? asked : nullptr;
    };
    const auto heard = [goOn, looks](const Http::Answer &answer) {
        const auto asked = goOn();
        if (!asked)
            return;
        // Who sees that the program waits may wait on, or end it.
        const bool mayBeLost = looks >= 8 && !(asked->isRepeated && asked->masks());
        if (answer.status == 0 || mayBeLost)
            giveUp(*asked, "no sign of an answer");
        else
            lookAfter(asked, looks + 1);
    };
    QTimer::singleShot(silence, Service::dispatcher(), [goOn, heard] {
        if (const auto asked = goOn())
            Http::get(QUrl(asked->endpoint), {Service::dispatcher(), heard}, {.timeout = silence, .apart = true});
    });
}

void post(const std::shared_ptr<Waiting> &asked)
{
    asked->transfer = Http::post(
        QUrl(asked->endpoint), amf::contentType.data(), asked->packet,
        {Service::dispatcher(), [id = asked->message.messageId](const Http::Answer &answer) { answered(id, answer); }},
        {.timeout = asked->timeout,
         .background = asked->call.options.testFlag(NoMask),
         .repeatable = asked->onlyAsks() && !asked->isRepeated});
    if (asked->onlyAsks())
        lookAfter(asked);
}

void answered(const QString &id, const Http::Answer &http)
{
    const auto asked = waiting.value(id);
    if (!asked) {
        for (const auto &ended : abandoned.take(id))
            ended();
        return;
    }
    if (!http && asked->onlyAsks() && !std::exchange(asked->isRepeated, true))
        return QTimer::singleShot(200, Service::dispatcher(), [id] {
            if (const auto again = waiting.value(id))
                post(again);
        });
    waiting.remove(id);
    const Following later(asked->occasion);
    const auto type = asked->call.answerType;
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
    if (!fault && packet.isFault())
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
    if (fault && fault->isSessionLost() && !Service::session_invalid && std::exchange(asked->isOfLostSession, false)) {
        waiting.insert(id, asked);
        return post(asked);
    }
    asked->busy.reset();

    const bool hasChanged = !asked->onlyAsks() && (!fault || fault->isAnswerLost());
    const QScopedValueRollback follows(isAfterChange, asked->followsChange || hasChanged);
    // Whoever heard only that a list can't be read would do once more what is done.
    if (fault && !http && asked->onlyAsks())
        // The servers of the group and of its members are told by their address.
        fault = connectionFault(asked->followsChange ? "Client.Error.DeliveryInDoubt" : "Channel.Call.Failed",
                                asked->endpoint == RemoteConn::endpoint() ? QString() : asked->endpoint, fault->kind);
    if (fault)
        return fail(asked, *fault);
    const OnBehalf action(asked->action.failed, asked->action.token);
    const void *const body = type.isValid() ? answer.body.constData() : &answer.body;
    asked->call.success.call(&body);
}

QVariantMap headers(CallOptions options, const QString &endpoint)
{
    QVariantMap headers{{amf::clientIdHeader, clientIds.value(endpoint, amf::noClientId)}};
    if (options & Bare)
        return headers;
    headers.insert(RemoteConn::LANGUAGE_HEADER, Language::locale());
    if (ServiceAnalysis::isDebuger())
        headers.insert(QStringLiteral("flex.messaging.request.debug"), QStringLiteral("Y"));
    headers.insert(QStringLiteral("userDtoBytes"),
                   SimpleBytesCompress::compressUtf8(Service::userText ? Service::userText() : QString()));
    return headers;
}

void ask(const std::shared_ptr<Waiting> &asked)
{
    const auto facade = RemoteConn::FACADES_DICTIONARY().value(asked->call.destination);
    const auto &message = asked->message;
    if (asked->masks())
        asked->busy = Service::busy();
    asked->packet = amf::packRequest(QVariant::fromValue(message));
    asked->timeout =
        std::chrono::seconds(facade.destination.isEmpty() ? LoadConfig::requestTimeout : facade.requestTimeout);
    waiting.insert(message.messageId, asked);
    ServiceAnalysis::invokeHandler(asked->endpoint, message, asked->packet.size());
    post(asked);
}

} // namespace

bool Service::session_invalid = true;
QDateTime Service::lockTime;
std::function<QString()> Service::userText;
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

static SentCalls *overhearing = nullptr;

SentCalls::SentCalls()
    : outer(std::exchange(overhearing, this))
{}

SentCalls::~SentCalls() { overhearing = outer; }

void Service::send(const RemoteMethod &method, const RemoteArgument *arguments, qsizetype count,
                   const QMetaType &answerType, const AnyReply &success, const Reply<Fault> &failure,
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
    if (overhearing)
        overhearing->calls << RemoteCall{call.destination, call.operation, call.options, call.arguments, {}, {}, {},
                                         call.endpoint};
    if (const auto *background = Background::current()) {
        call.options |= NoMask;
        if (!call.failure)
            call.failure = background->failure;
    }
    call.destination = call.destination.section(u'|', 0, 0);
    auto asked = std::make_shared<Waiting>();
    const auto facade = RemoteConn::FACADES_DICTIONARY().value(call.destination);
    asked->endpoint = !call.endpoint.isEmpty()     ? call.endpoint
                      : !facade.endpoint.isEmpty() ? facade.endpoint
                                                   : RemoteConn::endpoint();
    asked->failureIsHandled = bool(call.failure);
    asked->action = OnBehalf::current();
    auto &message = asked->message;
    message.messageId = amf::newId();
    message.destination = call.destination;
    message.operation = call.operation;
    message.headers = headers(call.options, asked->endpoint);
    message.body = call.arguments;
    asked->call = std::move(call);
    if (asked->action.hasChanged && !asked->onlyAsks())
        *asked->action.hasChanged = true;
    if (session_invalid && !(asked->call.options & (Forced | Bare))) {
        if (!waitsForSession(asked))
            refuse(asked->call);
        return;
    }
    if (lockTime.isValid() && lockTime.secsTo(QDateTime::currentDateTime()) > 30 * 60) {
        auto fault = refusal(asked->call);
        fault.faultDetail = QStringLiteral("SESSION_INVALID");
        return later([asked, fault] { fail(asked, fault); });
    }
    ask(asked);
}

void Service::endSession()
{
    session_invalid = true;
    isSessionLost = false;
    for (const auto &asked : std::exchange(forNextSession, {}))
        refuse(asked->call);
}

void Service::loseSession() { session_invalid = isSessionLost = true; }

void Service::takeUpSession()
{
    session_invalid = isSessionLost = false;
    // What was asked before may be refused only now, and goes out once more.
    for (const auto &asked : std::as_const(waiting))
        asked->isOfLostSession = true;
    for (const auto &asked : std::exchange(forNextSession, {}))
        if (asked->call.success || asked->call.failure) // somebody still wants to know
            ask(asked);
}

void Service::clearChannelSet()
{
    lockTime = {};
    clientIds.clear();
    Http::forgetCookies();
    // What was asked in the login that ended. Forced calls belong to the login screens.
    for (const auto &id : waiting.keys()) {
        const auto &call = waiting[id]->call;
        if (call.options & (Forced | Bare))
            continue;
        refuse(call);
        // A save may still be on its way. What hangs would hold one of the few connections.
        QTimer::singleShot(5000, dispatcher(), [transfer = waiting.take(id)->transfer]() mutable { transfer.close(); });
    }
}

Busy Service::busy(const Reply<> &stopped)
{
    static int last = 0;
    const int number = ++last;
    if (stopped)
        stoppable.insert(number, stopped);
    if (++busyCalls == 1)
        Q_EMIT dispatcher()->maskAdd();
    // Who holds this asks whether it is busy, so it points to something.
    return {dispatcher(), [number](void *) {
                stoppable.remove(number);
                // Not for calls that the end of the program cuts off.
                if (--busyCalls == 0 && QCoreApplication::instance())
                    Q_EMIT dispatcher()->maskRemove();
            }};
}

bool Service::isAwaited()
{
    return !stoppable.isEmpty() ||
           std::any_of(waiting.begin(), waiting.end(), [](const auto &asked) { return asked->masks(); });
}

void Service::stopWaiting()
{
    for (const auto who = std::exchange(stoppable, {}); const auto &stopped : who)
        stopped();
    for (const auto &id : waiting.keys())
        if (const auto asked = waiting.value(id); asked && asked->masks()) {
            asked->isRepeated = true; // the user has waited long enough
            giveUp(*asked, "not awaited any longer");
        }
}

void Service::afterEnd(const QString &messageId, const Reply<> &ended)
{
    if (const auto asked = abandoned.find(messageId); asked != abandoned.end())
        asked->append(ended);
    else
        ended();
}

int Service::num() { return busyCalls; }
