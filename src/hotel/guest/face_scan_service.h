#pragma once

#include "remote/remote.h"

struct TaobaoFacescan;

namespace TaobaoFacescanFacade {
inline constexpr auto destination = "taobaoFacescanFacade";
inline constexpr Remote<QList<TaobaoFacescan>(TaobaoFacescan searchCriteria)> list{destination, "list"};
// Connects a scan with an existing stay that the user has selected.
inline constexpr Remote<void(TaobaoFacescan)> updateScanResultToMaster{destination, "updateScanResultToMaster"};
// Saves a changed scan, for example after its guest has checked in.
inline constexpr Remote<void(TaobaoFacescan)> update{destination, "update"};
} // namespace TaobaoFacescanFacade
