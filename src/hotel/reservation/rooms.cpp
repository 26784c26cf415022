#include "hotel/reservation/rooms.h"

#include "hotel/reservation/blocks.h"

bool hasSameTypeAndDates(const ResrvListDto &a, const ResrvListDto &b)
{
    return a.rmtype == b.rmtype && a.arr.date() == b.arr.date() && a.dep.date() == b.dep.date();
}

QList<ResrvListDto> ChosenRooms::withStatus(QLatin1String sta) const
{
    QList<ResrvListDto> matches;
    for (const auto &room : rooms)
        if (room.sta == sta)
            matches.append(room);
    return matches;
}

bool ChosenRooms::hasUnarranged() const
{
    const auto reserved = withStatus(StaySta::RESERVED);
    return std::any_of(reserved.begin(), reserved.end(), [](const ResrvListDto &room) { return room.rmno.isEmpty(); });
}

QList<ResrvListDto> ChosenRooms::withChosenNumbers() const
{
    auto reserved = withStatus(StaySta::RESERVED);
    // The selected numbers are free for the type and dates of the first room.
    reserved.removeIf(
        [first = reserved.value(0)](const ResrvListDto &room) { return !hasSameTypeAndDates(room, first); });
    if (reserved.size() > 1)
        reserved.removeIf([](const ResrvListDto &room) { return !room.rmno.isEmpty(); });
    reserved = reserved.mid(0, numbers.size());
    for (qsizetype i = 0; i < reserved.size(); ++i)
        reserved[i].rmno = numbers[i];
    return toServerFormat(reserved);
}

QList<ResrvListDto> ChosenRooms::withoutNumbers() const
{
    auto reserved = withStatus(StaySta::RESERVED);
    reserved.removeIf([](const ResrvListDto &room) { return room.rmno.isEmpty(); });
    for (auto &room : reserved)
        room.rmno = "";
    return reserved;
}

std::optional<FMasterDto> ChosenRooms::reservationWithoutUnarranged() const
{
    std::optional<FMasterDto> remaining;
    for (const auto &room : withStatus(StaySta::RESERVED))
        for (int i = 0; room.id.orZero() <= 0 && i < reservation->rsvSrcList.size(); ++i) {
            if (reservation->rsvSrcList[i].id.toString() != room.masterRsvSrcId)
                continue;
            if (!remaining)
                remaining = *reservation;
            remaining->rsvSrcList[i].rmnum = qMax(0, remaining->rsvSrcList[i].rmnum - 1);
        }
    if (remaining)
        updateTotalsFromBlocks(*remaining);
    return remaining;
}

QList<ResrvListDto> ChosenRooms::arranged() const
{
    auto reserved = withStatus(StaySta::RESERVED);
    reserved.removeIf([](const ResrvListDto &room) { return room.id.orZero() <= 0 || room.rmno.isEmpty(); });
    return reserved;
}

QList<ResrvListDto> ChosenRooms::readyForCheckIn() const
{
    auto ready = arranged();
    ready.removeIf([](const ResrvListDto &room) { return room.name.isEmpty(); });
    return ready;
}

void assignTemporaryIds(QList<ResrvListDto> &rooms)
{
    // The ids depend on the number of rooms. Otherwise, if a selected room disappears, another room would get its id
    // and be selected instead.
    double next = -1e6 * double(rooms.size());
    for (auto &room : rooms) {
        --next;
        if (room.id.orZero() <= 0)
            room.id = next;
    }
}

QList<ResrvListDto> toServerFormat(QList<ResrvListDto> rooms)
{
    for (auto &room : rooms)
        if (room.id < 0)
            room.id = 0;
    return rooms;
}

QStringList multiRoomBookers(const QList<ResrvListDto> &rooms, const QString &booker)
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

RoomCount countRooms(const QList<ResrvListDto> &rooms)
{
    RoomCount count;
    for (const auto &room : rooms)
        if (occupiesRoom(room.sta)) {
            ++count.all;
            count.arranged += !room.rmno.isEmpty();
        }
    return count;
}
