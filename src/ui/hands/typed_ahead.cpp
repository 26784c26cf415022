#include "ui/hands/typed_ahead.h"

#include "base/occasion.h"
#include "base/text/language.h"
#include "ui/forms/control.h"
#include "ui/hands/second_press.h"
#include "ui/hands/shortcut.h"
#include "ui/panels/passing_note.h"
#include "ui/panels/popup.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QElapsedTimer>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTimer>
#include <QWindow>

#include <deque>

// How Qt's own tests press keys: short keys count like others.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow *window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
                                    const QString &text, bool isRepeated, ushort count);
QT_END_NAMESPACE

namespace {

// Longer than between two keys of one text.
constexpr qint64 betweenKeys = 1500;
// A scanner types a code faster than any hand, and more digits than an amount has.
constexpr qint64 betweenScanned = 60;
constexpr int leastScanned = 10;

class Keys : public QObject
{
public:
    Keys()
    {
        clock.start();
        next.setSingleShot(true);
        connect(&next, &QTimer::timeout, this, [this] { pressNext(); });
        scanned.setSingleShot(true);
        scanned.setInterval(int(2 * betweenScanned));
        connect(&scanned, &QTimer::timeout, this, [this] { endScan(); });
        qApp->installEventFilter(this);
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
            if (Occasion::now().isLast())
                place = now;
        });
    }

    std::shared_ptr<void> pause(QWidget *form, const QKeyEvent *first)
    {
        if (first) {
            add(*first);
            // Asked whether the field has a use for it; the press itself is still to come.
            isHeld = first->type() == QEvent::ShortcutOverride;
        }
        const std::shared_ptr<void> token(this, [this](void *) { release(); });
        pauses.push_back({token, form, !form, first != nullptr});
        return token;
    }

    void inTurn(std::function<void()> act)
    {
        if (!mustWait()) {
            begin();
            return act();
        }
        noteFocus();
        waiting.push_back({.at = clock.elapsed(), .act = std::move(act)});
    }

    void forget()
    {
        waiting.clear();
        std::erase_if(pauses, [](const Pause &pause) { return pause.ofField; });
    }

    // New ones queue up behind those that wait.
    bool mustWait()
    {
        forgetCovered();
        return !waiting.empty() || isPaused();
    }

    qint64 waited() const { return isPressing ? clock.elapsed() - pressedAt : 0; }

    void refuse(const QString &why, std::chrono::milliseconds until = TypedAhead::breath)
    {
        forget();
        if (!isPressing)
            typedAt = clock.elapsed();
        isRefusing = true;
        refusedFor = until.count();
        if (!why.isEmpty()) {
            sayInPassing(why, Passing::Fault);
            refusal = passingNote();
        }
    }

    void takesMoney(QWidget *form)
    {
        if (!stoodSince.contains(form))
            connect(form, &QObject::destroyed, this, [this, form] { stoodSince.remove(form); });
        stoodSince[form] = clock.elapsed();
    }

    QSet<const QObject *> guarded;
    QList<std::pair<QPointer<QLineEdit>, QPointer<QWidget>>> forCodes;

protected:
    // What is held goes no further: it waits for its turn, or nobody meant it for what stands there now.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::FocusOut:
            return staysIn(static_cast<QWidget *>(object));
        case QEvent::MouseButtonPress:
            if (object->isWindowType() && (isSecond = !SecondPress::counts(*static_cast<QMouseEvent *>(event))))
                return true;
            begun = nullptr;
            if (object->isWindowType() || !Occasion::isAtHand())
                beginByHand();
            Popup::setRead();
            return false;
        case QEvent::MouseMove:
            return isSecond && object->isWindowType();
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
            if (isSecond && object->isWindowType()) {
                isSecond = event->type() == QEvent::MouseButtonDblClick;
                return true;
            }
            [[fallthrough]];
        case QEvent::KeyRelease:
        case QEvent::Wheel:
            Occasion::goOn();
            return false;
        case QEvent::Shortcut:
            typedAt = clock.elapsed();
            return false;
        case QEvent::Show:
            if (stoodSince.contains(object))
                stoodSince[object] = clock.elapsed();
            return false;
        case QEvent::InputMethod:
            return holdsComposed(*static_cast<QInputMethodEvent *>(event));
        case QEvent::ShortcutOverride:
            if (mayAct(object, *static_cast<QKeyEvent *>(event)))
                return false;
            event->accept(); // so that it comes as a key
            return true;
        case QEvent::KeyPress:
            return holds(object, *static_cast<QKeyEvent *>(event));
        default:
            return false;
        }
    }

private:
    struct Key
    {
        int key = 0;
        Qt::KeyboardModifiers modifiers;
        QString text;
        qint64 at = 0;
        std::function<void()> act; // in place of a key
    };
    struct Pause
    {
        std::weak_ptr<void> token;
        QPointer<QWidget> form;
        bool everywhere, ofField;
    };

    struct Scan
    {
        QString digits, before; // what stood in the field
        QPointer<QLineEdit> field;
        qint64 since = 0, at = 0; // its last digit, by the keyboard's clock
        bool isCode = false;
    };

    static bool isFunction(const QKeyEvent &key) { return key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35; }
    static bool isWithAlt(const QKeyEvent &key)
    {
        return key.modifiers() == Qt::AltModifier && !key.text().isEmpty() && key.text()[0].isPrint();
    }

    static bool isNone(const QKeyEvent &key) { return key.key() == Qt::Key_unknown && key.text().isEmpty(); }

    static bool isModifier(int key) { return key >= Qt::Key_Shift && key <= Qt::Key_Alt; }

    // A capital or a correction doesn't end a text.
    static bool goesOn(const QKeyEvent &key)
    {
        static constexpr int within[] = {Qt::Key_Shift,  Qt::Key_CapsLock, Qt::Key_Backspace,
                                         Qt::Key_Delete, Qt::Key_Left,     Qt::Key_Right};
        const auto text = key.text();
        return (!text.isEmpty() && text[0].isPrint()) ||
               std::find(std::begin(within), std::end(within), key.key()) != std::end(within);
    }

    // As a short key, before it is pressed.
    bool mayAct(const QObject *object, const QKeyEvent &key)
    {
        const bool may =
            isPressing ? !isTooEarly(key) : !isRefused() && !isUnread(clock.elapsed() - typedAt) && !mustWait();
        if (may)
            noteOrder(object, key);
        return may;
    }

    bool holds(QObject *object, const QKeyEvent &key)
    {
        if (std::exchange(isHeld, false))
            return true;
        // A new key comes to the window; the one that asked the server is still on its way up from its field.
        if (!isPressing && object->isWindowType() && holdsNew(key))
            return true;
        if (isPressing && isTooEarly(key)) {
            refuse(Language::text("keys_too_early"));
            return true;
        }
        if (!Occasion::isAtHand() && !isNone(key) && !isModifier(key.key()))
            beginByHand();
        if (isFunction(key) || isWithAlt(key) || key.modifiers() & Qt::ControlModifier) {
            const auto action = offAction(key.keyCombination());
            if (!action.isNull() && !key.isAutoRepeat())
                TypedAhead::refuseAction(action);
            if (!action.isNull() || isWithAlt(key)) // which writes no letter into a name either
                return true;
        }
        return object == QApplication::focusWidget() && isFromElsewhere(object, key);
    }

    bool holdsNew(const QKeyEvent &key)
    {
        if (isScanned(key) || goesWithRefused(key))
            return true;
        if (isUnread(rested)) {
            if (!isNone(key) && !isModifier(key.key()))
                refuse(Language::text("keys_unread"), TypedAhead::rest);
            return true;
        }
        if (!mustWait())
            return false;
        const auto ofField = [](const Pause &pause) { return pause.ofField && !pause.token.expired(); };
        if (key.key() == Qt::Key_Escape && std::any_of(pauses.begin(), pauses.end(), ofField))
            forget();
        else if (!key.isAutoRepeat() && !isAgain(key) && !isNone(key))
            add(key);
        return true;
    }

    // Accents, Chinese and Korean come whole, past the keys.
    bool holdsComposed(const QInputMethodEvent &composed)
    {
        const auto text = composed.commitString();
        if (text.isEmpty() && composed.preeditString().isEmpty())
            return false;
        const bool isTooSoon = !isPressing && !isRefused() && isUnread(clock.elapsed() - typedAt);
        if (isPressing ? !isTooEarly() : !isRefused() && !isTooSoon && !mustWait()) {
            beginByHand();
            typedAt = clock.elapsed();
            return false;
        }
        if (isTooSoon)
            refuse(Language::text("keys_unread"), TypedAhead::rest);
        else if (isRefused())
            typedAt = clock.elapsed(); // still the same breath
        else if (!text.isEmpty() && !isPressing)
            waitWith(text);
        return true;
    }

    // Only one that came all the way up: a field may have asked the hotel because of it, and then it has to wait.
    void noteOrder(const QObject *object, const QKeyEvent &key)
    {
        if (isModifier(key.key()) || isNone(key))
            return;
        if (object->isWindowType()) // to which it comes first
            beginByHand();
        const bool isThrough = object->isWidgetType() && static_cast<const QWidget *>(object)->isWindow();
        order = isThrough && key.modifiers() & (Qt::ALT | Qt::CTRL) ? key.keyCombination() : QKeyCombination();
    }

    // Whoever presses a short key again while the program is at work on it doesn't mean the next screen.
    bool isAgain(const QKeyEvent &key) const
    {
        return order != QKeyCombination() && key.keyCombination() == order &&
               std::all_of(waiting.begin(), waiting.end(), [](const Key &other) { return isModifier(other.key); });
    }

    void noteFocus()
    {
        if (waiting.empty())
            focus = QApplication::focusWidget();
    }

    void add(const QKeyEvent &key)
    {
        noteFocus();
        // One that has to wait once more stays before the others.
        waiting.insert(isPressing ? waiting.begin() : waiting.end(),
                       {key.key(), key.modifiers(), key.text(), isPressing ? pressedAt : clock.elapsed(), {}});
    }

    void waitWith(const QString &text)
    {
        noteFocus();
        waiting.push_back({.at = clock.elapsed(), .act = [this, text] {
                               QInputMethodEvent event;
                               event.setCommitString(text);
                               isPressing = true;
                               if (auto *field = QApplication::focusWidget())
                                   QCoreApplication::sendEvent(field, &event);
                               isPressing = false;
                           }});
    }

    bool isPaused()
    {
        std::erase_if(pauses, [](const Pause &pause) { return pause.token.expired(); });
        return std::any_of(pauses.begin(), pauses.end(), [](const Pause &pause) {
            return pause.everywhere || (pause.form && !Popup::covers(pause.form));
        });
    }

    // Keys that were pressed before a question stood there.
    void forgetCovered()
    {
        const bool isCovered = focus && Popup::covers(focus);
        if (!waiting.empty() && (isCovered || (!focus && Popup::unreadFor())))
            refuse(Language::text("keys_unread"), TypedAhead::rest);
        else if (isCovered)
            forget();
    }

    void release()
    {
        if (!waiting.empty())
            next.start(0);
    }

    // One at a time, as they would come from the keyboard: what each brings about is done before the next one.
    void pressNext()
    {
        auto *window = QGuiApplication::focusWindow();
        if (!window)
            forget();
        forgetCovered();
        if (isPaused() || waiting.empty())
            return;
        const auto key = waiting.front();
        waiting.pop_front();
        pressedAt = key.at;
        if (key.act) {
            begin();
            key.act();
            return release();
        }
        isPressing = true;
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease})
            qt_handleKeyEvent(window, type, key.key, key.modifiers, key.text, false, 1);
        isPressing = false;
        // What follows an order is typed for the form that it has opened.
        auto *now = QApplication::focusWidget();
        if (key.modifiers & (Qt::ALT | Qt::CTRL) && focus && Popup::covers(focus) &&
            !qobject_cast<QAbstractButton *>(now))
            focus = now;
        release();
    }

    bool isRefused() const { return isRefusing && clock.elapsed() - typedAt < refusedFor; }

    // What is typed in one breath with a refused key was meant for what that would have opened.
    bool goesWithRefused(const QKeyEvent &key)
    {
        const bool goes = isRefused() && key.key() != Qt::Key_Escape;
        rested = clock.elapsed() - typedAt;
        if (!isNone(key))
            typedAt = clock.elapsed();
        isRefusing = goes;
        return goes;
    }

    // The key waited, and a form that takes money stands there only since.
    bool isTooEarly() const
    {
        for (const auto *widget = QApplication::focusWidget(); widget; widget = widget->parentWidget())
            if (stoodSince.value(widget) > pressedAt)
                return true;
        return false;
    }
    bool isTooEarly(const QKeyEvent &key) const
    {
        const bool goesElsewhere = !(key.modifiers() & Qt::ALT) && (isFunction(key) || key.modifiers() & Qt::CTRL);
        return !goesElsewhere && !isModifier(key.key()) && isTooEarly();
    }

    // Nobody has read yet what came with an answer or by itself. A question may also come to who was waiting.
    bool isUnread(qint64 rested) const
    {
        const auto since = Popup::unreadFor();
        if (!since)
            return false;
        const bool isQuestion = qobject_cast<QAbstractButton *>(QApplication::focusWidget());
        if (rested < TypedAhead::rest.count() || (isQuestion && *since < TypedAhead::rest))
            return true;
        Popup::setRead();
        return false;
    }

    void begin()
    {
        Occasion::begin();
        place = QApplication::focusWidget();
    }

    // What was refused before, and said about it, is over.
    void beginByHand()
    {
        isRefusing = false;
        delete refusal;
        begin();
    }

    // An answer moves the focus only from where nobody has typed or clicked since it was asked for, and what nobody
    // asked for never moves it. A field that keeps it hears nothing of that.
    bool staysIn(QWidget *field)
    {
        auto *next = QApplication::focusWidget();
        if (field != place || !next || next == field || next->window() != field->window() || !field->isVisible() ||
            !field->isEnabled() || !Popup::reaches(field))
            return false;
        const bool mayGo = Occasion::now().isLast();
        if (mayGo && !Popup::covers(next))
            return false;
        if (mayGo)
            Popup::focusLater(next);
        field->setFocus(Qt::NoFocusReason);
        // Chinese is written where Qt has just told that the focus is.
        QMetaObject::invokeMethod(
            field,
            [field] {
                if (field->hasFocus())
                    Q_EMIT field->window()->windowHandle()->focusObjectChanged(field);
            },
            Qt::QueuedConnection);
        return true;
    }

    bool isFromElsewhere(QObject *field, const QKeyEvent &key)
    {
        // A dialog may hand on to its first field what is typed on its button.
        if (!goesOn(key) || qobject_cast<QAbstractButton *>(field)) {
            begun = nullptr;
            return false;
        }
        const auto at = isPressing ? pressedAt : clock.elapsed();
        if (at - std::exchange(last, at) > betweenKeys)
            begun = nullptr;
        // In a list the first key opens the cell, and the others go on there.
        const auto *list = qobject_cast<QAbstractItemView *>(begun);
        if (!begun || (list && list->isAncestorOf(static_cast<QWidget *>(field))))
            begun = field;
        return begun != field && guarded.contains(field);
    }

    // Where a number is counted up and down, its text stands within.
    static QLineEdit *textOf(QWidget *field)
    {
        auto *counter = qobject_cast<QAbstractSpinBox *>(field);
        return counter ? counter->findChild<QLineEdit *>() : qobject_cast<QLineEdit *>(field);
    }

    // The first digits went like any others: to where the cursor stood, or they wait.
    bool isScanned(const QKeyEvent &key)
    {
        const auto text = key.text();
        const bool isDigit = text.size() == 1 && text[0].isDigit() && !key.isAutoRepeat();
        const auto at = qint64(key.timestamp());
        if (!isDigit || at - scan.at > betweenScanned)
            endScan();
        if (!isDigit)
            return false;
        if (scan.digits.isEmpty()) {
            scan.since = clock.elapsed();
            scan.field = textOf(QApplication::focusWidget());
            scan.before = scan.field ? scan.field->text() : QString();
        }
        scan.digits += text;
        scan.at = at;
        if (scan.digits.size() == leastScanned)
            scan.isCode = takeBack();
        if (scan.isCode)
            scanned.start();
        return scan.isCode;
    }

    bool takeBack()
    {
        // What the scanner typed just before them, such as the Enter of another code, stays.
        auto first = waiting.end();
        for (auto digit = scan.digits.size() - 1; digit > 0 && first != waiting.begin(); --digit, --first)
            if (std::prev(first)->text != scan.digits[digit - 1] || std::prev(first)->at < scan.since)
                break;
        const bool allWait = waiting.end() - first == leastScanned - 1;
        if (!allWait && !takesNoCode(QApplication::focusWidget()))
            return false;
        waiting.erase(first, waiting.end());
        if (!allWait && scan.field && scan.field->text() != scan.before) {
            scan.field->setText(scan.before);
            Q_EMIT scan.field->textEdited(scan.before);
        }
        return true;
    }

    void endScan()
    {
        scanned.stop();
        if (const auto ended = std::exchange(scan, {}); ended.isCode)
            inTurn([this, code = ended.digits] { enter(code); });
    }

    // Where a code would be taken for something else, or belongs to the field beside it.
    bool takesNoCode(const QWidget *field) const
    {
        return guarded.contains(field) || std::any_of(forCodes.begin(), forCodes.end(), [field](const auto &known) {
                   return field && (known.first == field || known.second == field ||
                                    (known.second && known.second->isAncestorOf(field)));
               });
    }

    void enter(const QString &code)
    {
        const QPointer<QWidget> now = QApplication::focusWidget();
        if (!takesNoCode(now)) {
            for (auto digit = code.rbegin(); digit != code.rend(); ++digit)
                waiting.push_front({digit->unicode(), {}, *digit, pressedAt, {}});
            return release();
        }
        // What stands in a cell by now goes with its field.
        const auto *table = Control::tableOf(now);
        if (table)
            Q_EMIT table->itemDelegate()->closeEditor(now, QAbstractItemDelegate::RevertModelCache);
        else
            now->clearFocus(); // a way to pay that is left shows what it asks for
        for (const auto &[field, before] : std::as_const(forCodes))
            if (field && field->isVisible() && field->isEnabled() && !Popup::covers(field)) {
                field->setText(code);
                return field->setFocus(Qt::OtherFocusReason);
            }
        if (now && !table)
            now->setFocus(Qt::OtherFocusReason);
        refuse(Language::text("scan_no_amount"));
    }

    QElapsedTimer clock;
    std::deque<Key> waiting;
    QPointer<QWidget> focus; // when the first of them was pressed
    std::vector<Pause> pauses;
    QTimer next;
    QKeyCombination order; // the short key that was pressed last
    bool isPressing = false, isHeld = false;
    bool isRefusing = false;
    QPointer<QWidget> refusal; // the note about it
    bool isSecond = false;     // the mouse button that is down
    qint64 pressedAt = 0, last = 0, typedAt = 0;
    qint64 rested = 0;       // before the key that is at work
    qint64 refusedFor = 0;   // after the last of them
    QPointer<QWidget> place; // of the focus, as the user knows it
    Scan scan;
    QTimer scanned;                            // ends a code without Enter
    QHash<const QObject *, qint64> stoodSince; // forms that take money
    QPointer<QObject> begun;                   // where the running text began
};

Keys &keys()
{
    static auto *keys = new Keys; // as long as the program
    return *keys;
}

} // namespace

std::chrono::milliseconds TypedAhead::breath{1000};
std::chrono::milliseconds TypedAhead::rest{450};

void TypedAhead::start() { keys(); }

std::shared_ptr<void> TypedAhead::pause(QWidget *form) { return keys().pause(form, nullptr); }

std::shared_ptr<void> TypedAhead::pause(QWidget *field, const QKeyEvent &first) { return keys().pause(field, &first); }

void TypedAhead::inTurn(std::function<void()> act) { keys().inTurn(std::move(act)); }

bool TypedAhead::waits() { return keys().mustWait(); }

std::chrono::milliseconds TypedAhead::waited() { return std::chrono::milliseconds(keys().waited()); }

void TypedAhead::forget(QWidget *refused)
{
    if (refused && keys().guarded.contains(refused))
        keys().refuse({});
    else
        keys().forget();
}

void TypedAhead::refuse(const QString &why) { keys().refuse(why); }

void TypedAhead::refuseAction(const QString &name)
{
    refuse(LanguageUtil::getMessage(Language::text("key_refused"), name));
}

void TypedAhead::takesMoney(QWidget *form) { keys().takesMoney(form); }

void TypedAhead::guard(QWidget *field)
{
    keys().guarded.insert(field);
    QObject::connect(field, &QObject::destroyed, [field] { keys().guarded.remove(field); });
}

void TypedAhead::takesCodes(QLineEdit *field, QWidget *before)
{
    keys().forCodes.removeIf([](const auto &known) { return !known.first; });
    keys().forCodes.append({field, before});
}
