#include "hotel/stay/day_use.h"

#include "base/date_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "remote/call_context.h"

#include <cmath>

DayUseShow &DayUseShow::getInstance()
{
    static DayUseShow show;
    return show;
}

int DayUseShow::minutesUntilDeparture(const QVariant &row, const QDateTime &now)
{
    return int(std::ceil(DateUtils::minutesDifference(now, value(row, "dep").toDateTime())));
}

QVariantList DayUseShow::filterEndingDayUses(const QVariantList &rows, const QDateTime &now, const QString &minutesText)
{
    bool isNumber;
    const double minutes = minutesText.toDouble(&isNumber);
    auto due = rows;
    due.removeIf([&](const QVariant &row) { return minutesUntilDeparture(row, now) > (isNumber ? minutes : 10); });
    return due;
}

QString DayUseShow::endingDayUseRoomNumbers() const
{
    QStringList rooms;
    for (const auto &row : endingDayUseRows)
        rooms << value(row, "rmno").toString();
    rooms.removeDuplicates(); // several guests may share a room
    return rooms.join(u' ');
}

void DayUseShow::clearEndingDayUses()
{
    endingDayUseRows.clear();
    notifiedStayIds.clear();
}

void DayUseShow::getDayUseRoomList()
{
    auto *owner = UserManager::sessionContext();
    const IgnoreFailuresScope backgroundCallScope;
    const auto updateDueStays = [this](const QVariantList &rows) {
        endingDayUseRows =
            filterEndingDayUses(rows, DateUtils::serverTime(), optionValue("walkin", "day_use_show_time"));
        QSet<qint64> stays;
        for (const auto &row : std::as_const(endingDayUseRows))
            stays << value(row, "masterId").toLongLong();
        Q_EMIT endingDayUsesChanged();
        if (notifiedStayIds.contains(stays))
            return;
        notifiedStayIds = stays;
        EventLocator::dispatchEvent(EventTypes::DAYUSECHANGE);
    };
    FCommonFacadeService::listBySyslistMeta("list_day_use_show", "", {owner, latestListRequest(updateDueStays)});
}
