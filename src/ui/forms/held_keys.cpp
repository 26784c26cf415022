#include "ui/forms/held_keys.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QWindow>

#include <deque>

// What Qt itself asks before a key comes to a window; its own tests press keys by it.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject *object, ulong timestamp, int key,
                                               Qt::KeyboardModifiers modifiers, const QString &text, bool autorepeat,
                                               ushort count);
QT_END_NAMESPACE

namespace {

class Queue : public QObject
{
public:
    int holders = 0;

    void add(const QKeyEvent &key)
    {
        if (keys.empty())
            qApp->installEventFilter(this);
        // One that waits once more stays before the others.
        keys.emplace(sending ? keys.begin() : keys.end(), key.clone());
    }
    void end()
    {
        keys.clear();
        qApp->removeEventFilter(this);
    }
    void sendLater()
    {
        QMetaObject::invokeMethod(
            this, [this] { send(); }, Qt::QueuedConnection);
    }

protected:
    // A new key comes to the window, after the question whether it is a shortcut.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (sending)
            return false;
        if (event->type() == QEvent::ShortcutOverride) {
            event->accept();
            return true;
        }
        if (event->type() != QEvent::KeyPress || !object->isWindowType())
            return false;
        const auto &key = *static_cast<QKeyEvent *>(event);
        if (key.key() == Qt::Key_Escape)
            end();
        else
            add(key);
        return true;
    }

private:
    void send()
    {
        // One of them may have to wait again, and those behind it with it.
        while (!keys.empty() && holders == 0) {
            const auto key = std::move(keys.front());
            keys.pop_front();
            auto *window = QGuiApplication::focusWindow();
            if (!window)
                break;
            sending = true;
            if (!qt_sendShortcutOverrideEvent(window->focusObject(), key->timestamp(), key->key(), key->modifiers(),
                                              key->text(), false, 1))
                QCoreApplication::sendEvent(window, key.get());
            sending = false;
        }
        if (holders == 0)
            end();
    }
    std::deque<std::unique_ptr<QKeyEvent>> keys;
    bool sending = false;
};

Queue &queue()
{
    static auto *queue = new Queue; // as long as the program
    return *queue;
}

} // namespace

HeldKeys::HeldKeys(const QKeyEvent &first)
{
    ++queue().holders;
    queue().add(first);
}

void HeldKeys::forget() { queue().end(); }

HeldKeys::~HeldKeys()
{
    if (--queue().holders == 0)
        queue().sendLater();
}
