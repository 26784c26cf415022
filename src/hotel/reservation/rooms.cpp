#include "hotel/reservation/rooms.h"

#include "hotel/reservation/blocks.h"

#include "moc_rooms.cpp"

RECORDS(RoomLine)

RoomQueryDto freeRoomsQuery(const ResrvListDto &room)
{
    RoomQueryDto query;
    query.staOcc = RoomOccupancy::VACANT;
    query.rmtype = room.rmtype;
    query.arr = room.arr;
    query.dep = room.dep;
    return query;
}

// Whether the same free rooms are suitable for both.
static bool hasSameTypeAndDates(const ResrvListDto &a, const ResrvListDto &b)
{
    return a.rmtype == b.rmtype && a.arr.date() == b.arr.date() && a.dep.date() == b.dep.date();
}

bool SelectedRooms::areUnchangedIn(QList<ResrvListDto> currentRooms, const QList<ResrvListDto> &roomsToSend,
                                   bool isCancellation) const
{
    for (const auto &room : rooms) {
        if (std::ranges::find(roomsToSend, room.id, &ResrvListDto::id) == roomsToSend.end())
            continue;
        const auto unchanged = std::ranges::find_if(currentRooms, [&](const ResrvListDto &current) {
            return current.id.orZero() == room.id.orZero() && current.masterRsvSrcId == room.masterRsvSrcId &&
                   current.rmno == room.rmno && current.sta == room.sta &&
                   (!isCancellation || current.name == room.name);
        });
        if (unchanged == currentRooms.end())
            return false;
        currentRooms.erase(unchanged); // rooms without a stay have no id, so each must be found separately
    }
    return !isCancellation || !areAllRoomsSelectedAndReserved ||
           countUncancelledRooms(currentRooms).uncancelledRooms == 0;
}

QList<ResrvListDto> SelectedRooms::roomsWithStayStatus(QLatin1String sta) const
{
    QList<ResrvListDto> matches;
    for (const auto &room : rooms)
        if (room.sta == sta)
            matches.append(room);
    return matches;
}

bool SelectedRooms::hasRoomWithoutNumber() const
{
    const auto reserved = roomsWithStayStatus(StaySta::RESERVED);
    return std::any_of(reserved.begin(), reserved.end(), [](const ResrvListDto &room) { return room.rmno.isEmpty(); });
}

QList<ResrvListDto> SelectedRooms::copyRoomsAndAssignNumbers() const
{
    auto reserved = roomsWithStayStatus(StaySta::RESERVED);
    // The user has selected the numbers from those that are free for the first room. So they can only be assigned to
    // rooms of the same type and for the same dates.
    reserved.removeIf(
        [first = reserved.value(0)](const ResrvListDto &room) { return !hasSameTypeAndDates(room, first); });
    if (reserved.size() > 1)
        reserved.removeIf([](const ResrvListDto &room) { return !room.rmno.isEmpty(); });
    reserved = reserved.mid(0, numbersToAssign.size());
    for (qsizetype i = 0; i < reserved.size(); ++i)
        reserved[i].rmno = numbersToAssign[i];
    return removeTemporaryRoomIds(reserved);
}

QList<ResrvListDto> SelectedRooms::copyRoomsAndClearNumbers() const
{
    auto reserved = roomsWithStayStatus(StaySta::RESERVED);
    reserved.removeIf([](const ResrvListDto &room) { return room.rmno.isEmpty(); });
    for (auto &room : reserved)
        room.rmno = "";
    return reserved;
}

std::optional<FMasterDto> SelectedRooms::reservationMinusRoomsWithoutStay() const
{
    std::optional<FMasterDto> remaining;
    for (const auto &room : roomsWithStayStatus(StaySta::RESERVED)) {
        const bool hasStay = room.id.orZero() > 0;
        for (int i = 0; !hasStay && i < reservation->rsvSrcList.size(); ++i) {
            if (reservation->rsvSrcList[i].id.toString() != room.masterRsvSrcId)
                continue;
            if (!remaining)
                remaining = *reservation;
            remaining->rsvSrcList[i].rmnum = qMax(0, remaining->rsvSrcList[i].rmnum - 1);
        }
    }
    if (remaining)
        updateReservationFromBlocks(*remaining);
    return remaining;
}

QList<ResrvListDto> SelectedRooms::reservedRoomsWithNumber() const
{
    auto reserved = roomsWithStayStatus(StaySta::RESERVED);
    reserved.removeIf([](const ResrvListDto &room) { return room.id.orZero() <= 0 || room.rmno.isEmpty(); });
    return reserved;
}

QList<ResrvListDto> SelectedRooms::roomsReadyForCheckIn() const
{
    auto readyRooms = reservedRoomsWithNumber();
    readyRooms.removeIf([](const ResrvListDto &room) { return room.name.isEmpty(); });
    return readyRooms;
}

QList<ResrvListDto> removeTemporaryRoomIds(QList<ResrvListDto> rooms)
{
    for (auto &room : rooms)
        if (room.id < 0)
            room.id = 0;
    return rooms;
}

static bool isInSameBlock(const RoomLine &line, const ResrvListDto &room)
{
    return line.masterRsvSrcId == room.masterRsvSrcId;
}

// Whether `room`, from the server, belongs to `line`. A line without an id is for a room that had no record yet. The
// server has created this record after the user typed a room number or a name into the line, so this value is compared.
// Cancelled rooms are ignored, because one of them may have had the same number.
static bool isSameRoom(const RoomLine &line, const ResrvListDto &room)
{
    if (line.id.orZero() > 0)
        return line.id == room.id;
    return isInSameBlock(line, room) && doesStayStatusOccupyRoom(room.sta) && line.rmno == room.rmno &&
           (!line.rmno.isEmpty() || line.name == room.name);
}

// Finds the rooms that the server has created for the selected lines when it assigned their numbers, beginning with the
// first line. Removes them from `rooms`. They are the newest rooms that have no line yet: a colleague may have added
// others before. If a new room has a guest of its own, it is a colleague's, too.
static QList<std::optional<ResrvListDto>>
takeRoomsWithPendingNumbers(const QList<RoomLine> &lines, QList<ResrvListDto> &rooms, const QStringList &bookers)
{
    QList<std::optional<ResrvListDto>> found(lines.size());
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const auto &line = lines[i];
        const auto isAwaitingNewRoom = [&](const RoomLine &other) {
            return other.isNumberPending && other.id.orZero() <= 0 && isInSameBlock(other, line);
        };
        if (!isAwaitingNewRoom(line))
            continue;
        QList<ResrvListDto> newRooms;
        std::ranges::copy_if(rooms, std::back_inserter(newRooms), [&](const ResrvListDto &room) {
            return isInSameBlock(line, room) && !room.rmno.isEmpty() &&
                   (line.assignedNumbers.isEmpty() || line.assignedNumbers.contains(room.rmno)) &&
                   bookers.contains(room.name) && std::ranges::find(lines, room.id, &RoomLine::id) == lines.end();
        });
        if (newRooms.isEmpty())
            continue;
        const auto remainingLines = std::count_if(lines.begin() + i, lines.end(), isAwaitingNewRoom);
        found[i] = newRooms[std::max<qsizetype>(0, newRooms.size() - remainingLines)];
        rooms.removeOne(*found[i]);
    }
    return found;
}

QList<RoomLine> mergeServerRoomsIntoLines(const QList<RoomLine> &lines, QList<ResrvListDto> rooms,
                                          const QString &booker)
{
    const auto bookers = guestNamesWithSeveralRooms(rooms, booker) << QString();
    std::ranges::stable_sort(rooms, {}, [](const ResrvListDto &room) {
        return std::tuple(room.masterRsvSrcId.toLongLong(), room.id.orZero() <= 0, room.id.orZero());
    });
    auto found = takeRoomsWithPendingNumbers(lines, rooms, bookers + QStringList(booker));
    for (const auto isMatchingRoom : {isSameRoom, isInSameBlock})
        for (qsizetype i = 0; i < lines.size(); ++i)
            if (const auto room = std::ranges::find_if(rooms, std::bind_front(isMatchingRoom, lines[i]));
                !found[i] && room != rooms.end()) {
                found[i] = *room;
                rooms.erase(room);
            }
    QList<RoomLine> updated;
    int lastLineNumber = 0;
    for (qsizetype i = 0; i < lines.size(); ++i) {
        lastLineNumber = std::max(lastLineNumber, lines[i].line);
        if (!found[i])
            continue;
        const auto &name = found[i]->name;
        const bool isNameOfBooker = name == booker || bookers.contains(name);
        const bool isNamed = name == lines[i].name ? lines[i].isNamed : !isNameOfBooker;
        updated << RoomLine{*found[i], lines[i].line, isNamed};
    }
    for (const auto &room : rooms)
        updated << RoomLine{room, ++lastLineNumber, !bookers.contains(room.name)};
    return updated;
}

QStringList guestNamesWithSeveralRooms(const QList<ResrvListDto> &rooms, const QString &booker)
{
    QSet<std::pair<QString, QString>> knownNames;
    QStringList bookers;
    for (const auto &room : rooms) {
        const std::pair key(room.rsvId.toString(), room.name.isEmpty() ? booker : room.name);
        if (key.second.isEmpty() || room.sta != StaySta::RESERVED)
            continue;
        if (knownNames.contains(key))
            bookers << key.second;
        knownNames.insert(key);
    }
    return bookers;
}

RoomNumberAssignmentCounts countUncancelledRooms(const QList<ResrvListDto> &rooms)
{
    RoomNumberAssignmentCounts count;
    for (const auto &room : rooms)
        if (doesStayStatusOccupyRoom(room.sta)) {
            ++count.uncancelledRooms;
            count.withNumber += !room.rmno.isEmpty();
        }
    return count;
}
