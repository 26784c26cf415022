#include "hotel/room/room_conflict.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_period.h"

namespace {

// Whether two stays overlap. One guest can leave and the next one arrive on the same day, so only the dates are
// compared. For stays by the hour, the exact times are compared.
bool havePeriodsOverlap(const StayPeriod &one, const StayPeriod &other)
{
    return one.nights() < 1 || other.nights() < 1
               ? other.arr < one.dep && other.dep > one.arr
               : other.arr.date() < one.dep.date() && other.dep.date() > one.arr.date();
}

// Whether the room is closed during the stay. The last day of a closure is included, and so is the night after it.
bool isRoomClosed(const RoomItemDto &closed, const StayPeriod &days)
{
    const auto arrival = days.arr.date();
    return closed.dep.date() >= arrival && closed.arr.date() < std::max(days.dep.date(), arrival.addDays(1));
}

} // namespace

QString roomConflictError(const QString &rmno, const RoomToopTip &room, const StayPeriod &wanted,
                          const FMasterDto &stay)
{
    // Ignores conflicts in the past.
    const StayPeriod days{std::max(wanted.arr, DateUtils::serverTime()), wanted.dep};
    QStringList ownIds{stay.masterBase.id.toString(), stay.masterBase.masterId.toString()};
    for (const auto &sharer : stay.masterLiveList)
        ownIds << sharer.masterBase.id.toString();
    const auto conflictMessage = [&](const char *key, const auto &...arguments) {
        return Language::text(key, rmno, arguments...);
    };
    const auto formatTime = [](const QDateTime &time) { return DateUtils::format(time, DateUtils::dayAndTimeMask); };
    const auto &base = stay.masterBase;
    const auto isSameRoomGuest = [&](const RoomInfoDto &guest) {
        const bool areInHouse = base.sta == StaySta::IN_HOUSE && guest.sta == StaySta::IN_HOUSE;
        return ownIds.contains(guest.accntId) ||
               (!stay.isNew() && base.rmno == rmno &&
                (areInHouse || havePeriodsOverlap({base.arr, base.dep}, {guest.arr, guest.dep})));
    };
    // If the new stay begins today, an occupied room isn't available, even if its guest is going to leave today.
    const bool isToday = days.arr.date() <= currentArrivalTime().date();
    if (room.roomType.isEmpty())
        return conflictMessage("room_unknown");
    for (const auto &closed : room.lrid)
        if (isRoomClosed(closed, days))
            return conflictMessage("room_closed");
    for (const auto &guest : room.lrif) {
        if (isSameRoomGuest(guest))
            continue;
        const bool hasOverlap = havePeriodsOverlap(days, {guest.arr, guest.dep});
        if (guest.sta == StaySta::IN_HOUSE && (isToday || hasOverlap))
            return conflictMessage("room_taken", guest.name, formatTime(guest.dep));
        if (guest.sta == StaySta::RESERVED && hasOverlap)
            return conflictMessage("room_kept", guest.name, formatTime(guest.arr));
    }
    return {};
}

QList<StayPeriod> newlyNeededRoomPeriods(const MasterBase &stay, const MasterBase &current)
{
    QList<StayPeriod> added;
    if (current.isNew() || stay.rmno.isEmpty())
        return added;
    if (stay.rmno != current.rmno)
        return {{stay.arr, stay.dep}};
    for (const StayPeriod &time :
         {StayPeriod{stay.arr, std::min(current.arr, stay.dep)}, StayPeriod{std::max(current.dep, stay.arr), stay.dep}})
        if (time.arr < time.dep)
            added << time;
    return added;
}

QString roomConflictError(const RoomToopTip &room, const FMasterDto &stay, const FMasterDto &current)
{
    for (const auto &days : newlyNeededRoomPeriods(stay.masterBase, current.masterBase))
        if (const auto fault = roomConflictError(stay.masterBase.rmno, room, days, current); !fault.isEmpty())
            return fault;
    return {};
}
