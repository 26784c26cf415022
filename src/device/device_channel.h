#pragma once

#include "base/event_bus.h"
#include "base/user_action.h"
#include "device/channels.h"
#include "device/frames.h"

#include <QPointer>
#include <QQueue>
#include <QTcpSocket>
#include <QTimer>

// A command to a device. Its fields are sent in one line, separated by "|", so they must not contain this character.
struct DeviceCommand
{
    QLatin1String channel;
    QStringList fields;
    bool expectsReply = true;
};

namespace IntSocketUtil {
// Emitted when a command is rejected, with an error text for the user. Kestrin is the device gateway.
inline constexpr CommonEvent<QString> COMMAND_REJECTED_BEFORE_SENDING{"kestrin_order_check"};
// If a field contains "|", informs the user and returns false.
bool checkOrders(const QStringList &fields);
} // namespace IntSocketUtil

// "206|SUCCESS|20|0101|...": the channel, the status and the device's data.
struct DeviceReply
{
    QString text;

    // Field 0 is the channel, 1 the status, and the others depend on the device.
    QString field(int i) const { return text.section(u'|', i, i); }
    bool isSuccess() const { return field(1) == u"SUCCESS"; }
    // Everything after the status. For a failed command, this is the error text.
    QString message() const { return text.section(u'|', 2); }
};

// A connection to a device for the lifetime of this object. Commands are sent in order, each at most once. A reply goes
// to the DeviceChannel that has sent the command. Messages that the device sends on its own go to the newest
// DeviceChannel for this device.
//     encoder = new DeviceChannel(IntSocketUtil::DOORCARD, contextWhileOpen(),
//                                 [this](const DeviceReply &reply) { show(reply); },
//                                 [this](const QString &error) { TheAlert::show(error); });
//     encoder->send(IntSocketUtil::doorCard(DoorCardOperation::Read));
class DeviceChannel : public QObject
{
    Q_OBJECT

public:
    using ReplyHandler = std::function<void(const DeviceReply &)>;
    // Called once if the connection fails. Pending commands are dropped.
    using ConnectionFailureHandler = std::function<void(const QString &error)>;

    // `fixedAddress` is the address of a device that is connected without the gateway.
    DeviceChannel(const QString &channel, QObject *owner, ReplyHandler answered, ConnectionFailureHandler failed = {},
                  const std::optional<IntSocketUtil::HostAndPort> &fixedAddress = {});
    // Drops all commands that haven't been sent yet.
    ~DeviceChannel() override;

    // Returns false if the command is rejected. `sent` is called after sending it.
    bool send(const DeviceCommand &command, std::function<void()> sent = {});

    // Excludes this object from the unsolicited messages that arrive on other connections to the device.
    void receiveOnlyFromOwnConnection();

    // The minimum time between two commands to any devices, and between two attempts to connect.
    static inline std::chrono::milliseconds commandInterval{1000};
    static inline std::chrono::milliseconds connectTimeout{5000};

private:
    struct QueuedCommand
    {
        DeviceCommand command;
        std::function<void()> onSent;
    };
    void scheduleNextCommand();
    void sendNextCommand();
    void disconnectFromOldAddress();
    IntSocketUtil::HostAndPort targetAddress() const
    {
        return directDeviceAddress ? *directDeviceAddress : IntSocketUtil::gatewayAddress(channel);
    }
    void connectToGateway();
    void disconnectFromGateway();
    DeviceChannel *receiverOfUnsolicitedMessages();
    void readReplies();
    void handleConnectionLoss(const QString &error);
    void dropCommandsAndReportError(const QString &error);
    void log(const QString &line) const;

    const QString channel;
    const ReplyHandler replyHandler;
    const ConnectionFailureHandler connectionFailureHandler;
    const std::optional<IntSocketUtil::HostAndPort> directDeviceAddress;
    QQueue<QueuedCommand> queue;
    QTcpSocket *socket = nullptr;
    IntSocketUtil::HostAndPort connectedAddress;
    FrameReader frameReader;
    UserActionId lastSendingUserAction; // the click or key that sent the last command; the replies belong to it, too
    QTimer sendTimer;                   // until the next command or connection attempt
    QTimer connectTimeoutTimer;         // while connecting
    QString gatewayHostAndChannel;      // for error messages
    int connectAttempts = 0;
    int pendingReplyCount = 0;
};
