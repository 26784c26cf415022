#pragma once

#include "device/device_channel.h"

// A single command over a connection of its own. No answer is taken for another one's, whatever stays away, and a
// device that repeats itself is heard once.
//
//     DeviceErrand{.command = IntSocketUtil::printFile(file), .answered = printed, .failed = notPrinted}.begin(qApp);
struct DeviceErrand
{
    DeviceCommand command;
    DeviceChannel::Answered answered;
    DeviceChannel::Failed failed{};
    std::chrono::milliseconds patience{30000};
    std::function<void()> silent{}; // once nothing was heard for so long; the answer may still come
    std::function<void()> lost{};   // the connection, after the command had left; `failed` by default
    std::optional<IntSocketUtil::Address> place{};

    // The errand ends with its owner at the latest. False when the command is refused.
    bool begin(QObject *owner) const;

    static inline std::chrono::milliseconds latePatience{600000};
};
