#pragma once

#include "base/callback.h"

#include <QVariant>

// Who keeps house: the users of a department and, in some hotels, of a job of it. The hotel's option says "HK|MAID".
struct HousekeepingDepartment
{
    QString dept, job;

    static void load(const Callback<HousekeepingDepartment> &found);
    void save(const Callback<> &saved) const;
    // For the list "list_user_f".
    QString condition() const;
};

// All users where nothing is set.
void listHousekeepers(const Callback<QVariantList> &answer);
