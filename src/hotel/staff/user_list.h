#pragma once

#include "hotel/staff/user.h"

// A user of the hotel as the hotel group knows it.
struct UserSynDto : User
{
    Q_GADGET
    FIELD(int, sync, -1) // 0: the hotel has the user too; 1: not yet
};

// With what the hotel keeps beside the user's own record.
struct UserEntry : UserSynDto
{
    Q_GADGET
    FIELD(QString, roles) // their ids, separated by ","
    FIELD(QString, ratio) // of a price, down to which the user may sell
};

// What the list of users shows, from what the group and the hotel answer.
QList<UserSynDto> mergeUsers(const QList<User> &group, const QList<User> &hotel);

// The ids of the roles that a user gets and loses, as UserAuthFacadeService::saveOrdeleteUserRoleByUserId takes them. A
// role that isn't offered here stays as it is.
struct RoleChange
{
    QStringList added, removed;
    bool isEmpty() const { return added.isEmpty() && removed.isEmpty(); }
};
RoleChange diffRoles(const QString &held, const QString &chosen, const QList<UserRole> &offered);

// The roles that this hotel gives its users. The hotel may name those that it takes, separated by ",".
QList<UserRole> assignableRoles(QList<UserRole> roles, const QString &taken, const QString &hotelBrand);
