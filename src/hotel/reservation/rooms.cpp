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

// Whether the room has a record on the server: that of its stay.
static bool hasStayRecord(const ResrvListDto &room) { return room.id.orZero() > 0; }

// Whether the same free rooms are suitable for both.
static bool hasSameTypeAndDates(const ResrvListDto &a, const ResrvListDto &b)
{
    return a.rmtype == b.rmtype && a.arr.date() == b.arr.date() && a.dep.date() == b.dep.date();
}

bool SelectedRooms::areUnchangedIn(QList<ResrvListDto> currentRooms, const QList<ResrvListDto> &roomsToSend,
                                   bool isCancellation) const
{
    for (const auto &room : rooms) {
        const bool isSent = std::ranges::find(roomsToSend, room.id, &ResrvListDto::id) != roomsToSend.end();
        if (!isSent)
            continue;
        const auto isUnchanged = [&](const ResrvListDto &current) {
            const bool isSameRoom =
                current.id.orZero() == room.id.orZero() && current.masterRsvSrcId == room.masterRsvSrcId;
            const bool hasSameGuest = current.name == room.name; // otherwise, another guest's room would be cancelled
            return isSameRoom && current.rmno == room.rmno && current.sta == room.sta &&
                   (hasSameGuest || !isCancellation);
        };
        const auto unchanged = std::ranges::find_if(currentRooms, isUnchanged);
        if (unchanged == currentRooms.end())
            return false;
        currentRooms.erase(unchanged); // rooms without a stay have no id, so each must be found separately
    }
    const bool cancelsAllRooms = isCancellation && areAllRoomsSelectedAndReserved;
    if (!cancelsAllRooms)
        return true;
    const auto &unselectedRooms = currentRooms; // the selected ones were removed above
    const bool hasColleagueAddedRoom = countUncancelledRooms(unselectedRooms).uncancelledRooms > 0;
    return !hasColleagueAddedRoom;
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
    // The list of free numbers was made for the first room. So they can only be assigned to rooms of the same type and
    // for the same dates.
    const auto firstRoom = reserved.value(0);
    reserved.removeIf([&](const ResrvListDto &room) { return !hasSameTypeAndDates(room, firstRoom); });
    const bool canReplaceNumber = reserved.size() == 1; // a single room is moved to the new number
    if (!canReplaceNumber)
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
    const QString noNumber(""); // the server expects an empty text instead of null
    for (auto &room : reserved)
        room.rmno = noNumber;
    return reserved; // rooms that had a number have a record, so none has a temporary id
}

std::optional<FMasterDto> SelectedRooms::reservationMinusRoomsWithoutStay() const
{
    std::optional<FMasterDto> remaining;
    for (const auto &room : roomsWithStayStatus(StaySta::RESERVED)) {
        if (hasStayRecord(room))
            continue;
        for (int i = 0; i < reservation->rsvSrcList.size(); ++i) {
            const auto &blockOfRoom = room.masterRsvSrcId; // as a text, unlike the same field of a stay
            if (reservation->rsvSrcList[i].id.toString() != blockOfRoom)
                continue;
            if (!remaining)
                remaining = *reservation;
            auto &block = remaining->rsvSrcList[i];
            block.rmnum = qMax(0, block.rmnum - 1);
        }
    }
    if (remaining)
        updateReservationFromBlocks(*remaining);
    return remaining;
}

QList<ResrvListDto> SelectedRooms::reservedRoomsWithNumber() const
{
    auto reserved = roomsWithStayStatus(StaySta::RESERVED);
    reserved.removeIf([](const ResrvListDto &room) { return !hasStayRecord(room) || room.rmno.isEmpty(); });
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

// Whether `room`, from the server, belongs to `line`. If the line has no id yet, compares what the user has typed into
// it: the room number, or the guest's name. Ignores cancelled rooms, because one of them may have had the same number.
static bool isSameRoom(const RoomLine &line, const ResrvListDto &room)
{
    if (hasStayRecord(line))
        return line.id == room.id;
    return isInSameBlock(line, room) && isUncancelledStayStatus(room.sta) && line.rmno == room.rmno &&
           (!line.rmno.isEmpty() || line.name == room.name);
}

// For each line, the server's current data of its room. Empty if the room wasn't found.
using RoomsByLine = QList<std::optional<ResrvListDto>>;

// Finds the rooms of the lines that wait for a number, and removes them from `rooms`. The server has created these
// rooms when it assigned the numbers, so they are the newest ones without a line. A colleague may have added others:
// older rooms, or rooms with a guest. The new rooms only have the name of the person who has booked them (`bookers`).
static RoomsByLine takeRoomsWithPendingNumbers(const QList<RoomLine> &lines, QList<ResrvListDto> &rooms,
                                               const QStringList &bookers)
{
    RoomsByLine found(lines.size());
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const auto &line = lines[i];
        const auto isAwaitingNewRoom = [&](const RoomLine &other) {
            return other.isNumberPending && !hasStayRecord(other) && isInSameBlock(other, line);
        };
        if (!isAwaitingNewRoom(line))
            continue;
        const auto isNewRoom = [&](const ResrvListDto &room) {
            const bool hasAssignedNumber =
                !room.rmno.isEmpty() && (line.assignedNumbers.isEmpty() || line.assignedNumbers.contains(room.rmno));
            const bool hasLine = std::ranges::find(lines, room.id, &RoomLine::id) != lines.end();
            return isInSameBlock(line, room) && hasAssignedNumber && !hasLine && bookers.contains(room.name);
        };
        QList<ResrvListDto> newRooms;
        std::ranges::copy_if(rooms, std::back_inserter(newRooms), isNewRoom);
        if (newRooms.isEmpty())
            continue;
        // The last new rooms belong to the lines that still wait, in the same order. This line is the first of them. If
        // there are more new rooms than lines, a colleague has added the first ones.
        const auto waitingLineCount = std::count_if(lines.begin() + i, lines.end(), isAwaitingNewRoom);
        const auto firstRoomOfWaitingLines = std::max<qsizetype>(0, newRooms.size() - waitingLineCount);
        found[i] = newRooms[firstRoomOfWaitingLines];
        rooms.removeOne(*found[i]);
    }
    return found;
}

// Finds the rooms of the lines that have none yet, and removes them from `rooms`.
static void takeMatchingRooms(RoomsByLine &found, const QList<RoomLine> &lines, QList<ResrvListDto> &rooms,
                              bool (*isMatch)(const RoomLine &line, const ResrvListDto &room))
{
    for (qsizetype i = 0; i < lines.size(); ++i) {
        if (found[i])
            continue;
        const auto isRoomOfLine = [&](const ResrvListDto &room) { return isMatch(lines[i], room); };
        const auto room = std::ranges::find_if(rooms, isRoomOfLine);
        if (room == rooms.end())
            continue;
        found[i] = *room;
        rooms.erase(room);
    }
}

QList<RoomLine> mergeServerRoomsIntoLines(const QList<RoomLine> &lines, QList<ResrvListDto> rooms,
                                          const QString &booker)
{
    // Rooms with one of these names, or without a name, don't have a guest of their own yet.
    const auto placeholderNames = guestNamesWithSeveralRooms(rooms, booker) << QString();
    std::ranges::stable_sort(rooms, {}, [](const ResrvListDto &room) {
        const auto &block = room.masterRsvSrcId;
        return std::tuple(block.toLongLong(), !hasStayRecord(room), room.id.orZero()); // rooms without a record last
    });
    auto found = takeRoomsWithPendingNumbers(lines, rooms, placeholderNames + QStringList(booker));
    takeMatchingRooms(found, lines, rooms, isSameRoom);
    takeMatchingRooms(found, lines, rooms, isInSameBlock); // the remaining lines get any room of their block
    QList<RoomLine> updated;
    int lastLineNumber = 0;
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const auto &line = lines[i];
        lastLineNumber = std::max(lastLineNumber, line.line);
        if (!found[i])
            continue;
        const auto &name = found[i]->name;
        const bool hasOwnGuest = name != booker && !placeholderNames.contains(name);
        const bool isNameUnchanged = name == line.name;
        const bool isNamed = isNameUnchanged ? line.isNamed : hasOwnGuest;
        updated << RoomLine{*found[i], line.line, isNamed};
    }
    // Unlike above, the booker can be a new room's own guest: if only one room has the booker's name, the booker stays
    // in it.
    for (const auto &newRoom : rooms)
        updated << RoomLine{newRoom, ++lastLineNumber, !placeholderNames.contains(newRoom.name)};
    return updated;
}

QStringList guestNamesWithSeveralRooms(const QList<ResrvListDto> &rooms, const QString &booker)
{
    QSet<std::pair<QString, QString>> knownReservationsAndNames;
    QStringList bookers;
    for (const auto &room : rooms) {
        const auto name = room.name.isEmpty() ? booker : room.name;
        if (name.isEmpty() || room.sta != StaySta::RESERVED)
            continue;
        const std::pair reservationAndName(room.rsvId.toString(), name);
        if (knownReservationsAndNames.contains(reservationAndName))
            bookers << name;
        knownReservationsAndNames.insert(reservationAndName);
    }
    return bookers;
}

RoomNumberAssignmentCounts countUncancelledRooms(const QList<ResrvListDto> &rooms)
{
    RoomNumberAssignmentCounts count;
    for (const auto &room : rooms)
        if (isUncancelledStayStatus(room.sta)) {
            ++count.uncancelledRooms;
            if (!room.rmno.isEmpty())
                ++count.withNumber;
        }
    return count;
}
