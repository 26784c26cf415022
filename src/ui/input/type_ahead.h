#pragma once

#include <QString>
#include <chrono>
#include <functional>
#include <memory>

class QKeyEvent;
class QLineEdit;
class QWidget;

// Keys and clicks that come faster than the program. While it can't take them they wait; then they go on in their
// order, the keys to whatever has the focus.
//
// They reach only what they were meant for: a click counts for what stood there when it was pressed, an answer moves
// the focus only if nothing was typed or clicked since it was asked for, and a panel that didn't open within a key or
// click takes none until the hands have rested.
namespace TypeAhead {

// From here on it is known where a text began.
void start();

// What a click does to keys that wait: it waits behind them, or gives up what was only being looked for.
enum ClickPolicy { QueueClick, DiscardKeys };
// Keys wait as long as a copy of the answer lives: those for this form, such as while a save asks for a price, or all
// of them. Questions above the form take theirs.
[[nodiscard]] std::shared_ptr<void> pause(QWidget *form = nullptr, ClickPolicy click = QueueClick);
// The same, beginning with a key that the field can't take before its records are there. Esc gives them up.
[[nodiscard]] std::shared_ptr<void> pause(QWidget *field, const QKeyEvent &first, ClickPolicy click = QueueClick);

// What comes another way, such as a document that is laid down, has its turn among them. Where they are forgotten,
// `forgotten` may keep it.
void runInOrder(std::function<void()> act, std::function<void()> forgotten = {});
bool isQueueing();
// Something is under way that they would wait for.
bool isPaused();
// The hands are in the middle of a text.
bool isTyping(const QLineEdit *field);
// How long ago the key was pressed that is at work now.
std::chrono::milliseconds currentKeyAge();
// And how long the hands had rested before it.
std::chrono::milliseconds idleTimeBeforeKey();

// What they waited for doesn't come or was refused, and elsewhere they would do something else. A refused field takes
// no rest of a text that began among them, and a refused amount nothing that is still being typed.
void discardQueue(QWidget *refused = nullptr);

// The rest of the hands that ends a breath.
extern std::chrono::milliseconds typingPause;
// The shorter one in which whoever types looks up.
extern std::chrono::milliseconds shortTypingPause;
// A key whose action can't run says so, and takes along what is typed behind it in one breath. Short keys whose button
// is off do so by themselves.
void rejectTyping(const QString &why, std::chrono::milliseconds until = typingPause);
void rejectAction(const QString &name);

// The form accepts only keys that were pressed after it stood there. Who asks for the next sum in the same form calls
// it again.
void protectPaymentForm(QWidget *form);
// For an amount that Enter takes: a text that began in another field doesn't go on in this one, and an action that is
// refused ends the number.
void guardAmountField(QWidget *field);

// What a scanner types goes into this field, also while the cursor still stands in an amount, or in the field before,
// whose choice shows this one. No amount takes it.
void acceptScannedCodes(QLineEdit *field, QWidget *before = nullptr);

} // namespace TypeAhead
