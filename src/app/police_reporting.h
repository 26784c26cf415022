#pragma once

#include "base/value.h"

#include <functional>

// What the police hear of the guests. What can't leave waits and is kept when the program ends; it goes on after the
// next login at the hotel.
namespace PoliceReporting {

// From now on the user is told of reports that wait or are refused.
void start();
// Through the hotel's server: "CHECKIN", or "GUESTCHGIN" for a guest who got another document. The report is kept at
// once, and leaves when the answer is called.
std::function<void()> queueReport(const QString &point, Num stay);

} // namespace PoliceReporting
