/*
 * Queues keys that arrive while the program can't take them, and presses them again later. They
 * come in through hold, called from outside or by the application's event filter; release starts a
 * timer, and pressNext then sends one key and calls release for the next. The same filter
 * remembers where a text began, to keep the rest of it out of guarded fields. All this state is in
 * one Keys object, made by the first start, pause or guard.
 */
#include "app/typed_ahead.h"

#include "app/busy_mask.h"
#include "ui/panels/popup.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QQueue>
#include <QTimer>
#include <QWindow>

// How Qt's own tests press keys: short keys count like others.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow *window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
                                    const QString &text, bool isRepeated, ushort count);
QT_END_NAMESPACE

namespace {

// Longer than between two keys of one text.
constexpr qint64 betweenKeys = 1500;

class Keys : public QObject
{
public:
    Keys()
    {
        clock.start();
        next.setSingleShot(true);
        connect(&next, &QTimer::timeout, this, [this] { pressNext(); });
        qApp->installEventFilter(this);
    }

    // Only the window's key event is taken, since Qt passes the same press on to the focused
    // widget. A shortcut is stored as its first key, without text.
    bool hold(QObject *object, QEvent *event)
    {
        if (event->type() == QEvent::Shortcut) {
            const auto keys = static_cast<QShortcutEvent *>(event)->key()[0];
            add({int(keys.key()), keys.keyboardModifiers(), {}, clock.elapsed()});
            return true;
        }
        if (event->type() != QEvent::KeyPress || !object->isWindowType())
            return false;
        const auto *key = static_cast<QKeyEvent *>(event);
        // Repeats of a key held down are swallowed, so it counts once.
        if (!key->isAutoRepeat())
            add({key->key(), key->modifiers(), key->text(), clock.elapsed()});
        return true;
    }

    // One at a time, as they would come from the keyboard: what each brings about is done before the next one.
    void release()
    {
        if (!waiting.isEmpty())
            next.start(0);
    }

    void forget() { waiting.clear(); }

    std::shared_ptr<void> pause(QWidget *form)
    {
        pausedForm = form;
        // The token doesn't own this object: its deleter only releases the keys. Just a weak
        // reference is kept here, so the pause ends with the caller's last copy. A later pause
        // takes the place of this one.
        const std::shared_ptr<void> token(this, [self = QPointer(this)](void *) {
            if (self)
                self->release();
        });
        paused = token;
        return token;
    }

    QSet<const QObject *> guarded;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        // After a click, the user has chosen the field, so a new text begins.
        if (event->type() == QEvent::MouseButtonPress)
            begun = nullptr;
        if (event->type() != QEvent::KeyPress && event->type() != QEvent::Shortcut)
            return false;
        // Keys being pressed again must pass, or they would join the queue once more.
        if (!isPressing && (event->type() == QEvent::Shortcut || object->isWindowType())) {
            // Comes before the check of the queue, so that a key meant for the question isn't
            // lined up behind old ones.
            forgetCovered();
            // New ones queue up behind those that wait.
            if (!waiting.isEmpty() || isPaused())
                return hold(object, event);
        }
        if (event->type() == QEvent::Shortcut || object != QApplication::focusWidget())
            return false;

        const auto text = static_cast<QKeyEvent *>(event)->text();
        // Uses the time of the real press. Keys typed at 1000 and 1200 are 200 apart and remain
        // one text, even if both are sent seconds later.
        const auto at = isPressing ? pressedAt : clock.elapsed();
        // Tab, Enter or an arrow ends the text, so what follows may go into a guarded field.
        if (text.isEmpty() || !text[0].isPrint()) {
            begun = nullptr;
            return false;
        }
        if (at - last > betweenKeys)
            begun = nullptr;
        last = at;
        if (!begun)
            begun = object;
        // True swallows the key. The start stays where it was, so the following letters are
        // swallowed too.
        return begun != object && guarded.contains(object);
    }

private:
    struct Key
    {
        int key;
        Qt::KeyboardModifiers modifiers;
        QString text;
        qint64 at;
    };

    void add(const Key &key)
    {
        if (waiting.isEmpty())
            focus = QApplication::focusWidget();
        waiting.enqueue(key);
    }

    bool isPaused() const { return !paused.expired() && pausedForm && !Popup::covers(pausedForm); }

    // They were pressed before a question stood there.
    void forgetCovered()
    {
        if (focus && Popup::covers(focus))
            forget();
    }

    void pressNext()
    {
        auto *window = QGuiApplication::focusWindow();
        // Without a focused window there is nowhere to send them, and the empty queue ends the
        // call below.
        if (!window)
            forget();
        forgetCovered();
        // The keys stay in the queue, and the next release tries again.
        if (FullScreenMask::hasMask() || isPaused() || waiting.isEmpty())
            return;
        const auto key = waiting.dequeue();
        pressedAt = key.at;
        isPressing = true;
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease})
            qt_handleKeyEvent(window, type, key.key, key.modifiers, key.text, false, 1);
        isPressing = false;
        release();
    }

    QElapsedTimer clock;
    QQueue<Key> waiting;
    QPointer<QWidget> focus; // when the first of them was pressed
    std::weak_ptr<void> paused;
    QPointer<QWidget> pausedForm;
    QTimer next;
    bool isPressing = false;
    qint64 pressedAt = 0, last = 0;
    QPointer<QObject> begun; // where the running text began
};

Keys *keys = nullptr;

} // namespace

// Needs the QApplication, because the constructor installs its filter there. Further calls change
// nothing.
void TypedAhead::start()
{
    if (!keys)
        keys = new Keys;
}

bool TypedAhead::hold(QObject *object, QEvent *event) { return keys && keys->hold(object, event); }

void TypedAhead::release()
{
    if (keys)
        keys->release();
}

void TypedAhead::forget()
{
    if (keys)
        keys->forget();
}

std::shared_ptr<void> TypedAhead::pause(QWidget *form)
{
    start();
    return keys->pause(form);
}

void TypedAhead::guard(QWidget *field)
{
    start();
    keys->guarded.insert(field);
}
