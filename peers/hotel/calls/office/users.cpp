#include "initial_data.h"
#include "practice_hotel.h"

#include "hotel/staff/user.h"

// The practice hotel simulates the hotel's server for tests.

namespace {

constexpr QLatin1String rightToAdd{"auth!user!add"}, rightToEdit{"auth!user!edit"}, rightToDelete{"auth!user!del"};

// Rejects the call if the user doesn't have the right. With `isRightToAddEnough`, the right to add users is sufficient,
// too.
void requireRight(Call &call, QLatin1String right, bool isRightToAddEnough = false)
{
    const auto rights = rightCodesOf(call.database, call.session->userCode).split(u',');
    const bool isAllowed = rights.contains(right) || (isRightToAddEnough && rights.contains(rightToAdd));
    if (!isAllowed)
        throw CallRejected{call.localized("您没有权限修改用户", "You may not change users")};
}

User saveUser(Call &call, User user)
{
    const bool isNew = user.isNew();
    const auto savedUser = call.database.first<User>("id = ?", {user.id.orZero()});
    const bool changesStatus = savedUser && savedUser->isHalt != user.isHalt;
    if (isNew)
        requireRight(call, rightToAdd);
    else // users are never deleted, but made inactive
        requireRight(call, changesStatus ? rightToDelete : rightToEdit);
    if (user.code.isEmpty() || user.name.isEmpty())
        throw CallRejected{call.localized("请输入用户代码和姓名", "A user needs a code and a name")};
    if (call.database.first<User>("code = ? collate nocase and id <> ?", {user.code, user.id.orZero()}))
        throw CallRejected{call.localized("用户代码 %1 已存在", "There is a user %1 already").arg(user.code)};
    call.database.save(user);
    if (isNew)
        call.hotel.setPassword(user.code, defaultPassword);
    return user;
}

void changeRoles(Call &call, Ignored, Ignored, const QString &user, const QStringList &added,
                 const QStringList &removed)
{
    // The right to add users includes assigning the first roles of a new user.
    const auto roleCount =
        call.database.queryValue("select count(*) from user_role_link where user_id = ?", {user.toInt()});
    const bool areFirstRoles = roleCount.toInt() == 0;
    requireRight(call, rightToEdit, areFirstRoles);
    for (const auto &role : added)
        call.database.run("insert or ignore into user_role_link values (?, ?)", {user.toInt(), role.toInt()});
    for (const auto &role : removed)
        call.database.run("delete from user_role_link where user_id = ? and role_id = ?", {user.toInt(), role.toInt()});
}

QList<UserAuthAllowDto> listAllRightsForUser(Call &call, Ignored, Ignored, Num user)
{
    const auto code = call.database.queryValue("select code from user where id = ?", {user.toDouble()}).toString();
    const auto userRights = rightCodesOf(call.database, code).split(u',');
    QList<UserAuthAllowDto> rights;
    for (const auto &right : call.database.find<UserAuth>("is_halt = 'F' order by id")) {
        auto &entry = rights.emplaceBack();
        entry.userAuth = right;
        entry.isAllow = userRights.contains(right.code);
    }
    return rights;
}

// Saves a record in a table that has only one row for each user.
template <class T>
void saveRecordOfUser(Call &call, T record)
{
    const auto existing = call.database.first<T>("user_id = ?", {record.userId.toDouble()});
    // The right to add users includes setting the first discount limit of a new user, a UserRatePrivilege.
    const bool isFirstDiscountLimit = std::is_same_v<T, UserRatePrivilege> && !existing;
    requireRight(call, rightToEdit, isFirstDiscountLimit);
    auto row = toMap(QVariant::fromValue(record));
    if (existing)
        row["id"] = existing->id.toDouble();
    else
        row.remove("id");
    const auto tableName = fieldToColumnName(RecordType::of<T>().name); // tables are named like columns
    call.database.upsert(tableName, row);
}

} // namespace

CallHandlers userCallHandlers()
{
    return {
        {"superFUserAuthFacadeService.listUserFromGroup",
         [](Call &call) { return call.database.find<User>("1 order by code"); }},
        {"superFUserAuthFacadeService.listUser",
         [](Call &call) { return call.database.find<User>("hotel_id = ? order by code", {hotelId}); }},
        {"superFUserAuthFacadeService.listUserRole", [](Call &call) { return call.database.find<UserRole>(); }},
        {"superFUserAuthFacadeService.listUserDept", [](Call &call) { return call.database.find<UserDept>(); }},
        {"superFUserAuthFacadeService.listUserRoleByUserId",
         [](Call &call, Ignored, Ignored, Num user) {
             return call.database.find<UserRole>("id in (select role_id from user_role_link where user_id = ?)",
                                                 {user.toDouble()});
         }},
        {"superFUserAuthFacadeService.listUserAuthAllowByUserId", listAllRightsForUser},
        {"superFUserAuthFacadeService.saveUser", saveUser},
        {"superFUserAuthFacadeService.updateUser", [](Call &call, const User &user) { saveUser(call, user); }},
        {"superUserAuthFacadeService.saveOrdeleteUserRoleByUserId", changeRoles},
        // This name begins with "supe" on the hotel's server, too.
        {"supeUserAuthCacheCustomFacadeService.saveOrUpdateUserAuthCacheCustomByUserId",
         saveRecordOfUser<UserAuthCacheCustom>},
        {"supeUserAuthCacheCustomFacadeService.deleteUserAuthCacheCustomByUserId",
         [](Call &call, Ignored, Ignored, Num user) {
             requireRight(call, rightToEdit);
             call.database.run("delete from user_auth_cache_custom where user_id = ?", {user.toDouble()});
         }},
        // ?1 and ?2 are the ids of the hotel group and the hotel.
        {"superUserRatePrivilegeFacadeService.findUserRatePrivilegeByUserId",
         returnRow("select * from user_rate_privilege where user_id = ?3")},
        {"superUserRatePrivilegeFacadeService.saveOrUpdateByUserId", saveRecordOfUser<UserRatePrivilege>},
    };
}
