#include "hotel/room/room_state_changes.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/room/room_conflict.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_period.h"
#include "local/options.h"

const QList<RoomStateCommand> &RoomChanges::table()
{
    static const QList<RoomStateCommand> changes{
        {Clean, "rmsta!rmsta", "clean_house", "clean_house_mark_colon", RoomStateCommand::Housekeeper},
        {Dirty, "rmsta!rmsta", "dirty_house", "dirty_house_mark_colon"},
        {StartOutOfOrder, "rmsta!ooo", "maintain", "board_ooo_colon", RoomStateCommand::Period},
        {StartOutOfService, "rmsta!os", "lock_room", "board_os_colon", RoomStateCommand::Period},
        {EndOutOfOrder, "rmsta!ooo", "out_ditch", "out_ditch_house_mark_colon", RoomStateCommand::Nothing,
         [](const RealTimeRoomSta &room) { return room.roomSta == RoomSta::OUT_OF_ORDER; }},
        {EndOutOfService, "rmsta!os", "board_unlock", "unlock_text", RoomStateCommand::Nothing,
         [](const RealTimeRoomSta &room) { return room.roomSta == RoomSta::OUT_OF_SERVICE; }},
        {StartTemporaryState, "rmsta!tmp!fo", "board_tmp", "board_tmp_colon", RoomStateCommand::Reason},
        {EndTemporaryState, "rmsta!tmp!clr!fo", "board_end_tmp", "out_tmp_house_mark_colon",
         RoomStateCommand::NextState},
    };
    return changes;
}

const RoomStateCommand *RoomChanges::find(const QString &mode)
{
    for (const auto &change : table())
        if (mode == QLatin1String(change.mode))
            return &change;
    return nullptr;
}

const char *RoomChanges::closureKind(const RoomStateCommand &change)
{
    return change.mode == QByteArrayView(StartOutOfOrder) ? "OOO" : "OS";
}

void RoomChanges::send(const RoomStateCommand &change, const QStringList &rooms, const RoomStateChangeDetails &details,
                       const Callback<QString> &done)
{
    struct Progress
    {
        qsizetype pendingReplyCount;
        QStringList refusalTexts;
    };
    const QByteArray mode = change.mode;
    const bool sendsAllRoomsTogether = mode == Clean;
    const auto progress = std::make_shared<Progress>(Progress{sendsAllRoomsTogether ? 1 : rooms.size(), {}});
    const auto finishRoom = [progress, done](const QString &refusal) {
        if (!refusal.isEmpty())
            progress->refusalTexts << refusal;
        if (--progress->pendingReplyCount == 0)
            done(progress->refusalTexts.join(u'\n'));
    };
    auto *login = UserManager::sessionContext();
    const auto finishSuccessfully = [&] { return Callback<>{login, [finishRoom] { finishRoom({}); }}; };
    const auto addRefusal = [&](const QString &room) {
        return Callback<Fault>{login,
                               [finishRoom, room](const Fault &fault) { finishRoom(room + ": " + fault.faultString); }};
    };
    namespace Service = FRoomFacadeService;
    // After a room was closed, checks whether a guest is expected in it during that time. If so, the user is told to
    // find another room for the guest.
    const auto findExpectedGuests = [&, captionKey = change.roomListCaptionTextKey](const QString &room) {
        return Callback<>{
            login, [=] {
                const auto checkArrivals = [=](RoomToopTip tip) {
                    tip.lrid.clear();
                    tip.lrif.removeIf([&](const RoomInfoDto &guest) {
                        return guest.sta == StaySta::IN_HOUSE && guest.dep.date() <= details.begin;
                    });
                    // `end` is the last day on which the room is closed, so the period ends on the day
                    // after.
                    const StayPeriod days{details.begin.startOfDay(), details.end.addDays(1).startOfDay()};
                    const auto conflict = roomConflictError(room, tip, days, {});
                    const auto closureText = Language::text(captionKey) + u' ' + room + ", " +
                                             DateUtils::format(details.begin, "MM-DD") + " – " +
                                             DateUtils::format(details.end, "MM-DD");
                    finishRoom(conflict.isEmpty() ? conflict : closureText + u'\n' + conflict);
                };
                Service::findRoomToopTipByRoomNo(room, {login, checkArrivals},
                                                 {login, [finishRoom](const Fault &) { finishRoom({}); }});
            }};
    };
    if (sendsAllRoomsTogether) {
        const auto roomNumbers = rooms.join(u',');
        // In hotels with a cleaning log, every cleaning is recorded there, even if no housekeeper was selected.
        if (isOptionOn("house", "is_house_keeping"))
            Service::updateRoomStaHouseKeeping(roomNumbers, RoomSta::CLEAN, details.cleanedBy, finishSuccessfully(),
                                               addRefusal(roomNumbers));
        else
            Service::updateRoomSta(roomNumbers, RoomSta::CLEAN, finishSuccessfully(), addRefusal(roomNumbers));
        return;
    }
    for (const auto &room : rooms) {
        if (mode == Dirty)
            Service::updateRoomSta(room, RoomSta::DIRTY, finishSuccessfully(), addRefusal(room));
        else if (mode == StartOutOfOrder || mode == StartOutOfService)
            Service::saveRoomStaOS(room, details.begin.startOfDay(), details.end.startOfDay(), closureKind(change),
                                   details.reason, details.remark, findExpectedGuests(room), addRefusal(room));
        else if (mode == EndOutOfOrder || mode == EndOutOfService)
            Service::updateRoomStaOSForCancel(room, RoomSta::DIRTY, finishSuccessfully(), addRefusal(room));
        else if (mode == StartTemporaryState)
            Service::saveRoomStaTMP(room, details.reason, details.remark, finishSuccessfully(), addRefusal(room));
        else
            Service::updateRoomStaTMPForCancel(room, details.stateAfterTemporaryState, finishSuccessfully(),
                                               addRefusal(room));
    }
}
