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
    const bool isAnyByHour = one.nights() < 1 || other.nights() < 1;
    if (isAnyByHour)
        return other.arr < one.dep && other.dep > one.arr;
    return other.arr.date() < one.dep.date() && other.dep.date() > one.arr.date();
}

// Whether the room is closed during the stay. For example, a room that is closed from the 3rd to the 5th can have a
// guest until the 3rd, and again from the 6th.
bool isRoomClosed(const RoomItemDto &closure, const StayPeriod &days)
{
    const auto firstNight = days.arr.date();
    const auto lastNight = std::max(firstNight, days.dep.date().addDays(-1)); // a stay by the hour counts as one night
    return closure.arr.date() <= lastNight && closure.dep.date() >= firstNight;
}

// Whether the guest is the one of the saved stay, or shares the room `rmno` with that stay.
bool isGuestOfSameRoom(const RoomInfoDto &guest, const FMasterDto &saved, const QString &rmno)
{
    const auto &base = saved.masterBase;
    QStringList ownIds{base.id.toString(), base.masterId.toString()}; // the guest and the main guest of the room
    for (const auto &sharer : saved.masterLiveList)
        ownIds << sharer.masterBase.id.toString();
    if (ownIds.contains(guest.accntId))
        return true;
    const bool isSavedInRoom = !saved.isNew() && base.rmno == rmno;
    // Guests who are both in house share the room now, even if one of them should have left already.
    const bool areBothInHouse = base.sta == StaySta::IN_HOUSE && guest.sta == StaySta::IN_HOUSE;
    return isSavedInRoom && (areBothInHouse || havePeriodsOverlap({base.arr, base.dep}, {guest.arr, guest.dep}));
}

} // namespace

QString roomConflictError(const QString &rmno, const RoomStaysAndClosures &room, const StayPeriod &wanted,
                          const FMasterDto &saved)
{
    const bool doesRoomExist = !room.roomType.isEmpty();
    if (!doesRoomExist)
        return Language::text("room_unknown", rmno);
    // Ignores conflicts in the past.
    const StayPeriod days{std::max(wanted.arr, DateUtils::serverTime()), wanted.dep};
    const auto &closures = room.lrid; // `lrid` and `lrif` are the server's names for these lists
    const auto &guests = room.lrif;
    for (const auto &closure : closures)
        if (isRoomClosed(closure, days))
            return Language::text("room_closed", rmno);
    // If the new stay begins today, an occupied room isn't available, even if its guest is going to leave today.
    const auto today = currentArrivalTime().date(); // the next business date can begin before midnight
    const bool beginsToday = days.arr.date() <= today;
    const auto formatTime = [](const QDateTime &time) { return DateUtils::format(time, DateUtils::dayAndTimeMask); };
    for (const auto &guest : guests) {
        if (isGuestOfSameRoom(guest, saved, rmno))
            continue;
        const bool hasOverlap = havePeriodsOverlap(days, {guest.arr, guest.dep});
        if (guest.sta == StaySta::IN_HOUSE && (beginsToday || hasOverlap))
            return Language::text("room_taken", rmno, guest.name, formatTime(guest.dep));
        if (guest.sta == StaySta::RESERVED && hasOverlap)
            return Language::text("room_kept", rmno, guest.name, formatTime(guest.arr));
    }
    return {};
}

QList<StayPeriod> newlyNeededRoomPeriods(const MasterBase &edited, const MasterBase &saved)
{
    const bool isAlreadyChecked = saved.isNew(); // the form of a new stay checks the room when it is selected
    if (isAlreadyChecked || edited.rmno.isEmpty())
        return {};
    if (edited.rmno != saved.rmno)
        return {{edited.arr, edited.dep}};
    const StayPeriod beforeSavedArrival{edited.arr, std::min(saved.arr, edited.dep)};
    const StayPeriod afterSavedDeparture{std::max(saved.dep, edited.arr), edited.dep};
    QList<StayPeriod> added;
    for (const auto &period : {beforeSavedArrival, afterSavedDeparture})
        if (period.arr < period.dep)
            added << period;
    return added;
}

QString roomConflictError(const RoomStaysAndClosures &room, const FMasterDto &edited, const FMasterDto &saved)
{
    for (const auto &period : newlyNeededRoomPeriods(edited.masterBase, saved.masterBase))
        if (const auto error = roomConflictError(edited.masterBase.rmno, room, period, saved); !error.isEmpty())
            return error;
    return {};
}
