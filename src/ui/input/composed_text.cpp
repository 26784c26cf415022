#include "ui/input/composed_text.h"

#include "base/user_action.h"

#include <QApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QScopedValueRollback>

#include <private/qinputmethod_p.h>

// An input method replies by returning the release of a key. Some don't do this for each key, so the wait is limited.
static constexpr qint64 maxReplyTimeMs = 1000;

static bool isText(const QKeyEvent &key) { return !key.text().isEmpty() && key.text()[0].isPrint(); }
// Whether the key only has an effect on the next one, for example ´ before e.
static bool isAccent(const QKeyEvent &key)
{
    return key.key() >= Qt::Key_Multi_key && key.key() <= Qt::Key_Dead_Longsolidusoverlay;
}
// False for keys that the program has created itself.
static bool isFromKeyboard(const QKeyEvent &key) { return key.nativeVirtualKey() != 0; }

bool ComposedText::mayNeed(const QKeyEvent &key)
{
    return isFromKeyboard(key) && !(key.modifiers() & (Qt::ALT | Qt::CTRL)) &&
           (isText(key) || isAccent(key) || key.key() == Qt::Key_Backspace);
}

ComposedText::ComposedText()
{
    focusChangeTimer.setSingleShot(true);
    QObject::connect(qApp, &QGuiApplication::focusObjectChanged, &focusChangeTimer,
                     [this] { focusChangeTimer.start(0); });
}

bool ComposedText::isComposing() const { return field && field == QApplication::focusWidget(); }

bool ComposedText::handleEvent(const QObject *object, const QInputMethodEvent &event)
{
    if (object != QApplication::focusWidget()) // a grid also sends the event to its editor
        return false;
    const auto previousPreedit = preedit;
    preedit = event.preeditString();
    field = preedit.isEmpty() ? nullptr : QApplication::focusWidget();
    if (!preedit.isEmpty())
        textCommittedByClick.clear();
    const auto committedText = event.commitString();
    const bool hasText = !committedText.isEmpty() || !preedit.isEmpty();
    if (hasText)
        isCancelled = false;
    else if (!previousPreedit.isEmpty())
        isCancelled = true;
    if (committedText.isEmpty())
        return false;
    const bool isSecondCommit = committedText == textCommittedByClick;
    // Qt commits the text while it handles the click.
    const bool isCommittedByClick = committedText == previousPreedit && UserActionId::isHandlingInput();
    textCommittedByClick = isCommittedByClick ? committedText : QString();
    return isSecondCommit;
}

void ComposedText::resetIfCancelled()
{
    if (!isCancelled)
        return;
    isCancelled = false;
    QGuiApplication::inputMethod()->reset(); // otherwise, Qt may commit the cancelled text when the focus changes
}

void ComposedText::commitBeforeAction(bool isClickOnSuggestion)
{
    if (preedit.isEmpty())
        return;
    const auto composedText = preedit;
    field = nullptr;
    // A suggestion replaces the text. If the text was completed first, the list would scroll, and the user would click
    // another row.
    if (!isClickOnSuggestion) {
        QGuiApplication::inputMethod()->commit();
        const bool isStillComposing = !preedit.isEmpty(); // commit() has no effect with the input method fcitx
        if (isStillComposing) {
            // With fcitx, this commits the text. handleEvent() must not take that for a second commit.
            QGuiApplication::inputMethod()->reset();
            return;
        }
    }
    textCommittedByClick = composedText; // so that handleEvent() recognizes a second commit
}

void ComposedText::insertQueuedText(const QString &text)
{
    QInputMethodEvent event;
    event.setCommitString(text);
    // handleEvent() also gets this event, but the queued text isn't the one that the user is composing now. So these
    // members get their values back afterwards.
    const QScopedValueRollback keepPreedit(preedit, {}), keepCommitted(textCommittedByClick, {});
    const QScopedValueRollback keepCancelled(isCancelled);
    const QScopedValueRollback keepField(field);
    if (auto *focused = QApplication::focusWidget())
        QCoreApplication::sendEvent(focused, &event);
}

bool ComposedText::hasMissedKey(const QKeyEvent &key) const
{
    const bool hasFocusJustMoved = focusChangeTimer.isActive(); // Qt may then bypass the input method
    const bool mayComposeText = isText(key) || isAccent(key);
    return hasFocusJustMoved && mayComposeText && isFromKeyboard(key) && !key.isAutoRepeat();
}

bool ComposedText::passKeyPress(const std::shared_ptr<QKeyEvent> &key)
{
    if (!passToInputMethod(QEvent::KeyPress, *key))
        return false;
    lastPassedKey = key;
    return true;
}

void ComposedText::passLastKeyRelease() { passToInputMethod(QEvent::KeyRelease, *lastPassedKey); }

void ComposedText::recordReturnedRelease(const QKeyEvent &key)
{
    if (lastPassedKey && key.key() == lastPassedKey->key())
        replyDeadline = {};
}

bool ComposedText::isWaitingForReply() const { return !replyDeadline.hasExpired(); }

bool ComposedText::needsMoreKeys() const
{
    if (!isComposing())
        return false;
    // A text ends with Space, which selects the proposed Chinese characters, or with a key such as Enter.
    const bool isTextEnded = !lastPassedKey || !isText(*lastPassedKey) || lastPassedKey->key() == Qt::Key_Space;
    const bool willReplyCompleteText = isTextEnded && isWaitingForReply();
    return !willReplyCompleteText;
}

void ComposedText::requeryEnabled() { QGuiApplication::inputMethod()->update(Qt::ImEnabled); }

bool ComposedText::passToInputMethod(QEvent::Type type, const QKeyEvent &key)
{
    replyDeadline.setRemainingTime(maxReplyTimeMs);
    // Unlike a key from the keyboard, this event has no timestamp. So the program recognizes the key if the input
    // method returns it.
    const QKeyEvent event(type, key.key(), key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(),
                          key.nativeModifiers(), key.text());
    auto *inputMethod = QInputMethodPrivate::get(QGuiApplication::inputMethod())->platformInputContext();
    const bool isAccepted = inputMethod && inputMethod->filterEvent(&event);
    if (!isAccepted)
        replyDeadline = {};
    return isAccepted;
}
