#pragma once

#include "hotel/housekeeping/lost_found.h"
#include "remote/remote.h"

namespace LostAndFoundFacadeService {
inline constexpr auto destination = "lostAndFoundFacadeService";
inline constexpr Remote<void(LostAndFoundDto)> saveLostAndFoundDto{destination, "saveLostAndFoundDto"};
inline constexpr Remote<std::optional<LostAndFoundDto>(LostAndFoundDto)> updateLostAndFoundDto{destination,
                                                                                               "updateLostAndFoundDto"};
// Changes an item from the list of past cases.
inline constexpr Remote<void(LostAndFoundDto)> saveOrUpdateLostAndFoundDtoHistory{destination,
                                                                                  "saveOrUpdateLostAndFoundDtoHistory"};
// Returns a page of a list. The first page is 1. `condition` may be null.
inline constexpr Remote<Container(HotelIds, QString list, int page, int size, TextOrNull condition)> listBySyslistMeta{
    destination, "listBySyslistMeta"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariant(Num, Num)> listLostFoundReg{destination, "listLostFoundReg"},
    listLostFoundRep{destination, "listLostFoundRep"};
inline constexpr Remote<QVariant(QString, QString, QString)> queryCondition{destination, "queryCondition"};
} // namespace LostAndFoundFacadeService
