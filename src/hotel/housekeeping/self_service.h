#pragma once

#include "remote/remote.h"

// What guests ask for at a kiosk or on their phone, such as to be checked in. Rows without a type.
namespace SelfServiceFacadeService {
inline constexpr auto destination = "selfServiceFacadeService";
// The first two texts are empty; an empty status finds all. Rows count from 0.
inline constexpr Remote<Container(QString, QString, QString sta, QDateTime day, HotelIds, int firstRow, int size)>
    findSelfService{destination, "findSelfService"};
inline constexpr Remote<QVariantList(QString, QString, QString, QDateTime day, HotelIds)>
    findSelfServiceByModifyDatetime{destination, "findSelfServiceByModifyDatetime", NoBusyMask};
// Answers something that counts as true when it was done.
inline constexpr Remote<QVariant(QString request, QString stay, QString sta)> updateSelfServiceStaById{
    destination, "updateSelfServiceStaById"};
} // namespace SelfServiceFacadeService
