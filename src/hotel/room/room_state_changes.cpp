#include "hotel/room/room_state_changes.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/room/room_conflict.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_period.h"
#include "local/options.h"

const QList<RoomStateCommand> &RoomChanges::allCommands()
{
    // mode, permission, button, label before the rooms, what the user enters, rooms for which the command is available
    static const QList<RoomStateCommand> commands{
        {Clean, "rmsta!rmsta", "clean_house", "clean_house_mark_colon", RoomStateCommand::Housekeeper},
        {Dirty, "rmsta!rmsta", "dirty_house", "dirty_house_mark_colon"},
        {StartOutOfOrder, "rmsta!ooo", "maintain", "board_ooo_colon", RoomStateCommand::Period},
        {StartOutOfService, "rmsta!os", "lock_room", "board_os_colon", RoomStateCommand::Period},
        // "Back in order"
        {EndOutOfOrder, "rmsta!ooo", "out_ditch", "out_ditch_house_mark_colon", RoomStateCommand::Nothing,
         [](const RealTimeRoomSta &room) { return room.roomSta == RoomSta::OUT_OF_ORDER; }},
        {EndOutOfService, "rmsta!os", "board_unlock", "unlock_text", RoomStateCommand::Nothing,
         [](const RealTimeRoomSta &room) { return room.roomSta == RoomSta::OUT_OF_SERVICE; }},
        {StartTemporaryState, "rmsta!tmp!fo", "board_tmp", "board_tmp_colon", RoomStateCommand::Reason},
        {EndTemporaryState, "rmsta!tmp!clr!fo", "board_end_tmp", "out_tmp_house_mark_colon",
         RoomStateCommand::NextState},
    };
    return commands;
}

const RoomStateCommand *RoomChanges::findCommand(const QString &mode)
{
    for (const auto &command : allCommands())
        if (mode == QLatin1String(command.mode))
            return &command;
    return nullptr;
}

const char *RoomChanges::closureKind(const RoomStateCommand &command)
{
    return command.mode == QByteArrayView(StartOutOfOrder) ? "OOO" : "OS";
}

// Returns a text if a guest is expected in a room that was just closed, so that the user finds another room for the
// guest. Empty if the room isn't needed.
static QString guestInClosedRoomNotice(const QString &rmno, RoomStaysAndClosures room,
                                       const RoomStateChangeDetails &details, const char *closureCaptionKey)
{
    auto &closures = room.lrid;
    auto &guests = room.lrif;
    closures.clear(); // the new closure isn't a conflict
    // If the closure begins today, roomConflictError() would report every guest in house, even one who leaves today.
    const auto leavesBeforeClosure = [&](const RoomInfoDto &guest) {
        return guest.sta == StaySta::IN_HOUSE && guest.dep.date() <= details.begin;
    };
    guests.removeIf(leavesBeforeClosure);
    const auto dayAfterClosure = details.end.addDays(1); // the room is also closed in the last night
    const StayPeriod closedNights{details.begin.startOfDay(), dayAfterClosure.startOfDay()};
    const FMasterDto noStay; // every guest in the room is a conflict
    const auto conflict = roomConflictError(rmno, room, closedNights, noStay);
    if (conflict.isEmpty())
        return {};
    const auto period =
        DateUtils::format(details.begin, DateUtils::MM_DD) + " – " + DateUtils::format(details.end, DateUtils::MM_DD);
    return Language::text(closureCaptionKey) + u' ' + rmno + ", " + period + u'\n' + conflict;
}

namespace {

// The requests that change the state of several rooms. They run at the same time. After the last reply, `done` is
// called with the collected notices for the user.
class RoomStateRequests : public std::enable_shared_from_this<RoomStateRequests>
{
public:
    RoomStateRequests(const RoomStateCommand &command, const RoomStateChangeDetails &details,
                      const Callback<QString> &done)
        : command(command)
        , details(details)
        , done(done)
    {}

    // Marks all rooms as clean with a single request.
    void markAsClean(const QStringList &rooms)
    {
        pendingReplyCount = 1;
        const auto roomNumbers = rooms.join(u',');
        // In hotels with a cleaning log, every cleaning is recorded there, even if no housekeeper was selected.
        if (isOptionOn("house", "is_house_keeping"))
            FRoomFacadeService::updateRoomStaHouseKeeping(roomNumbers, RoomSta::CLEAN, details.cleanedBy,
                                                          successHandler(), refusalHandler(roomNumbers));
        else
            FRoomFacadeService::updateRoomSta(roomNumbers, RoomSta::CLEAN, successHandler(),
                                              refusalHandler(roomNumbers));
    }

    // Sends a request for each room. If the server refuses one, the others are still changed.
    void changeEachRoom(const QStringList &rooms)
    {
        pendingReplyCount = rooms.size();
        for (const auto &room : rooms)
            changeRoom(room);
    }

private:
    void changeRoom(const QString &room)
    {
        using namespace RoomChanges;
        const QByteArray mode = command.mode;
        const auto succeeded = successHandler();
        const auto refused = refusalHandler(room);
        if (mode == Dirty) {
            FRoomFacadeService::updateRoomSta(room, RoomSta::DIRTY, succeeded, refused);
        } else if (mode == StartOutOfOrder || mode == StartOutOfService) {
            const auto checkGuests = [self = shared_from_this(), room] { self->checkGuestsOfClosedRoom(room); };
            FRoomFacadeService::saveRoomStaOS(room, details.begin.startOfDay(), details.end.startOfDay(),
                                              closureKind(command), details.reason, details.remark,
                                              {login, checkGuests}, refused);
        } else if (mode == EndOutOfOrder || mode == EndOutOfService) {
            const auto stateAfterClosure = RoomSta::DIRTY; // it has to be cleaned first
            FRoomFacadeService::updateRoomStaOSForCancel(room, stateAfterClosure, succeeded, refused);
        } else if (mode == StartTemporaryState) {
            FRoomFacadeService::saveRoomStaTMP(room, details.reason, details.remark, succeeded, refused);
        } else {
            FRoomFacadeService::updateRoomStaTMPForCancel(room, details.stateAfterTemporaryState, succeeded, refused);
        }
    }

    // Adds a notice if a guest is expected in a room that was just closed.
    void checkGuestsOfClosedRoom(const QString &room)
    {
        const auto self = shared_from_this();
        const auto addNotice = [self, room](const RoomStaysAndClosures &staysAndClosures) {
            self->finishRequest(
                guestInClosedRoomNotice(room, staysAndClosures, self->details, self->command.roomListCaptionTextKey));
        };
        const auto ignoreFault = [self](const Fault &) { self->finishRequest(); };
        // The data for the room's tooltip contains its stays and closures.
        FRoomFacadeService::findRoomToopTipByRoomNo(room, {login, addNotice}, {login, ignoreFault});
    }

    Callback<> successHandler()
    {
        return {login, [self = shared_from_this()] { self->finishRequest(); }};
    }

    // Returns a handler for the case that the server refuses the change.
    Callback<Fault> refusalHandler(const QString &room)
    {
        const auto addRefusal = [self = shared_from_this(), room](const Fault &fault) {
            self->finishRequest(room + ": " + fault.faultString);
        };
        return {login, addRefusal};
    }

    void finishRequest(const QString &notice = {})
    {
        if (!notice.isEmpty())
            notices << notice;
        if (--pendingReplyCount == 0)
            done(notices.join(u'\n'));
    }

    const RoomStateCommand command;
    const RoomStateChangeDetails details;
    const Callback<QString> done;
    QObject *const login = UserManager::sessionContext();
    qsizetype pendingReplyCount = 0;
    QStringList notices;
};

} // namespace

void RoomChanges::send(const RoomStateCommand &command, const QStringList &rooms, const RoomStateChangeDetails &details,
                       const Callback<QString> &done)
{
    const auto requests = std::make_shared<RoomStateRequests>(command, details, done);
    if (command.mode == QByteArrayView(Clean))
        requests->markAsClean(rooms);
    else
        requests->changeEachRoom(rooms);
}
