#pragma once

#include "hotel/file/interface_service.h"
#include "hotel/housekeeping/breakfast.h"

// Requests for checking the guests at the entrance to the breakfast room. Most of them don't block the window, because
// the next guests are already waiting. interface_service.h declares the `destination`, which other requests share.
namespace PosInterfaceQuellanFacadeService {
inline constexpr Remote<std::optional<PosBfStation>()> bfStationget{destination, "bfStationget", NoBusyMask | ReadOnly};
inline constexpr Remote<std::optional<PosBfStation>(PosBfStation)> bfStationSave{destination, "bfStationSave"};
// Lets the server compute the portions of the day again.
inline constexpr Remote<void()> breakFastRebuild{destination, "breakFastRebuild", NoBusyMask};
inline constexpr Remote<QList<PackageBfDetail>(QString rmno)> breakFastInfo{destination, "breakFastInfo",
                                                                            NoBusyMask | ReadOnly};
inline constexpr Remote<QList<PackageBfDetail>(QString accnt, QString rmno)> breakFastInfoByRmnoAccnt{
    destination, "breakFastInfoByRmnoAccnt", NoBusyMask | ReadOnly};
inline constexpr Remote<QList<PackageBfDetail>()> breakFastInfoAll{destination, "breakFastInfoAll",
                                                                   NoBusyMask | ReadOnly};
// Returns the number of portions that all guests have today, and how many they have used.
inline constexpr Remote<std::optional<BreakFastNumDto>()> breakFastHeardGet{destination, "breakFastHeardGet",
                                                                            NoBusyMask | ReadOnly};
inline constexpr Remote<QList<BreakFastGuestInfoDto>(QString rmno)> bfGuestDetail{destination, "bfGuestDetail",
                                                                                  NoBusyMask | ReadOnly};
// Records that a guest has used portions.
inline constexpr Remote<void(PosBfCost)> breakFastUsed{destination, "breakFastUsed", NoBusyMask};
// Returns the portions that a room or a stay has used today. If `accnt` and `rmno` are both empty, returns those of all
// guests. `sta` is "X" to list cancelled records instead.
inline constexpr Remote<QList<PosBfCost>(QString accnt, QString rmno, QString sta)> breakFastCostList{
    destination, "breakFastCostList", NoBusyMask | ReadOnly};
inline constexpr Remote<void(PosBfCost)> breakFastCancel{destination, "breakFastCancel"};
// Charges a breakfast to the room.
inline constexpr Remote<void(HotelIds, QDateTime bizDate, QDateTime now, QString rmno, QString taCode,
                             QString packageCat)>
    savePosAccntToMaster{destination, "savePosAccntToMaster", NoBusyMask};
// Pays for a breakfast with the points of a member's card.
inline constexpr Remote<void(HotelIds, QString cardNo, Num points, QString rmno, TextOrNull alwaysNull)>
    packagePointExchange{destination, "packagePointExchange"};
} // namespace PosInterfaceQuellanFacadeService
