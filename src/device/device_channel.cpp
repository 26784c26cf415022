#include "device/device_channel.h"

#include "base/date_utils.h"
#include "base/program/log.h"
#include "base/reply.h"
#include "base/text/language.h"

#include <QCoreApplication>
#include <QNetworkProxy>

using namespace std::chrono;

// Everybody who holds a device, the newest last.
static QList<DeviceChannel *> holders;

// The devices share one gateway, which takes one command a second.
static steady_clock::time_point lastSent, nextTurn;

// How long to wait for a turn that is then kept free.
static milliseconds takeTurn()
{
    const auto now = steady_clock::now();
    const auto mine = std::max(now, nextTurn);
    nextTurn = mine + DeviceChannel::pause;
    return ceil<milliseconds>(mine - now);
}

bool IntSocketUtil::checkOrders(const QStringList &fields)
{
    const bool fine = fields.filter(QStringLiteral("|")).isEmpty();
    if (!fine)
        EventLocator::dispatchEvent(COMMAND_REFUSED, Language::text("kestrin_order_check"));
    return fine;
}

DeviceChannel::DeviceChannel(const QString &channel, QObject *owner, Answered answered, Failed failed,
                             const std::optional<IntSocketUtil::Address> &place)
    : QObject(owner)
    , channel(channel)
    , answered(std::move(answered))
    , failed(std::move(failed))
    , place(place)
{
    holders += this;
    turn.setSingleShot(true);
    turn.setTimerType(Qt::PreciseTimer);
    patience.setSingleShot(true);
    connect(&turn, &QTimer::timeout, this, &DeviceChannel::work);
    connect(&patience, &QTimer::timeout, this,
            [this] { lost(LanguageUtil::getMessage(Language::text("intsocket_check"), name)); });
}

DeviceChannel::~DeviceChannel()
{
    holders.removeOne(this);
    leave();
}

void DeviceChannel::keepApart() { holders.removeOne(this); }

void DeviceChannel::leave()
{
    if (!socket)
        return;
    auto *leaving = std::exchange(socket, nullptr);
    leaving->disconnect(this);
    if (place || leaving->state() != QTcpSocket::ConnectedState)
        return leaving->deleteLater();
    leaving->write(frame(QStringLiteral("close")));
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
    asked = Occasion::now();
    goOn();
    return true;
}

void DeviceChannel::goOn()
{
    if (queue.isEmpty() || turn.isActive())
        return;
    if (!socket)
        turn.start(0);
    else if (socket->state() == QTcpSocket::ConnectedState)
        turn.start(takeTurn());
}

void DeviceChannel::work()
{
    if (queue.isEmpty())
        return;
    // The settings or the hotel may have changed since the last command.
    if (socket && reached != address()) {
        auto waiting = std::exchange(queue, {});
        leave();
        if (repliesDue > 0)
            fail(Language::text("intsocket_closed"));
        waiting.append(queue);
        queue = waiting;
    }
    if (!socket) {
        connectToGateway();
        return;
    }
    // The turn before this one may have come late.
    if (const auto early = lastSent + pause - steady_clock::now(); early.count() > 0) {
        turn.start(ceil<milliseconds>(early));
        return;
    }
    lastSent = steady_clock::now();
    const auto [command, sent] = queue.dequeue();
    const auto text = channel + u'|' + command.fields.join(u'|');
    socket->write(frame(text));
    socket->flush();
    attempts = 0;
    repliesDue += command.isAnswered;
    // No operation is longer; what else a command begins with may be a secret.
    log(QStringLiteral("sent %1, length %2").arg(command.fields.value(0).left(2)).arg(text.size()));
    goOn();
    if (sent)
        guarded(sent);
}

void DeviceChannel::connectToGateway()
{
    reached = address();
    if (reached.host.isEmpty()) {
        fail(Language::text("device_no_address"));
        return;
    }
    name = reached.host + u':' + channel;
    reader = {};
    socket = new QTcpSocket(this);
    socket->setProxy(QNetworkProxy::NoProxy);
    connect(socket, &QTcpSocket::connected, this, [this] {
        patience.stop();
        goOn();
    });
    connect(socket, &QTcpSocket::readyRead, this, &DeviceChannel::read);
    connect(socket, &QTcpSocket::errorOccurred, this, [this](QTcpSocket::SocketError error) {
        const auto key = error == QTcpSocket::RemoteHostClosedError ? "intsocket_closed"
                         : error == QTcpSocket::SocketAccessError   ? "intsocket_securityError"
                                                                    : "intsocket_check";
        lost(LanguageUtil::getMessage(Language::text(key), name));
    });
    patience.start(connectTimeout);
    socket->connectToHost(reached.host, reached.port);
}

void DeviceChannel::read()
{
    const QPointer<DeviceChannel> self(this);
    for (const auto &text : reader.read(socket->readAll())) {
        const DeviceReply reply{text};
        log(QStringLiteral("received %1, length %2")
                .arg(reply.isSuccess() ? QStringLiteral("SUCCESS") : QStringLiteral("FAILED"))
                .arg(text.size()));
        if (reply.field(0) != channel)
            continue;
        const Following later(repliesDue > 0 ? asked : Occasion());
        auto *receiver = this;
        if (repliesDue > 0)
            --repliesDue;
        else if (holders.contains(this))
            for (auto *holder : std::as_const(holders))
                if (holder->channel == channel)
                    receiver = holder;
        // The receiver may end with what it hears.
        if (const auto answered = receiver->answered)
            guarded([&] { answered(reply); });
        if (!self)
            return;
    }
    if (reader.isAstray())
        lost(LanguageUtil::getMessage(Language::text("intsocket_check"), name));
}

void DeviceChannel::lost(const QString &error)
{
    log(QStringLiteral("lost %1: %2").arg(name, socket->errorString()));
    socket->disconnect(this);
    socket->deleteLater();
    socket = nullptr;
    patience.stop();
    turn.stop();
    if (repliesDue > 0 || (!queue.isEmpty() && ++attempts == 3))
        fail(error);
    else if (!queue.isEmpty())
        turn.start(pause);
}

void DeviceChannel::fail(const QString &error)
{
    attempts = repliesDue = 0;
    queue.clear();
    if (const auto failed = this->failed)
        guarded([&] { failed(error); });
}

void DeviceChannel::log(const QString &line) const
{
    const auto time = DateUtils::format(DateUtils::localTime(), QStringLiteral("YYYY-MM-DD JJ:NN:SS QQQ"));
    LogUtil::write(QStringLiteral("kestrin_"), time + u' ' + channel + u' ' + line);
}
