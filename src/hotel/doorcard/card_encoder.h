#pragma once

#include "device/device_channel.h"
#include "hotel/doorcard/card_reply.h"

// The encoder that writes this workstation's cards. It does one thing at a time, and each answer belongs to the command
// that caused it, whatever is pressed meanwhile.
class CardEncoder : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    // Without the gateway, where it has an address.
    std::optional<IntSocketUtil::Address> place;
    EncoderLink link() const { return place ? EncoderLink::Direct : EncoderLink::Gateway; }

    // Answered once, also when the encoder can't be reached or stays silent. What a silent one says later still comes
    // to `late`: the card may be written after all.
    using Answered = std::function<void(const CardReply &)>;
    void send(const DeviceCommand &command, EncoderLink link, Answered answered, Answered late = {});

    bool isWorking() const { return works; }

    static inline std::chrono::milliseconds patience{30000};

Q_SIGNALS:
    void workingChanged();

private:
    void setWorking(bool on);

    bool works = false;
};
