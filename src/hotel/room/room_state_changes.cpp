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
    // mode, permission, button, label before the rooms, what the user enters, rooms for which the command is available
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

// Returns a text if a guest is expected in a room that was just closed, so that the user finds another room for the
// guest. Empty if the room isn't needed.
static QString guestInClosedRoomNotice(const QString &rmno, RoomStaysAndClosures room,
                                       const RoomStateChangeDetails &details, const char *closureCaptionKey)
{
    auto &closures = room.lrid;
    auto &guests = room.lrif;
    closures.clear(); // the new closure isn't a conflict
    guests.removeIf(
        [&](const RoomInfoDto &guest) { return guest.sta == StaySta::IN_HOUSE && guest.dep.date() <= details.begin; });
    const auto dayAfterClosure = details.end.addDays(1);
    const auto conflict = roomConflictError(rmno, room, {details.begin.startOfDay(), dayAfterClosure.startOfDay()}, {});
    if (conflict.isEmpty())
        return {};
    const auto period =
        DateUtils::format(details.begin, DateUtils::MM_DD) + " – " + DateUtils::format(details.end, DateUtils::MM_DD);
    return Language::text(closureCaptionKey) + u' ' + rmno + ", " + period + u'\n' + conflict;
}

void RoomChanges::send(const RoomStateCommand &change, const QStringList &rooms, const RoomStateChangeDetails &details,
                       const Callback<QString> &done)
{
    struct Progress
    {
        qsizetype pendingReplyCount;
        QStringList notices;
    };
    const QByteArray mode = change.mode;
    const bool sendsAllRoomsTogether = mode == Clean;
    const auto progress = std::make_shared<Progress>(Progress{sendsAllRoomsTogether ? 1 : rooms.size(), {}});
    const auto finishRequest = [progress, done](const QString &notice) {
        if (!notice.isEmpty())
            progress->notices << notice;
        if (--progress->pendingReplyCount == 0)
            done(progress->notices.join(u'\n'));
    };
    auto *login = UserManager::sessionContext();
    const Callback<> succeeded{login, [finishRequest] { finishRequest({}); }};
    const auto refusalHandler = [&](const QString &room) -> Callback<Fault> {
        return {login, [finishRequest, room](const Fault &fault) { finishRequest(room + ": " + fault.faultString); }};
    };
    namespace Service = FRoomFacadeService;
    if (sendsAllRoomsTogether) {
        const auto roomNumbers = rooms.join(u',');
        // In hotels with a cleaning log, every cleaning is recorded there, even if no housekeeper was selected.
        if (isOptionOn("house", "is_house_keeping"))
            Service::updateRoomStaHouseKeeping(roomNumbers, RoomSta::CLEAN, details.cleanedBy, succeeded,
                                               refusalHandler(roomNumbers));
        else
            Service::updateRoomSta(roomNumbers, RoomSta::CLEAN, succeeded, refusalHandler(roomNumbers));
        return;
    }
    // After a room was closed, its stays are fetched, to tell the user if a guest is expected there.
    const auto expectedGuestCheck = [&, captionKey = change.roomListCaptionTextKey](const QString &room) -> Callback<> {
        const auto addNotice = [=](const RoomStaysAndClosures &staysAndClosures) {
            finishRequest(guestInClosedRoomNotice(room, staysAndClosures, details, captionKey));
        };
        const auto ignoreFault = [finishRequest](const Fault &) { finishRequest({}); };
        return {login, [=] { Service::findRoomToopTipByRoomNo(room, {login, addNotice}, {login, ignoreFault}); }};
    };
    for (const auto &room : rooms) {
        const auto refused = refusalHandler(room);
        if (mode == Dirty)
            Service::updateRoomSta(room, RoomSta::DIRTY, succeeded, refused);
        else if (mode == StartOutOfOrder || mode == StartOutOfService)
            Service::saveRoomStaOS(room, details.begin.startOfDay(), details.end.startOfDay(), closureKind(change),
                                   details.reason, details.remark, expectedGuestCheck(room), refused);
        else if (mode == EndOutOfOrder || mode == EndOutOfService)
            Service::updateRoomStaOSForCancel(room, RoomSta::DIRTY, succeeded, refused);
        else if (mode == StartTemporaryState)
            Service::saveRoomStaTMP(room, details.reason, details.remark, succeeded, refused);
        else
            Service::updateRoomStaTMPForCancel(room, details.stateAfterTemporaryState, succeeded, refused);
    }
}
