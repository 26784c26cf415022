#pragma once

#include "hotel/staff/user.h"

// A user of the hotel as the hotel group knows it.
struct UserSynDto : User
{
    Q_GADGET
    FIELD(int, sync, -1) // 0: the hotel has the user too; 1: not yet
};

// What the list of users shows, from what the group and the hotel answer.
QList<UserSynDto> usersOf(const QList<User> &group, const QList<User> &hotel);

// The ids of the roles that a user gets and loses, as UserAuthFacadeService::saveOrdeleteUserRoleByUserId takes them.
struct RoleChange
{
    QStringList given, taken;
    bool isEmpty() const { return given.isEmpty() && taken.isEmpty(); }
};
RoleChange roleChange(const QList<UserRole> &held, const QList<UserRole> &chosen);
