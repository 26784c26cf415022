#pragma once

#include "device/device_channel.h"
#include "hotel/doorcard/encoder_reply.h"

// The encoder that writes this workstation's cards. It does one thing at a time, and each answer belongs to the command
// that caused it, whatever is pressed meanwhile.
class CardEncoder : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    // Without the gateway, where it has an address.
    std::optional<IntSocketUtil::Address> directAddress;
    EncoderLink link() const { return directAddress ? EncoderLink::Direct : EncoderLink::Gateway; }

    // Answered once, also when the encoder can't be reached or stays silent. What a silent one says later still comes
    // to `late`: the card may be written after all.
    using ReplyHandler = std::function<void(const EncoderReply &)>;
    void send(const DeviceCommand &command, EncoderLink link, ReplyHandler answered, ReplyHandler late = {});

    bool isBusy() const { return busy; }

    static inline std::chrono::milliseconds replyTimeout{30000};

Q_SIGNALS:
    void busyChanged();

private:
    void setBusy(bool on);

    bool busy = false;
};
