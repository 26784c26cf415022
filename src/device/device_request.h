#pragma once

#include "device/device_channel.h"

// Sends a single command over its own connection, so that its reply can't be mistaken for the reply to another command.
// Only the first reply is handled.
//
//     const DeviceRequest request{.command = IntSocketUtil::printFile(file), .replyHandler = printed};
//     request.send(qApp);
struct DeviceRequest
{
    DeviceCommand command;
    DeviceChannel::ReplyHandler replyHandler;
    DeviceChannel::ConnectionFailureHandler connectionFailureHandler{};
    std::chrono::milliseconds timeout{30000};
    // Called if there is no reply in time. A later reply still calls replyHandler.
    std::function<void()> timeoutHandler{};
    // Called if the connection breaks after sending. If not set, connectionFailureHandler is called.
    std::function<void()> connectionLossHandler{};
    std::optional<IntSocketUtil::HostAndPort> directDeviceAddress{};

    // The request is cancelled if its owner is destroyed. Returns false if the command is rejected.
    bool send(QObject *owner) const;

    static inline std::chrono::milliseconds lateReplyWaitTime{600000};
};
