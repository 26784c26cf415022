#pragma once

#include "hotel/file/interface.h"
#include "remote/remote.h"

// Scanned identity documents, and the guests that they belong to.
namespace InterfacePictureFacadeService {
inline constexpr auto destination = "interfacePictureFacadeService";
inline constexpr Remote<void(HotelIds, InterfacePicture)> saveOrUpdateInterfacePicture{
    destination, "saveOrUpdateInterfacePicture", NoBusyMask};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariant(QString, QString, QString)> listInterfacePicture{destination, "listInterfacePicture"};
inline constexpr Remote<void(InterfacePicture)> saveInterfacePicture{destination, "saveInterfacePicture"},
    updateInterfacePicture{destination, "updateInterfacePicture"},
    deleteInterfacePicture{destination, "deleteInterfacePicture"};
inline constexpr Remote<void(InterfacePicture, QString)> saveInterfacePictureWithXH{destination,
                                                                                    "saveInterfacePictureWithXH"};
inline constexpr Remote<void(QString, QString, QString)> updateLinkInterfacePicture{destination,
                                                                                    "updateLinkInterfacePicture"};
inline constexpr Remote<QVariant(QString)> findInterfacePicturePic{destination, "findInterfacePicturePic"};
inline constexpr Remote<QVariant(QString account)> findInterfacePictureByAccnt{destination,
                                                                               "findInterfacePictureByAccnt"};
inline constexpr Remote<void(QByteArray picture, QString)> updateInterfacePictureOnlyPic{
    destination, "updateInterfacePictureOnlyPic", NoBusyMask};
inline constexpr Remote<void(QString, QString, QString, QString, QString, QString)> updateLinkInterfacePictureByIdNo{
    destination, "updateLinkInterfacePictureByIdNo", NoBusyMask};
} // namespace InterfacePictureFacadeService

// External systems, and the events in the hotel that they are notified of.
namespace InterfaceMapFacadeService {
inline constexpr auto destination = "interfaceMapFacadeService";
inline constexpr Remote<QList<InterfaceMap>(InterfaceMap searchCriteria)> listInterfaceMap{destination,
                                                                                           "listInterfaceMap"};
inline constexpr Remote<QList<InterfaceMap>(QString bizpoint)> listInterfaceMapByPoint{destination,
                                                                                       "listInterfaceMapByPoint"};
inline constexpr Remote<void(InterfaceMap)> saveOrUpdateInterfaceMap{destination, "saveOrUpdateInterfaceMap"},
    deleteInterfaceMap{destination, "deleteInterfaceMap"};
} // namespace InterfaceMapFacadeService

// Lists codes of the restaurants' point-of-sale system. If `linkType` is "ta_code", these are the codes of the hotel's
// restaurants and shops.
namespace PosInterfaceQuellanFacadeService {
inline constexpr auto destination = "posInterfaceQuellanFacadeService";
inline constexpr Remote<QList<PosInterfaceMap>(PosInterfaceMap searchCriteria)> infoOfPosInterfaceMap2{
    destination, "infoOfPosInterfaceMap2"};
} // namespace PosInterfaceQuellanFacadeService
