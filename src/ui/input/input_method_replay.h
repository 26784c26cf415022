#pragma once

#include <QEvent>
#include <memory>

class QKeyEvent;

// Passes queued keys to the input method, as Qt does with new keys. Otherwise, 王磊 would become "wang磊" if the user
// began to type it before the form opened. The input method replies later: it sends composed text, and returns the keys
// that it doesn't need.
class InputMethodReplay
{
public:
    // Returns false if there is no input method, or if it doesn't need the key.
    bool passKeyPress(const std::shared_ptr<QKeyEvent> &key);
    // Call this after the last key of a text. If the input method has handled all keys, it returns the release.
    void passLastKeyRelease();
    void recordReturnedRelease(const QKeyEvent &key);
    bool isWaitingForReply() const;
    // Whether the last key that was passed ends a text: Space, which selects the proposed Chinese characters, or a key
    // such as Enter.
    bool isLastKeyEndOfText() const;

private:
    bool pass(QEvent::Type type, const QKeyEvent &key);

    std::shared_ptr<QKeyEvent> lastKey;
    qint64 replyDeadline = 0;
};
