#pragma once

#include "base/callback.h"
#include "hotel/stay/linked_stays.h"

// Changes several stays of a party at once: only what is filled in, and only the ticked ones.
namespace BatchModifyMasterView {

void open(const QList<BatchModifyDto> &stays, const Callback<> &closed);

} // namespace BatchModifyMasterView
