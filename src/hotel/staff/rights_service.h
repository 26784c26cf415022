#pragma once

#include "hotel/staff/user.h"
#include "remote/remote.h"

// Permissions. If a user lacks one, a supervisor can grant it for a single operation.
namespace UserAuthTempFacadeService {
inline constexpr auto destination = "userAuthTempFacadeService";
inline constexpr Remote<std::optional<UserAuth>(QString key)> findUserAuthByCode{destination, "findUserAuthByCode"};
inline constexpr Remote<QList<UserAuth>(QString keys)> findUserAuthByCodes{destination, "findUserAuthByCodes"};
// Grants a permission for one operation. `accounts` and `guestNames` are the stays and guests that the operation is
// for. Each is empty, a string or a list of strings. `isGive` is "T" if the supervisor has entered the password.
inline constexpr Remote<void(QString key, QVariant accounts, QVariant guestNames, QString supervisor, QString password,
                             QString isGive)>
    saveUserAuthTemp{destination, "saveUserAuthTemp"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariantList(QString, QString)> listUserAuthTemp{destination, "listUserAuthTemp"};
inline constexpr Remote<void(UserAuthTemp)> updateUserAuthTemp{destination, "updateUserAuthTemp"};
} // namespace UserAuthTempFacadeService

// The discounts that a user can give. Every form in which the user can change a price has to call discounted() first:
// it returns whether the user has the permission to sell a room at this rate.
namespace UserRatePrivilegeFacadeService {
inline constexpr auto destination = "superUserRatePrivilegeFacadeService";
inline constexpr Remote<bool(HotelIds, QString roomType, QString rateCode, QDateTime date, Money rate)> discounted{
    destination, "discounted", ReadOnly};
inline constexpr Remote<std::optional<UserRatePrivilege>(HotelIds, Num userId)> findUserRatePrivilegeByUserId{
    destination, "findUserRatePrivilegeByUserId"};
inline constexpr Remote<void(UserRatePrivilege)> saveOrUpdateByUserId{destination, "saveOrUpdateByUserId"};
} // namespace UserRatePrivilegeFacadeService
