#pragma once

#include <QString>
#include <chrono>
#include <functional>
#include <memory>

class QKeyEvent;
class QLineEdit;
class QWidget;

// Lets the user type and click ahead while the program is busy. Their keys and clicks are queued, and later replayed in
// the same order. A replayed key goes to the widget that has the focus at that time.
//
// Several rules prevent input from reaching a widget for which it wasn't meant. A click is replayed only if its target
// hasn't changed. A reply moves the focus only if the user hasn't typed or clicked since the request. A popup that
// opens by itself ignores input until the user pauses.
namespace TypeAhead {

// Starts to observe all input of the application. Call this when the program starts.
void start();

// What a click does while keys are queued. QueueClick: the click waits until the keys are replayed. DiscardKeys: the
// click discards the keys. This is for searches, because the user has clicked something else instead of waiting for the
// result.
enum ClickPolicy { QueueClick, DiscardKeys };
// Queues input until all copies of the returned token are destroyed. If `form` is given, only input for this form is
// queued, for example while a save waits for a price. The user can still answer a question above the form. If `form` is
// null, all input is queued.
[[nodiscard]] std::shared_ptr<void> pauseInput(QWidget *form = nullptr, ClickPolicy click = QueueClick);
// Queues input for a field that can't handle the key `first` yet. That key is queued and replayed, too. The user can
// discard the queue with Esc.
[[nodiscard]] std::shared_ptr<void> pauseInput(QWidget *field, const QKeyEvent &first, ClickPolicy click = QueueClick);

// Runs the action after all input that is already queued. Use it for events that don't come from the keyboard or mouse,
// for example when a document was scanned. If a queued key or click is being replayed and causes this call, the action
// runs before the rest of the queue. `onDiscarded` is called if the queue is discarded before the action runs.
void runAfterQueuedInput(std::function<void()> action, std::function<void()> onDiscarded = {});
// Whether new input has to be queued, because input is paused or earlier input is still in the queue.
bool queuesNewInput();
// Whether a token exists that pauses input.
bool isInputPaused();
// Whether the user has typed text that is still in the queue.
bool isTextQueued();
bool isUserTypingIn(const QLineEdit *field);
// Returns how long ago the user pressed the key that is being replayed from the queue; zero for a key that wasn't
// queued.
std::chrono::milliseconds currentKeyAge();
// Whether the last key press was a shortcut, such as Alt+S. An Enter after it isn't an accidental repetition.
bool isLastKeyShortcut();
// Returns the time between the current key press and the one before.
std::chrono::milliseconds idleTimeBeforeKey();

// Passes the queued input to the form that has just opened. Call this for a form that the user has requested, but that
// opens only after a reply. Otherwise, the keys that they have typed ahead for it would be discarded.
void passQueuedInputToOpenedForm();

// Discards the queued input. Call this if an operation has failed, because the user typed the input in the belief that
// it would succeed. If the value of a field was rejected, pass the field, too: if the user is still typing a text, the
// rest of it is then ignored.
void discardQueuedInput(QWidget *rejectedField = nullptr);

// If the user hasn't pressed a key for this time, they have finished typing.
extern std::chrono::milliseconds typingPause;
// If the user hasn't pressed a key for this shorter time, they have noticed what the screen shows now.
extern std::chrono::milliseconds screenReadingPause;
// Shows the message and ignores all keys until the user pauses for the time `requiredPause`.
void ignoreKeysUntilPause(const QString &message, std::chrono::milliseconds requiredPause = typingPause);
// Tells the user that the action `name` isn't available now, and ignores the keys that follow.
void reportUnavailableAction(const QString &name);
// Call this when a widget has ignored Enter, because the user may have pressed it twice by accident, or when Enter has
// only moved the focus to a button. If the user types a text next, the focused button is pressed, and the text goes to
// the form that it opens. In a payment form, tells the user that Enter was ignored.
void handleIgnoredEnter(const QKeyEvent &enter);

// Makes a payment form ignore keys that were pressed before it was displayed. Call this again each time the form asks
// for another amount.
void protectPaymentForm(QWidget *form);
// Protects a field in which Enter confirms an amount. If the user began to type a text in another field, the rest of
// the text is ignored here. If a shortcut is rejected while the user is typing an amount, the rest of the amount is
// ignored, too. The digits typed so far are then made invalid, so that Enter can't confirm an incomplete amount.
void protectAmountField(QWidget *field);

// Makes `field` receive scanned codes even if the focus is in a field for amounts, or in `selector`. That is the widget
// whose selection makes `field` visible, for example the list of payment methods.
void registerScannedCodeField(QLineEdit *field, QWidget *selector = nullptr);

} // namespace TypeAhead
