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
    constexpr double defaultMinutes = 10;
    bool isNumber;
    const double minutesFromOption = minutesText.toDouble(&isNumber);
    const double maxMinutes = isNumber ? minutesFromOption : defaultMinutes;
    auto ending = rows;
    ending.removeIf([&](const QVariant &row) { return minutesUntilDeparture(row, now) > maxMinutes; });
    return ending;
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

// Fetches the list from the server, and notifies the user of new day uses that end soon.
void DayUseShow::getDayUseRoomList()
{
    const IgnoreFailuresScope backgroundCallScope; // the next poll tries again
    const auto handleDayUses = [this](const QVariantList &dayUses) { updateEndingDayUses(dayUses); };
    const QString noCondition("");
    // If the list is requested again before the reply arrives, this reply is ignored.
    FCommonFacadeService::listBySyslistMeta("list_day_use_show", noCondition,
                                            {UserManager::sessionContext(), latestListRequest(handleDayUses)});
}

void DayUseShow::updateEndingDayUses(const QVariantList &dayUses)
{
    const auto minutesBeforeDeparture = optionValue("walkin", "day_use_show_time");
    endingDayUseRows = filterEndingDayUses(dayUses, DateUtils::serverTime(), minutesBeforeDeparture);
    QSet<qint64> stayIds;
    for (const auto &row : std::as_const(endingDayUseRows))
        stayIds << value(row, "masterId").toLongLong(); // the same for all guests of a room
    Q_EMIT endingDayUsesChanged();
    const bool areAllStaysKnown = notifiedStayIds.contains(stayIds);
    if (areAllStaysKnown)
        return;
    notifiedStayIds = stayIds;
    EventLocator::dispatchEvent(EventTypes::DAYUSECHANGE); // shows the user a notice
}
