#pragma once

#include "remote/remote.h"

struct TaobaoFacescan;

namespace TaobaoFacescanFacade {
inline constexpr auto destination = "taobaoFacescanFacade";
inline constexpr Remote<QList<TaobaoFacescan>(TaobaoFacescan searchCriteria)> list{destination, "list"};
inline constexpr Remote<void(TaobaoFacescan)> updateScanResultToMaster{destination, "updateScanResultToMaster"},
    update{destination, "update"};
} // namespace TaobaoFacescanFacade
