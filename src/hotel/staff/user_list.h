#pragma once

#include "hotel/staff/user.h"

// A user of the hotel group.
struct UserSynDto : User
{
    Q_GADGET
    FIELD(int, sync, -1)                                    // set by markUsersAddedToHotel()
    static constexpr int AddedToHotel = 0, OnlyInGroup = 1; // values of `sync`
};

// A user with the additional data that the form for users needs. It is stored separately on the server.
struct UserEntry : UserSynDto
{
    Q_GADGET
    FIELD(QString, roles) // ids of the user's roles, separated by ","
    FIELD(QString, ratio) // lowest price that the user can set, as a share of the normal price
};

// Returns all users of the hotel group. `sync` says whether the user was also added to this hotel.
QList<UserSynDto> markUsersAddedToHotel(const QList<User> &groupUsers, const QList<User> &hotelUsers);

// The changes to a user's roles, for UserAuthFacadeService::saveOrdeleteUserRoleByUserId.
struct AddedAndRemovedRoles
{
    QStringList addedRoleIds, removedRoleIds;
    bool isEmpty() const { return addedRoleIds.isEmpty() && removedRoleIds.isEmpty(); }
};
// Compares the roles that the user has now with those that were selected in the form. `current` and `selected` contain
// their ids, separated by ",". Roles that the form doesn't offer stay unchanged.
AddedAndRemovedRoles diffRoles(const QString &current, const QString &selected, const QList<UserRole> &offered);

// Returns the roles that this hotel can assign to its users. `allowedCodes` are codes that are separated by ",". If it
// isn't empty, only the roles with these codes are returned.
QList<UserRole> rolesAvailableInHotel(QList<UserRole> roles, const QString &allowedCodes, const QString &hotelBrand);
