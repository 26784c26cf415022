#pragma once

#include "base/event_bus.h"
#include "base/user_action.h"
#include "device/channels.h"
#include "device/frames.h"

#include <QPointer>
#include <QQueue>
#include <QTcpSocket>
#include <QTimer>

// What a device is asked to do. Its texts are joined by "|", so none may hold one.
struct DeviceCommand
{
    QLatin1String channel;
    QStringList fields;
    bool expectsReply = true;
};

namespace IntSocketUtil {
// Raised with a text for the user.
inline constexpr CommonEvent<QString> COMMAND_REFUSED{"kestrin_order_check"};
// Answers false, and tells the user, when a field holds "|".
bool checkOrders(const QStringList &fields);
} // namespace IntSocketUtil

// "206|SUCCESS|20|0101|...": the channel, how it went, and what the device has to say.
struct DeviceReply
{
    QString text;

    QString field(int i) const { return text.section(u'|', i, i); }
    bool isSuccess() const { return field(1) == u"SUCCESS"; }
    // All after the status: the device's message where it failed.
    QString message() const { return text.section(u'|', 2); }
};

// Somebody's hold on a device, for as long as it lives. Its commands leave in their order, each once at most, over a
// connection of their own; replies come back to it, and whatever a device sends unasked goes to the newest holder.
//     encoder = new DeviceChannel(IntSocketUtil::DOORCARD, whileOpen(),
//                                 [this](const DeviceReply &reply) { show(reply); },
//                                 [this](const QString &error) { TheAlert::show(error); });
//     encoder->send(IntSocketUtil::doorCard("20"));
class DeviceChannel : public QObject
{
    Q_OBJECT

public:
    using ReplyHandler = std::function<void(const DeviceReply &)>;
    // Heard once when the gateway can't be reached or breaks off; what was still to be done is dropped then.
    using ErrorHandler = std::function<void(const QString &error)>;

    // A device that stands at an address of its own is reached without the gateway.
    DeviceChannel(const QString &channel, QObject *owner, ReplyHandler answered, ErrorHandler failed = {},
                  const std::optional<IntSocketUtil::Address> &place = {});
    // Says goodbye to the gateway. Commands that haven't left are dropped.
    ~DeviceChannel() override;

    // Answers false when the command is refused. `sent` runs when it has left.
    bool send(const DeviceCommand &command, std::function<void()> sent = {});

    // Hears only what comes over its own connection.
    void ignoreUnsolicitedReplies();

    // Between two commands, over all devices, and between two attempts to connect.
    static inline std::chrono::milliseconds commandInterval{1000};
    static inline std::chrono::milliseconds connectTimeout{5000};

private:
    struct QueuedCommand
    {
        DeviceCommand command;
        std::function<void()> sent;
    };
    void scheduleNextCommand();
    void work();
    IntSocketUtil::Address address() const { return fixedAddress ? *fixedAddress : IntSocketUtil::address(channel); }
    void connectToGateway();
    void disconnectFromGateway();
    void readReplies();
    void handleConnectionLoss(const QString &error);
    void reportFailure(const QString &error);
    void log(const QString &line) const;

    const QString channel;
    const ReplyHandler replyHandler;
    const ErrorHandler errorHandler;
    const std::optional<IntSocketUtil::Address> fixedAddress;
    QQueue<QueuedCommand> queue;
    QTcpSocket *socket = nullptr;
    IntSocketUtil::Address connectedAddress;
    FrameReader reader;
    UserAction lastSendAction; // the last command
    QTimer sendTimer;          // until the next command may leave, or the next attempt to connect
    QTimer connectTimer;       // while connecting
    QString gatewayName;       // of the gateway, in messages
    int attempts = 0;
    int pendingReplies = 0;
};
