#include "ui/input/key_refusal.h"

#include "ui/forms/field_error.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/toast.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>

// Whether the key opens another screen or a new record, such as F6 or Ctrl+W. Shortcuts with Alt belong to the current
// screen.
static bool isScreenShortcut(const QKeyEvent &key)
{
    const bool isFunctionKey = key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35;
    return !(key.modifiers() & Qt::ALT) && (isFunctionKey || key.modifiers() & Qt::CTRL);
}

static bool isEnter(const QKeyEvent &key) { return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter; }
static bool isPrintableKey(const QKeyEvent &key) { return !key.text().isEmpty() && key.text()[0].isPrint(); }

KeyRefusal::KeyRefusal()
{
    displayTimer.setSingleShot(true);
    displayTimer.callOnTimeout([this] { recordInput(); }); // the user's pause begins only now
}

// From now on, keys are refused, because the user can't have seen yet what the screen shows. `isTyping`: they are
// typing a text. The rest of it is then refused, too.
void KeyRefusal::start(Reason newReason, const QString &newMessage, bool isTyping)
{
    const bool isTextUnfinished = isTyping || isUserTypingRefusedText();
    isRefusing = true;
    reason = newReason;
    isWaitingForEndOfText = isEnterExpected = isRestOfTextExpected = false;
    // For a user who is typing a rejected text, only the pause after the text counts: see waitForEndOfText().
    const bool isTypingRejectedText = reason == RejectedInput && isTextUnfinished;
    requiredPause = isTypingRejectedText ? std::chrono::milliseconds(0) : TypeAhead::screenReadingPause;
    if (isTextUnfinished)
        waitForEndOfText();
    message = newMessage;
    recordInput();
    displayTimer.start(0);
}

void KeyRefusal::waitForEndOfText()
{
    isWaitingForEndOfText = true;
    isEnterExpected = reason == UnreadContent; // this Enter would confirm the content
    requiredPause = std::max(requiredPause, TypeAhead::typingPause);
}

void KeyRefusal::startUntilContentIsRead(const QWidget *formOrPopup, const QString &newMessage, bool isTyping)
{
    start(UnreadContent, newMessage, isTyping);
    unnoticedWidget = formOrPopup;
}

void KeyRefusal::startUntilErrorIsNoticed(const QWidget *field)
{
    const QString noMessage; // the field itself shows the message
    constexpr bool isTyping = false;
    start(RejectedInput, noMessage, isTyping);
    unnoticedWidget = field;
}

void KeyRefusal::startUntilTypingEnds(const QString &newMessage)
{
    constexpr bool isTyping = true;
    start(RejectedInput, newMessage, isTyping);
    unnoticedWidget = nullptr;
}

void KeyRefusal::showMessage()
{
    if (isMessageShownByField()) {
        restartFieldHintTimeout();
        return;
    }
    const bool isOtherErrorShown = isErrorToastShown() && currentToast() != toast;
    if (isOtherErrorShown) // the user has to read that one
        return;
    showToast(message, ToastKind::Error);
    toast = currentToast();
}

void KeyRefusal::end()
{
    isRefusing = false;
    delete toast;
}

// Whether the user has reacted to the refusal, and begins something else with this key.
bool KeyRefusal::beginsAnew(const QKeyEvent &key) const
{
    if (reason == UnreadContent)
        return isScreenShortcut(key);
    const bool selectsRejectedText = isMessageShownByField() && key.matches(QKeySequence::SelectAll);
    return key.key() == Qt::Key_Escape || selectsRejectedText;
}

bool KeyRefusal::refuses(const QKeyEvent &key) const
{
    const bool isUnnoticedWidgetVisible = unnoticedWidget && unnoticedWidget->isVisible();
    const bool hasReasonToRefuse = isWaitingForEndOfText || isUnnoticedWidgetVisible;
    if (!isRefusing || !hasReasonToRefuse || beginsAnew(key))
        return false;
    const bool needsPause = requiredPause > std::chrono::milliseconds(0);
    const bool isContentVisible = !displayTimer.isActive(); // a slow computer may need longer than the pause
    const bool hasUserPaused = !needsPause || (isContentVisible && timeSinceInput() >= requiredPause);
    if (!hasUserPaused)
        return true;
    // After the pause, only keys are refused that may still belong to the refused text.
    const bool isOnButton = qobject_cast<QAbstractButton *>(QApplication::focusWidget());
    if (isEnterExpected && isEnter(key) && !isOnButton)
        return true;
    const bool movesToOtherButton = key.key() == Qt::Key_Tab, mayPressButton = isPrintableKey(key) && isOnButton;
    return isRestOfTextExpected && (movesToOtherButton || mayPressButton);
}

bool KeyRefusal::handleKeyPress(const QKeyEvent &key)
{
    const bool isRefused = refuses(key);
    recordInput();
    isRefusing = isRefused; // the first accepted key ends the refusal
    if (!isRefused)
        return false;
    if (isPrintableKey(key) && !isMessageShownByField())
        waitForEndOfText();
    else if (isEnter(key))
        isEnterExpected = false;
    const auto *focused = QApplication::focusWidget();
    const bool isOutsideTextField = focused && !focused->testAttribute(Qt::WA_InputMethodEnabled);
    // On a button or in a list, the user is typing for another form. They may go on after a pause.
    const bool isTypingForOtherForm = isPrintableKey(key) && isOutsideTextField;
    isRestOfTextExpected = isTypingForOtherForm && reason == RejectedInput && !isMessageShownByField();
    showMessage();
    return true;
}

void KeyRefusal::recordInput() { lastInput.start(); }

std::chrono::milliseconds KeyRefusal::timeSinceInput() const
{
    if (!lastInput.isValid()) // the user hasn't typed or clicked yet
        return std::chrono::milliseconds::max();
    return std::chrono::milliseconds(lastInput.elapsed());
}
