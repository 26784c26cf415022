#include "device/device_channel.h"

#include "base/callback.h"
#include "base/date_utils.h"
#include "base/program/log.h"
#include "base/text/language.h"

#include <QCoreApplication>
#include <QNetworkProxy>

using namespace std::chrono;

// The open channels of all devices, the newest last. Messages that a device sends on its own go to its newest
// channel.
static QList<DeviceChannel *> openDeviceChannels;

static constexpr int maxConnectAttempts = 3;

// All devices share a gateway that accepts one command per second.
static steady_clock::time_point nextSendTime;          // when the next command may be sent
static steady_clock::time_point lastDeviceCommandTime; // when the last command was really sent

// Reserves the next free time for a command, and returns how long to wait for it.
static milliseconds reserveSendSlot()
{
    const auto now = steady_clock::now();
    const auto slot = std::max(now, nextSendTime);
    nextSendTime = slot + DeviceChannel::commandInterval;
    return ceil<milliseconds>(slot - now);
}

bool IntSocketUtil::checkOrders(const QStringList &fields)
{
    const bool isValid = fields.filter(QStringLiteral("|")).isEmpty();
    if (!isValid)
        EventLocator::dispatchEvent(COMMAND_REJECTED_BEFORE_SENDING, Language::text("kestrin_order_check"));
    return isValid;
}

DeviceChannel::DeviceChannel(const QString &channel, QObject *owner, ReplyHandler answered,
                             ConnectionFailureHandler failed,
                             const std::optional<IntSocketUtil::HostAndPort> &fixedAddress)
    : QObject(owner)
    , channel(channel)
    , replyHandler(std::move(answered))
    , connectionFailureHandler(std::move(failed))
    , directDeviceAddress(fixedAddress)
{
    openDeviceChannels += this;
    sendTimer.setSingleShot(true);
    sendTimer.setTimerType(Qt::PreciseTimer);
    connectTimeoutTimer.setSingleShot(true);
    connect(&sendTimer, &QTimer::timeout, this, &DeviceChannel::sendNextCommand);
    connect(&connectTimeoutTimer, &QTimer::timeout, this,
            [this] { handleConnectionLoss(Language::text("intsocket_check", gatewayHostAndChannel)); });
}

DeviceChannel::~DeviceChannel()
{
    openDeviceChannels.removeOne(this);
    disconnectFromGateway();
}

void DeviceChannel::receiveOnlyFromOwnConnection() { openDeviceChannels.removeOne(this); }

void DeviceChannel::disconnectFromGateway()
{
    if (!socket)
        return;
    auto *closingSocket = std::exchange(socket, nullptr);
    closingSocket->disconnect(this);
    const bool isConnectedToGateway = !directDeviceAddress && closingSocket->state() == QTcpSocket::ConnectedState;
    if (!isConnectedToGateway) {
        closingSocket->deleteLater();
        return;
    }
    closingSocket->write(encodeFrame(QStringLiteral("close")));
    closingSocket->flush();
    const bool isProgramExiting = !QCoreApplication::instance();
    if (isProgramExiting)
        return;
    // The gateway may still be processing commands. It closes the connection itself when it has finished.
    closingSocket->setParent(QCoreApplication::instance());
    connect(closingSocket, &QTcpSocket::readyRead, closingSocket, [closingSocket] { closingSocket->readAll(); });
    connect(closingSocket, &QTcpSocket::disconnected, closingSocket, &QObject::deleteLater);
    QTimer::singleShot(connectTimeout, closingSocket, &QObject::deleteLater);
}

bool DeviceChannel::send(const DeviceCommand &command, std::function<void()> sent)
{
    Q_ASSERT(command.channel == channel);
    if (!IntSocketUtil::checkOrders(command.fields))
        return false;
    queue.enqueue({command, std::move(sent)});
    lastSendingUserAction = UserActionId::current();
    scheduleNextCommand();
    return true;
}

void DeviceChannel::scheduleNextCommand()
{
    if (queue.isEmpty() || sendTimer.isActive())
        return;
    if (!socket)
        sendTimer.start(0); // sendNextCommand() connects first
    else if (socket->state() == QTcpSocket::ConnectedState)
        sendTimer.start(reserveSendSlot());
    // Otherwise, the socket is still connecting. This function is called again when it is connected.
}

void DeviceChannel::sendNextCommand()
{
    if (queue.isEmpty())
        return;
    if (socket && connectedAddress != targetAddress())
        disconnectFromOldAddress();
    if (!socket) {
        connectToGateway();
        return;
    }
    // Waits longer if the previous command was sent later than planned, because the gateway needs a second between two
    // commands.
    const auto remainingWait = lastDeviceCommandTime + commandInterval - steady_clock::now();
    if (remainingWait.count() > 0) {
        sendTimer.start(ceil<milliseconds>(remainingWait));
        return;
    }
    lastDeviceCommandTime = steady_clock::now();
    const auto [command, sent] = queue.dequeue();
    const auto text = channel + u'|' + command.fields.join(u'|');
    socket->write(encodeFrame(text));
    socket->flush();
    connectAttempts = 0; // the next command may be tried as often again
    if (command.expectsReply)
        ++pendingReplyCount;
    // Logs only the operation, which has at most two characters. The rest may be secret.
    log(QStringLiteral("sent %1, length %2").arg(command.fields.value(0).left(2)).arg(text.size()));
    scheduleNextCommand();
    if (sent)
        runCatchingErrors(sent);
}

// Called if the device has a new address, because the user has changed the settings or selected another hotel.
void DeviceChannel::disconnectFromOldAddress()
{
    // Only the commands that were sent to the old address have failed. The error handler may add further commands.
    auto unsentCommands = std::exchange(queue, {});
    disconnectFromGateway();
    if (pendingReplyCount > 0)
        dropCommandsAndReportError(Language::text("intsocket_closed"));
    unsentCommands.append(queue);
    queue = unsentCommands;
}

void DeviceChannel::connectToGateway()
{
    connectedAddress = targetAddress();
    if (connectedAddress.host.isEmpty()) {
        dropCommandsAndReportError(Language::text("device_no_address"));
        return;
    }
    gatewayHostAndChannel = connectedAddress.host + u':' + channel;
    frameReader = {};
    socket = new QTcpSocket(this);
    socket->setProxy(QNetworkProxy::NoProxy);
    connect(socket, &QTcpSocket::connected, this, [this] {
        connectTimeoutTimer.stop();
        scheduleNextCommand();
    });
    connect(socket, &QTcpSocket::readyRead, this, &DeviceChannel::readReplies);
    connect(socket, &QTcpSocket::errorOccurred, this, [this](QTcpSocket::SocketError error) {
        const char *textKey = "intsocket_check"; // "Couldn't reach the device gateway …"
        if (error == QTcpSocket::RemoteHostClosedError)
            textKey = "intsocket_closed";
        else if (error == QTcpSocket::SocketAccessError)
            textKey = "intsocket_securityError";
        handleConnectionLoss(Language::text(textKey, gatewayHostAndChannel));
    });
    connectTimeoutTimer.start(connectTimeout);
    socket->connectToHost(connectedAddress.host, connectedAddress.port);
}

// Returns the channel that gets the messages that the device has sent on its own.
DeviceChannel *DeviceChannel::receiverOfUnsolicitedMessages()
{
    const bool isForOwnMessagesOnly = !openDeviceChannels.contains(this); // see receiveOnlyFromOwnConnection()
    if (isForOwnMessagesOnly)
        return this;
    auto *newest = this;
    for (auto *other : std::as_const(openDeviceChannels))
        if (other->channel == channel)
            newest = other;
    return newest;
}

void DeviceChannel::readReplies()
{
    const QPointer<DeviceChannel> self(this);
    for (const auto &text : frameReader.readCompleteMessages(socket->readAll())) {
        const DeviceReply reply{text};
        log(QStringLiteral("received %1, length %2")
                .arg(reply.isSuccess() ? QStringLiteral("SUCCESS") : QStringLiteral("FAILED"))
                .arg(text.size()));
        if (reply.field(0) != channel) // a message about another device
            continue;
        const bool isReplyToCommand = pendingReplyCount > 0;
        if (isReplyToCommand)
            --pendingReplyCount;
        const UserActionScope actionScope(isReplyToCommand ? lastSendingUserAction : UserActionId());
        const auto *receiver = isReplyToCommand ? this : receiverOfUnsolicitedMessages();
        // Copies the handler, because it may destroy its object.
        if (const auto answered = receiver->replyHandler)
            runCatchingErrors([&] { answered(reply); });
        if (!self)
            return;
    }
    if (frameReader.hasInvalidData())
        handleConnectionLoss(Language::text("intsocket_check", gatewayHostAndChannel));
}

void DeviceChannel::handleConnectionLoss(const QString &error)
{
    log(QStringLiteral("lost %1: %2").arg(gatewayHostAndChannel, socket->errorString()));
    socket->disconnect(this);
    socket->deleteLater();
    socket = nullptr;
    connectTimeoutTimer.stop();
    sendTimer.stop();
    if (pendingReplyCount > 0) {
        dropCommandsAndReportError(error);
        return;
    }
    if (queue.isEmpty())
        return;
    ++connectAttempts;
    if (connectAttempts == maxConnectAttempts)
        dropCommandsAndReportError(error);
    else
        sendTimer.start(commandInterval);
}

void DeviceChannel::dropCommandsAndReportError(const QString &error)
{
    connectAttempts = pendingReplyCount = 0;
    queue.clear();
    if (const auto failed = connectionFailureHandler)
        runCatchingErrors([&] { failed(error); });
}

void DeviceChannel::log(const QString &line) const
{
    const auto time = DateUtils::format(DateUtils::localTime(), QStringLiteral("YYYY-MM-DD JJ:NN:SS QQQ"));
    // Kestrin is the device gateway. The messages to and from it have log files of their own.
    LogUtil::write(QStringLiteral("kestrin_"), time + u' ' + channel + u' ' + line);
}
