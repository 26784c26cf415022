#pragma once

#include <QString>
#include <chrono>
#include <functional>
#include <memory>

class QAbstractButton;
class QKeyEvent;
class QLineEdit;
class QWidget;

// Lets the user type and click ahead while the program is busy, and keeps their input away from what it wasn't meant
// for. Four rules:
//
// 1. Order. Keys and clicks wait until the program has handled the previous ones, and then take effect as if they came
//    now. A form that the user has requested receives what they have typed for it, also if it opens after a reply.
// 2. Reading. A question, an error or an amount to be paid can't be foreseen. Everything that was pressed before it was
//    visible is discarded, with a message. The next key counts after a short pause of the user.
// 3. One press, one effect. The second press of a double click on a button has no effect, nor has the same button or
//    shortcut if it is pressed again while the program is busy: a message says so. Enter can be repeated, with one
//    exception: after an action, the focus may move from its button to a list of records. There, Enter has no effect
//    until the user has selected a row.
// 4. Amounts. A field for amounts accepts only numbers that were typed there from the first digit. Scanned codes wait
//    their turn, and never become an amount.
namespace TypeAhead {

// Starts to observe all input of the application. Call this when the program starts.
void start();

// What a click does while keys are queued. QueueClick: the click waits until the keys are replayed. DiscardKeys: the
// click discards the keys. This is for searches, because the user has clicked something else instead of waiting for the
// result.
enum ClickPolicy { QueueClick, DiscardKeys };
// Queues input until all copies of the returned token are destroyed. If `form` is given, the user can still answer a
// question above the form. They can also click, unless keys are queued already: then `click` applies.
[[nodiscard]] std::shared_ptr<void> pauseInput(QWidget *form = nullptr, ClickPolicy click = QueueClick);
// Queues input for a field that can't handle `firstKey` yet. That key is queued and replayed, too. The user can discard
// the queue with Esc.
[[nodiscard]] std::shared_ptr<void> pauseInput(QWidget *field, const QKeyEvent &firstKey,
                                               ClickPolicy click = QueueClick);
// Lets the user cancel what the program is waiting for: while the button is visible, a click on it takes effect at once
// and discards the queue, and so does Esc. Null ends this, for example because a request can't be cancelled any more.
void setCancelButton(QAbstractButton *button);
// Runs the action after all input that is already queued. Use it for events that don't come from the keyboard or mouse,
// for example when a document was scanned. If a queued key or click is being replayed and causes this call, the action
// runs before the rest of the queue. `onDiscarded` is called if the queue is discarded before the action runs.
void runAfterQueuedInput(std::function<void()> action, std::function<void()> onDiscarded = {});

// Whether new input has to be queued, because input is paused or earlier input is still in the queue.
bool queuesNewInput();
// Whether a token exists that pauses input.
bool isInputPaused();
// Whether the user has pressed keys or clicked while the program was busy.
bool isInputQueued();
bool isUserTypingIn(const QLineEdit *field);

// Call this when a form or popup shows something that the user has to read before they go on, such as a new amount to
// be paid. Popups do this themselves: see Popup::isExpectedByUser().
void requireReading(const QWidget *formOrPopup);
// Shows the message, and refuses all keys until the user has finished typing.
void ignoreKeysUntilPause(const QString &message);
// Tells the user that the action `name` isn't available now, and refuses the keys that follow.
void reportUnavailableAction(const QString &name);
// Discards the queued input. Call this if an operation has failed, because the user typed the input in the belief that
// it would succeed. If the value of a field was rejected, pass the field, too: keys are then refused until the user has
// noticed the error.
void discardQueuedInput(QWidget *rejectedField = nullptr);

// If the user hasn't pressed a key for this time, they have finished typing. Tests change these two pauses.
extern std::chrono::milliseconds typingPause;
// If the user hasn't pressed a key for this shorter time, they have noticed what the screen shows now.
extern std::chrono::milliseconds screenReadingPause;

// Protects a field in which Enter confirms an amount: see rule 4.
void protectAmountField(QWidget *field);
// Makes `field` receive scanned codes even if the focus is in a field for amounts, or in `forwardingWidget`. That may
// be the widget whose selection makes `field` visible, for example the list of payment methods.
void registerScannedCodeField(QLineEdit *field, QWidget *forwardingWidget = nullptr);

} // namespace TypeAhead
