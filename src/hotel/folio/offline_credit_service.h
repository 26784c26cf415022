#pragma once

#include "hotel/folio/offline_credit.h"
#include "remote/remote.h"

// Requests for stays that a marketplace guarantees to pay for. The hotel's server passes them on to the marketplace.
// The check-out has its own request: FAccountSubFacadeService::updateCheckOutTaoBaoFace.
namespace OfflineCreditFacadeService {
inline constexpr auto destination = "offlineCreditFacadeService";
inline constexpr Remote<std::optional<OfflineCreditMainDto>(HotelIds, Num stay)> findMain{destination, "findMain"};
inline constexpr Remote<OfflineCreditExtend(OfflineCreditExtend)> extend{destination, "extend"};
inline constexpr Remote<OfflineCreditCancel(OfflineCreditCancel)> cancel{destination, "cancel"};
} // namespace OfflineCreditFacadeService
