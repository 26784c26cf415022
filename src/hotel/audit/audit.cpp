#include "hotel/audit/audit.h"

#include "base/date_utils.h"

#include "moc_audit.cpp"

RECORDS(AuditProcess, AuditStep, AuditResultDto, BizMonth, JieDaiDto)

std::optional<BizMonth> BizMonth::of(const QList<BizMonth> &year, const QDateTime &day)
{
    for (const auto &month : year)
        if (DateUtils::dateCompare(month.beginDate, day) <= 0 && DateUtils::dateCompare(day, month.endDate) <= 0)
            return month;
    return {};
}
