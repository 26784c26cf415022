#pragma once

#include "hotel/staff/user.h"
#include "remote/remote.h"

// What rights there are, and those that a supervisor gives for one operation.
namespace UserAuthTempFacadeService {
inline constexpr auto destination = "userAuthTempFacadeService";
inline constexpr Remote<std::optional<UserAuth>(QString key)> findUserAuthByCode{destination, "findUserAuthByCode"};
inline constexpr Remote<QList<UserAuth>(QString keys)> findUserAuthByCodes{destination, "findUserAuthByCodes"};
// Accounts and guest names travel as the guarded screen has them: nothing, a value or a list of texts.
inline constexpr Remote<void(QString key, QVariant accounts, QVariant guestNames, QString supervisor, QString password,
                             QString isGive)>
    saveUserAuthTemp{destination, "saveUserAuthTemp"};
inline constexpr Remote<QVariantList(QString, QString)> listUserAuthTemp{destination, "listUserAuthTemp"};
inline constexpr Remote<void(UserAuthTemp)> updateUserAuthTemp{destination, "updateUserAuthTemp"};
} // namespace UserAuthTempFacadeService

// How far below the price a user may sell. Whatever takes a typed price asks `discounted`.
namespace UserRatePrivilegeFacadeService {
inline constexpr auto destination = "superUserRatePrivilegeFacadeService";
inline constexpr Remote<bool(HotelIds, QString roomType, QString rateCode, QDateTime date, Money rate)> discounted{
    destination, "discounted", ReadOnly};
inline constexpr Remote<std::optional<UserRatePrivilege>(HotelIds, Num userId)> findUserRatePrivilegeByUserId{
    destination, "findUserRatePrivilegeByUserId"};
inline constexpr Remote<void(UserRatePrivilege)> saveOrUpdateByUserId{destination, "saveOrUpdateByUserId"};
} // namespace UserRatePrivilegeFacadeService
