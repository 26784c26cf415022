#pragma once

#include "remote/remote.h"

// Requests that guests make at a terminal in the lobby or on their phone, such as a check-in.
namespace SelfServiceFacadeService {
inline constexpr auto destination = "selfServiceFacadeService";
// `sta` is the state to search for; if it is empty, all requests are returned. `firstRow` starts from 0.
inline constexpr Remote<Container(QString alwaysEmpty, QString alsoEmpty, QString sta, QDateTime day, HotelIds,
                                  int firstRow, int size)>
    findSelfService{destination, "findSelfService"};
// Returns a value that converts to true if the state was changed.
inline constexpr Remote<QVariant(QString request, QString stay, QString sta)> updateSelfServiceStaById{
    destination, "updateSelfServiceStaById"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariantList(QString, QString, QString, QDateTime day, HotelIds)>
    findSelfServiceByModifyDatetime{destination, "findSelfServiceByModifyDatetime", NoBusyMask};
} // namespace SelfServiceFacadeService
