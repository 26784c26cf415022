#pragma once

#include "hotel/guest/guest.h"
#include "remote/remote.h"

// Who is known to the hotel, by identity document.
namespace GuestInfoFacadeService {
inline constexpr auto destination = "guestInfoFacadeService";
// What a national number says of its holder; nothing for a number that can't be.
inline constexpr Remote<QVariantMap(QString idNo)> validateIdCardNo{destination, "validateIdCardNo", NoMask};
// The profile stands in `gstDto`.
inline constexpr Remote<QVariantMap(QString idNo)> findGuestProfileByIdNo{destination, "findGuestProfileByIdNo",
                                                                          NoMask};
inline constexpr Remote<QVariantList(GuestSearchDto)> findByGuestSearchDtoMIVO{destination, "findByGuestSearchDtoMIVO",
                                                                               NoMask};
} // namespace GuestInfoFacadeService

// The server's queue of reports to the police.
namespace InterfacePoliceFacadeService {
inline constexpr auto destination = "interfacePoliceFacadeService";
inline constexpr Remote<void(QString point, QString stay, HotelIds)> saveInterfacePoliceByBizPoint{
    destination, "saveInterfacePoliceByBizPoint", NoMask};
} // namespace InterfacePoliceFacadeService
