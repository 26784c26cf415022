#pragma once

#include <QDeadlineTimer>
#include <QEvent>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <memory>

class QInputMethodEvent;
class QKeyEvent;

// Passes queued keys through the input method, which composes texts such as Chinese names. Otherwise, 王磊 would become
// "wang磊" if the user began to type before the form opened. The input method replies later: it sends composed text,
// and returns the keys that it doesn't need.
//
// Also keeps track of the text that the user is composing now.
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
    // Call this when a key reaches the program: the input method keeps all keys while the user is composing.
    void endComposing() { field = nullptr; }
    // Completes the text before a click or shortcut. Otherwise, the form could be saved without it, the next syllable
    // could replace it, or it could end up in the clicked field.
    void commitBeforeAction(bool isClickOnSuggestion = false);
    // Sends a text that was queued to the focused field.
    void insertQueuedText(const QString &text);

    // Whether the input method hasn't received this key, because an earlier key has just moved the focus. That happens
    // when the program was busy, because Qt then reads several keys at once.
    bool hasMissedKey(const QKeyEvent &key) const;
    // Passes a queued key to the input method, as Qt does with new keys. Returns false if there is no input method, or
    // if it doesn't need the key.
    bool passKeyPress(const std::shared_ptr<QKeyEvent> &key);
    // Sends the release of the last key to the input method. When the input method returns it, it has handled the whole
    // text.
    void passLastKeyRelease();
    void recordReturnedRelease(const QKeyEvent &key);
    bool isWaitingForReply() const;
    // Whether the input method needs more keys to complete the text that the user is composing.
    bool needsMoreKeys() const;
    // Makes Qt ask again whether the input method is enabled. Call this when the answer may have changed: the input
    // method is disabled while new keys have to wait in the queue.
    static void requeryEnabled();

private:
    bool passToInputMethod(QEvent::Type type, const QKeyEvent &key);

    QPointer<QWidget> field;      // the field in which the user is composing
    QString preedit;              // the text that they are composing. The field shows it, but doesn't contain it yet
    QString textCommittedByClick; // the input method may commit it again: see handleEvent()
    bool isCancelled = false;     // the text has disappeared without being committed
    QTimer focusChangeTimer;      // active until Qt has delivered the keys that it had read before the focus changed
    std::shared_ptr<QKeyEvent> lastPassedKey;
    QDeadlineTimer replyDeadline;
};
