#include "hotel/staff/user_list.h"

#include "moc_user_list.cpp"

RECORDS(UserSynDto, UserEntry)

QList<UserSynDto> markUsersAddedToHotel(const QList<User> &groupUsers, const QList<User> &hotelUsers)
{
    const auto isHotelUser = [&](const User &user) {
        return std::any_of(hotelUsers.begin(), hotelUsers.end(),
                           [&](const User &hotelUser) { return hotelUser.id == user.id; });
    };
    QList<UserSynDto> users;
    for (const auto &user : groupUsers) {
        auto &entry = users.emplaceBack();
        copyMatchingFields(user, entry);
        entry.sync = isHotelUser(user) ? UserSynDto::AddedToHotel : UserSynDto::OnlyInGroup;
    }
    return users;
}

QList<UserRole> rolesAvailableInHotel(QList<UserRole> roles, const QString &allowedCodes, const QString &hotelBrand)
{
    const bool isAnyCodeAllowed = allowedCodes.isEmpty();
    roles.removeIf([&](const UserRole &role) {
        const bool isCodeExcluded =
            !isAnyCodeAllowed && !role.code.isEmpty() && !allowedCodes.split(u',').contains(role.code);
        const bool isForOtherBrands = !role.brands.isEmpty() && !role.brands.contains(hotelBrand);
        return role.isSys == u"T" || role.isHalt == u"T" || isCodeExcluded || isForOtherBrands;
    });
    return roles;
}

AddedAndRemovedRoles diffRoles(const QString &current, const QString &selected, const QList<UserRole> &offered)
{
    const auto currentIds = current.split(u','), selectedIds = selected.split(u',');
    AddedAndRemovedRoles roleChange;
    for (const auto &role : offered) {
        const auto id = role.id.toString();
        const bool hasRole = currentIds.contains(id), isSelected = selectedIds.contains(id);
        if (isSelected && !hasRole)
            roleChange.addedRoleIds << id;
        else if (hasRole && !isSelected)
            roleChange.removedRoleIds << id;
    }
    return roleChange;
}
