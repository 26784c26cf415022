#pragma once

#include "base/reply.h"

#include <QVariant>

// Who keeps house: the users of a department and, in some hotels, of a job of it. The hotel's option says "HK|MAID".
struct HousekeepingPlace
{
    QString dept, job;

    static void load(const Reply<HousekeepingPlace> &found);
    void save(const Reply<> &saved) const;
    // For the list "list_user_f".
    QString condition() const;
};

// All users where nothing is set.
void listHousekeepers(const Reply<QVariantList> &answer);
