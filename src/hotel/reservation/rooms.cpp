#include "hotel/reservation/rooms.h"

#include "hotel/reservation/blocks.h"

bool isAlike(const ResrvListDto &a, const ResrvListDto &b)
{
    return a.rmtype == b.rmtype && a.arr.date() == b.arr.date() && a.dep.date() == b.dep.date();
}

QList<ResrvListDto> ChosenRooms::in(QLatin1String sta) const
{
    QList<ResrvListDto> found;
    for (const auto &room : rooms)
        if (room.sta == sta)
            found.append(room);
    return found;
}

bool ChosenRooms::hasUnarranged() const
{
    const auto reserved = in(StaySta::RESERVED);
    return std::any_of(reserved.begin(), reserved.end(), [](const ResrvListDto &room) { return room.rmno.isEmpty(); });
}

QList<ResrvListDto> ChosenRooms::numbered() const
{
    auto reserved = in(StaySta::RESERVED);
    // The numbers are free for the first one's type and days.
    reserved.removeIf([first = reserved.value(0)](const ResrvListDto &room) { return !isAlike(room, first); });
    if (reserved.size() > 1)
        reserved.removeIf([](const ResrvListDto &room) { return !room.rmno.isEmpty(); });
    reserved = reserved.mid(0, numbers.size());
    for (qsizetype i = 0; i < reserved.size(); ++i)
        reserved[i].rmno = numbers[i];
    return asSent(reserved);
}

QList<ResrvListDto> ChosenRooms::withoutNumbers() const
{
    auto reserved = in(StaySta::RESERVED);
    reserved.removeIf([](const ResrvListDto &room) { return room.rmno.isEmpty(); });
    for (auto &room : reserved)
        room.rmno = "";
    return reserved;
}

std::optional<FMasterDto> ChosenRooms::withoutUnnamed() const
{
    std::optional<FMasterDto> left;
    for (const auto &room : in(StaySta::RESERVED))
        for (int i = 0; room.id.orZero() <= 0 && i < reservation->rsvSrcList.size(); ++i) {
            if (reservation->rsvSrcList[i].id.toString() != room.masterRsvSrcId)
                continue;
            if (!left)
                left = *reservation;
            left->rsvSrcList[i].rmnum = qMax(0, left->rsvSrcList[i].rmnum - 1);
        }
    if (left)
        sumBlocks(*left);
    return left;
}

QList<ResrvListDto> ChosenRooms::arranged() const
{
    auto found = in(StaySta::RESERVED);
    found.removeIf([](const ResrvListDto &room) { return room.id.orZero() <= 0 || room.rmno.isEmpty(); });
    return found;
}

QList<ResrvListDto> ChosenRooms::ready() const
{
    auto found = arranged();
    found.removeIf([](const ResrvListDto &room) { return room.name.isEmpty(); });
    return found;
}

void numberRows(QList<ResrvListDto> &rooms)
{
    // Who was chosen and is gone leaves the choice to nobody else: then there are fewer.
    double next = -1e6 * double(rooms.size());
    for (auto &room : rooms) {
        --next;
        if (room.id.orZero() <= 0)
            room.id = next;
    }
}

QList<ResrvListDto> asSent(QList<ResrvListDto> rooms)
{
    for (auto &room : rooms)
        if (room.id < 0)
            room.id = 0;
    return rooms;
}

QStringList bookersOf(const QList<ResrvListDto> &rooms, const QString &booker)
{
    QSet<std::pair<QString, QString>> named;
    QStringList bookers;
    for (const auto &room : rooms) {
        const std::pair key(room.rsvId.toString(), room.name.isEmpty() ? booker : room.name);
        if (key.second.isEmpty() || room.sta != StaySta::RESERVED)
            continue;
        if (named.contains(key))
            bookers << key.second;
        named.insert(key);
    }
    return bookers;
}

RoomCount countRooms(const QList<ResrvListDto> &rooms)
{
    RoomCount count;
    for (const auto &room : rooms)
        if (takesRoom(room.sta)) {
            ++count.all;
            count.arranged += !room.rmno.isEmpty();
        }
    return count;
}
