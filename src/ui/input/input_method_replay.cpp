#include "ui/input/input_method_replay.h"

#include "ui/input/key_filter.h"

#include <QGuiApplication>
#include <QKeyEvent>

#include <private/qinputmethod_p.h>

namespace {

constexpr qint64 maxReplyTime = 1000; // some input methods don't return the release of each key

} // namespace

bool InputMethodReplay::passKeyPress(const std::shared_ptr<QKeyEvent> &key)
{
    if (!pass(QEvent::KeyPress, *key))
        return false;
    lastKey = key;
    return true;
}

void InputMethodReplay::passLastKeyRelease() { pass(QEvent::KeyRelease, *lastKey); }

void InputMethodReplay::recordReturnedRelease(const QKeyEvent &key)
{
    if (lastKey && key.key() == lastKey->key())
        replyDeadline = 0;
}

bool InputMethodReplay::isWaitingForReply() const { return KeyFilter::now() < replyDeadline; }

bool InputMethodReplay::isLastKeyEndOfText() const
{
    const bool isText = lastKey && !lastKey->text().isEmpty() && lastKey->text()[0].isPrint();
    return !isText || lastKey->key() == Qt::Key_Space;
}

bool InputMethodReplay::pass(QEvent::Type type, const QKeyEvent &key)
{
    replyDeadline = KeyFilter::now() + maxReplyTime;
    // Unlike a key from the keyboard, this event has no timestamp. So the program recognizes it when it returns.
    const QKeyEvent event(type, key.key(), key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(),
                          key.nativeModifiers(), key.text());
    auto *inputMethod = QInputMethodPrivate::get(QGuiApplication::inputMethod())->platformInputContext();
    const bool isAccepted = inputMethod && inputMethod->filterEvent(&event);
    if (!isAccepted)
        replyDeadline = 0;
    return isAccepted;
}
