#pragma once

#include "remote/fault.h"

// Check-ins of new guests whose answer got lost. The hotel is asked what became of them, and as soon as it tells that
// they are in, what follows a check-in goes on by itself. For stays that the hotel knew before there is StayOwed.
namespace UnansweredCheckIns {

// The message goes by itself as well, and what it kept waiting goes on.
void reportFault(const Fault &fault);
// After a login: those that the program didn't live to hear of.
void resume();

} // namespace UnansweredCheckIns
