#pragma once

#include "device/commands.h"

// Controls the devices that are used by many screens, such as the printer.
namespace DeskDevices {

// Must be called at startup. From then on, the user is informed if a command to a device is rejected.
void showNoticeOnRejectedCommands();

WorkstationAndUser currentWorkstationAndUser();

// Prints a document, and informs the user about the result:
//     print(IntSocketUtil::printBill(currentWorkstationAndUser(), bill), bill.name);
void print(const DeviceCommand &command, const QString &documentName = {});

// Shows this program's window on the second screen, which faces the guest.
void showProgramOnGuestScreen();

void requestTabletSignature(const BillOrReportRequest &bill);
// Emitted when the tablet has replied. The payload is true if the guest has signed.
inline constexpr CommonEvent<bool> SIGNATURE_TABLET_REPLIED{.type = "IpadSigntureEvent", .allowsSeveralHandlers = true};

} // namespace DeskDevices
