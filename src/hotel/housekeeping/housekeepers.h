#pragma once

#include "base/callback.h"

#include <QVariant>

// Defines which users are housekeepers: those who belong to this department and, if `job` is set, have this job. Stored
// as a hotel setting such as "HK|MAID".
struct HousekeeperDeptAndJob
{
    QString dept, job;

    static void fetchFromHotelSettings(const Callback<HousekeeperDeptAndJob> &found);
    void saveToHotelSettings(const Callback<> &saved) const;
    // Returns an SQL condition for the server's list of users, "list_user_f".
    QString housekeeperUserCondition() const;
};

// Fetches the housekeepers, or all users if the hotel hasn't configured their department.
void fetchHousekeepers(const Callback<QVariantList> &answer);
