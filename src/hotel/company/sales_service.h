#pragma once

#include "remote/remote.h"

// Companies, travel agents and booking centres.
namespace CompanyProfileFacadeService {
inline constexpr auto destination = "superCompanyProfileFacadeService";
// Makes a profile of the group known to the hotel.
inline constexpr Remote<void(HotelIds, Num company)> copyGroupToHotel{destination, "copyGroupToHotel"};
} // namespace CompanyProfileFacadeService

namespace MarketActivityFacadeService {
inline constexpr auto destination = "superMarketActivityFacadeService";
// The activities that a stay may take part in; `kind` is "WLK" for one at the front desk.
inline constexpr Remote<QVariantList(HotelIds, QDateTime arr, QDateTime dep, QString kind, QString rmtype, QString rmno,
                                     QString ratecode, QDateTime date, QString rooms, QString memberNo,
                                     QString companyId, QString agentId, QString sourceId, QString idNo)>
    listMarketActivityCodeInput{destination, "listMarketActivityCodeInput"};
} // namespace MarketActivityFacadeService
