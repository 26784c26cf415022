#include "device/device_channel.h"

#include "base/callback.h"
#include "base/date_utils.h"
#include "base/program/log.h"
#include "base/text/language.h"

#include <QCoreApplication>
#include <QNetworkProxy>

using namespace std::chrono;

// Everybody who holds a device, the newest last.
static QList<DeviceChannel *> openChannels;

// The devices share one gateway, which takes one command a second.
static steady_clock::time_point lastSent, nextSendSlot;

// How long to wait for a turn that is then kept free.
static milliseconds reserveSendSlot()
{
    const auto now = steady_clock::now();
    const auto mine = std::max(now, nextSendSlot);
    nextSendSlot = mine + DeviceChannel::commandInterval;
    return ceil<milliseconds>(mine - now);
}

bool IntSocketUtil::checkOrders(const QStringList &fields)
{
    const bool fine = fields.filter(QStringLiteral("|")).isEmpty();
    if (!fine)
        EventLocator::dispatchEvent(COMMAND_REFUSED, Language::text("kestrin_order_check"));
    return fine;
}

DeviceChannel::DeviceChannel(const QString &channel, QObject *owner, ReplyHandler answered, ErrorHandler failed,
                             const std::optional<IntSocketUtil::Address> &place)
    : QObject(owner)
    , channel(channel)
    , replyHandler(std::move(answered))
    , errorHandler(std::move(failed))
    , fixedAddress(place)
{
    openChannels += this;
    sendTimer.setSingleShot(true);
    sendTimer.setTimerType(Qt::PreciseTimer);
    connectTimer.setSingleShot(true);
    connect(&sendTimer, &QTimer::timeout, this, &DeviceChannel::work);
    connect(&connectTimer, &QTimer::timeout, this,
            [this] { handleConnectionLoss(LanguageUtil::getMessage(Language::text("intsocket_check"), gatewayName)); });
}

DeviceChannel::~DeviceChannel()
{
    openChannels.removeOne(this);
    disconnectFromGateway();
}

void DeviceChannel::ignoreUnsolicitedReplies() { openChannels.removeOne(this); }

void DeviceChannel::disconnectFromGateway()
{
    if (!socket)
        return;
    auto *leaving = std::exchange(socket, nullptr);
    leaving->disconnect(this);
    if (fixedAddress || leaving->state() != QTcpSocket::ConnectedState)
        return leaving->deleteLater();
    leaving->write(encodeFrame(QStringLiteral("close")));
    leaving->flush();
    if (!QCoreApplication::instance())
        return;
    // What has left is still to be done, so the gateway ends the connection.
    leaving->setParent(QCoreApplication::instance());
    connect(leaving, &QTcpSocket::readyRead, leaving, [leaving] { leaving->readAll(); });
    connect(leaving, &QTcpSocket::disconnected, leaving, &QObject::deleteLater);
    QTimer::singleShot(connectTimeout, leaving, &QObject::deleteLater);
}

bool DeviceChannel::send(const DeviceCommand &command, std::function<void()> sent)
{
    Q_ASSERT(command.channel == channel);
    if (!IntSocketUtil::checkOrders(command.fields))
        return false;
    queue.enqueue({command, std::move(sent)});
    lastSendAction = UserAction::current();
    scheduleNextCommand();
    return true;
}

void DeviceChannel::scheduleNextCommand()
{
    if (queue.isEmpty() || sendTimer.isActive())
        return;
    if (!socket)
        sendTimer.start(0);
    else if (socket->state() == QTcpSocket::ConnectedState)
        sendTimer.start(reserveSendSlot());
}

void DeviceChannel::work()
{
    if (queue.isEmpty())
        return;
    // The settings or the hotel may have changed since the last command.
    if (socket && connectedAddress != address()) {
        auto waiting = std::exchange(queue, {});
        disconnectFromGateway();
        if (pendingReplies > 0)
            reportFailure(Language::text("intsocket_closed"));
        waiting.append(queue);
        queue = waiting;
    }
    if (!socket) {
        connectToGateway();
        return;
    }
    // The turn before this one may have come late.
    if (const auto early = lastSent + commandInterval - steady_clock::now(); early.count() > 0) {
        sendTimer.start(ceil<milliseconds>(early));
        return;
    }
    lastSent = steady_clock::now();
    const auto [command, sent] = queue.dequeue();
    const auto text = channel + u'|' + command.fields.join(u'|');
    socket->write(encodeFrame(text));
    socket->flush();
    attempts = 0;
    pendingReplies += command.expectsReply;
    // No operation is longer; what else a command begins with may be a secret.
    log(QStringLiteral("sent %1, length %2").arg(command.fields.value(0).left(2)).arg(text.size()));
    scheduleNextCommand();
    if (sent)
        runCatchingErrors(sent);
}

void DeviceChannel::connectToGateway()
{
    connectedAddress = address();
    if (connectedAddress.host.isEmpty()) {
        reportFailure(Language::text("device_no_address"));
        return;
    }
    gatewayName = connectedAddress.host + u':' + channel;
    reader = {};
    socket = new QTcpSocket(this);
    socket->setProxy(QNetworkProxy::NoProxy);
    connect(socket, &QTcpSocket::connected, this, [this] {
        connectTimer.stop();
        scheduleNextCommand();
    });
    connect(socket, &QTcpSocket::readyRead, this, &DeviceChannel::readReplies);
    connect(socket, &QTcpSocket::errorOccurred, this, [this](QTcpSocket::SocketError error) {
        const auto key = error == QTcpSocket::RemoteHostClosedError ? "intsocket_closed"
                         : error == QTcpSocket::SocketAccessError   ? "intsocket_securityError"
                                                                    : "intsocket_check";
        handleConnectionLoss(LanguageUtil::getMessage(Language::text(key), gatewayName));
    });
    connectTimer.start(connectTimeout);
    socket->connectToHost(connectedAddress.host, connectedAddress.port);
}

void DeviceChannel::readReplies()
{
    const QPointer<DeviceChannel> self(this);
    for (const auto &text : reader.read(socket->readAll())) {
        const DeviceReply reply{text};
        log(QStringLiteral("received %1, length %2")
                .arg(reply.isSuccess() ? QStringLiteral("SUCCESS") : QStringLiteral("FAILED"))
                .arg(text.size()));
        if (reply.field(0) != channel)
            continue;
        const UserActionScope later(pendingReplies > 0 ? lastSendAction : UserAction());
        auto *receiver = this;
        if (pendingReplies > 0)
            --pendingReplies;
        else if (openChannels.contains(this))
            for (auto *holder : std::as_const(openChannels))
                if (holder->channel == channel)
                    receiver = holder;
        // The receiver may end with what it hears.
        if (const auto answered = receiver->replyHandler)
            runCatchingErrors([&] { answered(reply); });
        if (!self)
            return;
    }
    if (reader.hasInvalidData())
        handleConnectionLoss(LanguageUtil::getMessage(Language::text("intsocket_check"), gatewayName));
}

void DeviceChannel::handleConnectionLoss(const QString &error)
{
    log(QStringLiteral("lost %1: %2").arg(gatewayName, socket->errorString()));
    socket->disconnect(this);
    socket->deleteLater();
    socket = nullptr;
    connectTimer.stop();
    sendTimer.stop();
    if (pendingReplies > 0 || (!queue.isEmpty() && ++attempts == 3))
        reportFailure(error);
    else if (!queue.isEmpty())
        sendTimer.start(commandInterval);
}

void DeviceChannel::reportFailure(const QString &error)
{
    attempts = pendingReplies = 0;
    queue.clear();
    if (const auto failed = this->errorHandler)
        runCatchingErrors([&] { failed(error); });
}

void DeviceChannel::log(const QString &line) const
{
    const auto time = DateUtils::format(DateUtils::localTime(), QStringLiteral("YYYY-MM-DD JJ:NN:SS QQQ"));
    LogUtil::write(QStringLiteral("kestrin_"), time + u' ' + channel + u' ' + line);
}
