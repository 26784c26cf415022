#pragma once

#include "hotel/guest/guest.h"
#include "remote/remote.h"

struct GuestCombItem;
struct GuestInfoDto;
struct MasterBase;

// Guest profiles. Profiles with the hotel id 0 belong to the hotel group.
namespace GuestInfoFacadeService {
inline constexpr auto destination = "guestInfoFacadeService";
// Returns the data that a national ID number contains, such as the birthday; empty if the number is invalid. The option
// `ReadOnly` is only needed for names that don't begin with a word such as "find".
inline constexpr Remote<QVariantMap(QString idNo)> validateIdCardNo{destination, "validateIdCardNo",
                                                                    NoBusyMask | ReadOnly};
// The reply has the profile in `gstDto`.
inline constexpr Remote<QVariantMap(QString idNo)> findGuestProfileByIdNo{destination, "findGuestProfileByIdNo",
                                                                          NoBusyMask};
inline constexpr Remote<QVariantList(GuestSearchDto)> findByGuestSearchDtoMIVO{destination, "findByGuestSearchDtoMIVO",
                                                                               NoBusyMask};

// Requests for guest profiles.
inline constexpr Remote<std::optional<GuestInfoDto>(Num guest, HotelIds)> findDtoById{destination, "findDtoById"};
inline constexpr Remote<void(GuestInfoDto newProfile)> save{destination, "save"};
inline constexpr Remote<GuestInfoDto(GuestInfoDto editedProfile)> updateGuestInfo{destination, "updateGuestInfo"};
// The ids of the hotel and the group come in the opposite order from HotelIds.
inline constexpr Remote<void(Num guest, Num hotel, Num group)> deleteGuestProfile{destination, "deleteGuestProfile"};
// Copies a profile of the group to the hotel.
inline constexpr Remote<GuestInfoDto(Num guest)> copyGroupToHotel{destination, "copyGroupToHotel"};
inline constexpr Remote<void(GuestInfoDto merged, Num duplicate)> updateMergedProfiles{destination,
                                                                                       "updateMergedProfiles"};

// Saves a guest's signature on a bill. `baseType` comes from the definition of the bill. `kind` is "GUEST_SIG".
inline constexpr Remote<void(QString baseType, QString stay, QString kind, QString file, HotelIdTexts)>
    updateGuestSignAndPic{destination, "updateGuestSignAndPic"};
// Returns the stays of the room that a printed bill belongs to. The server calls guests of the same room "live".
inline constexpr Remote<QList<MasterBase>(QVariant printedRecordId, QString group, QString hotel)>
    findMasterBaseByLiveId{destination, "findMasterBaseByLiveId"};

// The server's other methods, which this program doesn't call. Of some parameters, only the type is known.
inline constexpr Remote<QVariant(Num, Num, QString)> countGuestByNameFront{destination, "countGuestByNameFront"},
    countGuestByIdNo{destination, "countGuestByIdNo"};
inline constexpr Remote<QVariantList(Num, Num)> listGuestProfiles{destination, "listGuestProfiles"};
inline constexpr Remote<QList<GuestCombItem>(QString belongClass)> listGuestCombItemByBelongClass{
    destination, "listGuestCombItemByBelongClass"};
} // namespace GuestInfoFacadeService

// The queue of reports that the server sends to the police.
namespace InterfacePoliceFacadeService {
inline constexpr auto destination = "interfacePoliceFacadeService";
// `eventCode` is "CHECKIN", or "GUESTCHGIN" if the guest has a new identity document.
inline constexpr Remote<void(QString eventCode, QString stay, HotelIds)> saveInterfacePoliceByBizPoint{
    destination, "saveInterfacePoliceByBizPoint", NoBusyMask};

// The server's other methods, which this program doesn't call. Of some parameters, only the type is known.
inline constexpr Remote<QVariant(QString, Num, Num)> listInterfacePoliceWait{destination, "listInterfacePoliceWait"},
    findInterfacePoliceLast{destination, "findInterfacePoliceLast"},
    updateInterfacePoliceSend{destination, "updateInterfacePoliceSend"},
    updateInterfacePoliceSendSuccess{destination, "updateInterfacePoliceSendSuccess"},
    updateInterfacePoliceSendFault{destination, "updateInterfacePoliceSendFault"},
    updateInterfacePoliceSendRetry{destination, "updateInterfacePoliceSendRetry"};
inline constexpr Remote<QVariant(QString, QString, QString, QString, Num, Num)> updateInterfacePoliceSendStatusPc{
    destination, "updateInterfacePoliceSendStatusPc"};
inline constexpr Remote<QVariant(QString, QString, QString, QDateTime, Num, Num)> updateInterfacePoliceSendStatus{
    destination, "updateInterfacePoliceSendStatus"};
} // namespace InterfacePoliceFacadeService
