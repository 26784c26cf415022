#pragma once

#include "hotel/guest/guest.h"
#include "remote/remote.h"

struct GuestCombItem;
struct GuestInfoDto;
struct MasterBase;

// Who is known to the hotel. Profiles of hotel 0 belong to the group.
namespace GuestInfoFacadeService {
inline constexpr auto destination = "guestInfoFacadeService";
// What a national number says of its holder; nothing for a number that can't be.
inline constexpr Remote<QVariantMap(QString idNo)> validateIdCardNo{destination, "validateIdCardNo",
                                                                    NoBusyMask | ReadOnly};
// The profile stands in `gstDto`.
inline constexpr Remote<QVariantMap(QString idNo)> findGuestProfileByIdNo{destination, "findGuestProfileByIdNo",
                                                                          NoBusyMask};
inline constexpr Remote<QVariantList(GuestSearchDto)> findByGuestSearchDtoMIVO{destination, "findByGuestSearchDtoMIVO",
                                                                               NoBusyMask};
inline constexpr Remote<QVariant(Num, Num, QString)> countGuestByNameFront{destination, "countGuestByNameFront"},
    countGuestByIdNo{destination, "countGuestByIdNo"};

// Profiles
inline constexpr Remote<std::optional<GuestInfoDto>(Num guest, HotelIds)> findDtoById{destination, "findDtoById"};
inline constexpr Remote<void(GuestInfoDto)> save{destination, "save"};
inline constexpr Remote<GuestInfoDto(GuestInfoDto)> updateGuestInfo{destination, "updateGuestInfo"};
// The ids are those of the profile; the hotel comes first here.
inline constexpr Remote<void(Num guest, Num hotel, Num group)> deleteGuestProfile{destination, "deleteGuestProfile"};
// Makes a profile of the group known to the hotel.
inline constexpr Remote<GuestInfoDto(Num guest)> copyGroupToHotel{destination, "copyGroupToHotel"};
inline constexpr Remote<void(GuestInfoDto, Num)> updateMergedProfiles{destination, "updateMergedProfiles"};
inline constexpr Remote<QVariantList(Num, Num)> listGuestProfiles{destination, "listGuestProfiles"};
inline constexpr Remote<QList<GuestCombItem>(QString belongClass)> listGuestCombItemByBelongClass{
    destination, "listGuestCombItemByBelongClass"};

// A guest signed a bill; the kind is "GUEST_SIG".
inline constexpr Remote<void(QString baseType, QString stay, QString kind, QString file, HotelIdTexts)>
    updateGuestSignAndPic{destination, "updateGuestSignAndPic"};
// The stays in the same room.
inline constexpr Remote<QList<MasterBase>(QVariant dataId, QString group, QString hotel)> findMasterBaseByLiveId{
    destination, "findMasterBaseByLiveId"};
} // namespace GuestInfoFacadeService

// The server's queue of reports to the police.
namespace InterfacePoliceFacadeService {
inline constexpr auto destination = "interfacePoliceFacadeService";
inline constexpr Remote<void(QString point, QString stay, HotelIds)> saveInterfacePoliceByBizPoint{
    destination, "saveInterfacePoliceByBizPoint", NoBusyMask};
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
