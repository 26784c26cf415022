#pragma once

#include "hotel/report/report.h"
#include "hotel/staff/user.h"
#include "hotel/system/hotel.h"
#include "remote/remote.h"

namespace FUserAuthFacadeService {
inline constexpr auto destination = "superFUserAuthFacadeService";
inline constexpr Remote<QList<User>(HotelIds)> listUserFromGroup{destination,
                                                                 "listUserFromGroup"}, // users of the group
    listUser{destination, "listUser"};                                                 // users of the hotel
inline constexpr Remote<QList<UserRole>(HotelIds)> listUserRole{destination, "listUserRole"};
inline constexpr Remote<QList<UserDept>(HotelIds)> listUserDept{destination, "listUserDept"};
inline constexpr Remote<QList<UserRole>(HotelIds, Num user)> listUserRoleByUserId{destination, "listUserRoleByUserId"};
inline constexpr Remote<void(User)> updateUser{destination, "updateUser"};
inline constexpr Remote<User(User)> saveUser{destination, "saveUser"};
// Returns all rights, and which of them the user has.
inline constexpr Remote<QList<UserAuthAllowDto>(HotelIds, Num user)> listUserAuthAllowByUserId{
    destination, "listUserAuthAllowByUserId"};

// Not called by this program.
inline constexpr Remote<void(HotelIds, Num user)> saveOrUpdateUserAuthCacheCustom{destination,
                                                                                  "saveOrUpdateUserAuthCacheCustom"};
} // namespace FUserAuthFacadeService

// Rights that were set for a single user, instead of those from the user's roles. The server expects the name with the
// spelling "supe".
namespace UserAuthCacheCustomFacadeService {
inline constexpr auto destination = "supeUserAuthCacheCustomFacadeService";
inline constexpr Remote<void(UserAuthCacheCustom)> saveOrUpdateUserAuthCacheCustomByUserId{
    destination, "saveOrUpdateUserAuthCacheCustomByUserId"},
    saveOrUpdateUserAuthCacheCustom{destination, "saveOrUpdateUserAuthCacheCustom"};
inline constexpr Remote<void(HotelIds, Num user)> deleteUserAuthCacheCustomByUserId{
    destination, "deleteUserAuthCacheCustomByUserId"};
} // namespace UserAuthCacheCustomFacadeService

// Hotels, departments, roles, rights and users. The ids of roles and users are sent as strings.
namespace UserAuthFacadeService {
inline constexpr auto destination = "superUserAuthFacadeService";
inline constexpr Remote<void(HotelIds, QString user, QStringList added, QStringList removed)>
    saveOrdeleteUserRoleByUserId{destination, "saveOrdeleteUserRoleByUserId"};
inline constexpr Remote<void(QString user, QString oldPassword, QString newPassword)> updateUserPassword{
    destination, "updateUserPassword"};
// Checks whether the user can open a report. Fails with the reason if that isn't allowed.
inline constexpr Remote<void(ReportCenter report, QString always1)> findUserAuthReport{destination,
                                                                                       "findUserAuthReport"};

// The remaining methods aren't called by this program. Of some parameters, only the type is known.

// Requests for hotels and hotel groups.
inline constexpr Remote<QVariant()> findAllApp{destination, "findAllApp"},
    findHotelGroup{destination, "findHotelGroup"};
inline constexpr Remote<void(HotelGroup)> saveHotelGroup{destination, "saveHotelGroup"},
    updateHotelGroup{destination, "updateHotelGroup"};
inline constexpr Remote<void(int group)> deleteHotelGroup{destination, "deleteHotelGroup"};
inline constexpr Remote<QVariant(Num hotel)> findHotelById{destination, "findHotelById"};
inline constexpr Remote<void(Num hotel)> deleteHotel{destination, "deleteHotel"};
inline constexpr Remote<QVariant(Num group, QString)> findHotelByHotelGroupId{destination, "findHotelByHotelGroupId"};
inline constexpr Remote<QVariant(HotelIds, QString)> findHotelsByGroupServer{destination, "findHotelsByGroupServer"};
inline constexpr Remote<QVariant(QString user)> findHotelByUserName{destination, "findHotelByUserName"};
inline constexpr Remote<void(Hotel)> saveHotel{destination, "saveHotel"}, updateHotel{destination, "updateHotel"};
inline constexpr Remote<QVariant(HotelIds, Num, QString)> listAvailableHotels{destination, "listAvailableHotels"};

// Requests for departments.
inline constexpr Remote<QVariant(Num group)> findAllUserDeptByHotelGroupId{destination,
                                                                           "findAllUserDeptByHotelGroupId"},
    findAllUserDeptDtoByHotelGroupId{destination, "findAllUserDeptDtoByHotelGroupId"};
inline constexpr Remote<QVariant(Num hotel)> findAllUserDeptByHotelId{destination, "findAllUserDeptByHotelId"},
    findAllUserDeptDtoByHotelId{destination, "findAllUserDeptDtoByHotelId"};
inline constexpr Remote<void(UserDept)> saveUserDept{destination, "saveUserDept"},
    updateUserDept{destination, "updateUserDept"}, updateUserDeptHotel{destination, "updateUserDeptHotel"};
inline constexpr Remote<void(UserDept, QString)> saveUserDeptHotel{destination, "saveUserDeptHotel"};
inline constexpr Remote<void(QString department)> deleteUserDept{destination, "deleteUserDept"},
    deleteUserDeptHotel{destination, "deleteUserDeptHotel"};

// Requests for roles.
inline constexpr Remote<QVariant(HotelIds)> findAllUserRole{destination, "findAllUserRole"};
inline constexpr Remote<QVariant()> findAllUserRoleDto{destination, "findAllUserRoleDto"};
inline constexpr Remote<QVariant(Num hotel)> findAllUserRoleDtoByHotelId{destination, "findAllUserRoleDtoByHotelId"};
inline constexpr Remote<QVariant(Num group)> findAllUserRoleDtoByHotelGroupId{destination,
                                                                              "findAllUserRoleDtoByHotelGroupId"};
inline constexpr Remote<QVariant(QString id)> findUserRoleById{destination, "findUserRoleById"},
    findUserRoleByParentId{destination, "findUserRoleByParentId"},
    findUserRoleByDeptId{destination, "findUserRoleByDeptId"},
    findUserRoleDtoByDeptId{destination, "findUserRoleDtoByDeptId"},
    findUserRoleDtoTreeByDeptId{destination, "findUserRoleDtoTreeByDeptId"},
    findUserRoleDtoByUserId{destination, "findUserRoleDtoByUserId"},
    findUserRoleDtoTreeByUserId{destination, "findUserRoleDtoTreeByUserId"},
    findUserRoleDtoByParentId{destination, "findUserRoleDtoByParentId"},
    findUserRoleByUserId{destination, "findUserRoleByUserId"};
inline constexpr Remote<QVariant(HotelIds, QString id)> listUserRoleDtoTreeByDeptId{destination,
                                                                                    "listUserRoleDtoTreeByDeptId"},
    listUserRoleGridByDeptId{destination, "listUserRoleGridByDeptId"},
    listUserRoleDtoTreeByUserId{destination, "listUserRoleDtoTreeByUserId"},
    listUserRoleGridByUserId{destination, "listUserRoleGridByUserId"};
inline constexpr Remote<void(UserRole)> saveUserRole{destination, "saveUserRole"},
    updateUserRole{destination, "updateUserRole"}, updateUserRoleHotel{destination, "updateUserRoleHotel"};
inline constexpr Remote<void(UserRole, QString)> saveUserRoleHotel{destination, "saveUserRoleHotel"};
inline constexpr Remote<void(HotelIds, QString department, QStringList, QStringList)> saveOrdeleteUserRoleByDeptId{
    destination, "saveOrdeleteUserRoleByDeptId"};
inline constexpr Remote<void(QString role)> deleteUserRole{destination, "deleteUserRole"},
    deleteUserRoleHotel{destination, "deleteUserRoleHotel"};
inline constexpr Remote<void(HotelIds, QString, QVariantMap)> saveRoleRep{destination, "saveRoleRep"},
    saveRepRole{destination, "saveRepRole"}, saveRepRoleAll{destination, "saveRepRoleAll"};

// Requests for rights.
inline constexpr Remote<QString(QString user)> getUserAuthStringByUserCode{destination, "getUserAuthStringByUserCode"};
inline constexpr Remote<QVariant()> findAllUserAuth{destination, "findAllUserAuth"},
    findUserAuthByUserId{destination, "findUserAuthByUserId"};
inline constexpr Remote<QVariant(HotelIds)> findAllUserAuthDto{destination, "findAllUserAuthDto"};
inline constexpr Remote<QVariant(Num hotel)> findAllUserAuthDtoByHotelId{destination, "findAllUserAuthDtoByHotelId"},
    findAllUserAuthByHotelId{destination, "findAllUserAuthByHotelId"};
inline constexpr Remote<QVariant(Num group)> findAllUserAuthDtoByHotelGroupId{destination,
                                                                              "findAllUserAuthDtoByHotelGroupId"};
inline constexpr Remote<QVariant(QString id)> findUserAuthById{destination, "findUserAuthById"},
    findUserAuthByRoleId{destination, "findUserAuthByRoleId"},
    findUserAuthDtoByRoleId{destination, "findUserAuthDtoByRoleId"},
    findUserAuthDtoTreeByRoleId{destination, "findUserAuthDtoTreeByRoleId"},
    findUserAuthByParentId{destination, "findUserAuthByParentId"},
    findUserAuthDtoByParentId{destination, "findUserAuthDtoByParentId"};
inline constexpr Remote<void(QString role, QVariantList)> saveUserAuthByRoleId{destination, "saveUserAuthByRoleId"},
    deleteUserAuthByRole{destination, "deleteUserAuthByRole"};
inline constexpr Remote<void(UserAuth)> saveUserAuth{destination, "saveUserAuth"},
    updateUserAuth{destination, "updateUserAuth"};
inline constexpr Remote<void(QString right)> deleteUserAuth{destination, "deleteUserAuth"};
inline constexpr Remote<QVariant(HotelIds, QString, QString)> getBuildingTree{destination, "getBuildingTree"};
inline constexpr Remote<void(HotelIds, QString, QString, QString)> saveAuthBuilding{destination, "saveAuthBuilding"};

// Requests for users.
inline constexpr Remote<QVariant(QString id)> findUserById{destination, "findUserById"},
    findUserByDeptId{destination, "findUserByDeptId"},
    findUserDtoTransByDeptId{destination, "findUserDtoTransByDeptId"};
inline constexpr Remote<QVariant()> findAllUserOnHotel{destination, "findAllUserOnHotel"};
inline constexpr Remote<void(User)> saveUser{destination, "saveUser"}, updateUser{destination, "updateUser"};
inline constexpr Remote<void(QVariantList)> deleteUser{destination, "deleteUser"};
inline constexpr Remote<void(QString, QString)> updateUserPwd{destination, "updateUserPwd"};
inline constexpr Remote<void(QString, QString, QString, QString)> updateUserPwdByUserCodeHotelCode{
    destination, "updateUserPwdByUserCodeHotelCode"};
} // namespace UserAuthFacadeService
