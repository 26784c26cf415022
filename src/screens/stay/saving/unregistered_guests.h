#pragma once

#include <QString>

struct FMasterDto;
struct ScannedGuest;

// Notices of who stands at the desk and is in no book. Each goes once its guest is in, whichever form that was done in.
namespace UnregisteredGuests {

// Whose document was read, and who lives in no room.
void showNotice(const ScannedGuest &document);
// Whom a reservation doesn't have, though they came with its guest. The police wouldn't hear of who has no number
// there.
void showNotice(const FMasterDto &walkIn, const FMasterDto &reserved);
void removeNotice(const QString &idNo);
// Who else came with the guests of the stay is read there from now on.
void handleCheckIn(const FMasterDto &stay);

} // namespace UnregisteredGuests
