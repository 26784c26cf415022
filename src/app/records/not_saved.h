#pragma once

#include "base/reply.h"
#include "remote/fault.h"
#include "ui/forms/form_dialog.h"

class TheAlert;

// Tells why something wasn't saved that is sent once. What may still arrive can be looked for again, and sent again
// once it can't any more; what a guest pays by phone only once somebody has seen there that nothing was paid. With
// somebody's name it is said in the notice bar, where the next one isn't kept waiting. Who closes the message gives it
// up. Answers the message that asks so.
TheAlert *tellNotSaved(const Fault &fault, const Reply<> &again, const QString &who = {}, const Reply<> &givenUp = {});
// The same for any change: where nobody knows whether the hotel did it, `look` reads what may have changed.
void tellFailed(const Fault &fault, const Reply<> &look, const Reply<> &again = {});
// For a dialog that sends something once, which is looked for again from here. Whoever opened the dialog hears of what
// may have arrived when it closes; what the user sees behind it meanwhile is read with `look`.
void sendFromDialog(const FormDialog::Done &dialog, const std::function<void(const Reply<Fault> &failed)> &send,
                    const Reply<> &look = {});
// For what follows a change, by the key of its name: it is told that this failed, and the change stays.
Reply<Fault> tellAndGoOn(const char *what, const Reply<> &next);
