#include "hotel/room/room_fault.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_time.h"

QString roomFault(const QString &rmno, const RoomToopTip &room, const StayTime &days, const FMasterDto &stay)
{
    QStringList own{stay.masterBase.id.toString(), stay.masterBase.masterId.toString()};
    for (const auto &sharer : stay.masterLiveList)
        own << sharer.masterBase.id.toString();
    const auto tell = [&](const char *key, const auto &...facts) {
        return LanguageUtil::getMessage(Language::text(key), rmno, facts...);
    };
    const auto when = [](const QDateTime &time) { return DateUtils::format(time, "MM-DD JJ:NN"); };
    // Between nights the room changes hands at noon; whoever stays for hours has it in these.
    const auto meets = [&](const QDateTime &arr, const QDateTime &dep) {
        return days.nights() < 1 || arr.date() == dep.date()
                   ? arr < days.dep && dep > days.arr
                   : arr.date() < days.dep.date() && dep.date() > days.arr.date();
    };
    if (room.roomType.isEmpty())
        return tell("room_unknown");
    for (const auto &closed : room.lrid)
        if (meets(closed.arr, closed.dep))
            return tell("room_closed");
    for (const auto &guest : room.lrif) {
        if (own.contains(guest.accntId))
            continue;
        if (guest.sta == StaySta::IN_HOUSE)
            return tell("room_taken", guest.name, when(guest.dep));
        if (guest.sta == StaySta::RESERVED && meets(guest.arr, guest.dep))
            return tell("room_kept", guest.name, when(guest.arr));
    }
    return {};
}
