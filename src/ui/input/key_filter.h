#pragma once

#include <QHash>
#include <QPointer>
#include <QSet>
#include <QString>
#include <chrono>

class QKeyEvent;
class QWidget;

// Ignores keys that the user didn't mean for the focused widget. For example, the user presses the shortcut of a window
// and begins to type. If the shortcut is disabled, no window opens, and the text must not end up in the current field.
// Keys are also ignored if the user is still typing when a payment form or a question appears.
class KeyFilter
{
public:
    // Returns the current time in milliseconds. All times in this class are relative to the same start.
    static qint64 now();

    // Ignores all keys until the user pauses for the time `requiredPause`. If `message` isn't empty, shows it in a
    // toast.
    void ignoreKeysUntilPause(const QString &message, std::chrono::milliseconds requiredPause);
    bool isIgnoringKeys() const { return ignoresUntilPause && now() - lastKeyTime < idleTimeToAcceptKeysAgain; }
    bool ignoresKey(const QKeyEvent &key) const;
    // Accepts keys again, because the user has started a new action, for example with a click.
    void stopIgnoringKeys();
    // Returns true if the key has to be ignored. Must be called for each key press, because it measures the pauses
    // between them.
    bool filterKeyPress(const QKeyEvent &key);
    void recordKeyTime() { lastKeyTime = now(); }
    qint64 timeSinceLastKey() const { return now() - lastKeyTime; }
    // Whether the focused popup has opened by itself, for example after a reply, and the user hasn't had time to read
    // it.
    bool isFocusedPopupUnread() const { return isFocusedPopupUnread(now() - lastKeyTime); }
    // Whether the focused popup was still unread when the user pressed the current key. Call this while the key press
    // is being handled.
    bool wasPopupUnreadBeforeKey() const { return isFocusedPopupUnread(idleBeforeKey); }
    qint64 idleTimeBeforeKey() const { return idleBeforeKey; }

    // Registers a payment form. It ignores keys that were pressed before it was displayed.
    void protectPaymentFormFromEarlierKeys(const QWidget *form);
    void updateFormDisplayTime(const QObject *form);
    bool wasPressedBeforeFormShown(const QWidget *widget, qint64 pressedAt) const;
    // If a payment form has ignored a key, a part of the amount or the payment method may be missing. So the next Enter
    // doesn't confirm the form, but only shows the message again: takeMessageToRepeat() returns it.
    void recordIgnoredKey(int key);
    QString takeMessageToRepeat(const QKeyEvent &key);

    // Registers a field for amounts. It ignores the rest of a text that the user began to type in another field, and
    // the rest of a number in which a key was rejected.
    void registerAmountField(QWidget *field);
    void makeAmountTextInvalid(QWidget *field) const;
    bool isAmountField(const QObject *field) const { return amountFields.contains(field); }
    bool isTextFromOtherField(QObject *field, const QKeyEvent &key, qint64 pressedAt);
    void forgetFieldWhereTypingStarted() { fieldWhereTypingStarted = nullptr; }

private:
    static bool isFocusedPopupUnread(qint64 idle);
    void showIgnoredKeysMessage();

    bool ignoresUntilPause = false, isAfterFieldRejection = false;
    QPointer<QWidget> ignoredKeysToast; // shows why keys are ignored
    QString ignoredKeysMessage;
    QPointer<QWidget> widgetThatIgnoredKey; // see recordIgnoredKey()
    qint64 lastKeyTime = 0, idleBeforeKey = 0, idleTimeToAcceptKeysAgain = 0;
    QHash<const QObject *, qint64> displayTimesOfPaymentForms;
    QSet<const QObject *> amountFields;
    QPointer<QObject> fieldWhereTypingStarted; // the field in which the user began to type the current text
    qint64 lastTextKeyTime = 0;
};
