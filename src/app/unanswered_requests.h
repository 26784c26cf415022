#pragma once

#include "hotel/calls/pending_request.h"

// Handles requests whose reply was lost, such as payments. Asks the server repeatedly whether it has processed the
// request. If it hasn't, and the request can no longer arrive, a notice offers to send it again. The notice is also
// shown to other users who log in later.
namespace UnansweredRequests {

// Call once when the program starts.
void start();
// Shows the notice for a lost request until the user sends it again or discards it. `accountName` is the guest or
// company whose account the request changes.
void showLostRequestNotice(const PendingRequest &lostRequest, const QString &accountName = {});

} // namespace UnansweredRequests
