#pragma once

#include "hotel/calls/pending_request.h"

// What left for the hotel without an answer that anybody heard. The hotel is asked until it has it, or can't get it any
// more; then the notice bar says so, whoever is logged in, and offers to send it as it was.
namespace UnansweredRequests {

void start();
// Stands in the bar until it was sent again or given up.
void showNotice(const PendingRequest &lost, const QString &whose = {});

} // namespace UnansweredRequests
