#pragma once

#include "base/callback.h"

#include <QTimer>
#include <chrono>

// If a read-only call has no reply after this time, the program checks whether the server can be reached.
extern std::chrono::milliseconds connectionCheckDelay;

// Calls `done` once: with the reply, or with `otherwise` after the timeout. Later replies are ignored.
template <class Reply>
Callback<Reply> callbackWithDefaultOnTimeout(int milliseconds, const Callback<Reply> &done, const Reply &otherwise = {})
{
    const auto pending = std::make_shared<Callback<Reply>>(done);
    const Callback<Reply> once{done, [pending](const Reply &reply) {
                                   const auto callback = std::exchange(*pending, {}); // empty after the first call
                                   callback(reply);
                               }};
    QTimer::singleShot(milliseconds, done.owner(), [=] { once(otherwise); });
    return once;
}
