#include "hotel/staff/user_list.h"

#include "moc_user_list.cpp"

RECORDS(UserSynDto)

template <class T>
static bool holds(const QList<T> &rows, const T &row)
{
    return std::any_of(rows.begin(), rows.end(), [&](const T &other) { return other.id == row.id; });
}

QList<UserSynDto> usersOf(const QList<User> &group, const QList<User> &hotel)
{
    QList<UserSynDto> users;
    for (const auto &user : group) {
        auto &shown = users.emplaceBack();
        copyFields(user, shown);
        shown.sync = holds(hotel, user) ? 0 : 1;
    }
    return users;
}

RoleChange roleChange(const QList<UserRole> &held, const QList<UserRole> &chosen)
{
    RoleChange change;
    for (const auto &role : chosen)
        if (!holds(held, role))
            change.given += role.id.toString();
    for (const auto &role : held)
        if (!holds(chosen, role))
            change.taken += role.id.toString();
    return change;
}
