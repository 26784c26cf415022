#pragma once

#include "device/device_channel.h"
#include "hotel/doorcard/encoder_reply.h"

// Sends commands to the device that writes door cards (the encoder), one at a time. Each reply is passed to the handler
// of the command that it belongs to.
class CardEncoder : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    // Set if this program connects to the encoder directly; unset if it uses the device gateway.
    std::optional<IntSocketUtil::HostAndPort> directConnectionAddress;
    EncoderLink link() const { return directConnectionAddress ? EncoderLink::WithoutGateway : EncoderLink::Gateway; }

    // Calls `answered` exactly once: with the reply, or with an error if there is none before the timeout. If a reply
    // arrives after the timeout, it is passed to `late`, because the card may have been written after all. `link` is
    // StaffCardGateway for staff cards, and otherwise link().
    using ReplyHandler = std::function<void(const EncoderReply &)>;
    void sendCommand(const DeviceCommand &command, EncoderLink link, ReplyHandler answered, ReplyHandler late = {});

    bool isBusy() const { return isCommandPending; }

    static inline std::chrono::milliseconds replyTimeout{30000}; // shorter in tests

Q_SIGNALS:
    void busyChanged();

private:
    void setBusy(bool on);

    bool isCommandPending = false;
};
