#pragma once

#include "remote/fault.h"

// Handles check-ins of new guests for which no reply has arrived. Asks the server whether they have succeeded, and
// then does what has to follow, such as police reports. For changes of stays that the server already knew, see
// PendingFollowUp.
namespace UnansweredCheckIns {

// Shows the fault. If the server reports that the check-in has succeeded after all, closes the message, and retries
// the request so that the waiting code continues.
void reportFault(const Fault &fault);
// Call after a login: continues what an earlier run of the program didn't finish.
void resume();

} // namespace UnansweredCheckIns
