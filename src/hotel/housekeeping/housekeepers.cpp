#include "hotel/housekeeping/housekeepers.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "local/options.h"

namespace {

constexpr auto catalog = "house", item = "keepingWaiterDept";

} // namespace

void HousekeepingPlace::load(const Reply<HousekeepingPlace> &found)
{
    SysOptionFacadeService::findSysOptionByCatalogItem2(
        catalog, item, {}, {UserManager::whileLoggedIn(), [found](const auto &option) {
                                const auto place = option ? option->setValue : QString();
                                found({place.section(u'|', 0, 0), place.section(u'|', 1, 1)});
                            }});
}

void HousekeepingPlace::save(const Reply<> &saved) const
{
    SysOptionFacadeService::updateSysOptionByitem({}, catalog, item, dept + u'|' + job, saved);
}

QString HousekeepingPlace::condition() const
{
    QStringList conditions{" 1=1 "};
    if (!dept.isEmpty())
        conditions << sqlText(u"dept_code = ?", {dept});
    if (!job.isEmpty())
        conditions << sqlText(u"job = ?", {job});
    return conditions.join(" AND ");
}

void listHousekeepers(const Reply<QVariantList> &answer)
{
    HousekeepingPlace::load({UserManager::whileLoggedIn(), [answer](const HousekeepingPlace &place) {
                                 FCommonFacadeService::listBySyslistMeta({}, "list_user_f", place.condition(), answer);
                             }});
}
