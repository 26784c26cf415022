#include "hotel/room/room_conflict.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_time.h"

namespace {

// Between nights the room changes hands at noon; whoever stays for hours has it in these.
bool overlap(const StayTime &one, const StayTime &other)
{
    return one.nights() < 1 || other.nights() < 1
               ? other.arr < one.dep && other.dep > one.arr
               : other.arr.date() < one.dep.date() && other.dep.date() > one.arr.date();
}

// Also on the last day that is said of it, and in the night after that.
bool isClosed(const RoomItemDto &closed, const StayTime &days)
{
    const auto arrival = days.arr.date();
    return closed.dep.date() >= arrival && closed.arr.date() < std::max(days.dep.date(), arrival.addDays(1));
}

} // namespace

QString roomConflict(const QString &rmno, const RoomToopTip &room, const StayTime &wanted, const FMasterDto &stay)
{
    // What was before is no matter any more.
    const StayTime days{std::max(wanted.arr, DateUtils::serverTime()), wanted.dep};
    QStringList own{stay.masterBase.id.toString(), stay.masterBase.masterId.toString()};
    for (const auto &sharer : stay.masterLiveList)
        own << sharer.masterBase.id.toString();
    const auto tell = [&](const char *key, const auto &...facts) {
        return LanguageUtil::getMessage(Language::text(key), rmno, facts...);
    };
    const auto when = [](const QDateTime &time) { return DateUtils::format(time, "MM-DD JJ:NN"); };
    const auto &base = stay.masterBase;
    const auto shares = [&](const RoomInfoDto &guest) {
        const bool areIn = base.sta == StaySta::IN_HOUSE && guest.sta == StaySta::IN_HOUSE;
        return own.contains(guest.accntId) ||
               (!stay.isNew() && base.rmno == rmno && (areIn || overlap({base.arr, base.dep}, {guest.arr, guest.dep})));
    };
    // Nobody comes into a room today that somebody is in.
    const bool isToday = days.arr.date() <= currentArrivalTime().date();
    if (room.roomType.isEmpty())
        return tell("room_unknown");
    for (const auto &closed : room.lrid)
        if (isClosed(closed, days))
            return tell("room_closed");
    for (const auto &guest : room.lrif) {
        if (shares(guest))
            continue;
        const bool isMet = overlap(days, {guest.arr, guest.dep});
        if (guest.sta == StaySta::IN_HOUSE && (isToday || isMet))
            return tell("room_taken", guest.name, when(guest.dep));
        if (guest.sta == StaySta::RESERVED && isMet)
            return tell("room_kept", guest.name, when(guest.arr));
    }
    return {};
}

QList<StayTime> addedPeriods(const MasterBase &stay, const MasterBase &now)
{
    QList<StayTime> gained;
    if (now.isNew() || stay.rmno.isEmpty())
        return gained;
    if (stay.rmno != now.rmno)
        return {{stay.arr, stay.dep}};
    for (const StayTime &time :
         {StayTime{stay.arr, std::min(now.arr, stay.dep)}, StayTime{std::max(now.dep, stay.arr), stay.dep}})
        if (time.arr < time.dep)
            gained << time;
    return gained;
}

QString roomConflict(const RoomToopTip &room, const FMasterDto &stay, const FMasterDto &now)
{
    for (const auto &days : addedPeriods(stay.masterBase, now.masterBase))
        if (const auto fault = roomConflict(stay.masterBase.rmno, room, days, now); !fault.isEmpty())
            return fault;
    return {};
}
