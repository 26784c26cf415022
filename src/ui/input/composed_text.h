#pragma once

#include <QDeadlineTimer>
#include <QEvent>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <memory>

class QInputMethodEvent;
class QKeyEvent;

// The text that an input method is composing, such as a Chinese name, and its keys. If the user began to type 王磊
// before its form opened, the queued keys have to go through the input method, too. Otherwise, the name would become
// "wang磊". The input method replies later: it sends composed text, and returns the keys that it doesn't need.
class ComposedText
{
public:
    ComposedText();

    // Whether an input method may need the key to compose a text.
    static bool mayNeed(const QKeyEvent &key);
    // Whether the user is composing a text in the focused field, for example typing the letters of a Chinese name.
    bool isComposing() const;
    // Keeps track of the text. If the user clicks another field meanwhile, Qt commits the text to the previous field.
    // Some input methods then commit it again, to the clicked field. Returns true for this second event, which has to
    // be ignored.
    bool handleEvent(const QObject *object, const QInputMethodEvent &event);
    // Must be called for each new key press and click. Otherwise, Qt may later commit a text that the user has
    // cancelled.
    void resetIfCancelled();
    // Called if a key arrives that the input method would have kept for itself while the user is composing.
    void endComposing() { field = nullptr; }
    // Completes the text before a click or shortcut. Otherwise, it could get into the clicked field if the program is
    // busy, be replaced by the next syllable if the user clicks the same field, or be lost if the shortcut saves the
    // form.
    void commitBeforeAction(bool isClickOnSuggestion = false);
    // Sends a text that was queued to the focused field.
    void insertQueuedText(const QString &text);

    // If the program was busy, Qt reads several keys at once. If the first one moves the focus, the input method hasn't
    // received the next ones for the new field. Returns whether this is such a key.
    bool hasMissedKey(const QKeyEvent &key) const;
    // Passes a queued key to the input method, as Qt does with new keys. Returns false if there is no input method, or
    // if it doesn't need the key.
    bool passKeyPress(const std::shared_ptr<QKeyEvent> &key);
    // Call this after the last key of a text. If the input method has handled all keys, it returns the release.
    void passLastKeyRelease();
    void recordReturnedRelease(const QKeyEvent &key);
    bool isWaitingForReply() const;
    // Whether the input method needs more keys to complete the text that the user is composing.
    bool needsMoreKeys() const;
    // Makes Qt ask again whether the input method is enabled.
    static void requeryEnabled();

private:
    bool pass(QEvent::Type type, const QKeyEvent &key);

    QPointer<QWidget> field;               // the field in which the user is composing
    QString preedit, textCommittedByClick; // see handleEvent()
    bool isCancelled = false;
    QTimer focusChangeTimer; // active until Qt has delivered the keys that it had read before the focus changed
    std::shared_ptr<QKeyEvent> lastPassedKey;
    QDeadlineTimer replyDeadline;
};
