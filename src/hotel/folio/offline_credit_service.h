#pragma once

#include "hotel/folio/offline_credit.h"
#include "remote/remote.h"

// The marketplace, as the hotel's server talks to it about a stay on credit. Each answer says how it went.
namespace OfflineCreditFacadeService {
inline constexpr auto destination = "offlineCreditFacadeService";
inline constexpr Remote<std::optional<OfflineCreditMainDto>(HotelIds, Num stay)> findMain{destination, "findMain"};
inline constexpr Remote<OfflineCreditExtend(OfflineCreditExtend)> extend{destination, "extend"};
inline constexpr Remote<OfflineCreditSettle(OfflineCreditSettle)> settle{destination, "settle"};
inline constexpr Remote<OfflineCreditCancel(OfflineCreditCancel)> cancel{destination, "cancel"};
} // namespace OfflineCreditFacadeService
