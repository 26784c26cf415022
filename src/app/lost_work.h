#pragma once

#include "hotel/calls/underway.h"

// What left for the hotel without an answer that anybody heard. The hotel is asked until it has it, or can't get it any
// more; then the notice bar says so, whoever is logged in, and offers to send it as it was.
namespace LostWork {

void start();
// Stands in the bar until it was sent again or given up.
void tell(const Underway &lost, const QString &whose = {});

} // namespace LostWork
