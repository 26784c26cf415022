#pragma once

#include "base/callback.h"

#include <QTimer>
#include <chrono>

// If a read-only call has no reply after this time, the program checks whether the server can be reached.
extern std::chrono::milliseconds connectionCheckDelay;

// Calls `done` once: with the reply, or with `otherwise` after the timeout. Later replies are ignored.
template <class Answer>
Callback<Answer> callbackWithDefaultOnTimeout(int milliseconds, const Callback<Answer> &done,
                                              const Answer &otherwise = {})
{
    const auto pending = std::make_shared<Callback<Answer>>(done);
    const Callback<Answer> once{done, [pending](const Answer &answer) { std::exchange(*pending, {})(answer); }};
    QTimer::singleShot(milliseconds, done.owner(), [=] { once(otherwise); });
    return once;
}
