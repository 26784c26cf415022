#pragma once

#include "device/device_channel.h"

// A single command over a connection of its own. No answer is taken for another one's, whatever stays away, and a
// device that repeats itself is heard once.
//
//     DeviceRequest{.command = IntSocketUtil::printFile(file), .answered = printed, .failed = notPrinted}.begin(qApp);
struct DeviceRequest
{
    DeviceCommand command;
    DeviceChannel::ReplyHandler replyHandler;
    DeviceChannel::ErrorHandler errorHandler{};
    std::chrono::milliseconds timeout{30000};
    std::function<void()> timeoutHandler{};        // once nothing was heard for so long; the answer may still come
    std::function<void()> connectionLossHandler{}; // the connection, after the command had left; `failed` by default
    std::optional<IntSocketUtil::Address> fixedAddress{};

    // The errand ends with its owner at the latest. False when the command is refused.
    bool send(QObject *owner) const;

    static inline std::chrono::milliseconds lateReplyTimeout{600000};
};
