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

void KeyRefusal::start(const QString &newMessage, bool isTyping, bool isEscapeAccepted)
{
    const bool isText = isTyping || isUserTypingRefusedText();
    isRefusing = true;
    acceptsEscape = isEscapeAccepted;
    isWaitingForEndOfText = isEnterExpected = isRestOfTextExpected = false;
    // If only the rest of a text is refused, the user has nothing to read. Then waitForEndOfText() sets the pause.
    const bool hasContentToRead = !acceptsEscape || !isText;
    requiredPause = hasContentToRead ? TypeAhead::screenReadingPause : std::chrono::milliseconds(0);
    if (isText)
        waitForEndOfText();
    message = newMessage;
    recordInput();
}

void KeyRefusal::waitForEndOfText()
{
    isWaitingForEndOfText = true;
    isEnterExpected = !acceptsEscape;
    requiredPause = std::max(requiredPause, TypeAhead::typingPause);
}

void KeyRefusal::startUntilNoticed(const QWidget *widget, const QString &newMessage, bool isTyping)
{
    // Without a message, the value of a field was rejected. The user may press Esc to type it again.
    const bool isEscapeAccepted = newMessage.isEmpty();
    start(newMessage, isTyping, isEscapeAccepted);
    unnoticedWidget = widget;
}

void KeyRefusal::startUntilTypingEnds(const QString &newMessage)
{
    constexpr bool isTyping = true, isEscapeAccepted = true;
    start(newMessage, isTyping, isEscapeAccepted);
    unnoticedWidget = nullptr;
}

void KeyRefusal::showMessage()
{
    if (message.isEmpty())
        return restartFieldHintTimeout();
    if (currentToast() != toast && isErrorToastShown()) // keeps a newer message about a failure
        return;
    showToast(message, ToastKind::Error);
    toast = currentToast();
}

void KeyRefusal::end()
{
    isRefusing = false;
    delete toast;
}

bool KeyRefusal::refuses(const QKeyEvent &key) const
{
    // After Esc or Ctrl+A, the user types the text again. With a function key, they go on to another screen.
    const bool retypesText = key.key() == Qt::Key_Escape || (message.isEmpty() && key.matches(QKeySequence::SelectAll));
    const bool startsAgain = acceptsEscape ? retypesText : isScreenShortcut(key);
    const bool isUnnoticedWidgetVisible = unnoticedWidget && unnoticedWidget->isVisible();
    const bool hasReasonToRefuse = isWaitingForEndOfText || isUnnoticedWidgetVisible;
    if (!isRefusing || startsAgain || !hasReasonToRefuse)
        return false;
    const bool isOnButton = qobject_cast<QAbstractButton *>(QApplication::focusWidget());
    const bool endsRefusedText = isEnterExpected && isEnter(key) && !isOnButton;
    const bool continuesRefusedText =
        isRestOfTextExpected && (key.key() == Qt::Key_Tab || (isPrintableKey(key) && isOnButton));
    return timeSinceInput() < requiredPause || endsRefusedText || continuesRefusedText;
}

bool KeyRefusal::handleKeyPress(const QKeyEvent &key)
{
    const bool isRefused = refuses(key);
    recordInput();
    isRefusing = isRefused;
    if (!isRefused)
        return false;
    if (isPrintableKey(key) && !message.isEmpty())
        waitForEndOfText();
    else if (isEnter(key))
        isEnterExpected = false;
    const auto *focused = QApplication::focusWidget();
    const bool isOutsideTextField = focused && !focused->testAttribute(Qt::WA_InputMethodEnabled);
    isRestOfTextExpected = isPrintableKey(key) && isOutsideTextField && acceptsEscape && !message.isEmpty();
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
