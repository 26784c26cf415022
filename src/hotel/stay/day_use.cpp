#include "hotel/stay/day_use.h"

#include "base/date_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "remote/background.h"

#include <cmath>

DayUseShow &DayUseShow::getInstance()
{
    static DayUseShow show;
    return show;
}

int DayUseShow::minutesLeft(const QVariant &row, const QDateTime &now)
{
    return int(std::ceil(DateUtils::minutesDifference(now, value(row, "dep").toDateTime())));
}

QVariantList DayUseShow::due(const QVariantList &rows, const QDateTime &now, const QString &window)
{
    bool isNumber;
    const double minutes = window.toDouble(&isNumber);
    auto due = rows;
    due.removeIf([&](const QVariant &row) { return minutesLeft(row, now) > (isNumber ? minutes : 10); });
    return due;
}

QString DayUseShow::rooms() const
{
    QStringList rooms;
    for (const auto &row : leaving)
        rooms << value(row, "rmno").toString();
    rooms.removeDuplicates(); // a room may be shared
    return rooms.join(u' ');
}

void DayUseShow::forget()
{
    leaving.clear();
    known.clear();
}

void DayUseShow::getDayUseRoomList()
{
    auto *owner = UserManager::whileLoggedIn();
    const Unheard background;
    const auto take = [this](const QVariantList &rows) {
        leaving = due(rows, DateUtils::serverTime(), option("walkin", "day_use_show_time"));
        QSet<qint64> stays;
        for (const auto &row : std::as_const(leaving))
            stays << value(row, "masterId").toLongLong();
        Q_EMIT changed();
        if (known.contains(stays))
            return;
        known = stays;
        EventLocator::dispatchEvent(EventTypes::DAYUSECHANGE);
    };
    FCommonFacadeService::listBySyslistMeta({}, "list_day_use_show", "", {owner, latest(take)});
}
