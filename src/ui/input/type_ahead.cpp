#include "ui/input/type_ahead.h"

#include "base/text/language.h"
#include "base/user_action.h"
#include "ui/forms/control.h"
#include "ui/input/double_click_filter.h"
#include "ui/input/focus_guard.h"
#include "ui/input/input_method_replay.h"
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
#include <QLoggingCategory>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWindow>

#include <deque>

// Sends a key press to a window as if it came from the keyboard, so that it also triggers shortcuts. Qt has no public
// function for this, but exports this one for its own tests.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow *window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
                                    const QString &text, bool isRepeated, ushort count);
QT_END_NAMESPACE

namespace {

bool isFunctionKey(const QKeyEvent &key) { return key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35; }
bool isTextKey(const QKeyEvent &key) { return !key.text().isEmpty() && key.text()[0].isPrint(); }
bool isTextKeyWithAlt(const QKeyEvent &key) { return key.modifiers() == Qt::AltModifier && isTextKey(key); }
bool isUnidentifiedKey(const QKeyEvent &key) { return key.key() == Qt::Key_unknown && key.text().isEmpty(); }
bool isModifierKey(int key) { return key >= Qt::Key_Shift && key <= Qt::Key_Alt; }
// Whether the key only has an effect on the next one, for example ´ before e.
bool isAccentKey(int key) { return key >= Qt::Key_Multi_key && key <= Qt::Key_Dead_Longsolidusoverlay; }
// Keys from an input method have a native code, but no time. Keys from the keyboard have both, and keys that the
// program sends itself have no native code. Keys that InputMethodReplay has passed come back without time, too.
bool isSentByInputMethod(const QKeyEvent &key) { return key.nativeVirtualKey() != 0 && key.timestamp() == 0; }

Q_LOGGING_CATEGORY(ignoredInputLog, "com.ostrel.IgnoredInput", QtInfoMsg)

// Logs a key press or click that has no effect, to explain reports such as "my click did nothing". Returns true, so
// that an event filter can return the result.
bool logIgnoredInput(const QString &input, const QWidget *widget, const char *reason)
{
    QStringList place;
    if (widget) {
        place << widget->metaObject()->className() << widget->property("key_text").toString();
        if (const auto *container = OCContainer::containerOf(widget))
            place << container->metaObject()->className();
        place.removeAll({});
    }
    qCInfo(ignoredInputLog).noquote().nospace() << input << " (" << place.join(u' ') << "): " << reason;
    return true;
}

// Doesn't log typed text, because it may be a password. A letter with Alt is a shortcut.
bool logIgnoredKey(QKeyCombination key, const QString &text, const char *reason)
{
    const bool isText = !text.isEmpty() && text[0].isPrint() && key.keyboardModifiers() != Qt::AltModifier;
    return logIgnoredInput(isText ? "Text" : QKeySequence(key).toString(), QApplication::focusWidget(), reason);
}
bool logIgnoredKey(const QKeyEvent &key, const char *reason)
{
    return key.isAutoRepeat() || logIgnoredKey(key.keyCombination(), key.text(), reason);
}

// Implements the functions of TypeAhead: queues the user's input while the program is busy, and replays it afterwards.
class InputQueue : public QObject
{
public:
    InputQueue()
        : scanDetector([this](const QString &code) { runAfterQueuedInput([this, code] { enterScannedCode(code); }); })
    {
        replayTimer.setSingleShot(true);
        connect(&replayTimer, &QTimer::timeout, this, [this] { replayNext(); });
        focusChangeTimer.setSingleShot(true);
        connect(qApp, &QGuiApplication::focusObjectChanged, this, [this] { focusChangeTimer.start(0); });
        qApp->installEventFilter(this);
    }

    std::shared_ptr<void> pauseInput(QWidget *form, const QKeyEvent *first, TypeAhead::ClickPolicy click)
    {
        if (first) {
            queueKey(*first);
            // The key is queued now. After a ShortcutOverride event, Qt also sends a KeyPress event for the same key,
            // which has to be ignored.
            ignoresNextKeyPress = first->type() == QEvent::ShortcutOverride;
        }
        const std::shared_ptr<void> token(this, [this](void *) { scheduleNextReplay(); });
        std::erase_if(activePauses, [](const ActivePause &pause) { return pause.token.expired(); });
        activePauses.push_back({token, form, !form, first != nullptr, click == TypeAhead::DiscardKeys});
        return token;
    }

    void runAfterQueuedInput(std::function<void()> action, std::function<void()> onDiscarded = {})
    {
        if (!queuesNewInput()) {
            focusGuard.beginUserAction();
            return action();
        }
        enqueue({.pressTime = KeyFilter::now(), .action = std::move(action), .onDiscarded = std::move(onDiscarded)},
                isReplaying ? queue.begin() : queue.end());
    }

    void discardQueuedInput()
    {
        std::erase_if(activePauses,
                      [](const ActivePause &pause) { return pause.isStartedByField || pause.isEndedByClick; });
        if (queue.empty())
            return;
        for (const auto &input : std::exchange(queue, {})) {
            logDiscardedInput(input);
            if (input.onDiscarded)
                input.onDiscarded();
        }
        // This enables the input method again, but not at once, because the focused widget may be about to be deleted.
        QTimer::singleShot(0, this, [] { requeryInputMethodEnabled(); });
    }

    void passQueuedInputToOpenedForm()
    {
        // If another key has been handled since the request, the user may not be waiting for the form any more.
        if (!UserActionId::current().isLatest())
            return;
        Popup::markFocusedPopupNoticed();
        focusWhenQueueStarted = QApplication::focusWidget();
    }

    bool isTextQueued() const
    {
        return std::ranges::any_of(queue, [](const QueuedInput &input) { return !input.text.isEmpty(); });
    }

    bool queuesNewInput()
    {
        discardKeysIfQuestionOpened();
        return !queue.empty() || isInputPaused();
    }

    bool isInputPaused() const { return isInputPaused(nullptr); }

    bool isLastKeyShortcut() const { return hasTypedSinceClick && lastShortcut != QKeyCombination(); }
    // Unlike isLastKeyShortcut(), also true if the focused field has refused the shortcut before it reached the window.
    // Includes function keys, but not Ctrl with a letter, which usually edits the text of the field.
    bool hasPressedShortcut() const { return hasTypedSinceClick && isShortcutPressed; }

    qint64 currentKeyAge() const { return isReplaying ? KeyFilter::now() - replayedInputTime : 0; }

    void ignoreKeysUntilPause(const QString &message, std::chrono::milliseconds requiredPause = TypeAhead::typingPause)
    {
        for (const auto &input : queue)
            keyFilter.recordIgnoredKey(input.key);
        discardQueuedInput();
        if (!isReplaying)
            keyFilter.recordKeyTime();
        keyFilter.ignoreKeysUntilPause(message, requiredPause);
    }

    // Whether the user is composing a text in the focused field, for example typing the letters of a Chinese name.
    bool isComposingText() const { return composingField && composingField == QApplication::focusWidget(); }

    KeyFilter keyFilter;
    ScanDetector scanDetector;
    QPointer<QAbstractButton> buttonThatIgnoredEnter; // see pressButtonAgainBeforeText()

protected:
    // Receives all events of the application. Returns true for input that is queued or discarded, so that Qt doesn't
    // deliver it.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        const bool isNewInput = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::ShortcutOverride;
        if (isNewInput && object->isWindowType() && std::exchange(isComposedTextCancelled, false))
            QGuiApplication::inputMethod()->reset(); // otherwise, Qt may commit the cancelled text later
        switch (event->type()) {
        case QEvent::FocusOut:
            return focusGuard.revertUnwantedFocusChange(static_cast<QWidget *>(object));
        case QEvent::MouseButtonPress:
            if (object->isWindowType()) {
                const auto &press = *static_cast<QMouseEvent *>(event);
                undeliveredMousePresses.setFlag(press.button(), interceptClick(press));
                if (undeliveredMousePresses.testFlag(press.button()))
                    return true;
            }
            keyFilter.forgetFieldWhereTypingStarted();
            buttonThatIgnoredEnter = nullptr;
            if (object->isWindowType() || !UserActionId::isHandlingInput())
                beginUserActionAndAcceptKeys();
            Popup::markFocusedPopupNoticed();
            return false;
        case QEvent::MouseMove:
            return undeliveredMousePresses && object->isWindowType();
        case QEvent::KeyRelease:
            if (isSentByInputMethod(*static_cast<QKeyEvent *>(event)))
                inputMethod.recordReturnedRelease(*static_cast<QKeyEvent *>(event));
            UserActionId::restoreActionOnKeyOrMouseRelease();
            return false;
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
            if (object->isWindowType() && interceptReleaseOrDoubleClick(*static_cast<QMouseEvent *>(event)))
                return true;
            [[fallthrough]];
        case QEvent::Wheel:
            UserActionId::restoreActionOnKeyOrMouseRelease();
            return false;
        case QEvent::Shortcut:
            keyFilter.recordKeyTime();
            ignoredClickTime = 0;
            buttonThatIgnoredEnter = nullptr;
            return false;
        case QEvent::Show:
            keyFilter.updateFormDisplayTime(object);
            DoubleClickFilter::recordWidgetShown(object);
            return false;
        case QEvent::InputMethodQuery:
            return disableInputMethodWhileKeysAreQueued(*static_cast<QInputMethodQueryEvent *>(event));
        case QEvent::InputMethod:
            return trackComposedText(object, *static_cast<QInputMethodEvent *>(event)) ||
                   interceptComposedText(*static_cast<QInputMethodEvent *>(event));
        case QEvent::ShortcutOverride:
            // A key from the input method triggers a shortcut only when interceptKey() sends it again.
            if (!isSentByInputMethod(*static_cast<QKeyEvent *>(event)) &&
                checkShortcutAllowed(object, *static_cast<QKeyEvent *>(event)))
                return false;
            event->accept(); // Qt then sends the key as a KeyPress event, instead of triggering a shortcut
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
        qint64 pressTime = 0;
        std::function<void()> action{};       // set if this is an action, not a key
        std::function<void()> onDiscarded{};  // called if the action is discarded
        std::shared_ptr<QueuedClick> click{}; // set if this is a click, not a key
        std::shared_ptr<QKeyEvent> event{};   // set if this is a key from the keyboard
    };
    static void logDiscardedInput(const QueuedInput &input)
    {
        constexpr auto reason = "discarded while it was queued";
        if (input.click)
            logIgnoredInput("Click", input.click->target(), reason);
        else if (input.action)
            logIgnoredInput(input.text.isEmpty() ? "Action" : "Text", QApplication::focusWidget(), reason);
        else
            logIgnoredKey(QKeyCombination(input.modifiers, Qt::Key(input.key)), input.text, reason);
    }
    // Whether an input method may need the key to compose a text.
    static bool isComposable(const QueuedInput &input)
    {
        const bool isText = !input.text.isEmpty() && input.text[0].isPrint();
        return input.event && !(input.modifiers & (Qt::ALT | Qt::CTRL)) &&
               (isText || isAccentKey(input.key) || input.key == Qt::Key_Backspace);
    }
    static bool leavesField(const QueuedInput &input)
    {
        return input.key == Qt::Key_Tab || input.key == Qt::Key_Backtab;
    }
    struct ActivePause
    {
        std::weak_ptr<void> token;
        QPointer<QWidget> form;
        bool isForAllForms, isStartedByField, isEndedByClick;
    };

    // Returns whether the key may trigger a shortcut now. Called for each key press, because Qt sends a
    // ShortcutOverride event first.
    bool checkShortcutAllowed(const QObject *object, const QKeyEvent &key)
    {
        if (!isReplaying && !isUnidentifiedKey(key) && !isModifierKey(key.key())) {
            hasTypedSinceClick = true;
            composingField = nullptr; // the input method keeps all keys for itself while the user is composing
        }
        if (isTextKey(key) && !isTextKeyWithAlt(key) && key.key() != Qt::Key_Space && !keyFilter.isIgnoringKeys())
            Popup::closeFocusedPostponableQuestion();
        // queuesNewInput() comes first: if it discards the queued keys, this key is ignored with them. Otherwise, "176"
        // would become "76".
        const bool isAllowed =
            isReplaying ? !wasPressedBeforeFormShown(key)
                        : !queuesNewInput() && !keyFilter.ignoresKey(key) && !keyFilter.isFocusedPopupUnread();
        if (isAllowed)
            rememberLastShortcut(object, key);
        return isAllowed;
    }

    bool interceptKey(QObject *object, const QKeyEvent &key)
    {
        if (std::exchange(ignoresNextKeyPress, false))
            return true;
        // Korean input methods send keys such as Enter directly to the focused widget, after the composed text. Like
        // other keys, they have to go through the window. Otherwise, they would overtake queued text, or miss the cell
        // editor that has just received the focus.
        if (isSentByInputMethod(key)) {
            const QScopedValueRollback whileReplaying(isReplaying, isHandlingQueuedInput());
            qt_handleKeyEvent(QGuiApplication::focusWindow(), key.type(), key.key(), key.modifiers(), key.text(),
                              key.isAutoRepeat(), 1);
            return true;
        }
        // If the user presses Enter in the list of a combo box, Qt sends the key once more to the window of the list,
        // which is already closed.
        if (object->isWindowType() && !static_cast<QWindow *>(object)->isVisible())
            return false;
        // Qt sends a new key press to the window first, and then to the focused widget. Only the first event decides
        // whether the key is queued.
        if (!isReplaying && object->isWindowType() && interceptNewKey(key))
            return true;
        // If Tab is still about to open the next step, the step opens before the next key: see
        // moveFocusAfterFocusChange(). If the program now has to wait for the step, the replayed key waits, too.
        if (isReplaying && object->isWindowType() && isInputPaused()) {
            queueKey(key);
            return true;
        }
        if (object->isWindowType() && pressButtonAgainBeforeText(key))
            return true;
        if (isReplaying && wasPressedBeforeFormShown(key)) {
            keyFilter.recordIgnoredKey(key.key());
            ignoreKeysUntilPause(Language::text("keys_too_early"));
            return logIgnoredKey(key, "pressed before the payment form was displayed");
        }
        if (!UserActionId::isHandlingInput() && !isUnidentifiedKey(key) && !isModifierKey(key.key()))
            beginUserActionAndAcceptKeys();
        if (isFunctionKey(key) || isTextKeyWithAlt(key) || key.modifiers() & Qt::ControlModifier) {
            const auto action = disabledShortcutActionName(key.keyCombination());
            if (!action.isNull() && !key.isAutoRepeat())
                TypeAhead::reportUnavailableAction(action);
            // If Alt+letter isn't a shortcut here, the letter must not appear in a text field.
            if (!action.isNull() || isTextKeyWithAlt(key))
                return logIgnoredKey(key, "no such action is available");
        }
        return object == QApplication::focusWidget() &&
               keyFilter.isTextFromOtherField(object, key, isReplaying ? replayedInputTime : KeyFilter::now()) &&
               logIgnoredKey(key, "the user began to type in another field");
    }

    bool interceptNewKey(const QKeyEvent &key)
    {
        if (captureScannerKey(key))
            return true;
        if (keyFilter.filterKeyPress(key))
            return logIgnoredKey(key, "keys are ignored until the user pauses");
        if (keyFilter.wasPopupUnreadBeforeKey()) {
            if (!isUnidentifiedKey(key) && !isModifierKey(key.key())) {
                keyFilter.recordIgnoredKey(key.key());
                ignoreKeysUntilPause(Language::text("keys_unread"), TypeAhead::screenReadingPause);
            }
            return logIgnoredKey(key, "a popup has just opened");
        }
        if (const auto message = keyFilter.takeMessageToRepeat(key); !message.isEmpty()) {
            ignoreKeysUntilPause(message, TypeAhead::screenReadingPause);
            return logIgnoredKey(key, "the payment form has ignored earlier keys");
        }
        if (isFunctionKey(key) || key.modifiers() & (Qt::ALT | Qt::CTRL))
            ignoredClickTime = 0; // the next keys are meant for what the shortcut opens
        if (ignoredClickTime && !key.text().isEmpty() &&
            KeyFilter::now() - std::exchange(ignoredClickTime, 0) < TypeAhead::typingPause.count()) {
            reportIgnoredClick(*lastClick);
            return logIgnoredKey(key, "the click before it was ignored");
        }
        if (!queuesNewInput()) {
            if (!hasBypassedInputMethod(key))
                return false;
            queueKey(key);
            scheduleNextReplay();
            return true;
        }
        if (key.key() == Qt::Key_Escape && isInputPaused(&ActivePause::isStartedByField))
            discardQueuedInput();
        else if (!key.isAutoRepeat() && !isSameShortcutPressedAgain(key) && !isUnidentifiedKey(key))
            queueKey(key);
        else
            logIgnoredKey(key, "repeated while the program is busy");
        return true;
    }

    // Presses a button that has just ignored Enter as an accidental repetition, if the key begins a text. The user then
    // meant to open the button's form again, so the key is queued for the form. If they pressed Tab before the text, to
    // skip fields of the form, Tab has moved the focus to other buttons instead. So each Tab is repeated in the form.
    // Tab without a text doesn't open the form, because the user may be on their way to another button.
    bool pressButtonAgainBeforeText(const QKeyEvent &key)
    {
        if (isModifierKey(key.key()) || isUnidentifiedKey(key))
            return false;
        const bool continuesTyping = buttonThatIgnoredEnter && !Popup::isCoveredByModalPopup(buttonThatIgnoredEnter) &&
                                     !(key.modifiers() & (Qt::ALT | Qt::CTRL)) &&
                                     keyFilter.idleTimeBeforeKey() < TypeAhead::typingPause.count() &&
                                     qobject_cast<QAbstractButton *>(QApplication::focusWidget());
        if (continuesTyping && key.key() == Qt::Key_Tab) {
            ++tabCountAfterIgnoredEnter;
            return false;
        }
        const auto button = std::exchange(buttonThatIgnoredEnter, nullptr);
        const int tabCount = std::exchange(tabCountAfterIgnoredEnter, 0);
        if (!continuesTyping || !isTextKey(key) || key.key() == Qt::Key_Space) // Space presses the focused button
            return false;
        button->setFocus();
        button->click();
        for (int i = 0; i < tabCount; ++i)
            queueKey({QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier, "\t"});
        queueKey(key);
        scheduleNextReplay();
        return true;
    }

    // If the program was busy, Qt reads several keys at once. If the first one moves the focus, the input method hasn't
    // received the next ones for the new field, so they have to go through the queue.
    bool hasBypassedInputMethod(const QKeyEvent &key) const
    {
        return focusChangeTimer.isActive() && (isTextKey(key) || isAccentKey(key.key())) && key.nativeVirtualKey() &&
               !key.isAutoRepeat();
    }

    // Keeps track of the text that the user is composing. If they click another field meanwhile, Qt commits the text to
    // the previous field. Some input methods then commit it again, to the clicked field. Returns true for this second
    // event, which has to be ignored.
    bool trackComposedText(const QObject *object, const QInputMethodEvent &event)
    {
        if (object != QApplication::focusWidget()) // a grid also sends the event to its editor
            return false;
        const auto text = event.commitString(), previousPreedit = std::exchange(preedit, event.preeditString());
        composingField = preedit.isEmpty() ? nullptr : QApplication::focusWidget();
        if (!preedit.isEmpty())
            textCommittedByClick.clear();
        const bool isText = !text.isEmpty() || !preedit.isEmpty();
        isComposedTextCancelled = !isText && (isComposedTextCancelled || !previousPreedit.isEmpty());
        const bool isCommittedByClick = text == previousPreedit && UserActionId::isHandlingInput();
        return !text.isEmpty() && text == std::exchange(textCommittedByClick, isCommittedByClick ? text : QString());
    }

    // Completes the text that the user is composing before they click. Otherwise, it could get into the clicked field
    // if the program is busy, or be replaced by the next syllable if they click the same field.
    void commitComposedText()
    {
        const auto text = preedit;
        composingField = nullptr;
        // A suggestion replaces the text. If the text was completed first, the list would scroll, and the user would
        // click another row.
        if (!lastClick->isOnSuggestion()) {
            QGuiApplication::inputMethod()->commit();
            if (!preedit.isEmpty())
                return QGuiApplication::inputMethod()->reset(); // with fcitx, only this function commits the text
        }
        textCommittedByClick = text;
    }

    // Whether the input method needs more keys to complete the text that the user is composing.
    bool isTextIncomplete() const
    {
        const bool isBeingCompleted = inputMethod.isWaitingForReply() && inputMethod.isLastKeyEndOfText();
        return isComposingText() && !isBeingCompleted;
    }

    // While keys are in the queue, new keys have to follow them there, instead of going to the input method first.
    bool disableInputMethodWhileKeysAreQueued(QInputMethodQueryEvent &query) const
    {
        // Some input methods also ask for the hints, which don't matter if the answer is no.
        const bool isOtherQuery = query.queries() & ~(Qt::ImEnabled | Qt::ImHints);
        if (isOtherQuery || !(query.queries() & Qt::ImEnabled))
            return false;
        const auto isKey = [](const QueuedInput &input) { return input.key && !isModifierKey(input.key); };
        if (isPassingText || isTextIncomplete() || std::ranges::none_of(queue, isKey))
            return false;
        query.setValue(Qt::ImEnabled, false);
        return true;
    }

    // Makes Qt ask again whether the input method is enabled, which calls disableInputMethodWhileKeysAreQueued().
    static void requeryInputMethodEnabled() { QGuiApplication::inputMethod()->update(Qt::ImEnabled); }

    // Handles text from an input method, such as Chinese or letters with accents. It arrives without key presses.
    // Returns true if it is queued or discarded.
    bool interceptComposedText(const QInputMethodEvent &composed)
    {
        const auto text = composed.commitString();
        if (text.isEmpty() && composed.preeditString().isEmpty())
            return false;
        const bool isTooSoon =
            !isHandlingQueuedInput() && !keyFilter.isIgnoringKeys() && keyFilter.isFocusedPopupUnread();
        if (isHandlingQueuedInput() ? !wasPressedBeforeFormShown()
                                    : !queuesNewInput() && !keyFilter.isIgnoringKeys() && !isTooSoon) {
            beginUserActionAndAcceptKeys();
            keyFilter.recordKeyTime();
            return false;
        }
        if (isTooSoon || keyFilter.isIgnoringKeys())
            logIgnoredInput("Text", QApplication::focusWidget(),
                            isTooSoon ? "a popup has just opened" : "keys are ignored until the user pauses");
        if (isTooSoon)
            ignoreKeysUntilPause(Language::text("keys_unread"), TypeAhead::screenReadingPause);
        else if (keyFilter.isIgnoringKeys())
            keyFilter.recordKeyTime(); // keys are ignored until the user pauses, and they are still typing
        else if (!isHandlingQueuedInput())
            // Text that isn't complete yet has no effect later, because the input method sends it again. It is only
            // queued for isTextQueued().
            enqueue({.text = text + composed.preeditString(), .pressTime = KeyFilter::now(), .action = [this, text] {
                         if (!text.isEmpty())
                             sendComposedText(text);
                     }});
        return true;
    }

    void sendComposedText(const QString &text)
    {
        QInputMethodEvent event;
        event.setCommitString(text);
        // This text comes from the queue, so trackComposedText() has to ignore it.
        const QScopedValueRollback keepPreedit(preedit, {}), keepCommitted(textCommittedByClick, {});
        const QScopedValueRollback keepCancelled(isComposedTextCancelled);
        const QScopedValueRollback keepField(composingField);
        isReplaying = true;
        if (auto *field = QApplication::focusWidget())
            QCoreApplication::sendEvent(field, &event);
        isReplaying = false;
    }

    // Remembers the last shortcut, to recognize repetitions. Qt passes the event from the focused field up to the
    // top-level widget, and the shortcut counts only when it arrives there. Before that, the field may queue the key
    // until the server has validated the field's text.
    void rememberLastShortcut(const QObject *object, const QKeyEvent &key)
    {
        if (isModifierKey(key.key()) || isUnidentifiedKey(key))
            return;
        if (object->isWindowType()) { // true only for the first event of a key press
            beginUserActionAndAcceptKeys();
            isShortcutPressed = isFunctionKey(key) || isTextKeyWithAlt(key);
        }
        const bool hasReachedWindow = object->isWidgetType() && static_cast<const QWidget *>(object)->isWindow();
        lastShortcut =
            hasReachedWindow && key.modifiers() & (Qt::ALT | Qt::CTRL) ? key.keyCombination() : QKeyCombination();
    }

    // Whether the user has pressed the same shortcut again while the program is still handling it. The repetition is
    // ignored, because it isn't meant for the screen that opens next.
    bool isSameShortcutPressedAgain(const QKeyEvent &key) const
    {
        return lastShortcut != QKeyCombination() && key.keyCombination() == lastShortcut &&
               std::all_of(queue.begin(), queue.end(),
                           [](const QueuedInput &other) { return isModifierKey(other.key); });
    }

    void queueKey(const QKeyEvent &key)
    {
        QueuedInput input{key.key(), key.modifiers(), key.text(), KeyFilter::now()};
        if (isReplaying) {
            // The key has to wait again, so it goes back to the beginning of the queue. The input method may return
            // several keys, which stay in their order.
            input.pressTime = replayedInputTime;
            input.event = replayedKey;
            return enqueue(input, queue.begin() + std::min(requeuedKeyCount++, queue.size()));
        }
        const bool isFromKeyboard = key.nativeVirtualKey() != 0;
        if (!isFromKeyboard)
            return enqueue(input);
        input.event.reset(key.clone());
        // A slow input method may return a key after the next one has arrived.
        const auto isLater = [&key](const QueuedInput &other) {
            return other.event && other.event->timestamp() > key.timestamp();
        };
        enqueue(input, std::ranges::find_if(queue, isLater));
    }

    void enqueue(const QueuedInput &input) { enqueue(input, queue.end()); }
    void enqueue(const QueuedInput &input, std::deque<QueuedInput>::iterator before)
    {
        if (queue.empty())
            focusWhenQueueStarted = QApplication::focusWidget();
        queue.insert(before, input);
        requeryInputMethodEnabled();
    }

    // Returns true if the mouse press is queued or discarded. It is queued if earlier input is still in the queue. It
    // is discarded if it only repeats the previous click, or if the user clicks impatiently while the program is busy.
    bool interceptClick(const QMouseEvent &press)
    {
        if (lastClick && lastClick->isMouseButtonStillDown())
            lastClick->recordRelease(
                press); // the user has pressed a second mouse button before releasing the first one
        const auto willClose = [this](const DropDown &list) {
            return std::ranges::any_of(queue, [&list](const QueuedInput &input) {
                const auto *clickedField = input.click ? input.click->findWidgetToFocus() : nullptr;
                return leavesField(input) || (clickedField && !list.isInsideFieldOrPanel(clickedField));
            });
        };
        lastClick = std::make_shared<QueuedClick>(
            press, std::exchange(hasTypedSinceClick, false) ? nullptr : lastClick.get(), willClose);
        if (!preedit.isEmpty() && !lastClick->isExemptFromQueue())
            commitComposedText();
        ignoredClickTime = 0;
        const auto ignoreClick = [this](const char *reason) {
            return logIgnoredInput("Click", lastClick->target(), reason);
        };
        if (!DoubleClickFilter::acceptsPress(press))
            return ignoreClick("second press of a double click, or the button has just changed");
        if (lastClick->isExemptFromQueue())
            return false;
        // Whether the user clicks the same button again right after the payment form has asked for another amount. They
        // can't have read that amount yet. The button may even return money now instead of taking it.
        const bool isUnread =
            lastClick->isOnLastClickedButton() &&
            keyFilter.wasPressedBeforeFormShown(lastClick->target(), KeyFilter::now() - TypeAhead::typingPause.count());
        if (isUnread) {
            keyFilter.protectPaymentFormFromEarlierKeys(
                lastClick->target()); // the button works again after a pause without clicks
            ignoreKeysUntilPause(Language::text("keys_unread"));
            return ignoreClick("the payment form has just asked for another amount");
        }
        if (const auto since = Popup::timeSinceUnnoticedPopupOpened();
            since && *since < TypeAhead::typingPause && Popup::isOutsideUnnoticedModalPopup(lastClick->target())) {
            ignoreKeysUntilPause(Language::text("keys_unread"));
            return ignoreClick("a popup has just opened");
        }
        if (!queuesNewInput()) {
            // The user hasn't noticed that a popup covers what they clicked. So the text that they type next isn't
            // meant for the amount in the popup.
            if (keyFilter.isAmountField(QApplication::focusWidget()) && Popup::isDimmedBackground(lastClick->target()))
                ignoredClickTime = KeyFilter::now();
            if (!lastClick->isCoveredByList())
                return false;
            enqueue({.pressTime = KeyFilter::now(), .click = lastClick});
            return true;
        }
        // A click on "Cancel" discards the queue. Otherwise, a queued Enter might still confirm a payment.
        const bool isDiscarding =
            lastClick->isOnButtonWithTextKey("cancelLabel") ||
            // "Close" does the same as Esc: it discards the queue only if a field has paused the input.
            (lastClick->isOnButtonWithTextKey("close_label") && isInputPaused(&ActivePause::isStartedByField));
        if (isDiscarding || isInputPaused(&ActivePause::isEndedByClick))
            discardQueuedInput();
        // The first click on a screen that is still loading isn't an impatient one, so it is queued.
        const bool isQueueEmpty = queue.empty(),
                   isFirst =
                       isQueueEmpty && !isDiscarding && OCContainer::hasOpenedSinceLastUserAction(lastClick->target());
        if (isQueueEmpty && !isFirst && !isInputPaused(&ActivePause::isForAllForms))
            return false;
        const bool isImpatient = isQueueEmpty && !isFirst && !isDiscarding && !lastClick->isOnInput();
        if (isImpatient && !lastClick->isOnLastClickedButton())
            ignoredClickTime = KeyFilter::now();
        if (isImpatient || lastClick->isRedundantRepetition(isQueueEmpty))
            // A second press on a row isn't logged, because a double click still opens the row.
            return lastClick->opensSelectedItem() || ignoreClick("the program is busy with the previous one");
        // If the last queued key is Tab, it is removed, because the click chooses the next field instead.
        if (!isQueueEmpty && lastClick->isOnInput() && leavesField(queue.back()))
            queue.pop_back();
        enqueue({.pressTime = KeyFilter::now(), .click = lastClick});
        return true;
    }

    bool interceptReleaseOrDoubleClick(const QMouseEvent &event)
    {
        if (!lastClick)
            return false;
        const bool isPressUndelivered = undeliveredMousePresses.testFlag(event.button());
        if (event.type() == QEvent::MouseButtonDblClick) {
            lastClick->markAsDoubleClick();
            if (isPressUndelivered && lastClick->opensSelectedItem() &&
                (queue.empty() || queue.back().click != lastClick))
                enqueue({.pressTime = KeyFilter::now(), .click = lastClick});
            return isPressUndelivered;
        }
        lastClick->recordRelease(event);
        scheduleNextReplay();
        undeliveredMousePresses.setFlag(event.button(), false);
        return isPressUndelivered;
    }

    // Whether a pause is active for which the member `kind` is true. If `kind` is null, any pause counts.
    bool isInputPaused(bool ActivePause::*kind) const
    {
        return std::ranges::any_of(activePauses, [kind](const ActivePause &pause) {
            return !pause.token.expired() && (!kind || pause.*kind) &&
                   (pause.isForAllForms || (pause.form && !Popup::isCoveredByModalPopup(pause.form)));
        });
    }

    // Discards queued keys if a question has appeared above their form, because they weren't meant as an answer.
    void discardKeysIfQuestionOpened()
    {
        const bool isUnread = focusWhenQueueStarted ? Popup::isCoveredByModalPopup(focusWhenQueueStarted)
                                                    : !queue.empty() && Popup::timeSinceUnnoticedPopupOpened();
        if (isUnread && !std::ranges::all_of(queue, [](const QueuedInput &input) { return bool(input.onDiscarded); }))
            ignoreKeysUntilPause(Language::text("keys_unread"), TypeAhead::screenReadingPause);
        else if (isUnread)
            discardQueuedInput();
    }

    void scheduleNextReplay()
    {
        if (!queue.empty())
            replayTimer.start(0);
    }

    // Replays the first input in the queue. The next one follows later, when all effects of this one are complete.
    void replayNext()
    {
        auto *window = QGuiApplication::focusWindow();
        if (!window)
            discardQueuedInput();
        discardKeysIfQuestionOpened();
        if (isInputPaused() || queue.empty() || (queue.front().click && queue.front().click->isMouseButtonStillDown()))
            return;
        if (inputMethod.isWaitingForReply() && !isTextIncomplete())
            return replayTimer.start(5);
        replayedInputTime = queue.front().pressTime;
        requeuedKeyCount = 0;
        if (passTextToInputMethod())
            return scheduleNextReplay();
        // A click ends the text that the user is composing, as it does when the program isn't busy.
        if (isComposingText() && queue.front().click) {
            if (inputMethod.isWaitingForReply())
                return replayTimer.start(5);
            const QScopedValueRollback whileReplaying(isReplaying, true);
            commitComposedText();
        }
        // A key may move the focus. If the user is composing a text, Qt would then commit it too early, for example
        // "zh" instead of 张.
        if (isComposingText() && !queue.front().action && !isModifierKey(queue.front().key))
            return replayTimer.start(20);
        const auto input = queue.front();
        queue.pop_front();
        replayedKey = input.event;
        if (input.action) {
            focusGuard.beginUserAction();
            input.action();
        } else {
            // If a click, a shortcut, Enter in a list or pressButtonAgainBeforeText() has opened a form, the following
            // keys in the queue are meant for that form.
            const bool canOpenForm = input.click || input.modifiers & (Qt::ALT | Qt::CTRL) || buttonThatIgnoredEnter ||
                                     qobject_cast<QAbstractItemView *>(QApplication::focusWidget());
            input.click ? replay(*input.click) : replay(window, input);
            auto *focused = QApplication::focusWidget();
            if (canOpenForm && focusWhenQueueStarted && Popup::isCoveredByModalPopup(focusWhenQueueStarted) &&
                !qobject_cast<QAbstractButton *>(focused))
                focusWhenQueueStarted = focused;
            if (!input.click && isInputPaused())
                discardRepeatedShortcuts();
        }
        requeryInputMethodEnabled();
        scheduleNextReplay();
    }

    // Removes repetitions of the current shortcut from the queue: see isSameShortcutPressedAgain().
    void discardRepeatedShortcuts()
    {
        const auto isNoModifierKey = [](const QueuedInput &input) { return !isModifierKey(input.key); };
        for (auto next = std::ranges::find_if(queue, isNoModifierKey);
             lastShortcut != QKeyCombination() && next != queue.end() && next->key == lastShortcut.key() &&
             next->modifiers == lastShortcut.keyboardModifiers();
             next = std::ranges::find_if(queue, isNoModifierKey)) {
            logDiscardedInput(*next);
            queue.erase(next);
        }
    }

    void replay(const QueuedClick &click)
    {
        const QScopedValueRollback whileReplaying(isReplaying, true);
        if (keyFilter.wasPressedBeforeFormShown(click.target(), replayedInputTime)) {
            logIgnoredInput("Click", click.target(), "pressed before the payment form was displayed");
            return ignoreKeysUntilPause(Language::text("keys_too_early"));
        }
        if (click.isTargetUnchanged()) {
            beginUserActionAndAcceptKeys();
            return click.replay();
        }
        logIgnoredInput("Click", click.target(), "its target has changed since");
        reportIgnoredClick(click);
    }

    // Tells the user that the click had no effect, and ignores the keys that follow.
    void reportIgnoredClick(const QueuedClick &click)
    {
        const auto buttonText = click.buttonText();
        buttonText.isEmpty() ? ignoreKeysUntilPause(Language::text("click_refused"))
                             : TypeAhead::reportUnavailableAction(buttonText);
    }

    void replay(QWindow *window, const QueuedInput &key)
    {
        isReplaying = true;
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease})
            qt_handleKeyEvent(window, type, key.key, key.modifiers, key.text, false, 1);
        isReplaying = false;
    }

    // Whether the key or text that has just arrived from the input method was queued before.
    bool isHandlingQueuedInput() const { return isReplaying || inputMethod.isWaitingForReply(); }

    // Passes the next text in the queue to the input method. Returns false if the input method doesn't take the next
    // key, which is then replayed as usual.
    bool passTextToInputMethod()
    {
        const bool isText = isComposable(queue.front());
        // For example, Enter or Backspace while the user is composing a text.
        const bool mayEndText = isComposingText() && queue.front().event && !isModifierKey(queue.front().key);
        if ((!isText && !mayEndText) || wasPressedBeforeFormShown())
            return false;
        replayedKey = nullptr; // if the input method returns a key, it doesn't need it again
        isPassingText = true;
        requeryInputMethodEnabled();
        const bool isAccepted = passKeyToInputMethod();
        // The whole text is passed at once, so that no new key can overtake it.
        bool isLastKeyAccepted = isAccepted && isText;
        while (isLastKeyAccepted && !queue.empty() && isComposable(queue.front()))
            isLastKeyAccepted = passKeyToInputMethod();
        if (isAccepted)
            inputMethod.passLastKeyRelease();
        isPassingText = false;
        requeryInputMethodEnabled();
        return isAccepted;
    }
    bool passKeyToInputMethod()
    {
        // The key is removed first, because the input method may reply during this call.
        const auto next = queue.front();
        queue.pop_front();
        if (inputMethod.passKeyPress(next.event))
            return true;
        queue.push_front(next);
        return false;
    }

    // Whether the key was queued before the payment form was displayed.
    bool wasPressedBeforeFormShown() const
    {
        return keyFilter.wasPressedBeforeFormShown(QApplication::focusWidget(), replayedInputTime);
    }
    bool wasPressedBeforeFormShown(const QKeyEvent &key) const
    {
        const bool isForOtherWidget =
            !(key.modifiers() & Qt::ALT) && (isFunctionKey(key) || key.modifiers() & Qt::CTRL);
        return !isForOtherWidget && !isModifierKey(key.key()) && wasPressedBeforeFormShown();
    }

    // Called when the user starts a new action. Keys are accepted again, and the message that they were ignored
    // disappears.
    void beginUserActionAndAcceptKeys()
    {
        keyFilter.stopIgnoringKeys();
        focusGuard.beginUserAction();
    }

    bool captureScannerKey(const QKeyEvent &key)
    {
        if (scanDetector.detectCode(key) && removeScannedDigits())
            scanDetector.startInterceptingDigits();
        return scanDetector.continueInterceptingIfStarted();
    }

    bool removeScannedDigits()
    {
        const auto earlierDigits = scanDetector.scannedDigits().chopped(1);
        // Finds the digits of this code at the end of the queue. Other keys before them stay there, such as the Enter
        // after a previous code.
        auto firstQueuedDigit = queue.end();
        for (auto digit = earlierDigits.crbegin(); digit != earlierDigits.crend() && firstQueuedDigit != queue.begin();
             ++digit, --firstQueuedDigit)
            if (std::prev(firstQueuedDigit)->text != *digit ||
                std::prev(firstQueuedDigit)->pressTime < scanDetector.startTime())
                break;
        const bool areAllQueued = queue.end() - firstQueuedDigit == earlierDigits.size();
        if (!areAllQueued && !fieldRejectsScannedCode(QApplication::focusWidget()))
            return false;
        queue.erase(firstQueuedDigit, queue.end());
        if (!areAllQueued)
            scanDetector.restoreTextBeforeScan();
        return true;
    }

    // Whether a scanned code must not be typed into this field. True for a field for amounts. Also true for a
    // registered code field and its selector, because the code then replaces the whole text of the code field.
    bool fieldRejectsScannedCode(const QWidget *field) const
    {
        return keyFilter.isAmountField(field) || scanDetector.isCodeFieldOrItsSelector(field);
    }

    void enterScannedCode(const QString &code)
    {
        buttonThatIgnoredEnter = nullptr; // a scan doesn't mean that the user goes on typing
        const QPointer<QWidget> field = QApplication::focusWidget();
        if (!fieldRejectsScannedCode(field)) {
            for (auto digit = code.rbegin(); digit != code.rend(); ++digit)
                queue.push_front({digit->unicode(), {}, *digit, replayedInputTime, {}});
            return scheduleNextReplay();
        }
        // If the focus is in the editor of a table cell, the editor is closed without saving its text.
        const auto *table = Control::tableOfCellEditor(field);
        if (table)
            Q_EMIT table->itemDelegate()->closeEditor(field, QAbstractItemDelegate::RevertModelCache);
        else
            // The field for codes may still be hidden. For example, the list of payment methods shows it only when the
            // list loses the focus.
            field->clearFocus();
        if (scanDetector.enterCodeInRegisteredField(code))
            return;
        if (field && !table)
            field->setFocus(Qt::OtherFocusReason);
        ignoreKeysUntilPause(Language::text("scan_no_amount"));
    }

    std::deque<QueuedInput> queue;
    QPointer<QWidget> focusWhenQueueStarted; // the focus when the first input was queued
    std::vector<ActivePause> activePauses;
    QTimer replayTimer;
    QTimer focusChangeTimer; // active until Qt has delivered the keys that it had read before the focus changed
    QKeyCombination lastShortcut;
    bool isShortcutPressed = false; // see hasPressedShortcut()
    bool isReplaying = false, ignoresNextKeyPress = false;
    std::shared_ptr<QueuedClick> lastClick;
    Qt::MouseButtons undeliveredMousePresses; // mouse buttons whose press was queued or discarded
    // When the user clicked while the program was busy, or on the dimmed area around a form that asks for an amount; 0
    // if the last click wasn't ignored. Keys that follow at once were meant for what the click would have opened.
    qint64 ignoredClickTime = 0;
    bool hasTypedSinceClick = false, isComposedTextCancelled = false;
    QString preedit, textCommittedByClick; // see trackComposedText()
    QPointer<QWidget> composingField;      // see isComposingText()
    qint64 replayedInputTime = 0;
    std::shared_ptr<QKeyEvent> replayedKey; // set if the replayed key came from the keyboard
    int tabCountAfterIgnoredEnter = 0;      // see pressButtonAgainBeforeText()
    size_t requeuedKeyCount = 0;            // how many replayed keys have gone back to the queue: see queueKey()
    InputMethodReplay inputMethod;
    bool isPassingText = false; // see passTextToInputMethod()
    FocusGuard focusGuard;
};

InputQueue &inputQueue()
{
    static auto *queue = new InputQueue; // never deleted, because it is needed until the program ends
    return *queue;
}

} // namespace

std::chrono::milliseconds TypeAhead::typingPause{1000};
std::chrono::milliseconds TypeAhead::screenReadingPause{450};

void TypeAhead::start() { inputQueue(); }

std::shared_ptr<void> TypeAhead::pauseInput(QWidget *form, ClickPolicy click)
{
    return inputQueue().pauseInput(form, nullptr, click);
}

std::shared_ptr<void> TypeAhead::pauseInput(QWidget *field, const QKeyEvent &first, ClickPolicy click)
{
    return inputQueue().pauseInput(field, &first, click);
}

void TypeAhead::runAfterQueuedInput(std::function<void()> action, std::function<void()> onDiscarded)
{
    inputQueue().runAfterQueuedInput(std::move(action), std::move(onDiscarded));
}

bool TypeAhead::queuesNewInput() { return inputQueue().queuesNewInput(); }

bool TypeAhead::isInputPaused() { return inputQueue().isInputPaused(); }

bool TypeAhead::isTextQueued() { return inputQueue().isTextQueued(); }

bool TypeAhead::isLastKeyShortcut() { return inputQueue().isLastKeyShortcut(); }

bool TypeAhead::isUserTypingIn(const QLineEdit *field)
{
    return field && field->hasFocus() && (field->isModified() || inputQueue().isComposingText()) &&
           inputQueue().keyFilter.timeSinceLastKey() < screenReadingPause.count();
}

std::chrono::milliseconds TypeAhead::currentKeyAge() { return std::chrono::milliseconds(inputQueue().currentKeyAge()); }
std::chrono::milliseconds TypeAhead::idleTimeBeforeKey()
{
    return std::chrono::milliseconds(inputQueue().keyFilter.idleTimeBeforeKey());
}

void TypeAhead::passQueuedInputToOpenedForm() { inputQueue().passQueuedInputToOpenedForm(); }

void TypeAhead::discardQueuedInput(QWidget *rejectedField)
{
    if (rejectedField && inputQueue().keyFilter.isAmountField(rejectedField))
        inputQueue().ignoreKeysUntilPause({});
    else if (rejectedField && (inputQueue().isTextQueued() || inputQueue().hasPressedShortcut()))
        // Ignores the next keys. Otherwise, the rest of a queued text would be typed into the rejected field, or a text
        // that was meant for what the shortcut would have opened.
        inputQueue().ignoreKeysUntilPause({}, screenReadingPause);
    else
        inputQueue().discardQueuedInput();
}

void TypeAhead::ignoreKeysUntilPause(const QString &message, std::chrono::milliseconds requiredPause)
{
    inputQueue().ignoreKeysUntilPause(message, requiredPause);
}

void TypeAhead::reportUnavailableAction(const QString &name)
{
    ignoreKeysUntilPause(LanguageUtil::getMessage(Language::text("key_refused"), name));
    inputQueue().keyFilter.makeAmountTextInvalid(QApplication::focusWidget());
}

void TypeAhead::handleIgnoredEnter(const QKeyEvent &enter)
{
    logIgnoredKey(enter, "may be an accidental repetition");
    // In a payment form that has just asked for another amount, the user may have meant to confirm it.
    if (inputQueue().keyFilter.wasPressedBeforeFormShown(QApplication::focusWidget(),
                                                         KeyFilter::now() - typingPause.count()))
        ignoreKeysUntilPause(Language::text("keys_unread"), screenReadingPause);
    else
        inputQueue().buttonThatIgnoredEnter = qobject_cast<QAbstractButton *>(QApplication::focusWidget());
}

void TypeAhead::protectPaymentForm(QWidget *form) { inputQueue().keyFilter.protectPaymentFormFromEarlierKeys(form); }

void TypeAhead::protectAmountField(QWidget *field) { inputQueue().keyFilter.registerAmountField(field); }

void TypeAhead::registerScannedCodeField(QLineEdit *field, QWidget *before)
{
    inputQueue().scanDetector.registerCodeField(field, before);
}
