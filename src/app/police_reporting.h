#pragma once

#include "base/value.h"

#include <functional>

// Reports guests to the police through the hotel's server. Reports that can't be sent are stored, and sent after the
// next login at their hotel. PoliceReportQueue sends other reports directly to the police system.
namespace PoliceReporting {

// Must be called at startup. From then on, the user is informed of both kinds of reports if they are delayed or
// rejected.
void start();
// Creates a report about a stay for the hotel's server. `eventCode` is "CHECKIN", or "GUESTCHGIN" if the guest has a
// new identity document. The report is stored on this workstation immediately, but only sent when the returned function
// is called. The caller can upload the guest's photo before.
std::function<void()> storeReportAndReturnSender(const QString &eventCode, Num stayId);

} // namespace PoliceReporting
