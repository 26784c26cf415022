#pragma once

#include "remote/fault.h"

// Handles check-ins of new guests for which no reply has arrived. Asks the server whether they have succeeded. If so,
// runs the tasks that follow, such as police reports. For changes of stays that already exist on the server, see
// StoredFollowUp.
namespace UnansweredCheckIns {

// Key in FMasterDto::valueMap for the deposit that the form will post after the check-in. If the program ends before
// the reply arrives, a notice tells the user after the next login that the deposit wasn't taken.
inline constexpr QLatin1String enteredDepositKey("enteredDeposit");

// Shows the fault of a check-in. While the message is open, asks the server whether the check-in has succeeded after
// all. If so, closes the message and calls the fault's `retry`, which finds the result and continues the save. If the
// user closes the message first, asks the server in the background.
void showFaultAndCheckOutcome(const Fault &fault);
// Continues with the check-ins of an earlier run of the program. Also removes completed ones from the tray, and old
// requests from the store. Call after a login.
void resumeCheckInQueries();

} // namespace UnansweredCheckIns
