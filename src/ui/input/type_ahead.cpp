#include "ui/input/type_ahead.h"

#include "base/text/language.h"
#include "base/user_action.h"
#include "ui/forms/control.h"
#include "ui/input/amount_fields.h"
#include "ui/input/composed_text.h"
#include "ui/input/focus_guard.h"
#include "ui/input/key_refusal.h"
#include "ui/input/queued_click.h"
#include "ui/input/scan_detector.h"
#include "ui/input/shortcut.h"
#include "ui/panels/drop_down.h"
#include "ui/panels/toast.h"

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
// False for keys that edit a text, such as Ctrl+Backspace.
bool isShortcut(const QKeyEvent &key)
{
    const bool isCharacter = key.key() < Qt::Key_Escape; // Escape is the first key without a character
    return isFunctionKey(key) || isTextKeyWithAlt(key) || (isCharacter && key.modifiers() & Qt::ControlModifier);
}
bool isModifierKey(const QKeyEvent &key) { return key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_Alt; }
// Whether the key has an effect of its own. False for Shift, and for keys that Qt doesn't know.
bool isEffective(const QKeyEvent &key)
{
    return !isModifierKey(key) && (key.key() != Qt::Key_unknown || !key.text().isEmpty());
}
bool isTab(const QKeyEvent &key) { return key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab; }
// Qt sends a new key press or click to the window first, then to a widget, and from there to its parents. Only the
// first event decides what happens to the key or click.
bool isFirstReceiver(const QObject *object) { return object->isWindowType(); }
// The source of a key can be told from its native code and time:
//                     native code    time
//     keyboard        yes            yes
//     input method    yes            no      (also if ComposedText has passed the key to it)
//     program         no             no
bool isSentByInputMethod(const QKeyEvent &key) { return key.nativeVirtualKey() != 0 && key.timestamp() == 0; }

Q_LOGGING_CATEGORY(ignoredInputLog, "com.ostrel.IgnoredInput", QtInfoMsg)

// Logs a key press or click that has no effect, to explain reports such as "my click did nothing".
void logIgnoredInput(const QString &input, const QWidget *widget, const char *reason)
{
    QStringList place;
    if (widget) {
        place << widget->metaObject()->className() << widget->property("key_text").toString();
        if (const auto *container = OCContainer::containerOf(widget))
            place << container->metaObject()->className();
        place.removeAll(QString()); // the widget may have no text key
    }
    qCInfo(ignoredInputLog).noquote().nospace() << input << " (" << place.join(u' ') << "): " << reason;
}

// Doesn't log typed text, because it may be a password. A letter with Alt is a shortcut.
void logIgnoredKey(const QKeyEvent &key, const char *reason)
{
    if (key.isAutoRepeat())
        return;
    const bool isText = isTextKey(key) && !isTextKeyWithAlt(key);
    logIgnoredInput(isText ? "Text" : QKeySequence(key.keyCombination()).toString(), QApplication::focusWidget(),
                    reason);
}

// Milliseconds until the replay tries again.
constexpr int retryIntervalUntilInputMethodReplies = 5, retryIntervalWhileComposing = 20;

// Implements the functions of TypeAhead: queues the user's input while the program is busy, and replays it afterwards.
class InputQueue : public QObject
{
public:
    InputQueue()
        : scanDetector([this](const QString &code) { runAfterQueuedInput([this, code] { enterScannedCode(code); }); })
    {
        replayTimer.setSingleShot(true);
        connect(&replayTimer, &QTimer::timeout, this, [this] { replayNext(); });
        // Input that waits for a form goes on as soon as a popup covers this form.
        Popup::connectToPopupChanges(this, [this] { scheduleNextReplay(); });
        qApp->installEventFilter(this);
    }

    std::shared_ptr<void> pauseInput(QWidget *form, TypeAhead::ClickPolicy click, const QKeyEvent *firstKey = nullptr)
    {
        if (firstKey)
            queueFirstKeyOfPause(*firstKey);
        const auto endPause = [this](void *) {
            scheduleNextReplay();
            QTimer::singleShot(0, this, &ComposedText::requeryEnabled);
        };
        const std::shared_ptr<void> token(this, endPause); // calls endPause when its last copy is destroyed
        std::erase_if(activePauses, [](const ActivePause &pause) { return pause.token.expired(); });
        activePauses.push_back({.token = token,
                                .form = form,
                                .isForAllForms = !form,
                                .isStartedByField = firstKey != nullptr,
                                .isEndedByClick = click == TypeAhead::DiscardKeys}); // this click discards the queue
        // The input method is disabled during the pause: see disableInputMethodWhileBusy().
        QTimer::singleShot(0, this, &ComposedText::requeryEnabled);
        return token;
    }

    void runAfterQueuedInput(std::function<void()> action, std::function<void()> onDiscarded = {})
    {
        if (!queuesNewInput()) {
            focusGuard.beginUserAction(); // allows the action to move the focus
            action();
            return;
        }
        // If a replayed key or click has caused the action, it belongs before the input that followed.
        const auto position = isReplaying ? queue.begin() : queue.end();
        enqueue({.action = std::move(action), .onDiscarded = std::move(onDiscarded)}, position);
    }

    void discardQueuedInput()
    {
        // These pauses only wait for the replies that the queued keys need.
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
        QTimer::singleShot(0, this, &ComposedText::requeryEnabled);
    }

    void requireReading(const QWidget *formOrPopup)
    {
        const bool wasInputQueued = isInputQueued();
        const bool isTyping = std::ranges::any_of(queue, &QueuedInput::isText);
        discardQueuedInput();
        Popup::markUnread(formOrPopup);
        refusal.startUntilContentIsRead(formOrPopup, Language::text("keys_unread"), isTyping);
        if (wasInputQueued)
            refusal.showMessage();
    }

    void handleRejectedField(const QWidget *field)
    {
        discardQueuedInput();
        const QString noMessage; // the field shows the reason
        if (amountFields.contains(field))
            refusal.startUntilTypingEnds(noMessage); // the rest of a rejected number must not become another amount
        else
            refusal.startUntilErrorIsNoticed(field);
    }

    void ignoreKeysUntilPause(const QString &message)
    {
        discardQueuedInput();
        refusal.startUntilTypingEnds(message);
        refusal.showMessage();
    }

    bool queuesNewInput() const { return !queue.empty() || isInputPaused(); }
    bool isInputQueued() const { return std::ranges::any_of(queue, &QueuedInput::isFromUser); }
    bool isInputPaused() const { return std::ranges::any_of(activePauses, &ActivePause::isInEffect); }

    KeyRefusal refusal;
    AmountFields amountFields;
    ScanDetector scanDetector;
    ComposedText composedText;
    QPointer<QAbstractButton> cancelButton; // see TypeAhead::setCancelButton()

protected:
    // Receives all events of the application. Returns true for input that is queued or discarded, so that Qt doesn't
    // deliver it.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::FocusOut:
            return focusGuard.revertUnwantedFocusChange(static_cast<QWidget *>(object));
        case QEvent::MouseButtonPress:
            return interceptMousePress(object, *static_cast<QMouseEvent *>(event));
        case QEvent::MouseMove: // while a mouse button is down whose press wasn't delivered, dragging has no effect
            return undeliveredMousePresses && isFirstReceiver(object);
        case QEvent::KeyRelease:
            if (isSentByInputMethod(*static_cast<QKeyEvent *>(event)))
                composedText.recordReturnedRelease(*static_cast<QKeyEvent *>(event));
            UserActionId::restoreActionOnKeyOrMouseRelease(); // some widgets react only to the release
            return false;
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
            if (isFirstReceiver(object) && interceptReleaseOrDoubleClick(*static_cast<QMouseEvent *>(event)))
                return true;
            [[fallthrough]];
        case QEvent::Wheel:
            UserActionId::restoreActionOnKeyOrMouseRelease(); // these events belong to the latest press
            return false;
        case QEvent::Shortcut: // comes instead of a key press
            refusal.recordInput();
            return false;
        case QEvent::Show: // recordButtonChange() ignores widgets that aren't buttons
            recordButtonChange(object, ButtonChange::HasAppeared);
            return false;
        case QEvent::InputMethodQuery:
            return disableInputMethodWhileBusy(*static_cast<QInputMethodQueryEvent *>(event));
        case QEvent::InputMethod:
            return composedText.handleEvent(object, *static_cast<QInputMethodEvent *>(event)) ||
                   interceptComposedText(*static_cast<QInputMethodEvent *>(event));
        case QEvent::ShortcutOverride:
            return interceptShortcutOverride(object, *static_cast<QKeyEvent *>(event));
        case QEvent::KeyPress:
            return interceptKey(object, *static_cast<QKeyEvent *>(event));
        default:
            return false;
        }
    }

private:
    // A key, a click, or an action.
    struct QueuedInput
    {
        std::shared_ptr<QKeyEvent> key{};
        std::shared_ptr<QueuedClick> click{};
        QString composedText{}; // set if the action handles a text from the input method
        std::function<void()> action{};
        std::function<void()> onDiscarded{}; // called if the action is discarded

        bool isText() const { return !composedText.isEmpty() || (key && isTextKey(*key)); }
        bool isFromUser() const { return click || isText() || hasEffectiveKey(); }
        bool hasEffectiveKey() const { return key && isEffective(*key); }
    };
    struct ActivePause
    {
        std::weak_ptr<void> token;
        QPointer<QWidget> form;
        bool isForAllForms;    // no form was given
        bool isStartedByField; // a field needs a reply before it can handle the key that it has queued
        bool isEndedByClick;   // see TypeAhead::DiscardKeys

        // While a modal popup covers the form, the user can answer the popup.
        bool isInEffect() const
        {
            return !token.expired() && (isForAllForms || (form && !Popup::isCoveredByModalPopup(form)));
        }
    };
    using Queue = std::deque<QueuedInput>;

    void queueFirstKeyOfPause(const QKeyEvent &key)
    {
        if (isReplaying)
            requeueReplayedKey(key);
        else
            queueNewKey(key);
        // After a ShortcutOverride event, Qt also sends a KeyPress event for the same key. That has to be ignored,
        // because the key is already queued.
        ignoresNextKeyPress = key.type() == QEvent::ShortcutOverride;
    }

    static void logDiscardedInput(const QueuedInput &input)
    {
        constexpr auto reason = "discarded while it was queued";
        if (input.key)
            logIgnoredKey(*input.key, reason);
        else if (input.click)
            logIgnoredInput("Click", input.click->target(), reason);
        else
            logIgnoredInput(input.composedText.isEmpty() ? "Action" : "Text", QApplication::focusWidget(), reason);
    }

    // Handles the ShortcutOverride event, which Qt sends before each key press. So this is the first function that gets
    // a new key. If the key has to wait or is refused, accepts the event and returns true: Qt then triggers no
    // shortcut, but sends a KeyPress event for the key.
    bool interceptShortcutOverride(const QObject *object, QKeyEvent &key)
    {
        const bool isFirstEvent = isFirstReceiver(object);
        if (isFirstEvent)
            composedText.resetIfCancelled();
        if (isFirstEvent && isShortcut(key))
            composedText.commitBeforeAction();
        // A key from the input method triggers a shortcut only when interceptKey() sends it again.
        const bool mayTriggerShortcut = !isSentByInputMethod(key);
        if (mayTriggerShortcut && !isReplaying)
            prepareForNewKey(key, isFirstEvent);
        const bool takesEffectNow = isReplaying || (!queuesNewInput() && !refusal.refuses(key));
        if (mayTriggerShortcut && takesEffectNow) {
            if (isFirstEvent && isEffective(key))
                beginUserAction();
            return false;
        }
        key.accept();
        return true;
    }

    // Called for each new key press before it is queued, refused or delivered.
    void prepareForNewKey(const QKeyEvent &key, bool isFirstEvent)
    {
        if (isEffective(key)) {
            hasTypedSinceClick = true;
            composedText.endComposing();
        }
        if (isEffective(key) && isFirstEvent) { // the next events of the same key don't repeat the shortcut
            const QKeyCombination noShortcut;
            const auto shortcut = isShortcut(key) ? key.keyCombination() : noShortcut;
            isShortcutRepeated = shortcut != noShortcut && shortcut == lastShortcut;
            lastShortcut = shortcut;
        }
        // A user who types a text hasn't noticed an open question. If it can be asked later, it is closed now.
        const bool mayPressButton = key.key() == Qt::Key_Space;
        const bool isText = isTextKey(key) && !isTextKeyWithAlt(key) && !mayPressButton;
        if (isText && !refusal.isUserTypingRefusedText()) {
            const bool isQuestionClosed = Popup::closeFocusedPostponableQuestion();
            if (isQuestionClosed)
                refusal.end();
        }
    }

    bool interceptKey(QObject *object, const QKeyEvent &key)
    {
        if (ignoresNextKeyPress) {
            ignoresNextKeyPress = false;
            return true;
        }
        // Korean input methods send keys such as Enter directly to the focused widget, after the composed text. Like
        // other keys, they have to go through the window. Otherwise, they would overtake queued text, or miss the cell
        // editor that has just received the focus.
        if (isSentByInputMethod(key)) {
            // The replay of a queued key ends only when the input method has returned the key.
            const bool wasKeyQueued = isHandlingQueuedInput();
            const QScopedValueRollback duringThisKey(isReplaying, wasKeyQueued);
            sendKey(QGuiApplication::focusWindow(), key.type(), key);
            return true;
        }
        // If the user presses Enter in the list of a combo box, Qt sends the key once more to the window of the list,
        // which is already closed.
        const bool isFirstEvent = isFirstReceiver(object);
        if (isFirstEvent && !static_cast<QWindow *>(object)->isVisible())
            return false;
        if (isFirstEvent && !isReplaying && interceptNewKey(key))
            return true;
        // After a Tab, a form opens its next step only when the next key arrives. If this step has to wait for a reply,
        // it pauses the input, and the replayed key has to wait again.
        if (isFirstEvent && isReplaying && isInputPaused()) {
            requeueReplayedKey(key);
            return true;
        }
        if (!UserActionId::isHandlingInput() && isEffective(key)) // otherwise, the ShortcutOverride event has done this
            beginUserAction();
        if (isShortcut(key) && refuseUnavailableShortcut(key))
            return true;
        return object == QApplication::focusWidget() && refuseAmountBegunInOtherField(object, key);
    }

    // Qt sends the key press of a shortcut only if it hasn't triggered the shortcut.
    static bool refuseUnavailableShortcut(const QKeyEvent &key)
    {
        const auto action = findUnavailableAction(key.keyCombination());
        const bool isActionUnavailable = !action.isNull();
        if (isActionUnavailable && !key.isAutoRepeat())
            TypeAhead::reportUnavailableAction(action);
        // If Alt+letter isn't a shortcut here, the letter must not appear in a text field.
        const bool isRefused = isActionUnavailable || isTextKeyWithAlt(key);
        if (isRefused)
            logIgnoredKey(key, "no such action is available");
        return isRefused;
    }

    bool refuseAmountBegunInOtherField(QObject *focusedField, const QKeyEvent &key)
    {
        const bool isTextFromOtherField = amountFields.handleKeyPress(focusedField, key);
        if (!isTextFromOtherField)
            return false;
        requireReading(QApplication::focusWidget());
        refusal.showMessage();
        logIgnoredKey(key, "the user began to type in another field");
        return true;
    }

    // Returns true if the key is queued or refused.
    bool interceptNewKey(const QKeyEvent &key)
    {
        if (captureScannerKey(key))
            return true;
        // Keys such as Shift don't count as input, so they don't prolong the refusal.
        const bool isRefused = isEffective(key) ? refusal.handleKeyPress(key) : refusal.refuses(key);
        if (isRefused) {
            logIgnoredKey(key, "keys are refused until the user pauses");
            return true;
        }
        if (!queuesNewInput()) {
            if (!composedText.hasMissedKey(key))
                return false;
            queueNewKey(key); // the replay passes it to the input method
            scheduleNextReplay();
            return true;
        }
        if (key.key() == Qt::Key_Escape && cancelWait())
            return true;
        const bool isKnownKey = isEffective(key) || isModifierKey(key);
        const bool isKeyHeldDown = key.isAutoRepeat();
        if (isKnownKey && !isKeyHeldDown && !isShortcutRepeated) {
            queueNewKey(key);
            return true;
        }
        if (isShortcutRepeated && !isKeyHeldDown)
            showBusyMessage();
        logIgnoredKey(key, "repeated while the program is busy");
        return true;
    }

    // Returns false if the user can't cancel what the program is waiting for.
    bool cancelWait()
    {
        if (hasActivePause(&ActivePause::isStartedByField)) {
            discardQueuedInput();
            return true;
        }
        if (!cancelButton || !cancelButton->isVisible() || Popup::isCoveredByModalPopup(cancelButton))
            return false;
        discardQueuedInput();
        beginUserAction();
        cancelButton->click();
        return true;
    }

    static void showBusyMessage()
    {
        if (!isErrorToastShown())
            showToast(Language::text("input_repeated"));
    }

    // While the program is busy or keys are in the queue, new keys have to wait there, instead of going to the input
    // method first. The input method would lose them if the focused form closed meanwhile.
    bool disableInputMethodWhileBusy(QInputMethodQueryEvent &query) const
    {
        // Some input methods also ask for the hints, which don't matter if the answer is no.
        const bool isOtherQuery = query.queries() & ~(Qt::ImEnabled | Qt::ImHints);
        const bool asksWhetherEnabled = !isOtherQuery && query.queries() & Qt::ImEnabled;
        if (!asksWhetherEnabled || isPassingText || composedText.needsMoreKeys())
            return false;
        const bool mustNewKeysWait = isInputPaused() || std::ranges::any_of(queue, &QueuedInput::hasEffectiveKey);
        if (mustNewKeysWait)
            query.setValue(Qt::ImEnabled, false);
        return mustNewKeysWait;
    }

    // Handles text from an input method, such as Chinese or letters with accents. It arrives without key presses.
    // Returns true if it is queued or refused.
    bool interceptComposedText(const QInputMethodEvent &composed)
    {
        const auto completeText = composed.commitString();
        const auto wholeText = completeText + composed.preeditString();
        if (wholeText.isEmpty())
            return false;
        if (!isHandlingQueuedInput() && interceptNewComposedText(completeText, wholeText))
            return true;
        beginUserAction();
        return false;
    }

    // `wholeText` also contains the text that the user is still composing.
    bool interceptNewComposedText(const QString &completeText, const QString &wholeText)
    {
        hasTypedSinceClick = true;
        lastShortcut = {};
        const QKeyEvent equivalentKey(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, wholeText);
        if (refusal.handleKeyPress(equivalentKey)) {
            logIgnoredInput("Text", QApplication::focusWidget(), "keys are refused until the user pauses");
            return true;
        }
        if (!queuesNewInput())
            return false;
        // Incomplete text is queued only so that isInputQueued() returns true. The input method sends it again when it
        // is complete.
        const auto insertText = [this, completeText] {
            const QScopedValueRollback whileReplaying(isReplaying, true);
            if (!completeText.isEmpty())
                composedText.insertQueuedText(completeText);
        };
        enqueue({.composedText = wholeText, .action = insertText});
        return true;
    }

    void queueNewKey(const QKeyEvent &key)
    {
        // A slow input method may return a key after the next one has arrived.
        const auto isLater = [&key](const QueuedInput &other) {
            return key.nativeVirtualKey() && other.key && other.key->nativeVirtualKey() &&
                   other.key->timestamp() > key.timestamp();
        };
        enqueue({.key = std::shared_ptr<QKeyEvent>(key.clone())}, std::ranges::find_if(queue, isLater));
    }

    // Puts a key that has to wait again back to the beginning of the queue. The input method may return several keys,
    // which stay in their order.
    void requeueReplayedKey(const QKeyEvent &key)
    {
        const auto position = queue.begin() + std::min(requeuedKeyCount, queue.size());
        ++requeuedKeyCount;
        // The original event is better than a copy of the replayed one, because it has the native code and the time.
        const bool isOriginalKnown = replayedKey && replayedKey->key() == key.key();
        enqueue({.key = isOriginalKnown ? replayedKey : std::shared_ptr<QKeyEvent>(key.clone())}, position);
    }

    void enqueue(const QueuedInput &input) { enqueue(input, queue.end()); }
    void enqueue(const QueuedInput &input, Queue::iterator before)
    {
        queue.insert(before, input);
        ComposedText::requeryEnabled();
    }

    void recordClick(const QMouseEvent &press)
    {
        // If the previous mouse button is still down, the user presses two buttons at the same time.
        if (lastClick && lastClick->isMouseButtonStillDown())
            lastClick->recordRelease(press);
        // A drop-down list closes when a queued Tab or click moves the focus elsewhere.
        const auto willClose = [this](const DropDown &list) {
            return std::ranges::any_of(queue, [&list](const QueuedInput &input) {
                const auto *clickedField = input.click ? input.click->findWidgetToFocus() : nullptr;
                const bool isClickElsewhere = clickedField && !list.isInsideFieldOrList(clickedField);
                return isClickElsewhere || (input.key && isTab(*input.key));
            });
        };
        const auto *previousClick = hasTypedSinceClick ? nullptr : lastClick.get();
        hasTypedSinceClick = false;
        lastClick = std::make_shared<QueuedClick>(press, previousClick, willClose);
        lastShortcut = {};
    }

    // Whether the last click has to wait. If only a form is paused, the user can still click, for example to leave it.
    // Only clicks on a control that is still disabled have to wait then.
    bool mustLastClickWait() const
    {
        if (!queue.empty() || hasActivePause(&ActivePause::isForAllForms))
            return true;
        return isInputPaused() && !lastClick->target()->isEnabled();
    }

    void logIgnoredLastClick(const char *reason)
    {
        refusal.recordInput(); // an impatient user hasn't paused
        logIgnoredInput("Click", lastClick->target(), reason);
    }

    // Returns true if the mouse press is queued or ignored.
    bool interceptMousePress(const QObject *object, const QMouseEvent &press)
    {
        const bool isFirstEvent = isFirstReceiver(object);
        if (isFirstEvent) {
            const bool isIntercepted = interceptClick(press);
            undeliveredMousePresses.setFlag(press.button(), isIntercepted);
            if (isIntercepted)
                return true;
        }
        amountFields.beginNewText();
        // The later events of the same mouse press belong to the same action.
        if (isFirstEvent || !UserActionId::isHandlingInput())
            beginUserAction();
        return false;
    }

    // Returns true if the last click only repeats the previous one.
    bool ignoreRepeatedClick(bool isBusy)
    {
        // If this click has to wait although the queue is empty, the program is still busy with the previous click.
        const bool isPreviousClickPending = isBusy && queue.empty() && mustLastClickWait();
        if (!lastClick->isRepetition(isBusy, isPreviousClickPending))
            return false;
        const bool isPartOfDoubleClick = isBusy && lastClick->canDoubleClickOpenItem();
        if (isPartOfDoubleClick) // interceptReleaseOrDoubleClick() queues the double click
            return true;
        if (isBusy && !lastClick->isInDoubleClick())
            showBusyMessage();
        logIgnoredLastClick("it repeats the previous one");
        return true;
    }

    // Returns true if the user clicks the same button again before they have read what the screen shows now. After a
    // part payment, this click would pay the rest, or return money.
    bool ignoreImpatientClick()
    {
        const bool isContentUnread = refusal.isForUnreadContent() && refusal.timeSinceInput() < TypeAhead::typingPause;
        if (!isContentUnread || !lastClick->isOnLastClickedButton())
            return false;
        refusal.showMessage();
        logIgnoredLastClick("the user hasn't read the new content yet");
        return true;
    }

    // Returns true if the click is queued or ignored.
    bool interceptClick(const QMouseEvent &press)
    {
        composedText.resetIfCancelled();
        recordClick(press);
        const bool isExempt = lastClick->isExemptFromQueue();
        if (!isExempt)
            composedText.commitBeforeAction(lastClick->isOnSuggestion());
        const bool endsPause = hasActivePause(&ActivePause::isEndedByClick);
        const bool isBusy = !isExempt && !endsPause && queuesNewInput();
        if (ignoreRepeatedClick(isBusy))
            return true;
        if (isExempt)
            return false;
        if (ignoreImpatientClick())
            return true;
        // A click on "Cancel" discards the queue. Otherwise, a queued Enter might still confirm a payment.
        const bool cancelsWait = lastClick->target() == cancelButton;
        if (endsPause || cancelsWait || lastClick->isOnButtonWithTextKey("cancelLabel"))
            discardQueuedInput();
        const bool mustWait = !cancelsWait && mustLastClickWait();
        // A click on a covered target is queued, too, because the replay sends it directly to the target.
        if (!mustWait && !lastClick->isTargetCovered())
            return false;
        enqueue({.click = lastClick});
        return true;
    }

    bool interceptReleaseOrDoubleClick(const QMouseEvent &event)
    {
        if (!lastClick)
            return false;
        const bool isPressUndelivered = undeliveredMousePresses.testFlag(event.button());
        if (event.type() == QEvent::MouseButtonDblClick) {
            lastClick->markAsDoubleClick();
            const bool isAlreadyQueued = !queue.empty() && queue.back().click == lastClick;
            if (isPressUndelivered && lastClick->canDoubleClickOpenItem() && !isAlreadyQueued)
                enqueue({.click = lastClick});
            return isPressUndelivered;
        }
        lastClick->recordRelease(event);
        scheduleNextReplay();
        undeliveredMousePresses.setFlag(event.button(), false);
        return isPressUndelivered;
    }

    // Whether a pause is in effect for which the flag is true: hasActivePause(&ActivePause::isEndedByClick)
    bool hasActivePause(bool ActivePause::*flag) const
    {
        return std::ranges::any_of(activePauses,
                                   [flag](const ActivePause &pause) { return pause.*flag && pause.isInEffect(); });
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
        if (!window) // the user is in another program, so nothing can receive the input
            discardQueuedInput();
        if (isInputPaused() || queue.empty())
            return;
        const bool isMouseButtonDown = queue.front().click && queue.front().click->isMouseButtonStillDown();
        if (isMouseButtonDown) // the replay goes on after the release
            return;
        if (composedText.isWaitingForReply() && !composedText.needsMoreKeys()) {
            replayTimer.start(retryIntervalUntilInputMethodReplies);
            return;
        }
        requeuedKeyCount = 0; // requeueReplayedKey() counts the keys that this replay puts back
        if (passTextToInputMethod()) {
            scheduleNextReplay();
            return;
        }
        // A click ends the text that the user is composing, as it does when the program isn't busy.
        if (composedText.isComposing() && queue.front().click) {
            if (composedText.isWaitingForReply()) { // the input method may still be handling earlier keys
                replayTimer.start(retryIntervalUntilInputMethodReplies);
                return;
            }
            const QScopedValueRollback whileReplaying(isReplaying, true);
            composedText.commitBeforeAction(queue.front().click->isOnSuggestion());
        }
        // A key may move the focus. If the user is composing a text, Qt would then commit it too early, for example
        // "zh" instead of 张.
        if (composedText.isComposing() && queue.front().hasEffectiveKey()) {
            replayTimer.start(retryIntervalWhileComposing);
            return;
        }
        const auto input = queue.front();
        queue.pop_front();
        replay(input, window);
        ComposedText::requeryEnabled();
        scheduleNextReplay();
    }

    void replay(const QueuedInput &input, QWindow *window)
    {
        replayedKey = input.key;
        if (input.action) {
            focusGuard.beginUserAction();
            input.action();
        } else if (input.click) {
            replayClick(*input.click);
        } else {
            const QScopedValueRollback whileReplaying(isReplaying, true);
            for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease})
                sendKey(window, type, *input.key);
        }
    }

    static void sendKey(QWindow *window, QEvent::Type type, const QKeyEvent &key)
    {
        constexpr ushort keyCount = 1;
        qt_handleKeyEvent(window, type, key.key(), key.modifiers(), key.text(), key.isAutoRepeat(), keyCount);
    }

    void replayClick(const QueuedClick &click)
    {
        const QScopedValueRollback whileReplaying(isReplaying, true);
        if (click.isTargetUnchanged()) {
            beginUserAction();
            click.replay();
            return;
        }
        logIgnoredInput("Click", click.target(), "its target has changed since");
        takeFocusFromButton();
        const auto buttonText = click.buttonText();
        if (buttonText.isEmpty())
            ignoreKeysUntilPause(Language::text("click_refused"));
        else
            TypeAhead::reportUnavailableAction(buttonText);
    }

    // A click on something else ends the use of the focused button, even if the click is refused. Otherwise, the next
    // Enter, which the user presses for the clicked form, would press this button again.
    void takeFocusFromButton()
    {
        const auto *button = qobject_cast<QAbstractButton *>(QApplication::focusWidget());
        auto *container = button ? OCContainer::containerOf(button) : nullptr;
        if (!container)
            return;
        focusGuard.beginUserAction();
        container->moveFocusToContainer();
    }

    // Whether the key or text that has just arrived from the input method was queued before.
    bool isHandlingQueuedInput() const { return isReplaying || composedText.isWaitingForReply(); }

    // Passes the next text in the queue to the input method. Returns false if the input method doesn't take the next
    // key, which is then replayed as usual.
    bool passTextToInputMethod()
    {
        const auto isNextText = [this] {
            return !queue.empty() && queue.front().key && ComposedText::mayNeed(*queue.front().key);
        };
        const bool isText = isNextText();
        // For example, Enter or Backspace while the user is composing a text.
        const bool mayEndText =
            composedText.isComposing() && queue.front().hasEffectiveKey() && queue.front().key->nativeVirtualKey();
        if (!isText && !mayEndText)
            return false;
        replayedKey = nullptr; // if the input method returns a key, it doesn't need it again
        isPassingText = true;
        ComposedText::requeryEnabled();
        const bool isAccepted = passKeyToInputMethod();
        // The whole text is passed at once, so that no new key can overtake it.
        bool isLastKeyAccepted = isAccepted && isText;
        while (isLastKeyAccepted && isNextText())
            isLastKeyAccepted = passKeyToInputMethod();
        if (isAccepted)
            composedText.passLastKeyRelease();
        isPassingText = false;
        ComposedText::requeryEnabled();
        return isAccepted;
    }
    bool passKeyToInputMethod()
    {
        // The key is removed first, because the input method may reply during this call.
        const auto next = queue.front();
        queue.pop_front();
        if (composedText.passKeyPress(next.key))
            return true;
        queue.push_front(next);
        return false;
    }

    // Called when a key or click takes effect. Keys are accepted again, and the message that they were refused
    // disappears.
    void beginUserAction()
    {
        refusal.end();
        focusGuard.beginUserAction();
    }

    // Returns true if the key belongs to a scanned code, and must not reach the focused field.
    bool captureScannerKey(const QKeyEvent &key)
    {
        const bool isCodeDetected = scanDetector.detectCode(key);
        if (isCodeDetected && removeScannedDigits())
            scanDetector.startInterceptingDigits();
        return scanDetector.continueInterceptingIfStarted();
    }

    // Removes the digits that arrived before the code was detected. Returns false if they stay in the focused field.
    bool removeScannedDigits()
    {
        const auto earlierDigits = scanDetector.scannedDigits().chopped(1); // without the digit that is arriving now
        const auto queuedDigitCount = countScannedDigitsInQueue(earlierDigits);
        const bool areAllQueued = queuedDigitCount == earlierDigits.size();
        if (!areAllQueued && !fieldRejectsScannedCode(QApplication::focusWidget()))
            return false;
        queue.erase(queue.end() - queuedDigitCount, queue.end());
        if (!areAllQueued)
            scanDetector.restoreTextBeforeScan();
        return true;
    }

    // Counts the digits of this code at the end of the queue. Other keys before them don't belong to it, such as the
    // Enter after a previous code.
    qsizetype countScannedDigitsInQueue(const QString &digits) const
    {
        const auto isScanned = [this](const QueuedInput &input, QChar digit) {
            return input.key && input.key->text() == digit && input.key->timestamp() >= scanDetector.startTime();
        };
        const auto maxCount = std::min(qsizetype(queue.size()), digits.size());
        qsizetype count = 0;
        while (count < maxCount && isScanned(queue.crbegin()[count], digits.crbegin()[count]))
            ++count;
        return count;
    }

    // Whether a scanned code must not be typed into this field. True for a field for amounts. Also true for a
    // registered code field, and for a widget that forwards codes to one: the code then replaces the whole text of the
    // code field.
    bool fieldRejectsScannedCode(const QWidget *field) const
    {
        return amountFields.contains(field) || scanDetector.receivesOrForwardsCodes(field);
    }

    // Types the code into the focused field, before the input that is already queued.
    void typeScannedCode(const QString &code)
    {
        // Begins with the last digit, because each one is put before the others.
        for (auto digit = code.rbegin(); digit != code.rend(); ++digit) {
            const int key = digit->unicode(); // Qt::Key_0 has the same number as u'0'
            queue.push_front(
                {.key = std::make_shared<QKeyEvent>(QEvent::KeyPress, key, Qt::NoModifier, QString(*digit))});
        }
        scheduleNextReplay();
    }

    void enterScannedCode(const QString &code)
    {
        const QPointer<QWidget> field = QApplication::focusWidget();
        if (!fieldRejectsScannedCode(field)) {
            typeScannedCode(code);
            return;
        }
        // If the focus is in the editor of a table cell, the editor is closed without saving its text.
        const auto *table = Control::tableOfCellEditor(field);
        if (table) {
            Q_EMIT table->itemDelegate()->closeEditor(field, QAbstractItemDelegate::RevertModelCache);
        } else {
            // The field for codes may still be hidden. For example, the list of payment methods shows it only when the
            // list loses the focus.
            field->clearFocus();
        }
        if (scanDetector.enterCodeInRegisteredField(code))
            return;
        if (field && !table) // the field may have been deleted when it lost the focus
            field->setFocus(Qt::OtherFocusReason);
        ignoreKeysUntilPause(Language::text("scan_no_amount"));
    }

    Queue queue;
    std::vector<ActivePause> activePauses;
    QTimer replayTimer;
    QKeyCombination lastShortcut; // empty if the user has pressed another key or clicked since
    bool isShortcutRepeated = false;
    bool isReplaying = false, ignoresNextKeyPress = false;
    std::shared_ptr<QueuedClick> lastClick;
    bool hasTypedSinceClick = false;
    Qt::MouseButtons undeliveredMousePresses; // mouse buttons whose press was queued or ignored
    std::shared_ptr<QKeyEvent> replayedKey;
    size_t requeuedKeyCount = 0; // how many replayed keys have gone back to the queue
    bool isPassingText = false;  // see passTextToInputMethod()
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
    return inputQueue().pauseInput(form, click);
}

std::shared_ptr<void> TypeAhead::pauseInput(QWidget *field, const QKeyEvent &firstKey, ClickPolicy click)
{
    return inputQueue().pauseInput(field, click, &firstKey);
}

void TypeAhead::setCancelButton(QAbstractButton *button) { inputQueue().cancelButton = button; }

void TypeAhead::runAfterQueuedInput(std::function<void()> action, std::function<void()> onDiscarded)
{
    inputQueue().runAfterQueuedInput(std::move(action), std::move(onDiscarded));
}

bool TypeAhead::queuesNewInput() { return inputQueue().queuesNewInput(); }

bool TypeAhead::isInputPaused() { return inputQueue().isInputPaused(); }

bool TypeAhead::isInputQueued() { return inputQueue().isInputQueued(); }

bool TypeAhead::isUserTypingIn(const QLineEdit *field)
{
    return field && field->hasFocus() && (field->isModified() || inputQueue().composedText.isComposing()) &&
           inputQueue().refusal.timeSinceInput() < screenReadingPause;
}

void TypeAhead::requireReading(const QWidget *formOrPopup) { inputQueue().requireReading(formOrPopup); }

void TypeAhead::ignoreKeysUntilPause(const QString &message) { inputQueue().ignoreKeysUntilPause(message); }

void TypeAhead::reportUnavailableAction(const QString &name)
{
    ignoreKeysUntilPause(LanguageUtil::getMessage(Language::text("key_refused"), name));
    // The user may go on typing digits, which must not become a part of the amount.
    inputQueue().amountFields.invalidateAmount(QApplication::focusWidget());
}

void TypeAhead::discardQueuedInput(QWidget *rejectedField)
{
    if (rejectedField)
        inputQueue().handleRejectedField(rejectedField);
    else
        inputQueue().discardQueuedInput();
}

void TypeAhead::protectAmountField(QWidget *field) { inputQueue().amountFields.add(field); }

void TypeAhead::registerScannedCodeField(QLineEdit *field, QWidget *forwardingWidget)
{
    inputQueue().scanDetector.registerCodeField(field, forwardingWidget);
}
