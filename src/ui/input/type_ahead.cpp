#include "ui/input/type_ahead.h"

#include "base/text/language.h"
#include "base/user_action.h"
#include "ui/forms/control.h"
#include "ui/input/double_click_filter.h"
#include "ui/input/focus_guard.h"
#include "ui/input/key_filter.h"
#include "ui/input/queued_click.h"
#include "ui/input/scan_detector.h"
#include "ui/input/shortcut.h"
#include "ui/panels/drop_down.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWindow>

#include <deque>

// How Qt's own tests press keys: short keys count like others.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow *window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
                                    const QString &text, bool isRepeated, ushort count);
QT_END_NAMESPACE

namespace {

bool isFunction(const QKeyEvent &key) { return key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35; }
bool isText(const QKeyEvent &key) { return !key.text().isEmpty() && key.text()[0].isPrint(); }
bool isWithAlt(const QKeyEvent &key) { return key.modifiers() == Qt::AltModifier && isText(key); }
bool isNone(const QKeyEvent &key) { return key.key() == Qt::Key_unknown && key.text().isEmpty(); }
bool isModifier(int key) { return key >= Qt::Key_Shift && key <= Qt::Key_Alt; }

// What the hands do, in its order.
class InputQueue : public QObject
{
public:
    InputQueue()
        : scanDetector([this](const QString &code) { runInOrder([this, code] { enterCode(code); }); })
    {
        nextTimer.setSingleShot(true);
        connect(&nextTimer, &QTimer::timeout, this, [this] { processNext(); });
        qApp->installEventFilter(this);
    }

    std::shared_ptr<void> pause(QWidget *form, const QKeyEvent *first, TypeAhead::ClickPolicy click)
    {
        if (first) {
            queueKey(*first);
            // Asked whether the field has a use for it; the press itself is still to come.
            ignoresNextKeyPress = first->type() == QEvent::ShortcutOverride;
        }
        const std::shared_ptr<void> token(this, [this](void *) { scheduleNext(); });
        std::erase_if(pauses, [](const Pause &pause) { return pause.token.expired(); });
        pauses.push_back({token, form, !form, first != nullptr, click == TypeAhead::DiscardKeys});
        return token;
    }

    void runInOrder(std::function<void()> act, std::function<void()> forgotten = {})
    {
        if (!isQueueing()) {
            focusGuard.beginUserAction();
            return act();
        }
        enqueue({.pressedAt = KeyFilter::now(), .action = std::move(act), .onDiscarded = std::move(forgotten)});
    }

    void discardQueue()
    {
        std::erase_if(pauses, [](const Pause &pause) { return pause.isForField || pause.isForSearch; });
        for (const auto &deed : std::exchange(queue, {}))
            if (deed.onDiscarded)
                deed.onDiscarded();
    }

    bool isTextQueued() const { return !queue.empty() && !queue.back().text.isEmpty(); }

    // New ones queue up behind those that wait.
    bool isQueueing()
    {
        discardCoveredKeys();
        return !queue.empty() || isPaused();
    }

    bool isPaused() const { return isPaused(nullptr); }

    qint64 currentKeyAge() const { return isReplaying ? KeyFilter::now() - currentKeyTime : 0; }

    void rejectTyping(const QString &why, std::chrono::milliseconds until = TypeAhead::typingPause)
    {
        discardQueue();
        if (!isReplaying)
            keyFilter.recordTyping();
        keyFilter.rejectTyping(why, until);
    }

    KeyFilter keyFilter;
    ScanDetector scanDetector;

protected:
    // What is held goes no further: it waits for its turn, or nobody meant it for what stands there now.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::FocusOut:
            return focusGuard.restoreFocus(static_cast<QWidget *>(object));
        case QEvent::MouseButtonPress:
            if (object->isWindowType()) {
                const auto &press = *static_cast<QMouseEvent *>(event);
                interceptedButtons.setFlag(press.button(), interceptClick(press));
                if (interceptedButtons.testFlag(press.button()))
                    return true;
            }
            keyFilter.endTextEntry();
            if (object->isWindowType() || !UserAction::isHandlingInput())
                beginUserAction();
            Popup::markRead();
            return false;
        case QEvent::MouseMove:
            return interceptedButtons && object->isWindowType();
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
            if (object->isWindowType() && interceptRelease(*static_cast<QMouseEvent *>(event)))
                return true;
            [[fallthrough]];
        case QEvent::KeyRelease:
        case QEvent::Wheel:
            UserAction::resume();
            return false;
        case QEvent::Shortcut:
            keyFilter.recordTyping();
            return false;
        case QEvent::Show:
            keyFilter.recordFormShown(object);
            DoubleClickFilter::recordShown(object);
            return false;
        case QEvent::InputMethod:
            return interceptComposedText(*static_cast<QInputMethodEvent *>(event));
        case QEvent::ShortcutOverride:
            if (allowShortcut(object, *static_cast<QKeyEvent *>(event)))
                return false;
            event->accept(); // so that it comes as a key
            return true;
        case QEvent::KeyPress:
            return interceptKey(object, *static_cast<QKeyEvent *>(event));
        default:
            return false;
        }
    }

private:
    struct QueuedInput
    {
        int key = 0;
        Qt::KeyboardModifiers modifiers;
        QString text;
        qint64 pressedAt = 0;
        std::function<void()> action{};       // in place of a key
        std::function<void()> onDiscarded{};  // what becomes of it then
        std::shared_ptr<QueuedClick> click{}; // or this
    };
    static bool leavesField(const QueuedInput &deed) { return deed.key == Qt::Key_Tab || deed.key == Qt::Key_Backtab; }
    struct Pause
    {
        std::weak_ptr<void> token;
        QPointer<QWidget> form;
        bool isGlobal, isForField, isForSearch;
    };

    // As a short key, before it is pressed.
    bool allowShortcut(const QObject *object, const QKeyEvent &key)
    {
        hasTypedSinceClick |= !isReplaying && !isNone(key) && !isModifier(key.key());
        if (isText(key) && !isWithAlt(key) && key.key() != Qt::Key_Space && !keyFilter.isRejecting())
            Popup::deferQuestion();
        const bool may = isReplaying ? !isBeforeFormShown(key)
                                     : !keyFilter.rejects(key) && !keyFilter.isNewPanelUnread() && !isQueueing();
        if (may)
            recordShortcut(object, key);
        return may;
    }

    bool interceptKey(QObject *object, const QKeyEvent &key)
    {
        if (std::exchange(ignoresNextKeyPress, false))
            return true;
        // The Enter that chose from an opened list comes once more, for the list, which has closed by then.
        if (object->isWindowType() && !static_cast<QWindow *>(object)->isVisible())
            return false;
        // A new key comes to the window; the one that asked the server is still on its way up from its field.
        if (!isReplaying && object->isWindowType() && interceptNewKey(key))
            return true;
        if (isReplaying && isBeforeFormShown(key)) {
            rejectTyping(Language::text("keys_too_early"));
            return true;
        }
        if (!UserAction::isHandlingInput() && !isNone(key) && !isModifier(key.key()))
            beginUserAction();
        if (isFunction(key) || isWithAlt(key) || key.modifiers() & Qt::ControlModifier) {
            const auto action = disabledActionName(key.keyCombination());
            if (!action.isNull() && !key.isAutoRepeat())
                TypeAhead::rejectAction(action);
            if (!action.isNull() || isWithAlt(key)) // which writes no letter into a name either
                return true;
        }
        return object == QApplication::focusWidget() &&
               keyFilter.isTextFromOtherField(object, key, isReplaying ? currentKeyTime : KeyFilter::now());
    }

    bool interceptNewKey(const QKeyEvent &key)
    {
        if (isFromScanner(key) || keyFilter.filterKeyPress(key))
            return true;
        if (keyFilter.wasNewPanelUnread()) {
            if (!isNone(key) && !isModifier(key.key()))
                rejectTyping(Language::text("keys_unread"), TypeAhead::shortTypingPause);
            return true;
        }
        if (!isQueueing())
            return false;
        if (key.key() == Qt::Key_Escape && isPaused(&Pause::isForField))
            discardQueue();
        else if (!key.isAutoRepeat() && !isRepeatedShortcut(key) && !isNone(key))
            queueKey(key);
        return true;
    }

    // Accents, Chinese and Korean come whole, past the keys.
    bool interceptComposedText(const QInputMethodEvent &composed)
    {
        const auto text = composed.commitString();
        if (text.isEmpty() && composed.preeditString().isEmpty())
            return false;
        const bool isTooSoon = !isReplaying && !keyFilter.isRejecting() && keyFilter.isNewPanelUnread();
        if (isReplaying ? !isBeforeFormShown() : !keyFilter.isRejecting() && !isTooSoon && !isQueueing()) {
            beginUserAction();
            keyFilter.recordTyping();
            return false;
        }
        if (isTooSoon)
            rejectTyping(Language::text("keys_unread"), TypeAhead::shortTypingPause);
        else if (keyFilter.isRejecting())
            keyFilter.recordTyping(); // still the same breath
        else if (!text.isEmpty() && !isReplaying)
            enqueue({.pressedAt = KeyFilter::now(), .action = [this, text] { sendComposedText(text); }});
        return true;
    }

    void sendComposedText(const QString &text)
    {
        QInputMethodEvent event;
        event.setCommitString(text);
        isReplaying = true;
        if (auto *field = QApplication::focusWidget())
            QCoreApplication::sendEvent(field, &event);
        isReplaying = false;
    }

    // Only one that came all the way up: a field may have asked the hotel because of it, and then it has to wait.
    void recordShortcut(const QObject *object, const QKeyEvent &key)
    {
        if (isModifier(key.key()) || isNone(key))
            return;
        if (object->isWindowType()) // to which it comes first
            beginUserAction();
        const bool isThrough = object->isWidgetType() && static_cast<const QWidget *>(object)->isWindow();
        lastShortcut = isThrough && key.modifiers() & (Qt::ALT | Qt::CTRL) ? key.keyCombination() : QKeyCombination();
    }

    // Whoever presses a short key again while the program is at work on it doesn't mean the next screen.
    bool isRepeatedShortcut(const QKeyEvent &key) const
    {
        return lastShortcut != QKeyCombination() && key.keyCombination() == lastShortcut &&
               std::all_of(queue.begin(), queue.end(), [](const QueuedInput &other) { return isModifier(other.key); });
    }

    void queueKey(const QKeyEvent &key)
    {
        // One that has to wait once more stays before the others.
        enqueue({key.key(), key.modifiers(), key.text(), isReplaying ? currentKeyTime : KeyFilter::now(), {}},
                isReplaying ? queue.begin() : queue.end());
    }

    void enqueue(const QueuedInput &deed) { enqueue(deed, queue.end()); }
    void enqueue(const QueuedInput &deed, std::deque<QueuedInput>::iterator before)
    {
        if (queue.empty())
            focusAtStart = QApplication::focusWidget();
        queue.insert(before, deed);
    }

    // Whether the press goes no further: it is the second one of an order, it waits behind the keys, or it is
    // impatience while the program works.
    bool interceptClick(const QMouseEvent &press)
    {
        if (lastClick && lastClick->isButtonDown())
            lastClick->release(press); // two buttons at once
        const auto isLeft = [this](const DropDown &list) {
            return std::ranges::any_of(queue, [&list](const QueuedInput &deed) {
                const auto *next = deed.click ? deed.click->focusTarget() : nullptr;
                return leavesField(deed) || (next && !list.isFieldOrPanel(next));
            });
        };
        lastClick = std::make_shared<QueuedClick>(
            press, std::exchange(hasTypedSinceClick, false) ? nullptr : lastClick.get(), isLeft);
        if (!DoubleClickFilter::accepts(press))
            return true;
        if (lastClick->isExemptFromQueue())
            return false;
        // Whoever presses a button again at once hasn't seen that it takes the next sum by now.
        const bool isUnread =
            !lastClick->isOnInput() && lastClick->isRepeated(false) &&
            keyFilter.isBeforeFormShown(lastClick->target(), KeyFilter::now() - TypeAhead::typingPause.count());
        if (isUnread) {
            rejectTyping(Language::text("keys_unread"));
            return true;
        }
        if (const auto since = Popup::unreadDuration();
            since && *since < TypeAhead::typingPause && Popup::isOutsideUnreadPanel(lastClick->target())) {
            rejectTyping(Language::text("keys_unread"));
            return true;
        }
        if (!isQueueing()) {
            if (!lastClick->isCoveredByList())
                return false;
            enqueue({.pressedAt = KeyFilter::now(), .click = lastClick});
            return true;
        }
        // An Enter that still waits before "Cancel" pays nothing.
        const bool ends = lastClick->isOnButton("cancelLabel") ||
                          (lastClick->isOnButton("close_label") && isPaused(&Pause::isForField)); // as by Esc
        if (ends || isPaused(&Pause::isForSearch))
            discardQueue();
        // The first click on a screen that is still being filled is no impatience.
        const bool isAlone = queue.empty(),
                   isFirst = isAlone && !ends && OCContainer::isJustOpened(lastClick->target());
        if (isAlone && !isFirst && !isPaused(&Pause::isGlobal))
            return false;
        if ((isAlone && !isFirst && !ends && !lastClick->isOnInput()) || lastClick->isRepeated(isAlone))
            return true;
        // The click says where to go on.
        if (!isAlone && lastClick->isOnInput() && leavesField(queue.back()))
            queue.pop_back();
        enqueue({.pressedAt = KeyFilter::now(), .click = lastClick});
        return true;
    }

    bool interceptRelease(const QMouseEvent &event)
    {
        if (!lastClick)
            return false;
        const bool isKept = interceptedButtons.testFlag(event.button());
        if (event.type() == QEvent::MouseButtonDblClick) {
            lastClick->makeDoubleClick();
            if (isKept && lastClick->opensSelectedItem() && (queue.empty() || queue.back().click != lastClick))
                enqueue({.pressedAt = KeyFilter::now(), .click = lastClick});
            return isKept;
        }
        lastClick->release(event);
        scheduleNext();
        interceptedButtons.setFlag(event.button(), false);
        return isKept;
    }

    // By one of this kind, or any.
    bool isPaused(bool Pause::*kind) const
    {
        return std::ranges::any_of(pauses, [kind](const Pause &pause) {
            return !pause.token.expired() && (!kind || pause.*kind) &&
                   (pause.isGlobal || (pause.form && !Popup::covers(pause.form)));
        });
    }

    // Keys that were pressed before a question stood there.
    void discardCoveredKeys()
    {
        const bool isUnread = focusAtStart ? Popup::covers(focusAtStart) : !queue.empty() && Popup::unreadDuration();
        if (isUnread && !std::ranges::all_of(queue, [](const QueuedInput &deed) { return bool(deed.onDiscarded); }))
            rejectTyping(Language::text("keys_unread"), TypeAhead::shortTypingPause);
        else if (isUnread)
            discardQueue();
    }

    void scheduleNext()
    {
        if (!queue.empty())
            nextTimer.start(0);
    }

    // One at a time, as they would come from the hands: what each brings about is done before the next one.
    void processNext()
    {
        auto *window = QGuiApplication::focusWindow();
        if (!window)
            discardQueue();
        discardCoveredKeys();
        if (isPaused() || queue.empty() || (queue.front().click && queue.front().click->isButtonDown()))
            return;
        const auto deed = queue.front();
        queue.pop_front();
        currentKeyTime = deed.pressedAt;
        if (deed.action) {
            focusGuard.beginUserAction();
            deed.action();
        } else {
            deed.click ? replay(*deed.click) : replay(window, deed);
            // What follows an order is typed for the form that it has opened.
            auto *now = QApplication::focusWidget();
            if ((deed.click || deed.modifiers & (Qt::ALT | Qt::CTRL)) && focusAtStart && Popup::covers(focusAtStart) &&
                !qobject_cast<QAbstractButton *>(now))
                focusAtStart = now;
            if (!deed.click && isPaused())
                discardRepeatedShortcuts();
        }
        scheduleNext();
    }

    // The program is at work on it, as in isAgain().
    void discardRepeatedShortcuts()
    {
        const auto isOther = [](const QueuedInput &deed) { return !isModifier(deed.key); };
        for (auto next = std::ranges::find_if(queue, isOther);
             lastShortcut != QKeyCombination() && next != queue.end() && next->key == lastShortcut.key() &&
             next->modifiers == lastShortcut.keyboardModifiers();
             next = std::ranges::find_if(queue, isOther))
            queue.erase(next);
    }

    void replay(const QueuedClick &click)
    {
        const QScopedValueRollback isAtWork(isReplaying, true);
        if (keyFilter.isBeforeFormShown(click.target(), currentKeyTime))
            return rejectTyping(Language::text("keys_too_early"));
        if (click.isTargetUnchanged()) {
            beginUserAction();
            return click.replay();
        }
        const auto name = click.buttonText();
        name.isEmpty() ? rejectTyping(Language::text("click_refused")) : TypeAhead::rejectAction(name);
    }

    void replay(QWindow *window, const QueuedInput &key)
    {
        isReplaying = true;
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease})
            qt_handleKeyEvent(window, type, key.key, key.modifiers, key.text, false, 1);
        isReplaying = false;
    }

    // The key waited, and a form that takes money stands there only since.
    bool isBeforeFormShown() const { return keyFilter.isBeforeFormShown(QApplication::focusWidget(), currentKeyTime); }
    bool isBeforeFormShown(const QKeyEvent &key) const
    {
        const bool goesElsewhere = !(key.modifiers() & Qt::ALT) && (isFunction(key) || key.modifiers() & Qt::CTRL);
        return !goesElsewhere && !isModifier(key.key()) && isBeforeFormShown();
    }

    // What was refused before, and said about it, is over.
    void beginUserAction()
    {
        keyFilter.stopRejecting();
        focusGuard.beginUserAction();
    }

    bool isFromScanner(const QKeyEvent &key)
    {
        if (scanDetector.detectCode(key) && withdrawScannedDigits())
            scanDetector.startCapture();
        return scanDetector.isCapturing();
    }

    bool withdrawScannedDigits()
    {
        const auto before = scanDetector.digits().chopped(1);
        // What the scanner typed just before them, such as the Enter of another code, stays.
        auto first = queue.end();
        for (auto digit = before.crbegin(); digit != before.crend() && first != queue.begin(); ++digit, --first)
            if (std::prev(first)->text != *digit || std::prev(first)->pressedAt < scanDetector.startTime())
                break;
        const bool allWait = queue.end() - first == before.size();
        if (!allWait && !rejectsCode(QApplication::focusWidget()))
            return false;
        queue.erase(first, queue.end());
        if (!allWait)
            scanDetector.restoreField();
        return true;
    }

    // Where a code would be taken for something else, or belongs to the field beside it.
    bool rejectsCode(const QWidget *field) const
    {
        return keyFilter.isAmountField(field) || scanDetector.isScanField(field);
    }

    void enterCode(const QString &code)
    {
        const QPointer<QWidget> now = QApplication::focusWidget();
        if (!rejectsCode(now)) {
            for (auto digit = code.rbegin(); digit != code.rend(); ++digit)
                queue.push_front({digit->unicode(), {}, *digit, currentKeyTime, {}});
            return scheduleNext();
        }
        // What stands in a cell by now goes with its field.
        const auto *table = Control::tableOf(now);
        if (table)
            Q_EMIT table->itemDelegate()->closeEditor(now, QAbstractItemDelegate::RevertModelCache);
        else
            now->clearFocus(); // a way to pay that is left shows what it asks for
        if (scanDetector.enterCode(code))
            return;
        if (now && !table)
            now->setFocus(Qt::OtherFocusReason);
        rejectTyping(Language::text("scan_no_amount"));
    }

    std::deque<QueuedInput> queue;
    QPointer<QWidget> focusAtStart; // the focus when the first of them came
    std::vector<Pause> pauses;
    QTimer nextTimer;
    QKeyCombination lastShortcut; // the short key that was pressed last
    bool isReplaying = false, ignoresNextKeyPress = false;
    std::shared_ptr<QueuedClick> lastClick; // the last one
    Qt::MouseButtons interceptedButtons;    // from the program, or for later
    bool hasTypedSinceClick = false;        // since
    qint64 currentKeyTime = 0;
    FocusGuard focusGuard;
};

InputQueue &inputQueue()
{
    static auto *hands = new InputQueue; // as long as the program
    return *hands;
}

} // namespace

std::chrono::milliseconds TypeAhead::typingPause{1000};
std::chrono::milliseconds TypeAhead::shortTypingPause{450};

void TypeAhead::start() { inputQueue(); }

std::shared_ptr<void> TypeAhead::pause(QWidget *form, ClickPolicy click)
{
    return inputQueue().pause(form, nullptr, click);
}

std::shared_ptr<void> TypeAhead::pause(QWidget *field, const QKeyEvent &first, ClickPolicy click)
{
    return inputQueue().pause(field, &first, click);
}

void TypeAhead::runInOrder(std::function<void()> act, std::function<void()> forgotten)
{
    inputQueue().runInOrder(std::move(act), std::move(forgotten));
}

bool TypeAhead::isQueueing() { return inputQueue().isQueueing(); }

bool TypeAhead::isPaused() { return inputQueue().isPaused(); }

bool TypeAhead::isTyping(const QLineEdit *field)
{
    return field && field->hasFocus() && field->isModified() &&
           inputQueue().keyFilter.idleTime() < shortTypingPause.count();
}

std::chrono::milliseconds TypeAhead::currentKeyAge() { return std::chrono::milliseconds(inputQueue().currentKeyAge()); }
std::chrono::milliseconds TypeAhead::idleTimeBeforeKey()
{
    return std::chrono::milliseconds(inputQueue().keyFilter.idleTimeBeforeKey());
}

void TypeAhead::discardQueue(QWidget *refused)
{
    if (refused && inputQueue().keyFilter.isAmountField(refused))
        inputQueue().rejectTyping({});
    else if (refused && inputQueue().isTextQueued())
        inputQueue().rejectTyping({}, shortTypingPause); // or half a name would stand there
    else
        inputQueue().discardQueue();
}

void TypeAhead::rejectTyping(const QString &why, std::chrono::milliseconds until)
{
    inputQueue().rejectTyping(why, until);
}

void TypeAhead::rejectAction(const QString &name)
{
    rejectTyping(LanguageUtil::getMessage(Language::text("key_refused"), name));
    inputQueue().keyFilter.invalidateAmount(QApplication::focusWidget());
}

void TypeAhead::protectPaymentForm(QWidget *form) { inputQueue().keyFilter.addPaymentForm(form); }

void TypeAhead::guardAmountField(QWidget *field) { inputQueue().keyFilter.addAmountField(field); }

void TypeAhead::acceptScannedCodes(QLineEdit *field, QWidget *before)
{
    inputQueue().scanDetector.addField(field, before);
}
