#pragma once

#include "hotel/folio/offline_credit.h"
#include "remote/remote.h"

// The marketplace, as the hotel's server talks to it about a stay on credit. Each answer says how it went. It is
// settled with the folio, by FAccountSubFacadeService::updateCheckOutTaoBaoFace.
namespace OfflineCreditFacadeService {
inline constexpr auto destination = "offlineCreditFacadeService";
inline constexpr Remote<std::optional<OfflineCreditMainDto>(HotelIds, Num stay)> findMain{destination, "findMain"};
inline constexpr Remote<OfflineCreditExtend(OfflineCreditExtend)> extend{destination, "extend"};
inline constexpr Remote<OfflineCreditCancel(OfflineCreditCancel)> cancel{destination, "cancel"};
} // namespace OfflineCreditFacadeService
