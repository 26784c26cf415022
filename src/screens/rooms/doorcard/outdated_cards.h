#pragma once

#include "base/value.h"

struct FMasterDto;

// After a longer stay or a room move a guest's card doesn't open their door until they leave. The desk hears of those
// that are out, in passing and of all guests at once, and no more of one that was written again or cancelled.
namespace OutdatedCards {

void checkAfterChange(const FMasterDto &before, const FMasterDto &now);
void dismissNotices(const QList<Num> &guests); // who has left, too

} // namespace OutdatedCards
