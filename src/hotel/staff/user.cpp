#include "hotel/staff/user.h"

#include "moc_user.cpp"

RECORDS(User, UserDept, UserRole, UserAuth, UserAuthAllowDto, UserAuthCacheCustom, UserRatePrivilege, UserAuthTemp,
        VyFans, VyFansPolling)
