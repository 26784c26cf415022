#pragma once

#include <memory>

class QEvent;
class QObject;
class QWidget;

// Keys that come faster than the program. Those pressed while the server works on something wait, and go on to the
// field that then has the focus; a question that appears meanwhile isn't answered by them.
namespace TypedAhead {

void start();
// A key that comes in while it can't be taken. Answers whether it was one.
bool hold(QObject *object, QEvent *event);
// Once keys are taken again.
void release();
void forget();

// Keys for this form wait as long as a copy of the answer lives, such as while a save asks for a price. Questions above
// the form take theirs.
[[nodiscard]] std::shared_ptr<void> pause(QWidget *form);

// For an amount that Enter takes: a text that began in another field doesn't go on in this one.
void guard(QWidget *field);

} // namespace TypedAhead
