#include "hotel/housekeeping/housekeepers.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "local/options.h"

namespace {

constexpr auto housekeeperSettingCatalog = "house", housekeeperSettingItem = "keepingWaiterDept";

} // namespace

void HousekeeperDeptAndJob::fetchFromHotelSettings(const Callback<HousekeeperDeptAndJob> &found)
{
    const auto parseSetting = [found](const std::optional<SysOption> &option) {
        const auto deptAndJob = option ? option->setValue : QString(); // the option's value, such as "HK|MAID"
        found({deptAndJob.section(u'|', 0, 0), deptAndJob.section(u'|', 1, 1)});
    };
    SysOptionFacadeService::findSysOptionByCatalogItem2(housekeeperSettingCatalog, housekeeperSettingItem,
                                                        {UserManager::sessionContext(), parseSetting});
}

void HousekeeperDeptAndJob::saveToHotelSettings(const Callback<> &saved) const
{
    SysOptionFacadeService::updateSysOptionByitem(housekeeperSettingCatalog, housekeeperSettingItem, dept + u'|' + job,
                                                  saved);
}

QString HousekeeperDeptAndJob::housekeeperUserCondition() const
{
    QStringList conditions{" 1=1 "}; // always true, so that the result isn't empty
    if (!dept.isEmpty())
        conditions << bindSqlValues(u"dept_code = ?", {dept});
    if (!job.isEmpty())
        conditions << bindSqlValues(u"job = ?", {job});
    return conditions.join(" AND ");
}

void fetchHousekeepers(const Callback<QVariantList> &answer)
{
    const auto fetchUsers = [answer](const HousekeeperDeptAndJob &housekeepers) {
        constexpr auto listOfUsers = "list_user_f";
        FCommonFacadeService::listBySyslistMeta(listOfUsers, housekeepers.housekeeperUserCondition(), answer);
    };
    HousekeeperDeptAndJob::fetchFromHotelSettings({UserManager::sessionContext(), fetchUsers});
}
