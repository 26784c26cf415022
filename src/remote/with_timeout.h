#pragma once

#include "base/callback.h"

#include <QTimer>
#include <chrono>

// After so long without a sign of the answer to a question, the program looks whether the hotel can be reached.
extern std::chrono::milliseconds connectionCheckDelay;

// Hands on the first answer only, or `otherwise` where none comes for so long. What waits for it is let go with it.
template <class Answer>
Callback<Answer> withTimeout(int milliseconds, const Callback<Answer> &done, const Answer &otherwise = {})
{
    const auto waiting = std::make_shared<Callback<Answer>>(done);
    const Callback<Answer> once{done, [waiting](const Answer &answer) { std::exchange(*waiting, {})(answer); }};
    QTimer::singleShot(milliseconds, done.owner(), [=] { once(otherwise); });
    return once;
}
