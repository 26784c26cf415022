#include "hotel/room/room_changes.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/room/room_conflict.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_time.h"
#include "local/options.h"

const QList<RoomChange> &RoomChanges::table()
{
    static const QList<RoomChange> changes{
        {"C", "rmsta!rmsta", "clean_house", "clean_house_mark_colon", RoomChange::Housekeeper},
        {"D", "rmsta!rmsta", "dirty_house", "dirty_house_mark_colon"},
        {"O", "rmsta!ooo", "maintain", "board_ooo_colon", RoomChange::Period},
        {"OS", "rmsta!os", "lock_room", "board_os_colon", RoomChange::Period},
        {"JO", "rmsta!ooo", "out_ditch", "out_ditch_house_mark_colon", RoomChange::Nothing,
         [](const RealTimeRoomSta &room) { return room.roomSta == u"O"; }},
        {"JOS", "rmsta!os", "board_unlock", "unlock_text", RoomChange::Nothing,
         [](const RealTimeRoomSta &room) { return room.roomSta == u"S"; }},
        {"TP", "rmsta!tmp!fo", "board_tmp", "board_tmp_colon", RoomChange::Reason},
        {"JTP", "rmsta!tmp!clr!fo", "board_end_tmp", "out_tmp_house_mark_colon", RoomChange::Target},
    };
    return changes;
}

const RoomChange *RoomChanges::find(const QString &mode)
{
    for (const auto &change : table())
        if (mode == QLatin1String(change.mode))
            return &change;
    return nullptr;
}

void RoomChanges::send(const RoomChange &change, const QStringList &rooms, const RoomChangeDetails &details,
                       const Callback<QString> &done)
{
    struct Course
    {
        qsizetype open;
        QStringList refused;
    };
    const QByteArray mode = change.mode;
    const bool asList = mode == "C";
    const auto course = std::make_shared<Course>(Course{asList ? 1 : rooms.size(), {}});
    const auto answered = [course, done](const QString &refusal) {
        if (!refusal.isEmpty())
            course->refused << refusal;
        if (--course->open == 0)
            done(course->refused.join(u'\n'));
    };
    auto *login = UserManager::sessionContext();
    const auto changed = [&] { return Callback<>{login, [answered] { answered({}); }}; };
    const auto refused = [&](const QString &room) {
        return Callback<Fault>{login,
                               [answered, room](const Fault &fault) { answered(room + ": " + fault.faultString); }};
    };
    namespace Service = FRoomFacadeService;
    // Somebody has to find another room for whoever is due there.
    const auto tellOfDue = [&, caption = change.caption](const QString &room) {
        return Callback<>{login, [=] {
                              const auto tell = [=](RoomToopTip tip) {
                                  tip.lrid.clear();
                                  tip.lrif.removeIf([&](const RoomInfoDto &guest) {
                                      return guest.sta == StaySta::IN_HOUSE && guest.dep.date() <= details.begin;
                                  });
                                  // Also on the last day nobody can come.
                                  const StayTime days{details.begin.startOfDay(), details.end.addDays(1).startOfDay()};
                                  const auto due = roomConflict(room, tip, days, {});
                                  const auto closed = Language::text(caption) + u' ' + room + ", " +
                                                      DateUtils::format(details.begin, "MM-DD") + " – " +
                                                      DateUtils::format(details.end, "MM-DD");
                                  answered(due.isEmpty() ? due : closed + u'\n' + due);
                              };
                              Service::findRoomToopTipByRoomNo(room, {}, {login, tell},
                                                               {login, [answered](const Fault &) { answered({}); }});
                          }};
    };
    if (asList) {
        const auto all = rooms.join(u',');
        // A hotel with a cleaning log writes down every cleaning, also one without a name.
        if (isOptionOn("house", "is_house_keeping"))
            Service::updateRoomStaHouseKeeping({}, all, "R", details.housekeeper, changed(), refused(all));
        else
            Service::updateRoomSta(all, "R", changed(), refused(all));
        return;
    }
    for (const auto &room : rooms) {
        if (mode == "D")
            Service::updateRoomSta(room, "D", changed(), refused(room));
        else if (mode == "O" || mode == "OS")
            Service::saveRoomStaOS(room, details.begin.startOfDay(), details.end.startOfDay(),
                                   mode == "O" ? "OOO" : "OS", details.reason, details.remark, tellOfDue(room),
                                   refused(room));
        else if (mode == "JO" || mode == "JOS")
            Service::updateRoomStaOSForCancel(room, "D", changed(), refused(room));
        else if (mode == "TP")
            Service::saveRoomStaTMP(room, details.reason, details.remark, changed(), refused(room));
        else
            Service::updateRoomStaTMPForCancel(room, details.target, changed(), refused(room));
    }
}
