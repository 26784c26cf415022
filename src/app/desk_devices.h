#pragma once

#include "device/commands.h"

// The devices that serve the desk rather than one screen, and what the user hears of them.
namespace DeskDevices {

// From now on the user is told of refused commands.
void start();

// The logged-in user's place.
CommandOrigin commandOrigin();

// Prints, and tells how it went: print(IntSocketUtil::printBill(workplace(), bill), bill.name).
void print(const DeviceCommand &command, const QString &document = {});

// The guest's screen shows this program's window from now on.
void showOnGuestScreen();

// The guest signs the bill on the tablet.
void requestTabletSignature(const ReportDocument &bill);
// Whether the guest has signed. Everybody may hear it.
inline constexpr CommonEvent<bool> IPAD_SIGNATURE{"IpadSigntureEvent", true};

} // namespace DeskDevices
