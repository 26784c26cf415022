#pragma once

#include <QElapsedTimer>
#include <QPointer>
#include <QString>
#include <QTimer>
#include <QWidget>
#include <chrono>

class QKeyEvent;

// Refuses keys until the user has paused. Used when the screen shows something that the user can't have foreseen, such
// as a question, an error or an amount. The keys that they are still typing were meant for something else.
class KeyRefusal
{
public:
    KeyRefusal();
    // Refuses keys for the short time in which the user notices what the form or popup shows now. If they are typing a
    // text, refuses the whole text.
    void startUntilContentIsRead(const QWidget *formOrPopup, const QString &message, bool isTyping);
    // Refuses keys for the short time in which the user notices the error that the field shows.
    void startUntilErrorIsNoticed(const QWidget *field);
    // Refuses keys until the user has finished typing. Esc is still accepted.
    void startUntilTypingEnds(const QString &message);
    void showMessage();
    // Accepts keys again, because the user has started something new, for example with a click.
    void end();

    bool isForUnreadContent() const { return isRefusing && reason == UnreadContent; }
    bool isUserTypingRefusedText() const
    {
        return isRefusing && isWaitingForEndOfText && timeSinceInput() < requiredPause;
    }
    bool refuses(const QKeyEvent &key) const;
    // Must be called for each new key press, because it measures the pauses between them. Returns true if the key is
    // refused.
    bool handleKeyPress(const QKeyEvent &key);
    void recordInput();
    std::chrono::milliseconds timeSinceInput() const;

private:
    // UnreadContent: the screen shows something new, such as a question or an amount. The user can only go on to
    // another screen, for example with F6. RejectedInput: what the user is typing has no effect. They can begin again
    // with Esc.
    enum Reason { UnreadContent, RejectedInput };
    void start(Reason newReason, const QString &newMessage, bool isTyping);
    void waitForEndOfText();
    bool beginsAnew(const QKeyEvent &key) const;
    bool isMessageShownByField() const { return message.isEmpty(); }

    bool isRefusing = false;
    Reason reason = UnreadContent;
    QPointer<const QWidget> unnoticedWidget; // shows the new content or the error; null after startUntilTypingEnds()
    std::chrono::milliseconds requiredPause{};
    bool isWaitingForEndOfText = false; // the beginning of a text was refused, so its end must be refused, too
    bool isEnterExpected = false;       // the Enter after the refused text must not confirm the new content
    // The refused text was typed on a button or in a list, and may go on after a pause. Then it must not move to
    // another button or press one.
    bool isRestOfTextExpected = false;
    QString message; // empty if a field already shows the reason
    QPointer<QWidget> toast;
    QElapsedTimer lastInput;
    // Active until the program has shown the new content, and has handled all keys that were pressed before that.
    QTimer displayTimer;
};
