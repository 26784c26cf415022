#include "hotel/housekeeping/room_check_queue.h"

#include "base/date_utils.h"
#include "hotel/stay/stay_parts.h"

#include <QSet>

std::optional<RoomCheckQueue::Kind> RoomCheckQueue::kindOf(const RoomCheckReportInfoDto &request)
{
    const auto &type = request.checkType;
    if (type == RoomCheck::CheckOut || type == RoomCheck::CheckOutAlias)
        return Departure;
    if (type == RoomCheck::CheckIn)
        return Arrival;
    if (type == RoomCheck::GuestWaiting)
        return GuestWaitingForRoom;
    return {};
}

bool RoomCheckQueue::isDone(const RoomCheckReportInfoDto &request)
{
    const auto stateWhenDone = kindOf(request) == GuestWaitingForRoom ? RoomCheck::RoomReady : RoomCheck::Done;
    return request.sta == stateWhenDone;
}

bool RoomCheckQueue::matchesGuestClass(const RoomCheckReportInfoDto &request, GuestClass guests)
{
    switch (guests) {
    case Individual:
        return request.rsvClass == StayClass::ORDINARY;
    case Group:
        return request.rsvClass == StayClass::GROUP;
    case Member:
        return int(request.memberType.toDouble()) != 0; // empty or "0" if the guest isn't a member
    default:
        return true;
    }
}

std::array<RoomCheckQueue::RoomCounts, RoomCheckQueue::checkKindCount>
RoomCheckQueue::countRoomsByKind(const QList<RoomCheckReportInfoDto> &requests, GuestClass guests, bool withoutAnswered)
{
    std::array<RoomCounts, checkKindCount> counts;
    std::array<QSet<QString>, checkKindCount> rooms;
    for (const auto &request : requests) {
        const auto checkKind = kindOf(request);
        if (!checkKind || !matchesGuestClass(request, guests))
            continue;
        const bool isRoomAlreadyCounted = rooms[*checkKind].contains(request.rmno);
        if (isRoomAlreadyCounted) // the first request for a room decides whether it counts as waiting
            continue;
        rooms[*checkKind].insert(request.rmno);
        ++counts[*checkKind].all;
        // A guest who is waiting for the room still waits after the answer.
        const bool isAnswerSufficient = withoutAnswered && *checkKind != GuestWaitingForRoom;
        const bool isWaiting = !isDone(request) && !(isAnswerSufficient && request.isAnswered());
        if (isWaiting)
            ++counts[*checkKind].waiting;
    }
    return counts;
}

QString RoomCheckQueue::waitingTimeText(const RoomCheckReportInfoDto &request, const QDateTime &now)
{
    const bool isAnswerPending =
        !request.isAnswered() && request.sta != RoomCheck::Done && request.sta != RoomCheck::RoomReady;
    // `createDatetime` is a time of the server's clock, which may differ from that of this workstation.
    const auto end = isAnswerPending ? DateUtils::toServerClockTime(now) : request.answerDatetime;
    qint64 seconds = 0;
    if (end.isValid() && request.createDatetime.isValid())
        seconds = std::max<qint64>(0, request.createDatetime.secsTo(end));
    return QStringLiteral("%1:%2:%3")
        .arg(seconds / 3600, 2, 10, QLatin1Char('0'))
        .arg(seconds / 60 % 60, 2, 10, QLatin1Char('0'))
        .arg(seconds % 60, 2, 10, QLatin1Char('0'));
}
