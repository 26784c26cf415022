#pragma once

#include "base/value.h"

struct FMasterDto;

// If a guest stays longer or moves to another room, the existing door card expires too early or opens the wrong room.
// Notices remind the user of such cards until they are written again or cancelled.
namespace OutdatedCards {

void updateNoticesAfterStayChange(const FMasterDto &before, const FMasterDto &current);
void dismissNoticesOfGuests(const QList<Num> &guests); // to be called after a check-out, too

} // namespace OutdatedCards
