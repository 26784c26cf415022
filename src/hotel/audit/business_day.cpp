/*
 * Keeps the local business date in step with the server. A fetched date takes the same path as a
 * direct change: the setter stores it first and then dispatches the event, so that listeners are
 * called after the change.
 */
#include "hotel/audit/business_day.h"

#include "base/date_utils.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "remote/call_context.h"

void BusinessDay::fetchBusinessDate(const Callback<> &then)
{
    const IgnoreFailuresScope backgroundCallScope;
    const auto setFetchedDate = [then, dateWhenSent = DateUtils::bizDate.value()](const QDateTime &day) {
        // The business day may have changed while the request was on its way.
        const bool isReplyOutdated = DateUtils::bizDate.value() != dateWhenSent;
        // An outdated reply only skips the change; `then` still runs.
        if (!isReplyOutdated)
            setBusinessDate(day);
        then();
    };
    auto *login = UserManager::sessionContext();
    SysOptionFacadeService::findBizDate({login, setFetchedDate}, {login, [then](const Fault &) { then(); }});
}

void BusinessDay::setBusinessDate(const QDateTime &day)
{
    if (!day.isValid() || DateUtils::dateEquals(day, DateUtils::bizDate))
        return;
    UserManager::setBizDate(day, DateUtils::format(day, DateUtils::dateformat));
    EventLocator::dispatchEvent(EventTypes::AUDIT_COMPLETE);
}

bool BusinessDay::isNowBeforeNoonOf(const QDateTime &day)
{
    // For 5 May, 4 May 23:00 and 5 May 11:59 give true, but 12:00 gives false.
    return DateUtils::serverTime() < QDateTime(day.date(), QTime(12, 0));
}
