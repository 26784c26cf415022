#include "hotel/housekeeping/housekeepers.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "local/options.h"

namespace {

constexpr auto catalog = "house", item = "keepingWaiterDept";

} // namespace

void HousekeeperDeptAndJob::fetchFromHotelSettings(const Callback<HousekeeperDeptAndJob> &found)
{
    SysOptionFacadeService::findSysOptionByCatalogItem2(
        catalog, item, {UserManager::sessionContext(), [found](const auto &option) {
                            const auto department = option ? option->setValue : QString();
                            found({department.section(u'|', 0, 0), department.section(u'|', 1, 1)});
                        }});
}

void HousekeeperDeptAndJob::saveToHotelSettings(const Callback<> &saved) const
{
    SysOptionFacadeService::updateSysOptionByitem(catalog, item, dept + u'|' + job, saved);
}

QString HousekeeperDeptAndJob::housekeeperUserCondition() const
{
    QStringList conditions{" 1=1 "};
    if (!dept.isEmpty())
        conditions << bindSqlValues(u"dept_code = ?", {dept});
    if (!job.isEmpty())
        conditions << bindSqlValues(u"job = ?", {job});
    return conditions.join(" AND ");
}

void fetchHousekeepers(const Callback<QVariantList> &answer)
{
    HousekeeperDeptAndJob::fetchFromHotelSettings(
        {UserManager::sessionContext(), [answer](const HousekeeperDeptAndJob &department) {
             FCommonFacadeService::listBySyslistMeta("list_user_f", department.housekeeperUserCondition(), answer);
         }});
}
