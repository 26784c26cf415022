#pragma once

#include <QElapsedTimer>
#include <QPointer>
#include <QString>
#include <QWidget>
#include <chrono>

class QKeyEvent;

// Refuses keys until the user has paused. Used when the screen shows something that the user can't have foreseen, such
// as a question, an error or an amount. The keys that they are still typing were meant for something else.
class KeyRefusal
{
public:
    // Begins a short refusal: the user only has to notice what `widget` shows now. If they go on typing a text
    // meanwhile, or if `isTyping` is true, the refusal becomes a long one. It also ends when the widget is hidden.
    void startUntilNoticed(const QWidget *widget, const QString &message, bool isTyping = false);
    // Begins a long refusal, which ends when the user has finished typing. Esc is still accepted.
    void startUntilTypingEnds(const QString &message);
    void showMessage();
    // Accepts keys again, because the user has started something new, for example with a click.
    void end();

    bool isForUnnoticedContent() const { return isRefusing && !acceptsEscape; }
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
    void start(const QString &newMessage, bool isTyping, bool isEscapeAccepted);
    void waitForEndOfText();

    bool isRefusing = false, acceptsEscape = false;
    QPointer<const QWidget> unnoticedWidget;
    std::chrono::milliseconds requiredPause{};
    // A text was refused in part. The rest of it must be refused, too, and in a field also the Enter that ends it.
    bool isWaitingForEndOfText = false, isEnterExpected = false;
    // A text was refused on a button or in a list. If it goes on after a pause, its Tab must not select another button,
    // and a button that has the focus must not open a form for the rest.
    bool isRestOfTextExpected = false;
    QString message; // empty if a field already shows the reason
    QPointer<QWidget> toast;
    QElapsedTimer lastInput;
};
