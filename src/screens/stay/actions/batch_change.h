#pragma once

#include "base/callback.h"
#include "hotel/stay/linked_stays.h"

// Changes several selected stays at once. Fields that the user leaves empty stay unchanged in every stay.
namespace BatchModifyMasterView {

void open(const QList<BatchModifyDto> &stays, const Callback<> &closed);

} // namespace BatchModifyMasterView
