#pragma once

#include "device/commands.h"

// Controls the devices that are used by many screens, such as the printer.
namespace DeskDevices {

// Must be called at startup. From then on, the user is informed if a command to a device is rejected.
void startShowingErrors();

CommandOrigin commandOrigin();

// Prints a document and shows the result: print(IntSocketUtil::printBill(commandOrigin(), bill), bill.name).
void print(const DeviceCommand &command, const QString &document = {});

// Shows this program's window on the second screen, which faces the guest.
void showWindowOnGuestScreen();

void requestTabletSignature(const ReportDocument &bill);
// Emitted when the tablet has replied. The payload is true if the guest has signed.
inline constexpr CommonEvent<bool> TABLET_SIGNATURE_FINISHED{"IpadSigntureEvent", true};

} // namespace DeskDevices
