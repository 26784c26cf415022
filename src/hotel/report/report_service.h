#pragma once

#include "hotel/report/report.h"
#include "remote/remote.h"

// The daily figures of past business dates, corrected by hand.
namespace RepJourHistoryCustomFacadeService {
inline constexpr auto destination = "repJourHistoryCustomFacadeService";
// The lines of the example's business date.
inline constexpr Remote<QList<RepJourHistoryCustom>(HotelIds, RepJourHistoryCustom example)> listRepJourHistoryCustom{
    destination, "listRepJourHistoryCustom"};
inline constexpr Remote<void(RepJourHistoryCustom)> saveOrUpdateRepJourHistoryCustom{
    destination, "saveOrUpdateRepJourHistoryCustom"};
inline constexpr Remote<void(HotelIds, QDateTime date)> updateReBuildReport{destination, "updateReBuildReport"};
} // namespace RepJourHistoryCustomFacadeService
