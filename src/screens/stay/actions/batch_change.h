#pragma once

#include "base/callback.h"
#include "hotel/stay/linked_stays.h"

// Changes several selected stays at once. Fields that the user leaves empty stay unchanged in every stay. `saved` isn't
// called if the user cancels.
namespace BatchModifyMasterView {

void open(const QList<BatchModifyDto> &stays, const Callback<> &saved);

} // namespace BatchModifyMasterView
